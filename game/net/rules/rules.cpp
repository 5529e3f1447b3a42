/*
 * Runs the multiplayer rules each tick and keeps blocks of script memory on the clients equal to
 * those of the server. AddSynch registers a block; the server then sends what differs from the
 * copy it sent last, while a client asks once for the whole content. Requests for a block that
 * does not exist yet wait in pending_synchs until AddSynch creates it. Shared script globals use
 * the same path as blocks with script 0, whose address is the index of the variable; Tick creates
 * and sends them. Player names are also chosen and cleaned here.
 */
#include "game/net/rules/rules.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "engine/core/messages.h"
#include "engine/core/profiler.h"
#include "engine/core/text_helpers.h"
#include "engine/desktop/system.h"
#include "engine/script/script.h"
#include "game/net/core/network_game.h"
#include "game/net/records/rules.h"
#include "game/players/player_props.h"
#include "game/players/who_plays.h"

c_GM_MP_main GM_MP_main;

// ---- life ----

void c_GM_MP_main::ShowCounters() {
  const char* const names[] = {"MP game stats", "Synch %d ( max %d)", "SynchsAnswer %d ( max %d)"};
  s_PROF3_Item* parent = PROF3_GetRootItem();
  for (u32 i = 0; i < std::size(profiler); i++) {
    profiler[i] = PROF3_GetNextFreeItemID();
    s_PROF3_Item* const item = PROF3_AddChild(parent, names[i], profiler[i], false);
    // The first item is the heading, and the two counters hang below it.
    if (!i) parent = item;
  }
}

void c_GM_MP_main::Init() {
  GNT_main.UpdateNorth();
  // Init runs at each network start, so the profiler items are made only while their numbers are
  // 0. A full Release sets them back to 0.
  if (!profiler[0]) ShowCounters();
  airstrike.LoadKinds("ini\\mp\\general\\airstrike.ini");
  airstrike.LoadModels();
  mutators.Load();
}

void c_GM_MP_main::Release(bool full) {
  mode_script.Release(true);
  if (!full) return;
  airstrike.ReleaseModels();
  airstrike.ReleaseKinds();
  mutators.Release();
  for (u32& item : profiler) PROF3_RemoveItem(std::exchange(item, 0));
}

void c_GM_MP_main::Tick(float dt) {
  const c_GNT_player* const player = GNT_players->GetLocalNetPlayer();
  // On a client the mode's script waits until the local player has a number other than 0.
  if (GNT_main.server || (player && player->id)) mode_script.DoTick(dt);
  // A machine that is server and client at once runs only the server's part of the airstrike, but
  // still draws its HUD below.
  if (GNT_main.server)
    airstrike.ServerTick(dt);
  else if (GNT_main.client)
    airstrike.ClientTick(dt);
  if (GNT_main.client) airstrike.UpdateHud();
  // After the script, so that globals it changed in this tick are sent in the same tick.
  SynchronizeGlobals(dt);
}

// ---- names ----

void GAM_MpPublic_SetNickName(const char* nick, const char* second) {
  FMT_8(GM_MP_main.nick, sizeof GM_MP_main.nick, "%s", nick ? nick : "");
  FMT_8(GM_MP_main.second_nick, sizeof GM_MP_main.second_nick, "%s", second ? second : "");
}

// Takes the host's nick first, then the name in the client's profile, then the system account.
// Whichever it is gets cleaned at the end.
void c_GM_MP_main::GetUserPlayerName(char* out, u32 size) {
  if (*nick) {
    FMT_8(out, size, "%s", nick);
  } else if (GNT_main.client) {
    GNT_main.client->profile.Fill();
    FMT_8(out, size, "%s", GNT_main.client->profile.name);
  } else {
    COM_message("c_GM_MP_main::GetUserPlayerName() warning");
    if (!GetUserNameA(out, size)) FMT_8(out, size, "NameError");
  }
  CleanPlayerName(out);
}

