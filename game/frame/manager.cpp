#include "game/frame/manager.h"

#include <algorithm>
#include <utility>

#include "base/clock.h"
#include "engine/core/loader.h"
#include "engine/core/messages.h"
#include "engine/core/texts.h"
#include "engine/core/utf8.h"
#include "engine/desktop/choosers.h"
#include "engine/desktop/loop.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"
#include "engine/render/i3d_driver.h"
#include "engine/script/script.h"
#include "engine/sound/players.h"
#include "engine/sound/sounds.h"
#include "game/core/frame_time.h"
#include "game/core/level_folder.h"
#include "game/core/play_rules.h"
#include "game/core/running_game.h"
#include "game/core/script/sc_records.h"
#include "game/core/settings/known_settings.h"
#include "game/editor/selection/selection_properties.h"
#include "game/frame/cursor.h"
#include "game/frame/level_start.h"
#include "game/frame/menu_slots.h"
#include "game/frame/net_failure.h"
#include "game/frame/quick_save.h"
#include "game/gui/texts.h"
#include "game/level/level_script.h"
#include "game/level/physics/level_archive.h"
#include "game/level/save_format.h"
#include "game/menus/options/applied.h"
#include "game/menus/screens.h"
#include "game/menus/single/campaigns.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/rules.h"
#include "game/net/rules/server_settings.h"
#include "game/net/rules/upload.h"
#include "game/scene/entity_list.h"
#include "game/scene/scenes.h"
#include "game/weapons/items.h"
#include "game/weapons/weapon_system.h"

c_GM_Manager GM_manager;

s_GM_ServerStart::s_GM_ServerStart() = default;
s_GM_ServerStart::~s_GM_ServerStart() = default;

c_GM_Manager::c_GM_Manager() { GM_flow = this; }
c_GM_Manager::~c_GM_Manager() = default;

bool c_GM_Manager::DoTick(float dt) {
  KeepSettings();
  if (GNT_game.dedicated) {
    if (GNT_main.GetNetError()) {
      CloseDedicatedServer();
      return false;
    }
  } else {
    ShockTick(dt);
    if (!GM_menus.IsAnyOpen()) ApplyTextureOptions();
    if (ReportNetError()) return false;
  }
  if (EndHangingLevel()) return false;
  if (mode == GM_MODE_SERVER)
    MpSrv_Tick();
  else if (mode == GM_MODE_CLIENT)
    MpCln_Tick();
  else if (mode == GM_MODE_SINGLE)
    DoTick_SP(dt);
  return false;
}

void c_GM_Manager::EndGame() {
  GAM_LeaveGame();     // the game's scripts may still write at their end
  GNT_main.Release();  // also a network game that has no level
  GAM_SwitchLevelBF(nullptr);
  GM_EndSpan(e_GM_Span::game);
  SCR_BeginLevel();                 // scripts that were stopped say nothing of the next game
  COM_SndExt_PlayerFade_All(0, 1);  // the menu is heard, also after a mission that was lost or did not start
}

// Nobody sits in front of a dedicated server: what went wrong is told, then the program ends.
void c_GM_Manager::CloseDedicatedServer() {
  const u32 error = GNT_main.GetNetError();
  std::string why = FMT_Text("%s (%d)", GNT_GetNetErrorText(error), error);
  if (error == GNT_ERR_NO_MAP && !GAM_failed_start.why.empty()) why += "\n" + GAM_failed_start.why;
  EndGame();
  MessageBox(I3D_driver->MainWindow(), why.c_str(), "Server closed", MB_OK | MB_ICONERROR);
  PostQuitMessage();
}

void c_GM_Manager::SetShockTime(float seconds) { shock_time = std::max(shock_time, seconds); }

void c_GM_Manager::ShockTick(float dt) {
  shock_time = std::max(shock_time - dt, 0.0f);
  I3D_driver->SetScreenEffect(shock_time > 0 ? 0.035f : 0);
}

