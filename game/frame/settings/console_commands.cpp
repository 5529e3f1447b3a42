/*
 * Defines console commands and decides on which machine a typed line runs. Tables tie a number, a
 * name, a parameter pattern and a level to a handler, and Register gives them to the console with
 * one shared callback. That callback leads to GAM_CNS_Execute, which asks MayRunHere first, then
 * looks up the entry by number and name and runs its handler. The handlers check for themselves
 * whether the kind and state of the game suit them, since the lookup knows nothing of that.
 */
#include "game/frame/settings/console_commands.h"

#include <algorithm>

#include "base/clock.h"
#include "base/random.h"
#include "engine/console/commands.h"
#include "engine/core/profiler.h"
#include "engine/core/texts.h"
#include "engine/core/utf8.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/sound/sounds.h"
#include "game/characters/player.h"
#include "game/core/frame_time.h"
#include "game/core/messages/sending.h"
#include "game/core/module.h"
#include "game/core/play_rules.h"
#include "game/core/run.h"
#include "game/core/running_game.h"
#include "game/core/script/sc_records.h"
#include "game/core/settings/settings.h"
#include "game/core/settings/text_table.h"
#include "game/core/spans.h"
#include "game/frame/developer/tools.h"
#include "game/frame/frame.h"
#include "game/frame/manager.h"
#include "game/frame/menu_slots.h"
#include "game/gui/texts.h"
#include "game/menus/options/stored.h"
#include "game/menus/single/campaigns.h"
#include "game/net/core/network_game.h"
#include "game/net/core/server_log.h"
#include "game/net/events/replay.h"
#include "game/net/rules/chat_line.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/server_commands.h"
#include "game/players/who_plays.h"

bool GAM_show_fps = false;

