#include "game/net/core/join.h"

#include <algorithm>
#include <cstring>

#include "base/codepage.h"
#include "engine/console/console.h"
#include "engine/core/utf8.h"
#include "engine/files/paths.h"
#include "game/core/messages/messages.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/net/core/network_game.h"
#include "game/net/core/server_log.h"
#include "game/net/trust/texts.h"
#include "rules_number.h"

const u32 GNT_shared_number = GNT_MESSAGES_NUMBER + GNT_RULES_NUMBER;

constexpr const char* VIP_FILE = "ini\\mp\\vip.txt";

// ---- the request ----

void s_GNT_JoinRequest::Fill(u32 is_local, const char* scrambled_password) {
  const s_GNT_LocalProfile& profile = GNT_main.client->profile;
  *this = {};
  local = is_local;
  FMT_8(name, sizeof name, "%s", profile.name);
  FMT_8(password, sizeof password, "%s", scrambled_password);
  for (u32 side = 0; side < 2; side++) head[side] = profile.appearance[side].head;
}

// The version that the record expects has to arrive. Behind the request, whose layout every version reads, stands what
// tells builds of one version apart.
template <class IO>
static void Layout(IO& io, s_GNT_JoinRequest& r) {
  const u32 expected = r.version;
  u32 length = static_cast<u32>(strlen(r.password)) + 1, shared_number = IO::reading ? 0 : GNT_shared_number;
  io.Bits(r.local, 8);
  io.Bits(r.version, 16);
  io.Require(r.version == expected);
  if (io.stream.failed) return;
  io.Text(r.name);
  io.Bits(length, 7);
  io.Require(length <= sizeof r.password);
  if (io.stream.failed) return;
  io.Block(r.password, length);
  for (u32& head : r.head) io.Bits(head, 32);
  if (!IO::reading || io.stream.BitsLeft() >= 32) io.Bits(shared_number, 32);
  if constexpr (IO::reading) r.same_build = shared_number == GNT_shared_number;
}

void s_GNT_JoinRequest::Write(s_GNT_BitStream* stream) const { GNT_Write(stream, *this); }

bool s_GNT_JoinRequest::Read(const void* data, u32 length, u32 expected_version) {
  *this = {};
  version = expected_version;
  s_GNT_BitStream stream(data, length);
  const bool whole = GNT_Read(&stream, this);
  GNT_CleanName(name);
  password[sizeof password - 1] = 0;
  return whole;
}

void GNT_ScrambleText(const char* text, char* out) {
  // Each value is below 32, so that no character that can be typed meets its own value and ends the text.
  constexpr u8 KEY[] = {0x0D, 0x13, 0x07, 0x1C, 0x05, 0x1A, 0x0B, 0x16, 0x09, 0x1F, 0x12};
  u32 i = 0;
  for (; text[i] && i < GNT_PASSWORD_SIZE - 1; i++) out[i] = static_cast<char>(text[i] ^ KEY[i % std::size(KEY)]);
  out[i] = 0;
}

// ---- the server's answer ----

bool c_GNT_srvmain::IsFull() {
  const u32 most = static_cast<u32>(std::max(OPT_GetInt("srv.maxclns"), 0));
  const auto takes_place = [](const auto& client) { return !client->local || !GNT_game.dedicated; };
  return accepted + std::ranges::count_if(clients, takes_place) >= most;
}

// Neighbours share an address, but not to the last seat. A server with a password is for friends, who may all be some.
bool c_GNT_srvmain::HasItsShare(u32 party) {
  constexpr u32 LOOPBACK = 127;
  const std::string password = OPT_GetText("srv.password");
  if (!password.empty() || party >> 24 == LOOPBACK || party == address) return false;
  const i64 of_party = std::ranges::count_if(clients, [&](const auto& client) {
    u32 ip = 0, port = 0;
    return GetClientAddress(client.get(), &ip, &port) && ip == party;
  });
  return of_party >= std::max(OPT_GetInt("srv.maxclns") / 2, 2);
}

// What of it counts, however it was written: on its way from an administrator it loses its accents. A letter that the
// game lacks is a "?" in files and on command lines, and menus take none.
static std::string OfPassword(const std::string& text) {
  std::string letters = TXT_Plain(text);
  std::erase(letters, '?');
  return letters.empty() ? text : letters;
}

bool c_GNT_srvmain::CheckPassword(const char* scrambled) {
  const std::string wanted = OPT_GetText("srv.password");
  if (wanted.empty()) return true;
  char given[GNT_PASSWORD_SIZE];
  GNT_ScrambleText(scrambled, given);
  return OfPassword(wanted.substr(0, GNT_PASSWORD_SIZE - 1)) == OfPassword(given);
}

