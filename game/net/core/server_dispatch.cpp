// Messages from clients: who may send what, and which handler gets it.
#include <exception>

#include "engine/core/breadcrumbs.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/profiler.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "game/core/system/time.h"
#include "game/level/physics/tesmor.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/net/records/all.h"
#include "game/net/rules/voting.h"

namespace {

enum e_Rule { UNKNOWN, OWN, SHARED, ANY, DEVELOPER };

// Each CLN_MSG entry of messages.def becomes a case that returns its rule, and SRV_MSG entries
// become nothing, so a number with no client message ends as UNKNOWN. GetActor and Handle expand
// the same list in the same way, which keeps rule, actor and handler of a type together.
e_Rule GetRule(u8 type) {
  switch (type) {
#define SRV_MSG(...)
#define CLN_MSG(number, name, delivery, player, rule, handler) \
  case number:                                                 \
    return rule;
#include "game/core/messages/messages.def"
#undef SRV_MSG
#undef CLN_MSG
  }
  return UNKNOWN;
}

// Takes the stream by value, so the caller's stays where it is for the handler. Skips at most 32
// bits at a time: for U16(5), which is bit 40, it reads 32, then 8, then the 16 that count.
u32 ReadAt(s_GNT_BitStream m, u32 bit, u32 bits) {
  while (bit) {
    const u32 skipped = bit < 32 ? bit : 32;
    m.ReadBits(skipped);
    bit -= skipped;
  }
  return m.ReadBits(bits);
}

// The player who acts, 0 when the message names none.
u32 GetActor(u8 type, const s_GNT_BitStream& m) {
  // _ProcessMsg has read the type byte before this, so the offsets start behind it: U16(0) is
  // bytes 1 and 2 of the message.
  switch (type) {
#define U16(byte) ReadAt(m, (byte)*8, 16)
#define B12(bit) ReadAt(m, bit, 12)
#define OF(function) function(m)
#define NONE 0
#define SRV_MSG(...)
#define CLN_MSG(number, name, delivery, player, rule, handler) \
  case number:                                                 \
    return player;
#include "game/core/messages/messages.def"
#undef SRV_MSG
#undef CLN_MSG
#undef U16
#undef B12
#undef OF
#undef NONE
  }
  return 0;
}

bool MaySend(const s_GNT_SrvClient& client, s_GNT_SrvClient* owner, u8 type, u32 actor) {
  const e_Rule rule = GetRule(type);
  if (rule == ANY) return true;
  if (rule == DEVELOPER) return GNT_AllowsDeveloperMessages();
  // An actor of 0, or one whom no client has, gives a null owner, so an OWN message that names him
  // gets no further than the next check.
  if (owner == &client) return true;
  if (rule != SHARED) return false;
  return client.local || (type == CLN_CHAT && !actor && client.admin);  // as the server's own user
}

// Has no body of its own: a handler whose class has no specialization below doesn't build.
template <class C>
C* Part();
template <>
c_GNT_srvmain* Part() {
  return GNT_main.server.get();
}
template <>
c_GNT_Tesmor* Part() {
  return &GNT_tesmor;
}
template <>
c_GM_MP_Voting* Part() {
  return &GM_MP_voting;
}

template <class C, class M>
bool Call(M C::*handler, u32 client, s_GNT_BitStream* m) {
  return GNT_Handle(handler, Part<C>(), client, m);
}

// &handler is a pointer to a member. Call deduces C from its class, and with that the object which
// handles the message.
bool Handle(u8 type, u32 client, s_GNT_BitStream* m) {
  switch (type) {
#define SRV_MSG(...)
#define CLN_MSG(number, name, delivery, player, rule, handler) \
  case number:                                                 \
    return Call(&handler, client, m);
#include "game/core/messages/messages.def"
#undef SRV_MSG
#undef CLN_MSG
  }
  return false;
}

}  // namespace