// Bytes from space to '}', those from 0xA0 up and the seven listed accents stay; others become
// '_'. "a~b" turns into "a_b" and gives false, while cutting spaces at the ends does not count as
// a replacement.
bool c_GM_MP_main::CleanPlayerName(char* name) const {
  COM_TXT_CutSpacesAtEnd(name);
  COM_TXT_CutSpacesOnBegining(name);
  constexpr u8 FIRST_ACCENT = 0xA0;
  constexpr std::string_view EARLIER_ACCENTS = "\x8A\x8C\x8E\x9A\x9C\x9E\x9F";  // ŠŒŽšœžŸ
  bool clean = true;
  for (char* c = name; *c; c++)
    if (static_cast<u8>(*c) < FIRST_ACCENT && (*c < ' ' || *c > '}') &&
        EARLIER_ACCENTS.find(*c) == EARLIER_ACCENTS.npos) {
      *c = '_';
      clean = false;
    }
  return clean;
}

void c_GM_MP_main::CreatePlayerProps() { GM_PLPROPS_Create(); }
void c_GM_MP_main::ReleasePlayerProps() { GM_PLPROPS_Release(); }

// ---- memory that the server's script shares with those of the clients ----

void c_GM_MP_main::CountSynchs() {
  const u32 blocks = static_cast<u32>(synchs.size()), answers = static_cast<u32>(pending_synchs.size());
  most_synchs = std::max(most_synchs, blocks);
  most_pending = std::max(most_pending, answers);
  const auto show = [](u32 id, u32 now, u32 most) {
    if (s_PROF3_Item* const item = PROF3_GetItem(id)) {
      item->counter[0] = now;
      item->counter[1] = most;
    }
  };
  show(profiler[1], blocks, most_synchs);
  show(profiler[2], answers, most_pending);
}

// An object's script begins anew with each round and takes the number that its former one had.
u32 c_GM_MP_main::AddSynch(u32 id, u32 script, u32 address, u32 length) {
  // FindSynch returns the first match, so a dead block with the same number would hide the new
  // one.
  std::erase_if(synchs, [](const s_GM_MP_SynchBlock& block) { return !block.GetMemory(); });
  s_GM_MP_SynchBlock block;
  block.id = id;
  block.script = script;
  block.address = address;
  block.length = std::min(length, MP_SYNCH_LENGTH);
  synchs.push_back(block);
  // The server serves clients that asked too early. A client asks at once for a script's block,
  // but leaves globals to AskForGlobals, which bundles them.
  if (GNT_main.server)
    AnswerPendingSynch(&synchs.back());
  else if (GNT_main.client && script)
    GNT_main.client->Send(CLN_SCRIPTSYNCHROINIT, s_MSG_SynchroRequest{id});
  CountSynchs();
  return static_cast<u32>(synchs.size());
}

bool c_GM_MP_main::RemoveSynch(u32 id) {
  const size_t removed = std::erase_if(synchs, [&](const s_GM_MP_SynchBlock& block) { return block.id == id; });
  CountSynchs();
  return removed != 0;
}

s_GM_MP_SynchBlock* c_GM_MP_main::FindSynch(u32 id) {
  for (s_GM_MP_SynchBlock& block : synchs)
    if (block.id == id) return &block;
  return nullptr;
}

void c_GM_MP_main::SendSynchs(bool whole) {
  for (s_GM_MP_SynchBlock& block : synchs) block.Send(nullptr, whole);
}

void c_GM_MP_main::OnSynchRequest(const s_MSG_SynchroRequest& wanted, u32 client) {
  // The number NUMBERS stands for a request by bits for many globals; any other number names a
  // single block.
  if (wanted.block != wanted.NUMBERS) {
    s_GM_MP_SynchBlock* const block = FindSynch(wanted.block);
    return block ? block->Send(GNT_main.server->FindClient(client), true) : AddPendingSynch(wanted.block, client);
  }
  // Forgets clients that have left, so the map does not grow with each one that comes and goes.
  std::erase_if(asked_globals, [](const auto& of_client) { return !GNT_main.server->FindClient(of_client.first); });
  std::bitset<SC_GLOBALS>& asked = asked_globals[client];
  // If a client has asked for 3 and now wants 3 and 7, only 7 is new. Bits whose block is still
  // missing are remembered too and served by AnswerPendingSynch.
  const std::bitset<SC_GLOBALS> news = wanted.numbers & ~asked;
  asked |= news;
  for (s_GM_MP_SynchBlock& block : synchs)
    if (!block.script && news[block.address]) block.Send(GNT_main.server->FindClient(client), true);
}

void c_GM_MP_main::AddPendingSynch(u32 id, u32 client) {
  constexpr size_t MOST = 256;  // clients ask for what they like
  const bool known = std::any_of(pending_synchs.begin(), pending_synchs.end(),
                                 [&](const s_GM_MP_PendingSynch& p) { return p.block == id && p.client == client; });
  if (known || pending_synchs.size() >= MOST) return;
  pending_synchs.push_back({id, client});
  CountSynchs();
}