namespace {

constexpr u32 TEXT_SUICIDE = 40, TEXT_NO_SUICIDE = 41;
constexpr u32 KEYWORD_LIST_ID = 1;
constexpr u32 MOST_TEXTS = 500;

// A number without a text prints nothing. The text goes in as an argument of "%s", so a percent
// sign within it is not read as a format.
void Print(u32 number) {
  if (const char* const text = GAM_CNS_GetText(number)) CNS_AddTxt("%s", text);
}

// Null both when there is no local player and when that player has no character at the moment;
// callers need only one check.
c_GM_player* LocalCharacter() {
  c_GNT_player* const player = GNT_players->GetLocalNetPlayer();
  return player ? player->character : nullptr;
}

bool IsSingleMission() { return GM_manager.mode == GM_MODE_SINGLE && GM_manager.end_type == GM_END_NONE; }

// ---- connection ----

void PrintStats(const s_NET_Stats& s, const char* indent) {
  CNS_AddTxt("%sBytes sent/received: %d/%d", indent, s.sent_bytes, s.recv_bytes);
  CNS_AddTxt("%sMsgs sent/received: %d/%d", indent, s.sent_msgs, s.recv_msgs);
}

// Uses GNT_main.server without a check, so it may be called only where this machine is the server,
// as NetStats makes sure.
void PrintServerStats() {
  s_NET_Stats total;
  CNS_AddTxt("---Server statistic---");
  for (const auto& client : GNT_main.server->clients) {
    s_NET_Stats s;
    // A client whose figures cannot be had is named and skipped, and the total covers the
    // remaining ones only.
    if (!GNT_main.server->GetClientQos(client->id, &s)) {
      CNS_AddTxt("Client %d failed", client->id);
      continue;
    }
    CNS_AddTxt("Client %d", client->id);
    PrintStats(s, "   ");
    total.sent_bytes += s.sent_bytes;
    total.recv_bytes += s.recv_bytes;
    total.sent_msgs += s.sent_msgs;
    total.recv_msgs += s.recv_msgs;
  }
  CNS_AddTxt("Total");
  PrintStats(total, "   ");
}

void NetStats(const s_CNS_exec*) {
  if (!GNT_game.IsMultiplayer()) return;
  // A machine that is server and player at once prints both parts: first all its clients, then its
  // own connection as a client.
  if (GNT_game.IsServer()) PrintServerStats();
  if (!GNT_game.IsRunning()) return;
  s_NET_Stats s;
  if (!GNT_main.client->GetServerQos(&s)) return CNS_AddTxt("Client stats failed");
  CNS_AddTxt("---Client statistic (%d)---", GNT_game.client_id);
  PrintStats(s, "");
}

// ---- reports ----

void LogSounds(const s_CNS_exec*) {
  constexpr const char* PATH = "dev\\logs\\snds_state.txt";
  // The folder has to be there before a file can be opened for writing in it.
  COM_CreateDirForFile(PATH);
  FILE* const file = FS_fopen(PATH, "wt");
  if (!file) return;
  const auto write = [&](const std::string& text) { fwrite(text.data(), 1, text.size(), file); };
  u32 count = 0;
  const s_SNDS_BufferInfo* list = nullptr;
  if (SNDS_Debug_GetBufferInfo(&count, &list)) {
    write(FMT_Text("Total game buffers: %d\n", count));
    // The list ends at its first unused entry, so fewer lines may follow than the total above them
    // says.
    for (u32 i = 0; i < count && list[i].used; i++)
      write(FMT_Text("%02d: %5d\tplaying=%d \t%s\n", i, list[i].sound, list[i].playing, list[i].text));
  } else {
    write("SNDS_Debug_GetBufferInfo() failed");
  }
  fclose(file);
  CNS_AddTxt("Current state written into %s", PATH);
}

void StateLog(const s_CNS_exec*) {
  std::string file;
  const bool saved = GAM_DBG_WriteStateLog(&file);
  CNS_AddTxt(saved ? "DbgStateLog saved to: %s" : "DbgStateLog FAILED to save to: %s", file);
}

void Profiler(const s_CNS_exec*) { PROF3_OpenClose(); }

void ShowFps(const s_CNS_exec* c) {
  GAM_show_fps = c->arg[0].i != 0;
  CNS_AddTxt(GAM_show_fps ? "Fps render enabled" : "Fps render disabled");
}

// ---- single-player cheats ----

void GodMode(const s_CNS_exec*) {
  GM_rules.god_mode = !GM_rules.god_mode;
  CNS_AddTxt(GM_rules.god_mode ? "GodMode enabled" : "GodMode disabled");
}

// Needs no running mission: it loads the campaign by its definition file into a local object and
// unlocks it there. If the file does not load, nothing happens.
void Unlock(const char* definition) {
  c_GM_Campaign campaign;
  if (campaign.Load(definition)) campaign.UnlockAll();
}
void UnlockFirst(const s_CNS_exec*) { Unlock(GMENU_CAMPAIGN_FILES[0]); }
void UnlockSecond(const s_CNS_exec*) { Unlock(GMENU_CAMPAIGN_FILES[1]); }

void EndMission(const s_CNS_exec*) {
  // A mission that already has an end type is left alone, so the command cannot put a second end
  // over the first.
  if (GNT_game.kind != GNT_KIND_SINGLE || !IsSingleMission()) return;
  s_GM_MissionEnd end;
  end.type = GM_END_AT_ONCE;
  GM_manager.EndMission(end);
}

void RestoreHealth(const s_CNS_exec*) {
  c_GM_player* const player = LocalCharacter();
  if (GNT_game.kind != GNT_KIND_SINGLE || GM_manager.end_type != GM_END_NONE || !player) return;
  // Only a living character is healed; the command does not bring a dead one back.
  if (player->GetPhase() == e_GM_pl_phase::alive) player->health.Restore();
}

void UnlimitedQuickSaves(const s_CNS_exec*) {
  if (GNT_game.kind == GNT_KIND_SINGLE && GM_manager.end_type == GM_END_NONE) GM_manager.quick_saves_left = -1;
}

void ImpactExplosions(const s_CNS_exec*) {
  if (GNT_game.kind != GNT_KIND_SINGLE) return;
  // Zero means off and any other value on, so each call toggles. The random number may itself be
  // 0, and std::max lifts it to 1, or switching on would leave the explosions off.
  GAM_impact_explosions = GAM_impact_explosions ? 0 : static_cast<u32>(std::max(crt_rand(), 1));
}

// ---- options ----

void SetMouseSensitivity(const s_CNS_exec* c) {
  // Read as unsigned, a negative number becomes a very large one, so this single comparison
  // refuses both -1 and 101.
  if (c->arg[0].u > 100) return CNS_AddTxt("Mouse sensitivity set failed, valid values are 0 to 100");
  CNS_AddTxt("Mouse sensitivity set to: %d", c->arg[0].i);
  s_GAM_Controls controls = GAM_controls;
  // The running controls take 0.1 to 1.1, so that even 0 leaves the mouse some movement: 50 gives
  // 0.6. The stored option further down keeps the plain share, 0.5 for the same 50.
  controls.mouse_sens = static_cast<float>(c->arg[0].i) * 0.01f + 0.1f;
  GAM_set_Controls_Properties(&controls);
  s_OPT_Controls kept;
  // Loaded first because Store writes the whole set; the other items thus keep the values they
  // had.
  kept.Load();
  kept[OPT_ITEM_SENSITIVITY].amount = static_cast<float>(c->arg[0].i) * 0.01f;
  kept.Store();
}
void GetMouseSensitivity(const s_CNS_exec*) {
  // Undoes the scale of SetMouseSensitivity. Rounding matters: 0.6 - 0.1 may come out slightly
  // below 0.5 as a float, and cutting off the fraction would then show 49 instead of 50.
  CNS_AddTxt("opt.ctrl.mousesens = %d", std::lround((GAM_controls.mouse_sens - 0.1f) * 100));
}

void PrintSettings(u32 table) {
  if (GNT_game.IsMultiplayer()) g_OPT_MpSettings.Get(table)->PrintAll();
}
void ListServerSettings(const s_CNS_exec*) { PrintSettings(0); }
void ListModeSettings(const s_CNS_exec*) { PrintSettings(1); }

// ---- replays ----

void StartReplay(const s_CNS_exec* c) {
  // Having a player is not enough: his side must be GNT_SIDE_NONE, so whoever has joined a side
  // gets the refusal.
  const c_GNT_player* const player = GNT_players->GetLocalNetPlayer();
  if (!GNT_game.IsMpClient() || !player || player->info.side != GNT_SIDE_NONE)
    return CNS_AddTxt("Replay saving is valid on Multiplayer clients and in the spectator mode only");
  const bool started = GNT_main.client->replay->StartRecording(c->arg[0].s);
  CNS_AddTxt(started ? "Replay saving started" : "Replay saving cannot be started");
}

void EndReplay(const s_CNS_exec*) {
  if (!GNT_game.IsMpClient() || !GNT_game.IsRunning()) return;
  // Only a failure is reported; a recording that ends as it should prints nothing here.
  if (!GNT_main.client->replay->StopRecording()) CNS_AddTxt("error - no replay saving started");
}

// The line last asked about and the time of the question, in the nanoseconds of clk::Now.
struct s_Question {
  std::string line;
  u64 asked = 0;
};
GM_OfGame<s_Question, GM_NotSaved<"who loads a game has answered it">> question;

// What ends the running game has to be typed twice.
bool IsSure(const char* line) {
  constexpr u64 PATIENCE = 30'000'000'000;  // nanoseconds
  const u64 now = clk::Now();
  if (question.line == line && now - question.asked < PATIENCE) return true;
  question.line = line;
  question.asked = now;
  // The server is tested first because it is a multiplayer game as well and would otherwise get
  // the question about disconnecting.
  const u32 text = GNT_game.IsMpServer()      ? TXT_END_SERVER_QUESTION
                   : GNT_game.IsMultiplayer() ? TXT_DISCONNECT_QUESTION
                                              : TXT_LEAVE_QUESTION;
  CNS_AddTxt("%s Type it once more if so.", TXT_ToUtf8(WTXT_Get(text)));
  return false;
}

void PlayReplay(const s_CNS_exec* c) {
  // A dedicated server has no screen, and its players would lose their game.
  s_GNET_Film film;
  // The film is read before the question and before anything is closed, so a wrong name or a
  // broken file costs the player nothing.
  if (GNT_game.dedicated || !c_GNET_replay::Read(c->arg[0].s, &film)) return CNS_AddTxt("Play replay error");
  // A replay that is already running may be replaced without a question, since no game of one's
  // own is lost.
  if (GAM_IsGameMode() && !GNT_IsReplaying() && !IsSure(c->text)) return;
  CNS_Close(false);
  // The film is moved away here and must not be used after this call, even if it fails. On failure
  // the main menu and the console are opened again, so that the message can be read.
  if (GM_manager.PlayReplay(std::move(film))) return;
  CNS_AddTxt("Play replay error");
  if (GM_run.ends_in_editor) return;  // where there is no console
  GM_menus.OpenMain(0);
  CNS_Open();
}

void SaveReplayScreens(const s_CNS_exec* c) {
  if (!GNT_game.IsRunning() || !GNT_main.client->replay->IsPlaying()) return CNS_AddTxt("Valid in Replay mode only");
  if (GNT_main.client->replay->IsOver()) return CNS_AddTxt("The replay has ended: play it anew");
  // The order of the arguments follows the pattern "tn" in the table: arg[0] is the name, arg[1]
  // the count.
  GNT_main.client->replay->StartScreenshots(c->arg[1].u, c->arg[0].s);
  CNS_Close(false);
}

// ---- chat ----

void ChatToConsole(const s_CNS_exec* c) {
  GAM_chat_to_console = c->arg[0].i != 0;
  CNS_AddTxt(GAM_chat_to_console ? "Chat output to console enabled" : "Chat output to console disabled");
}

void SendChat(const s_CNS_exec* c) {
  if (!GNT_game.IsMultiplayer() || !GNT_game.IsRunning()) return;
  const c_GNT_player* const player = GNT_players->GetLocalNetPlayer();
  // Without a local player the line is sent under the number 0.
  GNT_main.client->SendChat(player ? player->id : 0, c->arg[0].s, false);
}

void Suicide(const s_CNS_exec*) {
  if (!GNT_game.IsMultiplayer() || !GNT_game.IsRunning()) return;
  const c_GNT_player* const player = GNT_players->GetLocalNetPlayer();
  // All four conditions are needed: a spectator, a player without a character and a dead one get
  // the refusal text. Nothing is changed on this machine; the server is merely sent a message with
  // the player's number.
  const bool can =
      player && player->IsInPlay() && player->character && player->character->GetPhase() == e_GM_pl_phase::alive;
  if (can) GNT_SendToServer(CLN_DAMAGEBYDROPSPEED, s_MSG_Player{static_cast<u16>(player->id)});
  Print(can ? TEXT_SUICIDE : TEXT_NO_SUICIDE);
}

constexpr auto LOCAL = CNS_LEVEL_LOCAL;
// The fourth column is the parameter pattern, one letter for each parameter. Entries 96 and 97
// share a name and differ in it: with a number the line sets the sensitivity, without one it shows
// it. Numbers need not be in order, but number and name together must be unique, or
// GAM_CNS_Execute would find only the first.
constexpr s_GAM_Command DEBUG_COMMANDS[] = {
    {1, "dbg.ping", LOCAL, "", ":: how long an answer of the server takes", GAM_CNS_PingServer},
    {2, "dbg.pingclns", LOCAL, "", ":: how long answers of the players take", GAM_CNS_PingClients},
    {3, "dbg.netstats", LOCAL, "", ":: what has been sent and received", NetStats},
    {20, "cheat.god", LOCAL, "", nullptr, GodMode, CNS_HIDDEN},
    {21, "cheat.unlock1", LOCAL, "", nullptr, UnlockFirst, CNS_HIDDEN},
    {22, "cheat.unlock2", LOCAL, "", nullptr, UnlockSecond, CNS_HIDDEN},
    {23, "cheat.endmission", LOCAL, "", nullptr, EndMission, CNS_HIDDEN},
    {24, "cheat.health", LOCAL, "", nullptr, RestoreHealth, CNS_HIDDEN},
    {25, "cheat.quicksaves", LOCAL, "", nullptr, UnlimitedQuickSaves, CNS_HIDDEN},
    {26, "cheat.explosions", LOCAL, "", nullptr, ImpactExplosions, CNS_HIDDEN},
    {9, "dbg.logsnds", LOCAL, "", nullptr, LogSounds, CNS_HIDDEN},
    {96, "opt.ctrl.mousesens", LOCAL, "n", "0-100 :: how fast the mouse turns", SetMouseSensitivity},
    {97, "opt.ctrl.mousesens", LOCAL, "", ":: how fast the mouse turns", GetMouseSensitivity},
    {95, "dbg.showfps", LOCAL, "n", "0|1 :: frames a second on the screen", ShowFps},
    {92, "dbg.statelog", LOCAL, "", nullptr, StateLog, CNS_HIDDEN},
    {93, "dbg.profiler", LOCAL, "", nullptr, Profiler, CNS_HIDDEN},
};

// Here too each entry is open to this machine alone; those that concern the server send it
// messages from within their handlers.
constexpr s_GAM_Command PLAYER_COMMANDS[] = {
    {100, "list.srvset", LOCAL, "", ":: the server's settings", ListServerSettings},
    {101, "list.mapset", LOCAL, "", ":: the running mode's settings", ListModeSettings},
    {200, "user.chattoconsole", LOCAL, "n", "0|1 :: chat stands on the console too", ChatToConsole},
    {201, "user.sendchat", LOCAL, "t", "TEXT :: says it to the players", SendChat},
    {202, "user.suicide", LOCAL, "", ":: your character dies", Suicide},
    {150, "rep.start", LOCAL, "t", "NAME :: records what a spectator sees", StartReplay},
    {151, "rep.end", LOCAL, "", ":: ends the recording", EndReplay},
    {152, "rep.play", LOCAL, "t", "NAME :: plays a recording", PlayReplay},
    {153, "rep.savescreens", LOCAL, "tn", "NAME COUNT :: pictures of the recording that plays", SaveReplayScreens},
};

void Register(std::span<const s_GAM_Command> commands) {
  for (const s_GAM_Command& c : commands) {
    std::vector<s_CNS_param> params;
    // Turns the pattern into parameters: "tn" gives a text and then a number, and "" gives none.
    // Any letter other than t counts as a number.
    for (const char* kind = c.params; *kind; kind++) params.push_back({*kind == 't' ? CNS_TEXT : CNS_NUMBER2});
    // The level travels as the callback's extra value and comes back as the second argument of
    // GAM_CNS_Callback. The pointer to params holds only until this turn of the loop ends.
    const s_CNS_command command = {c.id,          GAM_CNS_Callback, c.level, c.name, static_cast<u32>(params.size()),
                                   params.data(), c.help,           c.flags};
    CNS_AddCommand(&command);
  }
}

bool ListKeywords(const s_CNS_exec* command, uptr) {
  if (!command->client) CNS_ListCommands();  // who plays elsewhere reads the list of his own machine
  return true;
}

// False: it runs elsewhere, or the one who typed it may not use it.
bool MayRunHere(const s_CNS_exec* command, u32 level) {
  if (level == CNS_LEVEL_LOCAL) return !command->client;                               // a client may send any line
  if (command->client && !GNT_main.server->FindClient(command->client)) return false;  // the client has left meanwhile
  if (GNT_game.IsServer()) return level != CNS_LEVEL_ADMIN || GNT_main.server->IsClientAdmin(command->client);
  if (GNT_main.client) GNT_main.client->SendConsoleCommand(command->text, level == CNS_LEVEL_ADMIN);
  return false;
}

}  // namespace

