// The game manager's multiplayer half: one map after the other on a server, and what a client hears of it.
#include <algorithm>
#include <optional>
#include <utility>

#include "engine/console/console.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/texts.h"
#include "engine/files/archive.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/saved_effects.h"
#include "engine/script/script.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/core/frame_time.h"
#include "game/core/messages/sending.h"
#include "game/core/module.h"
#include "game/core/running_game.h"
#include "game/core/settings/settings.h"
#include "game/core/view_modes.h"
#include "game/discovery/online/statistics.h"
#include "game/discovery/server_info.h"
#include "game/frame/level_start.h"
#include "game/frame/manager.h"
#include "game/frame/menu_slots.h"
#include "game/gui/texts.h"
#include "game/level/inserted_objects.h"
#include "game/level/level.h"
#include "game/level/object_scripts.h"
#include "game/level/physics/doors.h"
#include "game/level/physics/level_archive.h"
#include "game/level/physics/tesmor.h"
#include "game/level/script_helpers.h"
#include "game/menus/screens.h"
#include "game/net/core/delivery.h"
#include "game/net/core/network_game.h"
#include "game/net/core/server_log.h"
#include "game/net/events/replay.h"
#include "game/net/rules/chat_line.h"
#include "game/net/rules/map_info.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/rules.h"
#include "game/net/rules/server_settings.h"
#include "game/net/rules/voting.h"
#include "game/players/classes.h"
#include "game/players/who_plays.h"
#include "game/scene/entity_list.h"
#include "game/script/functions/making.h"
#include "game/weapons/items.h"
#include "game/weapons/weapon_system.h"

