/*
 * Runs one vote at a time, from the request to the result, and draws it on the screen. On a server
 * Start checks the request and broadcasts it; a client reaches the same Start through OnMessage
 * and keeps its own copy. ReadKeys picks up the player's choice, OnClientChoice counts it on the
 * server and broadcasts the new totals. Tick counts the time down on both sides and calls End, but
 * only a server goes on to Execute. `kind` tells whether a vote is running and has to keep its
 * value until Execute is through.
 */
#include "game/net/rules/voting.h"

#include <algorithm>
#include <cstring>

#include "engine/console/console.h"
#include "engine/core/texts.h"
#include "engine/input/input.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/lines.h"
#include "game/core/game_flow.h"
#include "game/core/settings/known_settings.h"
#include "game/core/settings/text_table.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/net/core/server_log.h"
#include "game/net/records/rules.h"
#include "game/net/rules/maps.h"
#include "game/players/who_plays.h"

c_GM_MP_Voting GM_MP_voting;

namespace {

enum : u32 {
  TEXT_VOTE_KICK = 3111,
  TEXT_VOTE_VOICES = 3112,
  TEXT_VOTE_NOW = 3113,
  TEXT_VOTED_NO = 3114,
  TEXT_VOTED_YES = 3115,
  TEXT_VOTE_BAN_FOR_HOURS = 3116,
  TEXT_VOTE_BAN = 3117,
  TEXT_VOTE_STARTED_BY = 3118,
  TEXT_VOTE_NEXT_MAP = 3119,
  TEXT_VOTE_RESTART = 3120,
  TEXT_VOTE_CHANGE_MAP = 3121,
};
constexpr u32 MOST_DATA = 255, MOST_INTERVALS = 64;
constexpr u32 KEY_YES = KEY_F1, KEY_NO = KEY_F1 + 1;
constexpr i32 LONGEST_INTERVAL = 900;  // seconds
constexpr i64 VOICES_OF_ADDRESS = 2;

struct s_Kind {
  s_OPT_NameOf<bool> setting;
  u32 switched_off;  // console text
  u32 data;          // least bytes
};
// The rows follow the kinds from VOTE_KICK on, since kind - 1 is the index; a new kind needs its
// row in the matching place. Other numbers give null, which IsWhole turns into a refusal.
const s_Kind* FindKind(u32 kind) {
  static const s_Kind kinds[] = {{"srv.voting.kickplayer", 33, 4},
                                 {"srv.voting.banplayer", 34, 8},
                                 {"srv.voting.nextmap", 32, 0},
                                 {"srv.voting.restartmap", 31, 0},
                                 {"srv.voting.changemap", 30, 3}};
  return kind >= VOTE_KICK && kind <= VOTE_CHANGE_MAP ? &kinds[kind - 1] : nullptr;
}

u32 GetWord(const std::vector<u8>& data, u32 index) {
  u32 word = 0;
  // A word that isn't there reads as 0: a kick may have just 4 bytes, and GetWord(data, 1) then
  // gives 0.
  if (data.size() >= (index + 1) * 4) memcpy(&word, &data[index * 4], 4);
  return word;
}

// Names of a map and its mode; false when they do not lie within the data.
bool ReadMapChoice(const std::vector<u8>& data, const char** map, const char** mode) {
  // data[0] is the position of the mode's name. Map "ab" with mode "c" comes as 4, 'a', 'b', 0,
  // 'c', 0: the map begins at 1, the mode at 4, and the zeros at 3 and 5 end both within the data.
  // The results point into the vector, so they last only as long as its contents.
  if (data.size() < 3 || data[0] < 2 || data[0] >= data.size() || data[data[0] - 1] || data.back()) return false;
  *map = reinterpret_cast<const char*>(&data[1]);
  *mode = reinterpret_cast<const char*>(&data[data[0]]);
  return true;
}

bool IsWhole(u32 kind, const std::vector<u8>& data) {
  const s_Kind* const found = FindKind(kind);
  const char *map, *mode;
  return found && data.size() >= found->data && (kind != VOTE_CHANGE_MAP || ReadMapChoice(data, &map, &mode));
}

template <class... A>
std::u16string GetText(u32 number, const A&... args) {
  char16_t text[512];
  WTXT_Format(text, 512, number, args...);
  return text;
}

}  // namespace