static std::string net_failure;
std::string GAM_TakeNetFailure() { return std::exchange(net_failure, {}); }
std::string GAM_WhyNoLevel() { return GAM_failed_start.why; }

// Whoever plays his scene finds there what keeps it from starting. A saved game may be of another one.
static void SelectFlaw(const s_GAM_FailedStart& failed) {
  if (!failed.entity || GM_run.kind != GM_RUN_TEST || failed.scene != GAM_loaded_file) return;
  ED_selection.DeselectAll();
  ED_selection.Select({failed.entity, nullptr});
}

// True: the game failed or did not start; it is over, and a box in the main menu or in the editor says why.
bool c_GM_Manager::ReportNetError() {
  constexpr u32 TEXT_TITLE = 3299;
  const u32 error = GNT_main.GetNetError(), detail = GNT_main.GetNetErrorDetail();
  if (!error) return false;
  // The editor first shows its scene again: there the designer sees what he reads about.
  const bool waits = error == GNT_ERR_NO_MAP && GM_run.kind == GM_RUN_TEST && GAM_state == GAM_STATE_EDITOR;
  if (waits && GAM_time.frame < GAM_failed_start.frame + 2) return true;
  u32 menu = 0;
  const char16_t* text = GNT_GetNetErrorUserText(error, detail, &menu);
  if (GNT_IsRefusal(error) && !joined_by_command_line) {  // the join page says it
    menu = GNT_MENU_NONE;
    text = nullptr;
  }
  if (error == GNT_ERR_NO_USER_MAP && GNT_uploads[0].cancelled) text = nullptr;  // the player did not want the map
  if (error == GNT_ERR_NO_USER_MAP && GNT_uploads[0].is_refused) text = WTXT_Get(TXT_MAP_NOT_KEPT);
  std::u16string shown = text ? text : u"", title = WTXT_Get(TEXT_TITLE);
  // Of a level that is there but does not start.
  const s_GAM_FailedStart failed = std::exchange(GAM_failed_start, {});
  if (error == GNT_ERR_NO_MAP && !failed.why.empty()) {
    title = failed.title;
    shown = TXT_FromUtf8(failed.why);
    SelectFlaw(failed);
  }
  net_failure = *GNT_GetNetErrorText(error) ? GNT_GetNetErrorText(error)
                                            : FMT_Text("Network error %d %s", error, TXT_ToUtf8(shown));
  EndGame();
  if (menu != GNT_MENU_NONE) {
    GM_menus.CloseMain();
    GM_menus.OpenMain(GMENU_MAIN_FRONT, menu, text ? title.c_str() : nullptr, text ? shown.c_str() : nullptr, detail);
  }
  if (!GM_run.ends_in_editor) ED_SCN_Empty();
  return true;
}

// Scripts that never come to an end are stopped. Nobody can win a level that has lost its own one: true, and it is
// over. A client stays: the server's next map may be better.
bool c_GM_Manager::EndHangingLevel() {
  std::string lost = SCR_AllStoppedAt();  // also where the level has no script of its own
  for (const u32 own : {GM_level_script.script, GM_MP_main.mode_script.script})
    if (lost.empty()) lost = SCR_StoppedAt(own);
  for (std::string place = SCR_TakeStopped(); !place.empty(); place = SCR_TakeStopped())
    COM_message("%s: this script never came to an end and was stopped", place);
  if (lost.empty() || mode == GM_MODE_CLIENT || mode == GM_MODE_IDLE) return false;
  if (mode == GM_MODE_SERVER && MpSrv_LeaveHangingMap(lost)) return true;
  const std::u16string title = GAM_GetLevelTitle(GAM_loaded_file);
  char16_t text[512];
  WTXT_Format(text, std::size(text), TXT_SCRIPT_HANGS, lost);
  EndGame();
  if (!GM_run.ends_in_editor) ED_SCN_Empty();
  GM_menus.OpenMain(GMENU_MAIN_FRONT, 0, title.c_str(), text);
  return true;
}

