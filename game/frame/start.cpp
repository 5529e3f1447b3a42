// Starts the module. Later steps use what earlier ones built.
#include <algorithm>

#include "engine/core/breadcrumbs.h"
#include "engine/core/game_link.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/desktop/system.h"
#include "engine/files/archive.h"
#include "engine/net/connections.h"
#include "engine/physics/level_faces.h"
#include "engine/physics/materials.h"
#include "engine/physics/water.h"
#include "engine/render/particles.h"
#include "engine/render/scene_draw.h"
#include "engine/render/sectors.h"
#include "engine/scene/node.h"
#include "engine/skeleton/animation_file.h"
#include "engine/sound/players.h"
#include "game/characters/anim/animation_events.h"
#include "game/characters/anim/state_machine.h"
#include "game/characters/barrier_types.h"
#include "game/characters/first_person_hands.h"
#include "game/characters/hud/hud.h"
#include "game/characters/models.h"
#include "game/characters/player.h"
#include "game/core/frame_time.h"
#include "game/core/host_settings.h"
#include "game/core/level_folder.h"
#include "game/core/module.h"
#include "game/core/play_rules.h"
#include "game/core/run.h"
#include "game/core/settings/settings.h"
#include "game/core/system/start.h"
#include "game/core/view_modes.h"
#include "game/discovery/online/availability.h"
#include "game/editor/frame_calls.h"
#include "game/editor/view/host_views.h"
#include "game/frame/cursor.h"
#include "game/frame/frame.h"
#include "game/frame/manager.h"
#include "game/frame/node_hook.h"
#include "game/frame/settings/console_commands.h"
#include "game/frame/sound_sources.h"
#include "game/level/ground_effects.h"
#include "game/menus/options/applied.h"
#include "game/menus/score_panel.h"
#include "game/menus/screens.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/rules.h"
#include "game/scene/scenes.h"
#include "game/scene/sound/sector_sounds.h"
#include "game/script/api.h"
#include "game/weapons/items.h"
#include "game/weapons/weapon_system.h"

namespace {

// Who tries out missions puts an empty file of this name into the game's folder, and nothing harms him.
constexpr const char* GOD_MODE_FILE = "qvx5182";

void RegisterCallbacks() {
  COM_Register_ED_UD_function(GAM_UDNOD_Callback);
  COM_Register_GAM_PlayerAddRefRelease(GAM_PlayerAddRefRelease);
  COM_EXPC_SetGnetVersion(GAM_NET_VERSION);
}

void SetStandardCamera() {
  GAM_ResetCamera();
  const I3D_CameraProp standard;
  if (I3D_driver) I3D_driver->SetCamera(&standard);
}

// Without a usable counter there is no frame time, so GAM_Init gives up. A frequency of 0 is
// refused too, because readings are divided by it to get seconds: at 10,000,000 per second, a
// difference of 160,000 is 0.016 s.
bool StartClock() {
  i64 frequency = 0;
  if (!QueryPerformanceFrequency(&frequency) || !frequency) {
    LG(10, "QueryPerformanceFrequency");
    return false;
  }
  GAM_time.frequency = static_cast<double>(frequency);
  QueryPerformanceCounter(&GAM_time.reading);  // the first frame measures from here
  return true;
}

// Needs what GAM_GS_SetUp has prepared before it, and comes ahead of StartScene, which begins a
// scene on these parts.
void StartSceneEngine() {
  SKE_Init();
  GAM_options.Reset();
  COM_ColMat_InitFromIni();
  BES_REN_Init();
  COL_Init();
  WAT_Init();
}

// Outside the game the program is an editor with an empty scene, over which the menus lie. A dedicated server has
// neither.
void StartScene(bool dedicated) {
  if (dedicated)
    ED_SCN_Begin();
  else
    ED_Init();
  // A dedicated server is in the game state from the start, so its frames run the play branch of
  // the game logic; others begin in the editor state.
  GAM_state = dedicated ? GAM_STATE_GAME : GAM_STATE_EDITOR;
  I3D_driver->SetCaption(GAM_GetAppWindowName());
}

void StartScreen() {
  GM_hud.Init();
  GMENU_ScorePanel_Init();
  GM_MP_main.CreatePlayerProps();
  GAM_SetCursor();
  GUI_OPT_GENERAL_GetSettings(&GAM_general_options);
  GAM_Camera_Teleported();
  GAM_GEFF_Init();
}

void StartConsole() {
  // The lambda captures nothing and looks for the server each time it is called, so it can be
  // given away before there is one. Text that arrives without a server is dropped. The width must
  // already have been set by GAM_InitI3D.
  const s_CNS_init_info console = {.width = GAM_screen_width, .answer = [](u32 client, const char* text) {
                                     if (GNT_main.server) GNT_main.server->SendConsoleText(client, text);
                                   }};
  CNS_Init(&console);
  GAM_CNS_RegisterKeywordList();
}

void LoadCharacters() {
  GAM_PL_InitCharacterData();
  c_GM_pl_anims::LoadAnimDatabase(GAM_SYSTEM_ANIMATIONS);
  GM_BarAnimTypes.Init();
  GAM_FPV_Init();
}

void StartNetwork() {
  const s_NET_InitData connections;
  NET_Init(&connections);
}

void LoadLevelSounds() {
  GAM_sector_sounds.Init();
  GAM_door_sounds.Load("ini\\snddoors.ini");
}

// The definitions come first, since the commands and the profile's values refer to the settings
// that they describe. The console has to be running by then, and the manager must know its profile
// folder.
void LoadSettings() {
  g_OPT_VideoSettings.LoadDefinitions("ini\\opt_gfx.ini");
  g_OPT_GeneralSettings.LoadDefinitions("ini\\opt_general.ini");
  g_OPT_VideoSettings.RegisterCommands();
  g_OPT_GeneralSettings.RegisterCommands();
  GAM_OPT_LoadProfileValues(GM_manager.GetProfileFolder());
}

}  // namespace