void c_GM_MP_main::AnswerPendingSynch(s_GM_MP_SynchBlock* block) {
  for (const s_GM_MP_PendingSynch& p : pending_synchs) {
    const s_GNT_SrvClient* const client = p.block == block->id ? GNT_main.server->FindClient(p.client) : nullptr;
    if (client) block->Send(client, true);
  }
  // Also removes the requests of clients that have left in the meantime.
  std::erase_if(pending_synchs, [&](const s_GM_MP_PendingSynch& p) { return p.block == block->id; });
  for (const auto& [id, numbers] : asked_globals)
    if (const s_GNT_SrvClient* const client = GNT_main.server->FindClient(id); client && !block->script)
      if (numbers[block->address]) block->Send(client, true);
}

// Each variable that the scripts of a game share is a block of its own, and belongs to none of them.
void c_GM_MP_main::SynchronizeGlobals(float dt) {
  if (!GNT_game.IsMultiplayer() || GAM_synchronised_globals.none()) return;
  for (u32 id = 0; id < SC_GLOBALS; id++) {
    if (!GAM_synchronised_globals[id] || synchronised_globals[id]) continue;
    synchronised_globals.set(id);
    unasked_globals.set(id);
    // The offset NUMBERS keeps the globals' block numbers apart from the index itself; the bit set
    // above makes sure each gets one block.
    AddSynch(s_MSG_SynchroRequest::NUMBERS + id, 0, id, sizeof GAM_script_globals[id]);
  }
  if (!GNT_main.server) return AskForGlobals(dt);
  for (s_GM_MP_SynchBlock& block : synchs)
    if (!block.script) block.Send(nullptr, false);
}

// For all at once, also where a script marks one after the other.
void c_GM_MP_main::AskForGlobals(float dt) {
  constexpr float PAUSE = 0.2f;
  // The pause runs down even when nothing is waiting, so a first request leaves at once. Those
  // marked during the next 0.2 seconds share one message.
  ask_pause -= dt;
  if (ask_pause > 0 || unasked_globals.none() || !GNT_main.client) return;
  ask_pause = PAUSE;
  GNT_main.client->Send(CLN_SCRIPTSYNCHROINIT, s_MSG_SynchroRequest{s_MSG_SynchroRequest::NUMBERS, unasked_globals});
  unasked_globals.reset();
}

u8* s_GM_MP_SynchBlock::GetMemory() const {
  // Null once the script's memory can no longer be found; Send and Apply then do nothing.
  return static_cast<u8*>(script ? SCR_Ptr(script, address, length) : &GAM_script_globals[address]);
}

// With a client, the whole block goes to that one; with full, the whole block goes to the others;
// with neither, only the changed range does.
void s_GM_MP_SynchBlock::Send(const s_GNT_SrvClient* client, bool full) {
  const u8* const memory = GetMemory();
  if (!memory || !length) return;
  // If bytes 2 and 5 of 8 have changed, first becomes 2 and last 5, and the unchanged 3 and 4
  // travel along. The search from the end needs no bound, since it stops at first at the latest.
  u32 first = 0, last = length - 1;
  if (!client && !full) {
    while (first < length && memory[first] == sent[first]) first++;
    if (first == length) return;
    while (memory[last] == sent[last]) last--;
  }
  s_MSG_Synchro message{id, static_cast<u8>(first), static_cast<u8>(last)};
  memcpy(message.bytes, memory + first, last - first + 1);
  GNT_main.server->Send(client ? s_GNT_To::Client(client->id) : GNT_main.server->Others(), SRV_SCRIPTSYNCHRO, message);
  // An answer to a single client leaves this copy alone; otherwise the others would miss changes
  // they have not received yet.
  if (!client) memcpy(sent + first, memory + first, last - first + 1);
}

void s_GM_MP_SynchBlock::Apply(u32 first, u32 last, const u8* bytes) {
  u8* const memory = GetMemory();
  if (!memory) return;
  memcpy(memory + first, bytes, last - first + 1);
  // Called after the copying, so the script already finds the new values. Globals belong to no
  // script, so nobody is told.
  if (script) GM_MP_main.mode_script._Call_SynchChange(id);
}
