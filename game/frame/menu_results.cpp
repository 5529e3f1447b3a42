#include "game/frame/menu_results.h"

#include "engine/core/loader.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/core/texts.h"
#include "engine/desktop/choosers.h"
#include "engine/desktop/loop.h"
#include "engine/input/input.h"
#include "game/core/frame_time.h"
#include "game/core/play_rules.h"
#include "game/core/run.h"
#include "game/core/settings/profiles.h"
#include "game/frame/manager.h"
#include "game/frame/menu_slots.h"
#include "game/frame/quick_save.h"
#include "game/frame/save_and_load.h"
#include "game/gui/texts.h"
#include "game/level/save_format.h"
#include "game/menus/screens.h"
#include "game/net/core/network_game.h"

namespace {

// Closes the screen whose result was read, not one that its result has opened meanwhile.
void CloseScreen(e_GM_MenuSlot slot, const c_GM_CommonMenu* menu) {
  if (GM_menus.Get(slot) == menu) GM_menus.Close(slot);
  INP_ClearAllDevices();
  INP_Clear();
}

template <class T>
T GetData(c_GM_CommonMenu* menu) {
  T data;
  menu->GetData(static_cast<u32>(menu->GetResult()), &data, sizeof data);
  return data;
}

// ---- results of the main menu ----
// The records' pointers die with the menu, so each takes what it needs first.

void StartSingleMission(c_GM_CommonMenu* menu) {
  const auto data = GetData<s_GMENU_ResSingle>(menu);
  if (!data.campaign) return;
  GM_rules.difficulty = data.difficulty;
  GM_manager.StartCampaign(*data.campaign, data.level, true);
  GM_manager.weapon_choice = {data.weapon[0], data.weapon[1]};
}

void StartNewCampaign(c_GM_CommonMenu* menu) {
  const auto data = GetData<s_GMENU_ResNew>(menu);
  if (!data.campaign) return;
  GM_rules.difficulty = data.difficulty;
  GM_manager.StartCampaign(*data.campaign, 0, false);
}

// What ran before still runs, unless the level had begun to change.
void Load(const std::string& path) {
  if (GAM_SAV_Load(path.c_str())) return;
  const bool runs = GAM_IsGameMode();
  if (!runs && GM_run.ends_in_editor) return;  // which shows what went wrong
  GM_menus.OpenMain(runs ? GMENU_MAIN_PAUSE : GMENU_MAIN_FRONT, 0, WTXT_Get(TXT_LOAD_GAME), WTXT_Get(TXT_DAMAGED_SAVE));
}

void LoadSave(c_GM_CommonMenu* menu) {
  const auto data = GetData<s_GMENU_ResLoad>(menu);
  const s_GM_CampaignSave* const save = data.campaign ? data.campaign->GetSave(data.save) : nullptr;
  if (!save) return CloseScreen(GM_SLOT_MAIN, menu);
  const std::string path = data.campaign->GetSaveFolder() + save->file;
  CloseScreen(GM_SLOT_MAIN, menu);
  Load(path);
}

// The level that the present run has reached, unless `save` is about it. False: the save is the way on. That of a
// mission which the campaign has lost leads nowhere.
bool StartReachedLevel(const c_GM_Campaign& campaign, const s_GM_CampaignSave* save) {
  u32 difficulty = campaign.ReadRun().difficulty, index = 0;
  const u32 reached = campaign.ReadProgress(GM_PROGRESS_PRESENT, &difficulty);
  const s_GM_CampaignLevel* const level = campaign.FindLevel(reached, &index);
  const s_GM_CampaignLevel* const saved =
      save ? campaign.FindLevelOfFile(save->level.c_str(), save->run.position) : nullptr;
  if (saved && (!reached || saved == level)) return false;
  GM_rules.difficulty = difficulty;
  GM_manager.StartCampaign(campaign, index, false);
  return true;
}

void ContinueCampaign(c_GM_CommonMenu* menu) {
  const auto data = GetData<s_GMENU_ResContinue>(menu);
  if (!data.campaign) return CloseScreen(GM_SLOT_MAIN, menu);
  const s_GM_CampaignSave* const save = data.campaign->GetNewestOfRun();
  const std::string path = save ? data.campaign->GetSaveFolder() + save->file : "";
  const bool started = StartReachedLevel(*data.campaign, save);
  CloseScreen(GM_SLOT_MAIN, menu);
  if (!started && save) Load(path);
}

// The menu stays open and gets the control that the player presses next. What he still holds does not count.
void BindControl(c_GM_CommonMenu* menu) {
  s_INP_UniControl control;
  const bool pressed = INP_UC_SetAsync(&control);
  if (!GM_menus.captures_key) {
    if (pressed)
      INP_ClearAllDevices();
    else
      GM_menus.captures_key = true;
    return;
  }
  if (!pressed) return;
  const s_GMENU_BoundControl bound = {.device = control.device, .key = control.code};
  menu->SetData(GMENU_BINDCONTROL, &bound, sizeof bound);
  GM_menus.captures_key = false;
  INP_ClearAllDevices();
}

void HostServer(c_GM_CommonMenu* menu) {
  const auto data = GetData<s_GMENU_ResHost>(menu);
  COM_LDR_Begin(0.02f);
  for (int i = 0; i < 3; i++) COM_LDR_Render();
  GM_manager.EndGame();
  GM_menus.Forget(GM_SLOT_MAIN);  // the server's start destroys the menu, and ticks the manager
  if (data.settings && GM_manager.StartDedicatedFromMenu(data.settings, menu, false)) return;
  COM_message("Host server init error");
  COM_LDR_Kill();
  GM_menus.OpenMain(GMENU_MAIN_FRONT);
}

void OpenWebPage(c_GM_CommonMenu* menu) {
  const auto data = GetData<s_GMENU_ResWeb>(menu);
  if (!data.text) return;
  ShellExecuteA("open", (std::string("http://") + data.text).c_str(), 3);
  PostQuitMessage();
}

// A game that did not start must not leave the player before an empty screen.
void ReopenWithoutGame() {
  const bool starts = GM_manager.mode == GM_MODE_SINGLE && GM_manager.state == GM_SP_START;
  if (!starts && !GAM_IsGameMode() && !GM_menus.IsAnyOpen()) GM_menus.OpenMain(GMENU_MAIN_FRONT);
}

void HandleMain(c_GM_CommonMenu* menu) {
  switch (menu->GetResult()) {
    case GMENU_BINDCONTROL:
      return BindControl(menu);
    case GMENU_HOST:
      return HostServer(menu);
    case GMENU_SINGLE:
      StartSingleMission(menu);
      CloseScreen(GM_SLOT_MAIN, menu);
      return ReopenWithoutGame();
    case GMENU_LOADSAVE:
      LoadSave(menu);
      return ReopenWithoutGame();
    case GMENU_NEWCAMPAIGN:
      StartNewCampaign(menu);
      CloseScreen(GM_SLOT_MAIN, menu);
      return ReopenWithoutGame();
    case GMENU_CONTINUE:
      ContinueCampaign(menu);
      return ReopenWithoutGame();
    case GMENU_RESUME:
      INP_ClearKey(KEY_ESCAPE);
      break;
    case GMENU_SAVE:
      GAM_QuickSave(true);
      break;
    case GMENU_RESTART:
      CloseScreen(GM_SLOT_MAIN, menu);
      return GM_manager.RestartMission();
    case GMENU_QUIT:
      PostQuitMessage();
      break;
    case GMENU_DISCONNECT:
      GNT_main.SetNetError(GNT_ERR_LEFT, 0);
      break;
    case GMENU_WEB:
      OpenWebPage(menu);
      break;
    default:
      break;
  }
  CloseScreen(GM_SLOT_MAIN, menu);
}

void HandleLimbo(c_GM_CommonMenu* menu) {
  constexpr int WANTS_MAIN = 2;
  const int result = menu->GetResult();
  CloseScreen(GM_SLOT_LIMBO, menu);
  if (result == WANTS_MAIN) return GM_menus.OpenMain(GMENU_MAIN_NETGAME);
  // Open since the last map. What he has typed into his options stays there.
  if (GMENU_IsUntouched(GM_menus.Get(GM_SLOT_MAIN))) GM_menus.CloseMain();
}

void HandleProfiles(c_GM_CommonMenu* menu) {
  constexpr int CHOSEN = 2, LEAVES = 3;
  const int result = menu->GetResult();
  CloseScreen(GM_SLOT_PROFILES, menu);
  GAM_Manager_InitProfileFolder();  // looking at profiles has moved it
  if (result == CHOSEN) GAM_MainMenu_Init(GMENU_MAIN_FRONT);
  if (result == LEAVES) PostQuitMessage();
}

}  // namespace

void GM_HandleMenuResult(e_GM_MenuSlot slot, c_GM_CommonMenu* menu) {
  switch (slot) {
    case GM_SLOT_LIMBO:
      return HandleLimbo(menu);
    case GM_SLOT_MAIN:
      return HandleMain(menu);
    case GM_SLOT_PROFILES:
      return HandleProfiles(menu);
    default:
      return CloseScreen(slot, menu);
  }
}