void c_GM_Manager::ApplyTextureOptions() {
  if (!g_OPT_VideoSettings.changed) return;
  GAM_OPT_ApplyVideo();  // the console changes them too
  if (OPT_Find("opt.gfx.texmanager")) {
    const bool wanted = OPT_GetInt("opt.gfx.texmanager") != 0;
    if (wanted != I3D_driver->TexManagerOn()) I3D_driver->SwitchTexManager(wanted);
  }
  constexpr s_OPT_NameOf<bool> HIGH[TEX_KINDS] = {"opt.gfx.texcharactershigh", "opt.gfx.texequipmenthigh",
                                                  "opt.gfx.texweaponshigh",    "opt.gfx.texmachineshigh",
                                                  "opt.gfx.texlightmapshigh",  "opt.gfx.texscenehigh"};
  s_I3D_TexQuality low;
  for (size_t i = 0; i < std::size(HIGH); i++) low.lowered[i] = !OPT_IsOn(HIGH[i]);
  I3D_driver->SetTexQuality(&low);
  g_OPT_VideoSettings.ClearChanged();
}

// ---- profile ----

const std::string& c_GM_Manager::GetProfileFolder() {
  if (profile_folder.empty()) profile_folder = "profiles\\default\\";
  return profile_folder;
}

void c_GM_Manager::SetProfileFolder(const char* folder) { profile_folder = std::string(folder) + "\\"; }

void c_GM_Manager::UpdateSettingAfterProfileChange() {
  const std::string& folder = GetProfileFolder();
  if (folder == applied_folder) return;
  SaveProfileSettings(applied_folder);
  // A new profile takes over what held so far.
  if (!applied_folder.empty() && !BF_FileExist((folder + "cfg\\gfx.ini").c_str()))
    GAM_OPT_TakeOverStored(applied_folder);
  applied_folder = folder;
  if (!g_OPT_VideoSettings.settings.empty()) {
    GAM_OPT_LoadProfileValues(folder);
    SaveProfileSettings(folder);
    ApplyTextureOptions();
  }
  GAM_OPT_ApplyStoredControls();
  RestartSound();
}

// What the console or the window has changed is kept soon: at the end it might undo what another program has changed.
void c_GM_Manager::KeepSettings() {
  const u64 now = clk::Now();
  if (now - settings_kept_at < clk::SECOND) return;
  settings_kept_at = now;
  SaveProfileSettings(applied_folder);
}

// Changes made on the console belong to the profile that was current then.
void c_GM_Manager::SaveProfileSettings(const std::string& folder) const {
  if (!folder.empty() && BF_FileExist((folder + "profile.ini").c_str())) GAM_OPT_SaveProfileValues(folder);
}

void c_GM_Manager::RestartSound() const {
  constexpr const char* WHERE = "c_GM_Manager::UpdateSettingAfterProfileChange()";
  s_SNDS_InitData data = {};
  if (!SNDS_GetInitData(&data)) return;
  s_GUI_OPT_AUDIO_Settings audio;
  GUI_OPT_AUDIO_GetSettings(&audio);
  if (!GUI_OPT_AUDIO_GetSNDSInitData(static_cast<int>(audio.quality), &data, nullptr))
    return COM_message("%s - sound settings failed", WHERE);
  if (!SNDS_Restart(&data)) COM_message("%s - sound restart failed", WHERE);
  if (!GAM_OPT_ApplyAudio(audio)) COM_message("%s - sound options failed", WHERE);
}

// ---- starts of single-player games ----

void c_GM_Manager::BeginMission() {
  constexpr i32 QUICK_SAVES[] = {-1, 10, 3, 0};  // by GM_rules.difficulty
  static_cast<s_GM_Mission&>(*this) = {};
  quick_saves_left = GAM_PlaysScene() ? -1 : QUICK_SAVES[std::min<u32>(GM_rules.difficulty, GM_REALISTIC)];
  GM_rules.quick_saves_enabled = true;
}