// Takes a greater client number as a later arrival. Start keeps the result as the line between
// those who were there and those who came after.
static u32 GetNewestClient() {
  u32 newest = 0;
  for (const auto& client : GNT_main.server->clients) newest = std::max(newest, client->id);
  return newest;
}

s_GM_MP_Voter c_GM_MP_Voting::Describe(u32 client) {
  s_GM_MP_Voter voter{.client = client, .ip = 0, .identity = {}};
  const s_GNT_SrvClient* const known = GNT_main.server->FindClient(client);
  u32 port = 0;
  // Without an address `ip` stays 0, and FindInterval and OnClientChoice then skip the comparison
  // of addresses.
  if (known && GNT_main.server->GetClientAddress(known, &voter.ip, &port)) voter.identity = known->identity;
  return voter;
}

// Finds the pause that a client has to wait for. Whoever comes back goes on waiting, under any name. Others behind his
// address wait if they came after him, or if as many wait there already as have a voice.
const c_GM_MP_Voting::s_Interval* c_GM_MP_Voting::FindInterval(u32 client) const {
  const s_GM_MP_Voter asker = Describe(client);
  u32 neighbours = 0;
  for (const s_Interval& i : intervals) {
    if (i.starter.client == client) return &i;
    if (!asker.ip) continue;
    if (asker.identity.valid && i.starter.identity.valid && asker.identity.IsEqual(i.starter.identity)) return &i;
    // If a pause was recorded with newest 12, client 15 from the same address waits at once, while
    // client 9 waits only when a second pause from there is found.
    if (asker.ip == i.starter.ip && (client > i.newest || ++neighbours >= VOICES_OF_ADDRESS)) return &i;
  }
  return nullptr;
}

bool c_GM_MP_Voting::CheckInterval(u32 client, float* seconds_left) const {
  // Setting this to 0 also lifts the pauses that are already running. `seconds_left` is written
  // only together with false.
  if (OPT_GetInt("srv.voting.clninterval") <= 0) return true;
  const s_Interval* const found = FindInterval(client);
  if (!found) return true;
  *seconds_left = found->seconds;
  return false;
}

void c_GM_MP_Voting::RecordInterval(u32 client) {
  const i32 seconds = OPT_GetInt("srv.voting.clninterval");
  if (seconds <= 0 || intervals.size() >= MOST_INTERVALS) return;
  // `newest` has to be up to date, so Start sets it just before this call. A setting of 3600 gives
  // a pause of 900 seconds.
  intervals.push_back({Describe(client), newest, static_cast<float>(std::min(seconds, LONGEST_INTERVAL))});
}

bool c_GM_MP_Voting::MayStart(u32 client, u32 new_kind) {
  constexpr u32 TEXT_WAIT = 39, TEXT_RUNNING = 20;
  c_GNT_srvmain& server = *GNT_main.server;
  // FindKind can't give null here, because Start has passed the kind through IsWhole. The wait is
  // shown as whole seconds plus one, so 12.3 reads 13 and 0.2 reads 1 instead of 0.
  const s_Kind& rules = *FindKind(new_kind);
  float seconds = 0;
  if (!OPT_IsOn(rules.setting))
    server.SendConsoleTextId(client, rules.switched_off);
  else if (!CheckInterval(client, &seconds))
    server.SendConsoleText(client, FMT_Text(GAM_CNS_GetText(TEXT_WAIT), static_cast<i32>(seconds) + 1).c_str());
  else if (kind)
    server.SendConsoleTextId(client, TEXT_RUNNING);
  else
    return true;
  return false;
}