namespace {

constexpr u32 SCORES = 3;  // both groups

// All settings of the server come from its definition file; the values follow.
void LoadServerDefinitions() {
  s_OPT_Table* const table = g_OPT_MpSettings.Get(0);
  table->Release();
  table->LoadDefinitions(MP_SETTINGS_FILE);
  table->RegisterCommands();
}

void SendToRemoteClients(u32 parts) {
  for (size_t i = 0; i < GNT_main.server->clients.size(); i++) {
    const s_GNT_SrvClient& client = *GNT_main.server->clients[i];
    if (!client.local && !GNT_main.server->IsClientNotReady(client.id)) GNT_main.server->SendMapStart(client.id, parts);
  }
}

// Answers what was told.
std::string LeaveOut(const std::string& map, const std::string& why) {
  const std::string told = FMT_Text("The map %s is left out: %s", map, why);
  CNS_AddTxt("%s", told);
  LG(LOG_ERROR, "%s", told);
  return told;
}

bool HasScene(const s_GM_MP_Map& map) {
  GAM_SwitchLevelBF(map.archive.empty() ? nullptr : map.archive.c_str());
  return BF_FileExist(map.level.c_str());
}

// Without it there are no sides: nobody could enter.
bool HasModeScript() {
  if (GNT_IsReplaying()) return true;
  const std::string flaw = c_GM_MP_ModeScript::FindFlaw(GM_MP_running.GetMode()->script);
  if (flaw.empty()) return true;
  GAM_failed_start = {GAM_GetLevelTitle(GM_MP_running.GetMap()->level), flaw};
  return false;
}

// Whoever hosts reads why none of his maps is played: those that fit into a box, the console has them all.
void TellLeftOut(const std::vector<std::string>& left_out) {
  constexpr size_t MOST = 3;
  std::vector<std::string> told;  // a map in several modes is told once
  for (const std::string& line : left_out)
    if (told.size() < MOST && !std::ranges::count(told, line)) told.push_back(line);
  GAM_failed_start = {WTXT_Get(TXT_HOST_GAME), ""};
  for (const std::string& line : told) GAM_failed_start.why += (&line == told.data() ? "" : "\n") + line;
}

void EndResults() {
  if (GNT_main.client) GNT_main.client->results.on = false;
}

// The mode's script begins anew. Answers what it shows then, or nothing if it refuses a round.
std::optional<c_GM_hud> RestartMode(bool round) {
  const c_GNT_Delivery told_afterwards;  // guests empty their screens as they begin anew
  const c_GM_hud of_last_round = GM_hud;
  GM_hud.LevelReset();                                 // before the script shows something, as on all other machines
  GM_hud.radar.next_id = of_last_round.radar.next_id;  // scripts that end may still take their signs away
  if (!round) {
    GNT_main.stats->EndGame();  // while the scores still stand
    GM_MP_main.mode_script._Call_RestartMap();
    return GM_hud;
  }
  if (GM_MP_main.mode_script._Call_RestartRound()) return GM_hud;
  const auto reasons = std::exchange(GM_hud.state_texts, {});
  GM_hud = of_last_round;
  GM_hud.watched = {};  // may have gone meanwhile
  GM_hud.state_texts.insert(GM_hud.state_texts.end(), reasons.begin(), reasons.end());
  return {};
}

// What a restart takes away from a level: traces, loose objects, everything that scripts made.
void ReleaseForRestart() {
  GM_weapons.ForgetTraces();
  GM_weapons.ForgetPendingExplosions();
  GNT_tesmor.ResetAll();
  GAM_script_helpers.Release();
  GAM_OBJSCR_ReleaseScene();
  GNT_tesmor.ResetAll();  // once more: scripts have heard of their end since
  GAM_inserted_objects.Clear(false);
  GAM_obj_events.Release();
  GM_MP_main.airstrike.ClearActive();
  GM_level.ReleaseDestructibles();
  GM_level.InitDestructibles();
}

// Builds what the level needs to begin again.
void BuildAfterRestart() {
  GM_level.ForgetEndedScripts();
  SC_EndLoopsOfEndedScripts();
  COM_PtcExt_ForgetEndedScripts();
  COM_FLRs_ForgetEndedScripts();
  COM_ExLights_ForgetEndedScripts();
  GM_MP_map_info.ForgetEndedScripts();
  SCR_BeginLevel();
  GM_items.RemoveTemporary();
  GAM_OBJSCR_BindScene(false);
  GAM_script_helpers.Init(ED_ent_list.root_nod);
  GNT_tesmor.UpdateVehiclePointersAfterMapRestart();
  GNT_doors.ResetForRestart();  // in the first round, too, scripts begin before there are doors
  GAM_StartPhysicsObjects(false);
  GM_level.SyncSoundPortals(ED_ent_list.root_nod);  // the panes are whole again
}

}  // namespace

// ---- server ----

void c_GM_Manager::StartMpServer(s_GM_ServerStart* start) {
  mode = GM_MODE_SERVER;
  server_runs = false;
  dedicated = start->dedicated;
  rotation = start->rotation;
  server_settings = std::move(start->settings);
}

void c_GM_Manager::MpSrv_Tick() {
  if (!server_runs)
    StartServer();
  else if (map_request.wanted)
    ChangeMap();
  else if (std::exchange(new_round_wanted, false))
    MpSrv_Restart(true);
}

void c_GM_Manager::StartServer() {
  LoadServerDefinitions();
  g_OPT_MpSettings.Get(0)->CopyFrom(server_settings->settings);
  GM_MP_ReadHasRanks();
  const s_GNT_ServerStart start = {dedicated, server_settings.get()};
  if (!GNT_main.InitMpServer(&start)) {
    COM_message("GNT_main.InitMpServer() failed");
    mode = GM_MODE_IDLE;
    return;
  }
  server_runs = true;
  if (!StartMapOfRotation()) return;
  GNT_main.PreloadClasses();
  if (!dedicated) GNT_main.client->CreateLocalPlayer();
}