// A game that still runs goes on until the next tick.
void c_GM_Manager::BeginRun(const s_GM_Run& run, s_GM_ChosenCampaign chosen) {
  GAM_WriteDueSave();  // it belongs to that one
  static_cast<s_GM_ChosenCampaign&>(*this) = std::move(chosen);
  GM_run = run;
  BeginMission();
  new_game = true;
  mode = GM_MODE_SINGLE;
  state = GM_SP_START;
}

bool c_GM_Manager::StartCampaign(const char* definition, u32 start, bool single_mission) {
  c_GM_Campaign read;
  if (!read.Load(definition)) return false;
  StartCampaign(read, start, single_mission);
  return true;
}

void c_GM_Manager::StartCampaign(const c_GM_Campaign& shown, u32 start, bool single_mission) {
  s_GM_ChosenCampaign chosen{shown, start};
  s_GM_Run run = {single_mission ? GM_RUN_MISSION : GM_RUN_CAMPAIGN, chosen.campaign.definition, {}};
  if (!single_mission && start) run.begun = chosen.campaign.ReadRun().begun;  // it goes on
  if (run.begun == s_W_Time()) run.begun = GetMoment();
  BeginRun(run, std::move(chosen));
  if (single_mission) return;
  if (!start) campaign.DeleteProgress();
  if (campaign.ReadRun().begun != run.begun) progress_lost |= !campaign.BeginRun(GM_rules.difficulty, run.begun);
}

bool c_GM_Manager::PlayLevel(const std::string& file) {
  s_GM_ChosenCampaign chosen;
  if (!GMENU_FindMission(file, &chosen.campaign, &chosen.position)) chosen.campaign.BeOfScene(file);
  s_GM_Run run = {GM_RUN_LEVEL, chosen.campaign.definition, {}};
  run.begun = GetMoment();
  BeginRun(run, std::move(chosen));
  StartLevel();
  return GAM_state == GAM_STATE_GAME || GNT_main.GetNetError() == GNT_ERR_LEFT;
}
bool GAM_PlayLevel(const char* file) { return GM_manager.PlayLevel(file); }

void c_GM_Manager::PlayScene() {
  COM_LDR_Begin(0.02f);
  GAM_ShowLoadedLevel(GAM_loaded_file);
  COM_LDR_ShowLevelWallpaper(GAM_GetLevelSubDir());
  GAM_SetCursor();
  GM_weapons.ReloadChangedScripts();  // those of the level are loaded with it
  GM_items.ReloadChangedScripts();
  UTXT_Release();
  GM_run = s_GM_Run{GM_RUN_TEST, "", {}};
  campaign.BeOfScene(GAM_loaded_file);
  BeginMission();
  mode = GM_MODE_SINGLE;
  state = GM_SP_PLAYING;
  GAM_ChangeEditor_Game(false, true, 1, false);
  GNT_game.SetWeaponsPickup(0, 2);
}

void GAM_Manager_F8pressed() {
  const bool has_tool =
      GAM_state == GAM_STATE_ANIM_EDITOR || GAM_state == GAM_STATE_PARTICLE_EDITOR || GAM_state == GAM_STATE_SOUND_TEST;
  if (has_tool) return OSI_Set("F8 plays the scene once this tool is closed");
  if (GAM_state == GAM_STATE_EDITOR) return GM_manager.PlayScene();
  GM_menus.CloseMain();  // the game may have been paused
  GM_manager.EndGame();
}

void GAM_DBG_StartCampaign() {
  u32 position = 0;
  if (COM_WIN_ChangeDword(&position)) GM_manager.StartCampaign(GMENU_CAMPAIGN_FILES[0], position, false);
}
void GAM_VERSION_StartSingle() { GM_manager.StartCampaign("ini\\sp\\nvidia.txt", 0, true); }

bool c_GM_Manager::TakeWeaponChoice(u32* first, u32* second) {
  if ((!weapon_choice[0] && !weapon_choice[1]) || std::exchange(got_weapon_choice, true)) return false;
  *first = weapon_choice[0];
  *second = weapon_choice[1];
  return true;
}