// Who gives none only asks whether there is one.
u32 c_GNT_srvmain::RefusePassword(const char* scrambled, const u8* identity, u32 party) {
  constexpr u32 ATTEMPTS = 10;  // friends mistype it
  s_GNT_PlayerHash asker;
  asker.SetIdentity(identity);
  const std::string address = GNT_AddressText(party);
  if (*scrambled && !wrong_passwords.GetLeft(asker.text, address, ATTEMPTS)) return GNT_REFUSED_GUESSES;
  if (CheckPassword(scrambled)) {
    wrong_passwords.OnRight(asker.text);
    return 0;
  }
  if (*scrambled) wrong_passwords.OnWrong(asker.text, address);
  return GNT_REFUSED_PASSWORD;
}

// The list has one name a line; each line ends with a carriage return.
bool c_GNT_srvmain::IsVip(const char* name) {
  if (!FS_FileExists(VIP_FILE)) return true;
  std::vector<u8> bytes;
  if (!*name || !FS_ReadAll(VIP_FILE, &bytes)) return false;
  const std::string list = "\n" + TXT_Plain(TXT_NarrowUtf8({reinterpret_cast<char*>(bytes.data()), bytes.size()}));
  return list.find("\n" + std::string(name) + "\r") != std::string::npos;
}

bool c_GNT_srvmain::IsBanned(const u8* identity) {
  s_GNT_PlayerHash hash;
  hash.SetIdentity(identity);
  return bans.IsBanned(hash);
}

// Some ask every second: the log takes five refusals of an address at once, then one a minute.
void c_GNT_srvmain::LogRefusal(u32 party, const char* name, const char* why) {
  constexpr size_t MOST_ADDRESSES = 100;
  constexpr float MOST = 5;
  auto known = std::ranges::find(refused, party, &s_Refused::party);
  if (known == refused.end() && refused.size() < MOST_ADDRESSES) known = refused.insert(known, {party, {}});
  if (known == refused.end() || !known->lines.Take(1, MOST)) return;
  GNT_LogEvent("refused: %s from %s, %s", name, GNT_AddressText(party), why);
}

u32 c_GNT_srvmain::CheckJoin(const s_NET_JoinData& data, u32 party) {
  s_GNT_JoinRequest request;
  const auto refuse = [&](const char* why, u32 code) {
    CNS_AddTxt("srv: join request by [%s] failed - %s", request.name, why);
    LogRefusal(party, request.name, why);
    return code;
  };
  if (!request.Read(data.data, data.length, GNT_GAME_VERSION))
    return refuse(FMT_Text("different game versions ( cln:%d  srv:%d)", request.version, GNT_GAME_VERSION).c_str(),
                  GNT_REFUSED_VERSION);
  if (!request.same_build) return refuse("another build", GNT_REFUSED_VERSION);
  if (data.identity) {  // the server's own client has none and passes
    if (IsBanned(data.identity)) return refuse("banned", GNT_REFUSED_BANNED);
    if (!IsVip(request.name)) return refuse("not in VIP group", GNT_REFUSED_NO_VIP);
    if (const u32 code = RefusePassword(request.password, data.identity, party))
      return refuse(code == GNT_REFUSED_PASSWORD ? "invalid password" : "too many wrong passwords", code);
    s_GNT_PlayerHash identity;
    identity.SetIdentity(data.identity);
    for (const auto& client : clients) client->in_doubt |= client->identity.valid && client->identity.IsEqual(identity);
    EndFormerConnections();  // his place is free for him
    if (IsFull()) return refuse("server full", GNT_REFUSED_FULL);
    if (HasItsShare(party)) return refuse("half of the server came from there", GNT_REFUSED_FULL);
    accepted++;
  }
  CNS_AddTxt("srv: join request by [%s] ok", request.name);
  return 0;
}

bool GNT_SRV_AcceptJoin(u32 event, u32 party, s_NET_JoinData* io, void* user) {
  constexpr u32 JOIN = 1;
  if (event != JOIN) return true;
  static u8 refusal;
  static const u32 acceptance = 0;
  refusal = static_cast<u8>(static_cast<c_GNT_srvmain*>(user)->CheckJoin(*io, party));
  *io = refusal ? s_NET_JoinData{&refusal, 1} : s_NET_JoinData{&acceptance, 4};
  return !refusal;
}
