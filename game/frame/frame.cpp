// One frame: time, input, picture, simulation, menus.
#include "game/frame/frame.h"
#include "game/core/frame_time.h"

#include <algorithm>

#include "engine/console/console.h"
#include "engine/core/loader.h"
#include "engine/core/messages.h"
#include "engine/core/texts.h"
#include "engine/core/utf8.h"
#include "engine/files/placing.h"
#include "engine/input/input.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/scene_draw.h"
#include "engine/render/sectors.h"
#include "engine/script/script.h"
#include "engine/sound/players.h"
#include "game/characters/body/class_preview.h"
#include "game/characters/camera/camera.h"
#include "game/characters/first_person_hands.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/notices.h"
#include "game/core/measured.h"
#include "game/core/module.h"
#include "game/core/movie.h"
#include "game/core/retire.h"
#include "game/core/running_game.h"
#include "game/core/script/failures.h"
#include "game/core/settings/known_settings.h"
#include "game/core/view_modes.h"
#include "game/discovery/online/availability.h"
#include "game/discovery/server_info.h"
#include "game/editor/frame_calls.h"
#include "game/frame/manager.h"
#include "game/frame/menu_slots.h"
#include "game/frame/quick_save.h"
#include "game/frame/save_and_load.h"
#include "game/level/level_script.h"
#include "game/level/script_camera.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/dedicated_window.h"

namespace {

// Does game time pass although the host may not want a picture?
bool Advances(bool active) {
  return active || GNT_game.kind != GNT_KIND_SINGLE || GAM_state == GAM_STATE_EDITOR ||
         GAM_state == GAM_STATE_ANIM_EDITOR;
}

void ReadScreenSize() {
  GAM_screen_width = static_cast<float>(I3D_driver->ScreenWidth());
  GAM_screen_height = static_cast<float>(I3D_driver->ScreenHeight());
}

// ---- the first frames of a level ----

void ShowLevel() {
  GM_fpv.Render();
  GM_manager.scripts_load = false;
  I3D_driver->ShowScene(true);
}

// Else he would wonder why nobody is there.
void TellScriptFaults() {
  constexpr float SECONDS = 15;
  constexpr u32 WHITE = 0xFFFFFFFF;
  for (const std::string& fault : GAM_SCR_TakeFaults())
    GM_notices.AddMessage(HUD_LIST_MESSAGES, TXT_FromUtf8(fault).c_str(), SECONDS, WHITE);
}

void UpdateCamera() {
  GAM_Camera_Update(GAM_state == GAM_STATE_GAME ? GAM_time.dt : 0);
  COM_SPO_Update();
}

void StartLevelSounds() {
  COM_SndExt_PlayPlayers();
  COM_SndExt_PlayerFade_All(0.5f, 1);
  if (GNT_game.IsMpServer() && GNT_main.server->listeners) GNT_main.server->listeners->CreateIfMissing();
  GM_hud.ReleasePlayerListPanel();
  COM_LDR_End();
  GM_level_script.OnLevelShown();
  if (GAM_script_camera.active) UpdateCamera();  // a film has begun: its first picture is drawn now
  TellScriptFaults();
}

void TickLevelStart() {
  constexpr float STANDSTILL = 0.0001f;
  if (GAM_time.countdown) {
    if (!--GAM_time.countdown) GAM_time.frames_of_level = 0;
    GAM_time.dt = GAM_time.scenery_dt = std::min(GAM_time.dt, STANDSTILL);
    GAM_time.menu_dt = std::min(GAM_time.menu_dt, STANDSTILL);
    return;
  }
  GAM_time.frames_of_level++;
  // A saved fight waits until its player sees it.
  if (GAM_time.from_save && GAM_IsLevelLoading()) GAM_time.dt = std::min(GAM_time.dt, STANDSTILL);
  if (GAM_time.frames_of_level == GAM_FRAME_SCENE_SHOWN) ShowLevel();
  if (GAM_time.frames_of_level == GAM_FRAME_SOUND_STARTS) StartLevelSounds();
}

// ---- steps of a frame ----

void ReadInput(bool active) {
  if (GM_menus.IsAnyOpen() && !(active && GM_menus.PassesKeys())) return INP_ClearAllDevices();
  if (active) INP_Check(GAM_time.real_dt, CNS_IsOpen() && CNS_IsIngame() ? INP_MODE_CONSOLE : INP_MODE_GAME);
  if (GAM_IsLevelLoading()) INP_UC_Clear(&GAM_controls.ctl[CTL_FIRE]);  // a second click on "Start" is no shot
}

// A level that is loaded plays some frames unseen, until all in it stands where it belongs.
void CompleteLoader() {
  const u32 done =
      GAM_time.countdown ? GAM_START_COUNTDOWN - GAM_time.countdown : GAM_START_COUNTDOWN + GAM_time.frames_of_level;
  COM_LDR_Complete(static_cast<float>(done) / static_cast<float>(GAM_START_COUNTDOWN + GAM_FRAME_SCENE_SHOWN));
}

// Where no sky is, the game shows the colour of the fog: the driver paints it when it clears the depth alone.
void ClearScreen() {
  I3D_driver->Clear(0, 0, I3D_driver->ScreenWidth(), I3D_driver->ScreenHeight(),
                    GAM_state == GAM_STATE_GAME ? I3D_CLEAR_DEPTH : I3D_CLEAR_ALL,
                    GAM_state == GAM_STATE_EDITOR ? GAM_properties.ed_background : 0, 1);
}

void BeginPicture() {
  GAM_LoadAhead();
  GAM_FrameTime_FpsMeter();
}

void ShowFrameRate() {
  const I3D_CameraProp* const camera = REN_Get_REN_camera();
  const std::string text = FMT_Text("fps: %3.1f coord: %2.1f / %2.1f", GAM_time.fps, camera->pos.x, camera->pos.y);
  I3D_driver->Text(5, 15, 1, 1, 1, 0xFFFFFFFF, text.c_str());
}

// Behind a menu or a film only the characters go on, since others watch them. A dedicated server draws nothing either.
void DrawScene() {
  I3D_driver->Switch(true);
  const bool hidden = GM_menus.IsAnyOpen() || GM_movie.IsPlaying();
  if (!hidden && !GNT_game.dedicated) {
    GAM_Camera_TurnAhead();
    GAM_Render_DoTick();
    GAM_Camera_TurnBack();
  } else if (GNT_main.client && (hidden ? GNT_game.IsMultiplayer() : GAM_state == GAM_STATE_GAME)) {
    GAM_Measured(PROF_CHARACTERS_ARRANGEMENT, [] { GNT_main.client->UpdatePlayerVisibility(true); });
  }
  if (GAM_show_fps) ShowFrameRate();
}

void DrawConsole() {
  GAM_Measured(PROF_CONSOLE, [] { CNS_Render(GAM_time.real_dt); });
}

void DrawMovie() {
  GAM_Measured(PROF_VIDEO, [] {
    GM_movie.Render();  // also in the frame in which it ends, where nothing else is drawn
    if (!GM_movie.Tick(GAM_time.real_dt)) return;
    if (GNT_game.IsMultiplayer()) INP_ClearAllDevices();  // nobody steers a character that he doesn't see
  });
}

void EndPicture() {
  GAM_Measured(PROF_SCENE_ENDS, [] { I3D_driver->EndScene(); });
}

bool SimulateUnseen() {
  GAM_FrameTime_FpsMeter();
  if (GAM_IsLevelLoading()) UpdateCamera();  // minds, weather and radar would go by the last game's
  GAM_Simulation_DoTick();
  COM_LDR_TimeStep(GAM_time.dt);
  if (GAM_IsLevelLoading()) CompleteLoader();
  return false;
}

void TickMenus() {
  if (GAM_time.frames_of_level <= GAM_FRAME_SCENE_SHOWN) return;
  GM_menus.DoTick(GAM_time.menu_dt);
  GM_menus.Poll();
  if (CNS_IsOpen() && GM_menus.IsAnyOpen()) {  // over the menu
    DrawConsole();
    I3D_driver->EndScene();
  }
  GAM_PL_ClassPreview_Render();
}

void TellLostFiles() {
  for (const std::string& file : FS_TakeLost())
    COM_message("%s could not be written: the disk has refused it. What was there before stays.", file);
}

}  // namespace

