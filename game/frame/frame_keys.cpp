// Keys that work in every state: menus, console, free camera, profiler.
#include <algorithm>

#include "engine/console/console.h"
#include "engine/core/messages.h"
#include "engine/core/profiler.h"
#include "engine/desktop/windows.h"
#include "engine/input/input.h"
#include "engine/render/i3d_driver.h"
#include "game/characters/camera/camera.h"
#include "game/characters/hud/hud.h"
#include "game/core/frame_time.h"
#include "game/core/host_menu.h"
#include "game/core/module.h"
#include "game/core/movie.h"
#include "game/core/running_game.h"
#include "game/editor/frame_calls.h"
#include "game/frame/frame.h"
#include "game/frame/menu_slots.h"
#include "game/menus/screens.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/chat_line.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/upload.h"
#include "game/players/who_plays.h"
#include "game/scene/level_bitmap.h"

namespace {

// Reads the keys once per frame through GAM_DebugKeys, which offers them to their users in a fixed
// order. Escape goes to an open in-game console first, and otherwise to the menus and a running
// upload. An upload then ends the round, so camera speed, console, screenshot and profiler keys
// are left unread while it lasts.
constexpr u32 LIMBO_SIDES = 1, LIMBO_SPAWN = 0;

bool HasCharacter() {
  const c_GNT_player* const player = GNT_players->GetLocalNetPlayer();
  return player && player->character;
}

// Page and flags count only for opening; an open menu is closed whichever page it shows.
void ToggleLimbo(u32 page, u32 flags) {
  if (GM_menus.IsLimboOpen())
    GM_menus.CloseLimbo();
  else
    GM_menus.OpenLimbo(page, flags);
}

void OnEscape() {
  // The key press that skipped a film must not open a menu as well.
  if (GM_movie.WasJustSkipped()) return;
  if (GM_hud.IsCommandMenuOpen()) return GM_hud.CloseCommandMenu();
  if (!GNT_game.IsMultiplayer()) {
    if (GM_menus.IsMainOpen() || GM_movie.IsPlaying() || GAM_IsLevelLoading()) return;
    return GM_menus.OpenMain(GMENU_MAIN_PAUSE);
  }
  // Leaving a replay goes through the network error state instead of a menu.
  if (GNT_IsReplaying()) return void(GNT_main.SetNetError(GNT_ERR_LEFT, 0));
  // Who has no side yet, or is nobody on this map, has no other way out of the game.
  if (GNT_players->GetLocalNetPlayer() || (GM_MP_running.GetMap() && !GAM_IsLevelLoading()))
    ToggleLimbo(LIMBO_SIDES, 0);
}

void ReadLimboKey() {
  if (!GNT_game.IsMultiplayer() || GM_MP_chat_line.IsOpen() || !GNT_players->GetLocalNetPlayer()) return;
  // An open menu that keeps the keys to itself is not closed from here.
  if (GM_menus.IsLimboOpen() && !GM_menus.PassesKeys()) return;
  if (!INP_UC_GetStatusJustPressed(&GAM_controls.ctl[CTL_LIMBO_MENU])) return;
  if (HasCharacter())
    ToggleLimbo(LIMBO_SPAWN, GM_LIMBO_PASSES_KEYS);
  else
    ToggleLimbo(LIMBO_SIDES, 0);
}

// True: files are on their way, and the keys belong to them.
bool AnswerUpload(bool escape) {
  constexpr u32 YES = 2, NO = 1;
  u32 index = 0;
  if (!GNT_UPLOAD_FindActive(&index)) return false;
  if (escape) GNT_uploads[index].OnCancelKey(NO);
  if (INP_GetKeyJustPressed(KEY_ENTER)) GNT_uploads[index].OnCancelKey(YES);
  return true;
}

// A player's own keys are none of the developers': the left-handed walk with I.
bool DeveloperPresses(u32 key) {
  const auto is_it = [=](const s_INP_UniControl& c) { return c.device == INP_DEV_KEYBOARD && c.code == key; };
  // Bindings count only in the game state; in the editors a bound key still works for developers.
  const bool plays_with_it = GAM_state == GAM_STATE_GAME && std::ranges::any_of(GAM_controls.ctl, is_it);
  return !plays_with_it && INP_GetKeyJustPressed(key);
}

void ChangeCameraSpeed() {
  constexpr double FASTER = 1.5, SLOWER = 0.6666666666666666;
  const bool plus = DeveloperPresses(KEY_NUM_PLUS), minus = DeveloperPresses(KEY_NUM_MINUS);
  // Equal flags mean neither key or both, and leave the speed alone. The factors cancel out: 10
  // m/s becomes 15 and then 10 again.
  if (GAM_level_bitmap.shown || plus == minus) return;
  float& speed = GAM_free_camera.speed;
  speed = static_cast<float>(speed * (plus ? FASTER : SLOWER));
  OSI_Set("Camera speed: %4.2f m/s", speed);
}

void ToggleConsole(bool ctrl, bool shift) {
  // F12 counts only without Ctrl and Shift, the grave key with them too. Over a menu GAM_KeyDown
  // toggles on F12 and clears the devices, so the same press is not undone here.
  const bool other_key = INP_GetKeyJustPressed(KEY_F12) && !ctrl && !shift;
  if (GAM_state == GAM_STATE_EDITOR || (!INP_GetKeyJustPressed(KEY_GRAVE) && !other_key)) return;
  if (CNS_IsOpen())
    CNS_Close(false);
  else
    CNS_Open(true);
}

void AskForScreenshot() {
  s_WND* const window = I3D_driver->MainWindow();
  // The request is posted, not sent, so the host handles it from its message queue and not in the
  // middle of this frame.
  if (window && INP_UC_GetStatusJustPressed(&GAM_controls.ctl[CTL_SCREENSHOT]))
    PostMessage(window, WM_COMMAND, HOST_SCREENSHOT, 0);
}

void ReadProfilerKeys(bool ctrl, bool shift) {
  if (ctrl && DeveloperPresses(KEY_NUM_STAR)) return COM_PROF_Init();
  if (ctrl && DeveloperPresses(KEY_NUM_SLASH)) {
    // Measuring stops before the results are written to the file.
    COM_PROF_Stop();
    return COM_PROF_OutputResults("profile.txt");
  }
  if (DeveloperPresses(KEY_I)) ED_PROFILER_Keys(ctrl, shift);
}

}  // namespace

void GAM_DebugKeys() {
  const bool ctrl = INP_GetKey(KEY_LCTRL) || INP_GetKey(KEY_RCTRL);
  const bool shift = INP_GetKey(KEY_LSHIFT) || INP_GetKey(KEY_RSHIFT);
  bool escape = INP_GetKeyJustPressed(KEY_ESCAPE);
  if (escape && CNS_IsOpen() && CNS_IsIngame()) {  // the console lies on top of all else
    CNS_Close(false);
    // The console has used up this press, so neither OnEscape nor AnswerUpload may see it.
    escape = false;
  }
  if (escape) OnEscape();
  ReadLimboKey();
  if (AnswerUpload(escape)) return;
  ChangeCameraSpeed();
  ToggleConsole(ctrl, shift);
  AskForScreenshot();
  if (!GM_MP_chat_line.IsOpen()) ReadProfilerKeys(ctrl, shift);
}