static void LogStart(u32 initiator, u32 kind, const std::vector<u8>& data) {
  const char *map = "", *mode = "";
  std::string what = kind == VOTE_NEXT_MAP ? "the next map" : "a restart";
  if (kind == VOTE_KICK) what = "throwing out " + GNT_LogName(GetWord(data, 0));
  if (kind == VOTE_BAN) what = "banning " + GNT_LogName(GetWord(data, 0));
  if (kind == VOTE_CHANGE_MAP && ReadMapChoice(data, &map, &mode)) what = FMT_Text("the map %s, %s", map, mode);
  GNT_LogEvent("vote: %s asks for %s", GNT_LogName(initiator), what);
}

void c_GM_MP_Voting::Start(u32 client, u32 new_initiator, u32 new_kind, const void* new_data, u32 length) {
  constexpr u32 TEXT_STARTED = 24;
  if (length > MOST_DATA) return;
  const u8* const bytes = static_cast<const u8*>(new_data);
  const std::vector<u8> copy(bytes, bytes + length);
  if (!IsWhole(new_kind, copy)) return;
  // Only a server decides whether the vote may start. A refusal returns before the fields below
  // are touched, so a vote that is already running goes on undisturbed.
  if (c_GNT_srvmain* const server = GNT_main.server.get()) {
    if (!MayStart(client, new_kind)) return;
    newest = GetNewestClient();
    RecordInterval(client);
    LogStart(new_initiator, new_kind, copy);
    server->Send(server->Others(), SRV_VOTING, s_MSG_Vote{.kind = new_kind, .initiator = new_initiator, .data = copy});
  }
  kind = new_kind;
  initiator = new_initiator;
  data = copy;
  // Comes after `kind` and `data` are set, which it reads, and at the start of the vote, since the
  // target may have left by its end.
  if (kind == VOTE_KICK || kind == VOTE_BAN) DescribeTarget();
  time_left = VOTE_SECONDS;
  cast = yes = 0;
  own_choice = VOTE_UNDECIDED;
  voted.clear();
  const c_GNT_player* const own = GNT_players->GetLocalNetPlayer();
  if (own && own->id == initiator) CNS_AddTxt(GAM_CNS_GetText(TEXT_STARTED));
}

// Those who were there when it began have a voice each, but a household cannot outvote all others.
void c_GM_MP_Voting::OnClientChoice(u32 client, const s_MSG_Byte& m) {
  if (!kind || std::ranges::count(voted, client, &s_GM_MP_Voter::client)) return;
  s_GNT_SrvClient* const sender = GNT_main.server->FindClient(client);
  if (sender && (!sender->GetMainPlayer() || client > newest)) return;  // connections alone have no voice
  const s_GM_MP_Voter voter = Describe(client);
  // A third voice from the same address is left out, while voices without a known address aren't
  // limited here.
  if (voter.ip && std::ranges::count(voted, voter.ip, &s_GM_MP_Voter::ip) >= VOICES_OF_ADDRESS) return;
  voted.push_back(voter);
  cast++;
  // Whatever isn't VOTE_YES counts as a no.
  yes += m.value == VOTE_YES;
  GNT_main.server->Send(GNT_main.server->Others(), SRV_VOTING, s_MSG_Vote{.counts = 1, .cast = cast, .yes = yes});
}

void c_GM_MP_Voting::OnMessage(const s_MSG_Vote& m) {
  // Counts are handled before `kind` is looked at, since they belong to the vote that is running
  // and bring no kind of their own.
  if (m.counts) {
    cast = m.cast;
    yes = m.yes;
    return;
  }
  if (m.kind == VOTE_NONE) {  // called off
    kind = VOTE_NONE;
    return;
  }
  const bool has_target = m.kind == VOTE_KICK || m.kind == VOTE_BAN;
  if (!IsWhole(m.kind, m.data) || (has_target && !GNT_players->FindPlayer(GetWord(m.data, 0))))
    return GNT_DropMessage();
  if (GNT_CheckPlayer(m.initiator)) Start(0, m.initiator, m.kind, m.data.data(), static_cast<u32>(m.data.size()));
}

void c_GM_MP_Voting::DescribeTarget() {
  const u32 id = GetWord(data, 0);
  if (const c_GNT_player* const player = GNT_players->FindPlayer(id)) target_name = player->info.name;
  const s_GNT_SrvClient* const client = GNT_main.server ? GNT_main.server->FindClientOfPlayer(id) : nullptr;
  target = {};
  if (client) target.Init(client, GetWord(data, 1));
}