bool c_GNT_srvmain::_ProcessMsg(u32 client, const u8* message, u32 length) {
  const c_PROF3_Scope measured(PROF_SERVER_MESSAGES);
  s_GNT_SrvClient* const sender = FindClient(client);
  if (!sender || !length) {
    dropped_messages++;
    return false;
  }
  if (sender->IsThrownOut()) return false;
  const u8 type = message[0];
  const c_LOG_Brevity brevity(!sender->local);
  GNT_CountMessage(GNT_STAT_SRV_RECEIVED, type, length);
  // Counts the message as dropped and charges it to the sender's allowance. Returns false so that
  // the exits below can pass its result on.
  const auto refuse = [&] {
    sender->allowance.OnRefused();
    dropped_messages++;
    return false;
  };
  if (!sender->local && !sender->allowance.MaySay(type)) return refuse();
  if (GetRule(type) == UNKNOWN) {
    COM_message("c_GNT_srvmain::_ProcessMsg() unknown msg type: %d", type);
    return refuse();
  }
  s_GNT_BitStream m(message, length);
  m.ReadBits(8);
  const u32 actor = GetActor(type, m);
  s_GNT_SrvClient* const owner_of_actor = actor ? FindClientOfPlayer(actor) : nullptr;
  // refuse() gives false, so the result is false either way; the && decides whether the sender is
  // charged. A player without an owner whom this client had before costs him nothing.
  if (!MaySend(*sender, owner_of_actor, type, actor))
    return (owner_of_actor || !sender->HadPlayer(actor)) && refuse();  // of the last map, or he has just left
  COM_EXCP_SetProc(CRUMB_SENDER, client);
  COM_EXCP_SetProc(CRUMB_MESSAGE, type);
  try {
    // A handler may return true and still have raised GNT_unknown_names; such a message counts as
    // not taken.
    const u32 before = GNT_unknown_names;
    const bool taken = Handle(type, client, &m) && GNT_unknown_names == before;
    s_GNT_SrvClient* const talker = FindClient(client);  // the client may just have left
    if (talker && taken) talker->allowance.OnTaken(type);
    if (talker && !taken) talker->allowance.OnRefused();
    if (taken) return true;
    dropped_messages++;
  } catch (const std::exception& fault) {
    LG(LOG_ERROR, "Message %d of client %d: %s", type, client, fault.what());
    DumpMessage(client, message, length);
  }
  return false;
}

// Keeps a bad message for whoever looks for the fault. Few and small files: a client decides how often this happens.
void c_GNT_srvmain::DumpMessage(u32 client, const u8* message, u32 length) {
  constexpr u32 MOST_FILES = 100, MOST_BYTES = 65536;
  static u32 written = 0;
  // The count rises just while developer messages are allowed. The 100th call still writes, the
  // 101st returns, and so it stays until the program starts again.
  if (!GNT_AllowsDeveloperMessages() || ++written > MOST_FILES) return;
  s_W_Time t;
  W_GetLocalTime(&t);
  const std::string when =
      FMT_Text("%d-%02d-%02d_%02d_%02d_%02d_%02d", t.year, t.month, t.day, t.hour, t.minute, t.second, t.ms);
  const std::string base = "dev\\msg\\srvmsgexcp-" + when;
  // Two faults within one millisecond share the same base: the second finds -0 taken and becomes
  // -1.
  u32 number = 0;
  while (FS_FileExists(FMT_Text("%s-%d.txt", base, number).c_str())) number++;
  const std::string name = FMT_Text("%s-%d", base, number);
  std::string text = "Msg Exception, " + when + "\n";
  if (const s_GNT_SrvClient* const sender = FindClient(client)) {
    u32 ip = 0, port = 0;
    GetClientAddress(sender, &ip, &port);
    text += FMT_Text("client: %s  IP:%08x:%d  notready:%d\n", sender->name, ip, port, 0);
  } else {
    text += "client: NOT FOUND!\n";
  }
  text += FMT_Text("msgsize: %d\nmsgtype: %d\n", length, message[0]);
  COM_CreateDirForFile(name.c_str());
  const auto write = [&](const char* extension, const void* data, size_t size) {
    FILE* const file = FS_fopen((name + extension).c_str(), "wb");
    if (!file) return;
    fwrite(data, 1, size, file);
    fclose(file);
  };
  write(".txt", text.data(), text.size());
  // The .txt gives the full length even where the data is cut: of 70000 bytes the first 65536 are
  // kept.
  write(".dat", message, length < MOST_BYTES ? length : MOST_BYTES);
}