// The running entry, or the next one whose map can be played. False: there is none, which ends the server.
bool c_GM_Manager::StartMapOfRotation() {
  const u32 entries = static_cast<u32>(server_settings->rotation.size());
  std::vector<std::string> left_out;
  for (u32 tried = 0; tried < entries; tried++, rotation = (rotation + 1) % entries) {
    s_GM_MP_Map* map = nullptr;
    u32 mode_index = 0;
    const s_GM_MP_RotationEntry& entry = server_settings->rotation[rotation];
    if (entry.hangs) {
      left_out.push_back(FMT_Text("The map %s is left out: its script never comes to an end", entry.map_name));
      continue;
    }
    if (!server_settings->GetRotationMap(rotation, &map, &mode_index)) {
      left_out.push_back(
          LeaveOut(entry.map_name, FMT_Text("it can't be read any more, or has lost its mode %s", entry.mode_name)));
      continue;
    }
    if (!HasScene(*map)) {
      left_out.push_back(LeaveOut(map->name, FMT_Text("its scene %s is missing", map->level)));
      continue;
    }
    const std::string &mode_name = map->modes[mode_index].name, &wanted = server_settings->rotation[rotation].mode_name;
    if (mode_name != wanted)
      GNT_TellOwner(FMT_Text("%s has no mode %s any more: it is played as %s", map->name, wanted, mode_name));
    GM_MP_running.Set(map, mode_index, map->GetSceneNumber());
    GNT_LogEvent("map: %s, %s", map->name, mode_name);
    if (StartMap()) {
      if (GM_MP_running.GetSceneNumber())
        CNS_AddTxt("Only who has the same %s can join; --pack makes a map that all get", map->level);
      return true;
    }
    if (GNT_main.GetNetError()) return false;
    left_out.push_back(LeaveOut(map->name, GAM_failed_start.why));
  }
  TellLeftOut(left_out);
  GNT_main.SetNetError(GNT_ERR_NO_MAP, 0);
  return false;
}

bool c_GM_Manager::StartMap() {
  if (!StartLevelOfMap()) return false;
  GNT_main.server->listeners->FillAll();
  return true;
}

void c_GM_Manager::OnGroundBuilt() const {
  if (!GNT_game.IsMpServer()) return;
  if (GNT_main.server->map_is_changing) SendToRemoteClients(GNT_START_MAP);
  GNT_main.StartStatsGame();
}

// Servers and clients start the level alike, but for one's own changes to it: those of the server count, and none where
// a user map is played.
bool c_GM_Manager::StartLevelOfMap() {
  const s_GM_MP_Map& map = *GM_MP_running.GetMap();
  const std::string level = map.level;
  GAM_SwitchLevelBF(map.archive.empty() ? nullptr : map.archive.c_str());
  const bool has_own_changes = GNT_game.IsMpServer() && map.archive.empty();
  if (!has_own_changes && !map.ReadSceneOf(GM_MP_running.GetSceneNumber()) && !GNT_IsReplaying()) {
    GNT_main.SetNetError(GNT_ERR_OTHER_SCENE, 0);
    return false;
  }
  if (!HasModeScript() || !ED_SCN_Init(level.c_str(), false, false)) return false;
  I3D_driver->SetCaption(GAM_GetAppWindowName());
  MpSrv_InitModeSettings();
  return true;
}