// An administrator can't be sent away. Only the server knows who is one.
bool c_GM_MP_Voting::IsTargetProtected() const {
  // Tick asks this again and again, so a target who becomes an administrator during the vote is
  // covered, and so is one who reconnects with the same identity.
  if (!GNT_main.server || (kind != VOTE_KICK && kind != VOTE_BAN)) return false;
  return std::ranges::any_of(GNT_main.server->clients, [this](const auto& client) {
    return client->admin && client->identity.IsEqual(target.identity);
  });
}

// Goes past End, so nothing is executed. The pause of whoever started the vote runs on.
void c_GM_MP_Voting::CallOff() {
  GNT_LogEvent("vote: called off, the player is an administrator");
  kind = VOTE_NONE;
  GNT_main.server->Send(GNT_main.server->Others(), SRV_VOTING, s_MSG_Vote{});
}

void c_GM_MP_Voting::Tick(float dt) {
  // Stands before the return for no vote, so that pauses run out between votes too.
  for (s_Interval& i : intervals) i.seconds -= dt;
  std::erase_if(intervals, [](const s_Interval& i) { return i.seconds < 0; });
  if (!kind) return;
  if (IsTargetProtected()) return CallOff();
  time_left -= dt;
  if (time_left < 0) return End();
  if (GNT_main.client) ReadKeys();
}

void c_GM_MP_Voting::ReadKeys() {
  if (own_choice == VOTE_UNDECIDED) {
    // Both keys are set to 0 just for this reading and to 2 again below, which also happens after
    // the choice is made, for as long as the vote runs.
    for (const u32 key : {KEY_YES, KEY_NO}) INP_KeyDoDisable(key, 0);
    for (const u32 key : {KEY_YES, KEY_NO})
      if (INP_GetKeyJustPressed(key)) OnKey(key);
  }
  for (const u32 key : {KEY_YES, KEY_NO}) INP_KeyDoDisable(key, 2);
}

void c_GM_MP_Voting::OnKey(u32 key) {
  if (!kind || own_choice != VOTE_UNDECIDED || !GNT_main.client || (key != KEY_YES && key != KEY_NO)) return;
  // The first choice is final, as the test above lets no second one through. The totals shown
  // change when the server's counts come back.
  own_choice = key == KEY_YES ? VOTE_YES : VOTE_NO;
  GNT_main.client->Send(CLN_VOTING, s_MSG_Byte{static_cast<u8>(own_choice)});
}

void c_GM_MP_Voting::End() {
  // A tie passes: 2 of 4 gives 4 >= 4, while 1 of 3 gives 2 >= 3 and fails. Without a single voice
  // `cast` is 0 and the vote fails.
  const bool passed = cast && 2 * yes >= cast;
  if (kind) GNT_LogEvent("vote: %s with %d of %d", passed ? "passed" : "failed", yes, cast);
  if (GNT_main.server && passed) Execute();
  kind = VOTE_NONE;
}

// The restart has come, by itself or by an administrator: the vote must not bring a second one.
void c_GM_MP_Voting::OnMapRestart() {
  if (kind == VOTE_RESTART) kind = VOTE_NONE;
}

// Whoever has left is banned all the same, and may come back after a kick as others do.
void c_GM_MP_Voting::RemoveTarget() const {
  c_GNT_srvmain& server = *GNT_main.server;
  bool is_here = false;
  for (const auto& client : server.clients) {
    // Compares identities and not the player number from the request, so a target who has
    // reconnected is still found. The local client is left out.
    if (client->local || !client->identity.IsEqual(target.identity)) continue;
    const s_GNT_SrvPlayer* const main = client->GetMainPlayer();
    const u32 player = main ? main->id : 0;
    if (kind == VOTE_KICK) server.SendKick(client->id, player, GNT_KICK_VOTING);
    if (kind == VOTE_BAN) server.BanClient(client->id, player, GetWord(data, 1), GNT_BAN_VOTING);
    is_here = true;
  }
  if (is_here || kind != VOTE_BAN) return;
  // DescribeTarget filled `target` when the vote began, so the ban needs no connection that still
  // exists.
  server.bans.Add(target);
  server.bans.Keep();
  GNT_LogEvent("banned: %s, who has left, by vote", target.name);
}