// Only keeps what it is given and always succeeds. It belongs before GAM_Init, where StartScene
// uses the driver and StartConsole the width.
bool GAM_InitI3D(I3D_Driver* driver, u32 width, u32 height) {
  I3D_driver = driver;
  GAM_screen_width = static_cast<float>(width);
  GAM_screen_height = static_cast<float>(height);
  return true;
}

// Returns false if W_Init or the clock fails; no later step reports a failure. The order is a
// chain of needs, so a step should move only together with what it relies on.
bool GAM_Init(const s_GAM_Init* init) {
  GAM_instance = init->instance;
  GAM_RegisterProfilerTree();
  SetStandardCamera();
  // W_Init answers the other way round from this function: anything but 0 means that it has
  // failed.
  if (W_Init(nullptr)) return false;
  RegisterCallbacks();
  GAM_SCR_DeclareApi();
  OSI_Init();
  if (!StartClock()) return false;
  GAM_GS_SetUp();
  StartSceneEngine();
  GAM_LF_Add(nullptr);
  GM_weapons.Init();
  // From here on the sound players have the function through which they ask where their sounds
  // are.
  COM_SndExt_CreatePlayers(GAM_SNDS_Callback);
  PTC_Init();
  StartScene(init->dedicated);
  GM_run.ends_in_editor = init->editor;
  // A dedicated server gets no menu, though the steps of StartScreen and StartConsole run for it
  // as well.
  if (!init->dedicated) GMENU_CreateMasterMenu_Normal();
  GAM_OPT_ApplyStoredControls();
  StartScreen();
  StartConsole();
  LoadCharacters();
  GAM_CNS_Init(false);
  GM_items.Init();
  StartNetwork();
  LoadLevelSounds();
  LoadSettings();
  // Only the file's existence counts; its contents are not read.
  GM_rules.god_mode = BF_FileExist(GOD_MODE_FILE);
  GM_manager.ApplyTextureOptions();
  // Done a second time because LoadSettings has read the profile's values since the first call.
  GAM_OPT_ApplyStoredControls();
  return true;
}