// A map of the rotation is gone to, also one that has lost its place; any other that is installed takes the running
// entry's.
void c_GM_Manager::ChangeMap() {
  const auto request = std::exchange(map_request, {});
  if (request.anew) return MpSrv_NextMap(true);
  const u32 entries = static_cast<u32>(server_settings->rotation.size());
  if (request.map.empty()) {
    if (entries > 1) return MpSrv_NextMap(false);
    MpSrv_Restart(false);
    if (!map_request.anew) map_request = {};  // scripts that have heard of its end have no say in what follows
    return;
  }
  const auto is_wanted = [&](const s_GM_MP_RotationEntry& entry) {
    return entry.map_name == request.map && (request.mode.empty() || entry.mode_name == request.mode);
  };
  for (u32 i = 0; i < entries; i++) {
    if (!is_wanted(server_settings->rotation[i])) continue;
    rotation = i;
    server_settings->rotation[i].hangs = false;  // whoever wants it may have mended it
    return MpSrv_NextMap(true);
  }
  // If it can't be played, the map whose place it takes goes on.
  std::vector<s_GM_MP_RotationEntry>& all = server_settings->rotation;
  const auto lost = std::ranges::find_if(all, is_wanted, &s_GM_MP_RotationEntry::GetOwn);
  const bool comes_back = lost != all.end();
  if (comes_back) rotation = static_cast<u32>(lost - all.begin());
  const u32 wanted = rotation;
  all.insert(all.begin() + wanted, s_GM_MP_RotationEntry(comes_back ? lost->GetOwn() : all[wanted]));
  if (comes_back) all[wanted].hangs = false;
  const bool is_there =
      comes_back || server_settings->SetRotationEntry(wanted, request.map.c_str(), request.mode.c_str());
  if (is_there) MpSrv_NextMap(true);
  const u32 other = rotation == wanted ? wanted + 1 : wanted;
  if (is_there && other != wanted) all[wanted].TakePlaceOf(std::move(all[other]));
  all.erase(all.begin() + other);
  if (rotation > other) rotation--;
}

void c_GM_Manager::MpSrv_RequestMapChange(const char* map, const char* new_mode) {
  map_request = {true, map ? map : "", new_mode ? new_mode : ""};
}

void c_GM_Manager::MpSrv_NextMap(bool keep_index) {
  EndResults();
  GNT_main.stats->EndGame();
  GNT_main.server->map_is_changing = true;
  GAM_ReleaseAfterLevel(true);
  map_request = {};  // its script, which has heard of its end, has no say in what follows
  GNT_SendToClients(GNT_Others(), SRV_RELEASEFORNEXTMAP);
  GAM_SwitchLevelBF(nullptr);
  GAM_BuildMpLists();  // one that was packed anew may have other modes
  const size_t entries = server_settings->rotation.size();
  if (!keep_index && entries) rotation = (rotation + 1) % static_cast<u32>(entries);
  const bool started = StartMapOfRotation();
  if (started) {
    if (!dedicated) GNT_main.client->CreateLocalPlayer();
    SendToRemoteClients(GNT_START_STATE);
  }
  GNT_main.server->map_is_changing = false;
  GM_hud.ReleasePlayerListPanel();
  if (started) GNT_main.PreloadClasses();
}

bool c_GM_Manager::MpSrv_LeaveHangingMap(const std::string& place) {
  std::vector<s_GM_MP_RotationEntry>& entries = server_settings->rotation;
  LeaveOut(entries[rotation].map_name, FMT_Text("its script never comes to an end at %s", place));
  entries[rotation].hangs = true;
  const bool was_wish = entries[rotation].GiveBackPlace();
  const bool is_wish = !map_request.map.empty();
  const bool goes_on = is_wish || dedicated || !std::ranges::all_of(entries, &s_GM_MP_RotationEntry::hangs);
  if (is_wish) {
    ChangeMap();
  } else if (goes_on) {
    map_request = {};  // whoever wants the next map or a restart gets this one
    MpSrv_NextMap(was_wish);
  }
  return goes_on;
}

void c_GM_Manager::MpSrv_InitModeSettings() {
  const s_GM_MP_MapMode* const map_mode = GM_MP_running.GetMode();
  if (!map_mode) return;
  s_OPT_Table* const settings = g_OPT_MpSettings.Get(1);
  c_GM_MP_ModeScript& script = GM_MP_main.mode_script;
  script.Open(map_mode->script.c_str());
  settings->Release();
  script._Call_FillModeSettings(settings);
  if (GNT_game.IsServer() && server_settings && rotation < server_settings->rotation.size())
    settings->CopyFrom(*server_settings->GetRotationSettings(rotation));
  settings->RegisterCommands();
  script._Call_Init();
}