bool GAM_IsLevelLoading() {
  return GAM_SAV_IsLoading() || GAM_time.countdown || GAM_time.frames_of_level <= GAM_FRAME_SCENE_SHOWN;
}

// The renderer reads textures a little ahead of their need.
void GAM_LoadAhead() {
  constexpr u32 SOON = 5;  // frames of the countdown
  if (!GNT_game.dedicated && GAM_time.countdown < SOON) I3D_driver->UpdateResources(true, false);
}

void GAM_CNS_Process() {
  const s_CNS_exec* const command = CNS_GetCommand();
  if (!command) return;
  COM_message("GAM_CNS_Process() : unprocessed command: %d", command->id);
  CNS_RelCommand(command);
}

bool GAM_DoTick(bool active, int*) {
  GM_FreeRetired();
  GAM_time.frame++;
  SCR_BeginFrame();
  if (GNT_game.frames) GNT_game.frames++;  // 0 outside a game
  GAM_time.advances = Advances(active);
  ReadScreenSize();
  if (GAM_state == GAM_STATE_EDITOR) ED_BeginFrame();
  GAM_CNS_Process();
  GSAV_Think();  // so that no page has to wait for it
  TellLostFiles();
  GAM_QuickSaveKeys(GAM_time.dt);
  GAM_DebugKeys();
  UTXT_SetNrWrite(false);
  GAM_FrameTime_Update();
  TickLevelStart();
  PROF3_DoTick(GAM_options.pause ? 0 : GAM_time.real_dt);
  ReadInput(active);
  if (GAM_IsLevelLoading() || (!active && !GNT_game.dedicated)) return SimulateUnseen();

  GAM_Measured(PROF_SCENE_ENDS, ClearScreen);
  BeginPicture();
  DrawScene();
  if (CNS_IsOpen() && !GM_menus.IsAnyOpen()) DrawConsole();
  DrawMovie();
  EndPicture();
  GAM_Simulation_DoTick();
  UpdateCamera();
  TickMenus();
  COM_LDR_TimeStep(GAM_time.dt);
  return true;
}

bool GAM_DoTickMP(float* pause, float cpu_percent) {
  constexpr float FRAMES_PER_SECOND = 100;  // of a server that spares the processor
  if (GNT_game.IsMultiplayer()) GAM_DoTick(false, nullptr);
  GAM_dedicated_window.SetCpuLoad(cpu_percent);
  if (pause) *pause = OPT_IsOn("srv.cpufriendly") ? FRAMES_PER_SECOND : 0;
  return GAM_dedicated_window.GetHandle() || GAM_dedicated_window.started_from_menu;
}