// With only_maps the lists are built anew and the rest is left as it is, so texts are not loaded
// and commands not registered a second time. The keyword list is not registered here; that takes a
// call of its own.
bool GAM_CNS_Init(bool only_maps) {
  GAM_BuildMpLists();
  if (only_maps) return true;
  GAM_console_texts.Load("ini\\txt\\console_texts.ini", "Console", MOST_TEXTS);
  GAM_CNS_RegisterDebugCommands();
  GAM_CNS_RegisterServerCommands();
  GAM_CNS_RegisterAdminCommands();
  return true;
}

// Gives back the lists and the texts; the commands are not taken off the console here.
void GAM_CNS_Release() {
  GAM_ReleaseMpLists();
  GAM_console_texts.Release();
}

void GAM_CNS_RegisterKeywordList() {
  // Has a callback of its own and so goes past GAM_CNS_Execute and its tables, although dbg.ping
  // bears the same number 1.
  const s_CNS_command command = {KEYWORD_LIST_ID, ListKeywords, 0, "?", 0, nullptr, nullptr, 0};
  CNS_AddCommand(&command);
}
void GAM_CNS_RegisterDebugCommands() { Register(DEBUG_COMMANDS); }
void GAM_CNS_RegisterServerCommands() { Register(PLAYER_COMMANDS); }
void GAM_CNS_RegisterAdminCommands() { Register(GAM_server_commands); }