void c_GM_MP_Voting::Execute() {
  const char *map, *mode;
  if (kind == VOTE_KICK || kind == VOTE_BAN) RemoveTarget();
  if (kind == VOTE_NEXT_MAP) GM_flow->MpSrv_RequestMapChange(nullptr, nullptr);
  if (kind == VOTE_RESTART) GM_flow->MpSrv_Restart(false);
  if (kind == VOTE_CHANGE_MAP && ReadMapChoice(data, &map, &mode)) GM_flow->MpSrv_RequestMapChange(map, mode);
}

std::u16string c_GM_MP_Voting::GetQuestion() const {
  const char *map = "", *mode = "";
  if (kind == VOTE_CHANGE_MAP) ReadMapChoice(data, &map, &mode);
  const u32 id = GetWord(data, 0), hours = GetWord(data, 1);
  if (kind == VOTE_KICK) return GetText(TEXT_VOTE_KICK, target_name, id);
  // A ban with 0 hours falls through to the text that names no hours.
  if (kind == VOTE_BAN && hours) return GetText(TEXT_VOTE_BAN_FOR_HOURS, target_name, id, hours);
  if (kind == VOTE_BAN) return GetText(TEXT_VOTE_BAN, target_name, id);
  if (kind == VOTE_CHANGE_MAP)
    return GetText(TEXT_VOTE_CHANGE_MAP, GM_MP_maps.GetMapTitle(map), GM_MP_maps.GetModeTitle(mode));
  return GetText(kind == VOTE_RESTART ? TEXT_VOTE_RESTART : TEXT_VOTE_NEXT_MAP);
}

std::vector<std::u16string> c_GM_MP_Voting::Describe() const {
  std::vector<std::u16string> lines;
  if (!kind) return lines;
  // If the starter has left, his line is missing and the box gets one line shorter.
  if (const c_GNT_player* const starter = GNT_players->FindPlayer(initiator))
    lines.push_back(GetText(TEXT_VOTE_STARTED_BY, starter->GetName()));
  lines.push_back(GetQuestion());
  lines.push_back(GetText(TEXT_VOTE_VOICES, cast, yes, std::max(time_left, 0.f)));
  lines.push_back(GetText(own_choice == VOTE_UNDECIDED ? TEXT_VOTE_NOW
                          : own_choice == VOTE_NO      ? TEXT_VOTED_NO
                                                       : TEXT_VOTED_YES));
  return lines;
}

void c_GM_MP_Voting::Draw() {
  constexpr u32 FONT = 3;
  constexpr float TOP = 30, LINE = 25, MARGIN = 8;
  const std::vector<std::u16string> lines = Describe();
  if (lines.empty()) return;
  float widest = 0;
  for (const std::u16string& text : lines) widest = std::max(widest, I3D_driver->TextWidth(FONT, 1, text.c_str()));
  const float middle = static_cast<float>(I3D_driver->ScreenWidth()) / 2, half = widest / 2 + MARGIN;
  // Four lines ask for a box from 30 - 8 = 22 down to 30 + 100 - 4 = 126. The text is laid out
  // from the rectangle that comes back, not from the one asked for, so that strip and text stay
  // together.
  const s_HUD_Rect place = GAM_HUD_TakePlace(
      {middle - half, TOP - MARGIN, middle + half, TOP + static_cast<float>(lines.size()) * LINE - MARGIN / 2});
  GAM_HUD_DrawStrip(place, GM_hud.opacity);
  float y = place.y0 + MARGIN;
  for (const std::u16string& text : lines) {
    const float width = I3D_driver->TextWidth(FONT, 1, text.c_str());
    I3D_driver->Text((place.x0 + place.x1 - width) / 2, y, FONT, 1, 1, GAM_HUD_Colour(HUD_WHITE, GM_hud.opacity * 255),
                     text.c_str());
    y += LINE;
  }
}
