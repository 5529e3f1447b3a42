// Ends the module: what was started last goes first, and the log tells how far it got.
#include "engine/console/console.h"
#include "engine/core/breadcrumbs.h"
#include "engine/core/loader.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/profiler.h"
#include "engine/core/texts.h"
#include "engine/net/connections.h"
#include "engine/physics/level_faces.h"
#include "engine/physics/materials.h"
#include "engine/physics/water.h"
#include "engine/render/effects.h"
#include "engine/render/lightmaps.h"
#include "engine/render/particles.h"
#include "engine/render/scene_draw.h"
#include "engine/render/sectors.h"
#include "engine/scene/model_file.h"
#include "engine/scene/waypoints.h"
#include "engine/skeleton/animation_file.h"
#include "engine/sound/players.h"
#include "game/characters/anim/state_machine.h"
#include "game/characters/barrier_types.h"
#include "game/characters/first_person_hands.h"
#include "game/characters/hud/hud.h"
#include "game/characters/models.h"
#include "game/characters/speech/generated_speech.h"
#include "game/core/level_folder.h"
#include "game/core/retire.h"
#include "game/core/settings/settings.h"
#include "game/core/spans.h"
#include "game/core/system/start.h"
#include "game/core/view_modes.h"
#include "game/editor/frame_calls.h"
#include "game/editor/view/host_views.h"
#include "game/frame/developer/testers.h"
#include "game/frame/level_start.h"
#include "game/frame/manager.h"
#include "game/frame/menu_slots.h"
#include "game/frame/settings/console_commands.h"
#include "game/level/ground_effects.h"
#include "game/level/level.h"
#include "game/menus/options/applied.h"
#include "game/menus/screens.h"
#include "game/net/rules/rules.h"
#include "game/scene/entity_list.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/sound/sector_sounds.h"
#include "game/scene/vegetation/vegetation.h"
#include "game/weapons/items.h"
#include "game/weapons/weapon_system.h"

namespace {

// Each release that has a note gets it before its own call, so if the log breaks off, its last
// step names the call that didn't come back. A note moved behind its call would point at the wrong
// one.
void Note(const char* step) { LG(LOG_STEP, "%s", step); }

// The level is taken down first, then the menus and the multiplayer rules, and the network goes
// last, when the rules that use it have been released.
void ReleaseRunningGame() {
  Note("GAM_Release()");
  COM_INFW_SetText("GAM_Release()");
  Note("GG_CloseMenu()");
  Note("GAM_ReleaseAfterLevel()");
  GAM_ReleaseAfterLevel(false);
  GM_menus.Release();
  GM_MP_main.Release(true);
  NET_Exit();
}

// The game's part of the console, GAM_CNS_Release, goes before the console itself, which is the
// last call of this group.
void ReleaseConsole() {
  GM_GenSpeech.Release();
  GAM_door_sounds.Release();
  GAM_sector_sounds.Release();
  GAM_CNS_Release();
  // Ends the same span whose saved values GAM_SAV_BeginGameAnew resets when a saved game is
  // loaded.
  GM_EndSpan(e_GM_Span::game);
  GAM_ReleaseTesters();
  CNS_Release();
}

void ReleaseScreen() {
  GAM_GEFF_ReleaseAll(true);
  // GM_MP_main has already had its Release in ReleaseRunningGame, so that must leave the object
  // fit for this call.
  GM_MP_main.ReleasePlayerProps();
  GM_hud.Release();
  GAM_GROW_ReleaseAll();
}

void ReleaseEditor() {
  Note("COM_BURN_Release()");
  Note("GAM_Status.Release()");
  // Asked only while the camera editor is open, and before ED_Release takes the editor away.
  if (GAM_camera_editor_open) GAM_CameraAnimation();
  Note("ED_Release()");
  ED_Release();
}

void ReleaseSounds() {
  Note("GNET_Release()");
  Note("GAM_FPV_Release()");
  COM_SndExt_ReleasePlayers();
  for (const char* const step : {"GAM_UC_Release()", "GAM_PLANM_Release()", "GAM_GFX_IMLs_Release()",
                                 "GAM_HUD_Release()", "GAM_PL_CAM_Release()"})
    Note(step);
}

// Items, hands, animations and character data go while GM_weapons still stands; the level's own
// data go last of the group.
void ReleaseCharactersAndWeapons() {
  GM_items.Release();
  GAM_FPV_Release();
  Note("GAM_PLS_Release()");
  GM_BarAnimTypes.Release();
  c_GM_pl_anims::ReleaseAnimDatabase();
  GAM_PL_ReleaseCharacterData();
  GM_weapons.Release();
  Note("GAM_PLAY_Release()");
  GAM_LEVEL_Release();
}

void ReleaseSceneEngine() {
  Note("SKE_Release()");
  SKE_Release();
  Note("COL_Release()");
  COL_Release();
  WAT_Release();
  Note("GAM_DropTex_Release()");
  Note("COM_ColMat_Release()");
  COM_ColMat_Release();
  Note("BES_CAM_Release()");
  BES_CAM_Release();
  Note("BES_REN_Release()");
  BES_REN_Release();
  COM_FLR_TypesRelease();
}

void ReleaseScene() {
  UTXT_Release();
  Note("Release scene");
  COM_SHM_Release();
  COM_WpsClear();
  ED_MP_FreeGameTypes();
  ED_ent_list.Release();
  GAM_Set_LoadedFilename("");
  Note("Release scene end");
  COM_DebugerRelease();
  OSI_Release();
  GAM_options.ReleaseWalker();
  COM_SPO_Release();
}

// The profile's values are written before the two settings objects are released. The folder comes
// from GM_manager, which must still be able to answer this late.
void SaveSettings() {
  GAM_OPT_SaveProfileValues(GM_manager.GetProfileFolder());
  g_OPT_VideoSettings.Release();
  g_OPT_GeneralSettings.Release();
}

}  // namespace

// The groups depend on their order, so a new release belongs into the group of what it uses,
// before that is gone. The answer is true in any case; how far the ending got can be read in the
// log alone.
bool GAM_Release() {
  PROF3_InitDialog(false);
  ReleaseRunningGame();
  COM_LDR_Kill();  // the loading screen's picture belongs to the renderer that goes now
  ReleaseConsole();
  ReleaseScreen();
  ReleaseEditor();
  ReleaseSounds();
  ReleaseCharactersAndWeapons();
  ReleaseSceneEngine();
  Note("PTC_Release()");
  PTC_Release(true);
  ReleaseScene();
  GMENU_MasterMenu_Release();
  // Stands behind the releases, so that what they retire is freed too.
  GM_FreeRetired();
  SaveSettings();
  Note("W_Exit()");
  // Nothing but a note follows, so logging has to work even after this call.
  W_Exit();
  Note("GAM_Release() end");
  return true;
}

// Just forgets the pointer; the driver isn't destroyed here. Code that may run later has to ask
// for null first, as Choose in save_and_load.cpp does.
bool GAM_ReleaseI3D() {
  I3D_driver = nullptr;
  return true;
}