bool GAM_CNS_Callback(const s_CNS_exec* command, uptr level) {
  return GAM_CNS_Execute(command, static_cast<u32>(level));
}

// Returns true in every case, also when the line was refused, sent on to the server or found in no
// table.
bool GAM_CNS_Execute(const s_CNS_exec* command, u32 level) {
  if (!MayRunHere(command, level)) return true;
  const std::string name = CNS_FirstWord(command->text);  // two commands may have got one number
  for (const std::span<const s_GAM_Command> commands :
       {std::span<const s_GAM_Command>(DEBUG_COMMANDS), std::span<const s_GAM_Command>(PLAYER_COMMANDS),
        GAM_server_commands}) {
    // Both parts are needed: the number tells 96 from 97, which share a name, and the name tells
    // apart commands that share a number. Case does not matter in the name.
    const auto found = std::find_if(commands.begin(), commands.end(), [&](const s_GAM_Command& c) {
      return c.id == command->id && !strcasecmp(c.name, name.c_str());
    });
    if (found == commands.end()) continue;
    // Logged before it runs, so the entry is written even if the command ends the game. Commands
    // marked as secret leave no trace of their text in the log.
    if (!(found->flags & CNS_SECRET)) GNT_LogCommand(command->client, command->text);
    found->run(command);
    return true;
  }
  return true;
}