bool c_GM_Manager::MpSrv_Restart(bool round) {
  c_GNT_srvmain* const server = GNT_main.server.get();
  if (!server) return false;
  if (round && SCR_Current()) {  // begins once the scripts of this one don't run any more
    new_round_wanted = true;
    return true;
  }
  // It has been saved or packed anew since: everybody reads it once more.
  const s_GM_MP_Map* const running = GM_MP_running.GetMap();
  if (!round && running &&
      (running->GetSceneNumber() != GM_MP_running.GetSceneNumber() || BF_IsReplaced(running->archive.c_str()))) {
    map_request = {.wanted = true, .anew = true};
    return true;
  }
  GAM_inserted_objects.BeginRound();
  const std::optional<c_GM_hud> of_new_round = RestartMode(round);
  if (!of_new_round) return new_round_wanted = false;
  EndResults();
  GNT_main.client->ReceiveMessages();  // of the last deaths: what fell then would be taken from the next lives
  server->DerespawnAllPlayers();
  if (!round) {
    GM_MP_voting.OnMapRestart();
    server->ResetScores(SCORES);
    GNT_main.client->ResetPlayerScores(SCORES);
    if (const s_GM_MP_Map* const map = GM_MP_running.GetMap()) GNT_LogEvent("map, started anew: %s", map->name);
  }
  server->Send(server->Others(), SRV_RESTART_PRE);
  ReleaseForRestart();
  GM_PL_scripts.Restart();
  server->RemovePeopleOfEndedScripts();
  GNT_main.client->ReceiveMessages();    // of who leaves: other machines read that before they begin anew
  GM_hud = *of_new_round;                // without what the last one has still shown
  const c_GNT_Delivery told_afterwards;  // whatever follows comes behind what the mode has told
  // Before what scripts make and tell now, or it would be lost there.
  server->Send(server->Others(), SRV_RESTART, s_MSG_Byte{static_cast<u8>(round)});
  BuildAfterRestart();
  GM_MP_map_info.SendObjectives(server->Others());
  server->CancelPressFire();
  GNT_main.client->local.SetPressFire(0);
  GM_MP_main.SendSynchs(true);
  server->AskForRespawns();
  GM_MP_main.SendSynchs(false);   // what the mode has changed meanwhile: before what it has told of it
  c_GNT_Delivery::SendAnswers();  // before what its next tick tells
  new_round_wanted = false;  // a wish made meanwhile would come true in every frame
  if (!round) GNT_main.StartStatsGame();
  return true;
}

// ---- client ----

void c_GM_Manager::StartJoin(const s_GNT_JoinRecord* record, c_GM_JoinProgress* progress) {
  const s_GNT_JoinRecord wanted = *record;
  EndGame();  // also an earlier join
  GAM_state = GAM_STATE_GAME;
  mode = GM_MODE_CLIENT;
  join = std::make_unique<s_GNT_JoinRecord>(wanted);
  GNT_ScrambleText(wanted.password, join->password);
  if (progress) join_progress = {progress, [](c_GM_JoinProgress* shown) { shown->Release(); }};
  joined_by_command_line = !progress;
}

void GAM_CmdLineJoin(u32 ip, u32 port, const char* password) {
  s_GNT_JoinRecord record;
  record.address = {NET_ADR_IPV4, ip, port};
  FMT_8(record.password, sizeof record.password, "%s", password ? password : "");
  GM_manager.StartJoin(&record, nullptr);
}

void c_GM_Manager::MpCln_Tick() {
  constexpr u32 TEXT_FAILED = 3230;
  if (client_state == GM_CLN_CONNECTING && GNT_game.client_id) client_state = GM_CLN_JOINED;
  if (client_state != GM_CLN_START) return;
  LoadServerDefinitions();
  if (GNT_main.StartClient(join.get())) {
    client_state = GM_CLN_CONNECTING;
    return;
  }
  COM_message("Cln join failed");
  FinishJoinProgress(WTXT_Get(TEXT_FAILED));
}

void c_GM_Manager::FinishJoinProgress(const char16_t* text) {
  if (const auto progress = std::exchange(join_progress, nullptr)) progress->SetText(text);
}

bool c_GM_Manager::PlayReplay(s_GNET_Film film) {
  EndGame();
  GNT_game.SetWeaponsPickup(0, 2);
  GM_menus.CloseMain();
  GM_menus.CloseLimbo();
  LoadServerDefinitions();
  if (!GNT_main.StartClient(nullptr)) {
    COM_message("Cln join failed");
    EndGame();
    return false;
  }
  mode = GM_MODE_CLIENT;
  client_state = GM_CLN_PLAYING;
  GAM_state = GAM_STATE_GAME;
  GNT_main.client->replay->Play(std::move(film));
  return true;
}

bool c_GM_Manager::CanSwitchSpectatorTarget() const {
  const c_GNT_player* const player = GNT_players->GetLocalNetPlayer();
  const bool dead =
      player && player->info.side < 2 && player->character && player->character->GetPhase() == e_GM_pl_phase::dead;
  return GAM_options.GetViewMode() == GAM_VIEW_SPECTATOR && GAM_options.spectator_hold < 0 &&
         GNT_game.IsMultiplayer() && !GNT_main.client->results.on && dead && !GM_hud.IsCommandMenuOpen() &&
         !GM_MP_chat_line.IsOpen();
}

// ---- what the server announces ----

void c_GM_Manager::OnReleaseForNextMap() {
  if (GNT_main.client) GNT_main.client->ClearForNextMap();
  GAM_ReleaseAfterLevel(true);
  GAM_SwitchLevelBF(nullptr);  // a newer one may be on its way
}

void c_GM_Manager::OnRestartNotice() {
  GNT_main.restart_pending = true;
  ReleaseForRestart();
  GM_hud.LevelReset();
}

void c_GM_Manager::OnRestart(bool round) {
  EndResults();
  GM_hud.LevelReset();
  GAM_inserted_objects.BeginRound();
  if (round)
    GM_MP_main.mode_script._Call_RestartRound();
  else if (GNT_game.IsRunning())
    GNT_main.client->ResetPlayerScores(SCORES);
  BuildAfterRestart();
  if (!round) {
    GM_MP_main.mode_script._Call_RestartMap();
    GM_MP_voting.OnMapRestart();
  }
  if (GNT_main.client) GNT_main.client->local.SetPressFire(0);
  GNT_main.restart_pending = false;
}

bool c_GM_Manager::OnLoadMap() {
  if (client_state != GM_CLN_PLAYING)
    GM_menus.CloseMain();  // later maps leave him his options, as they do whoever hosts
  if (!StartLevelOfMap()) return false;
  GM_hud.ReleasePlayerListPanel();
  return true;
}

void c_GM_Manager::OnLoadFinished() {
  constexpr u32 DOOR_DELAY = 100;  // updates until a door of the server's is looked at once more
  GM_level.SyncSoundPortals(ED_ent_list.root_nod);
  GM_MP_ReadHasRanks();
  GNT_main.PreloadClasses();  // else the first of each class would hold up the game
  client_state = GM_CLN_PLAYING;
  GNT_main.client->CreateLocalPlayer();
  for (c_GNT_Door& door : GNT_doors.doors) door.wake_countdown = DOOR_DELAY;
}

void c_GM_Manager::OpenLimbo(u32 page) {
  c_GM_CommonMenu* const open = GM_menus.Get(GM_SLOT_LIMBO);  // whoever hosts is answered before it closes
  if (!open || open->GetResult() != GMENU_RUNNING) GM_menus.OpenLimbo(page, 0);
}
void c_GM_Manager::OnSidesLocked() { GMENU_UpdateLimboLocks(GM_menus.Get(GM_SLOT_LIMBO)); }

void c_GM_Manager::OnLocalPlayerCreated() {
  constexpr u32 NOTHING_CHOSEN = 5;
  // In place of one that an early Esc has opened: that one would have him watch.
  if (mode == GM_MODE_SERVER || mode == GM_MODE_CLIENT) GM_menus.OpenLimbo(NOTHING_CHOSEN, 0);
}
