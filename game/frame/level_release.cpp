// Ends a running level. Whoever holds objects of it lets go before they are freed.
#include "engine/console/console.h"
#include "engine/core/game_link.h"
#include "engine/core/messages.h"
#include "engine/physics/bodies.h"
#include "engine/physics/level_faces.h"
#include "engine/physics/water.h"
#include "engine/render/effects.h"
#include "engine/render/lighting.h"
#include "engine/render/particles.h"
#include "engine/render/plants.h"
#include "engine/scene/barriers.h"
#include "engine/scene/ladders.h"
#include "engine/scene/scene_events.h"
#include "engine/skeleton/ragdoll.h"
#include "engine/sound/music.h"
#include "engine/sound/players.h"
#include "engine/sound/sectors.h"
#include "engine/sound/sounds.h"
#include "game/ai/hideout.h"
#include "game/ai/navigation/level_arrays.h"
#include "game/characters/anim/cutscene.h"
#include "game/characters/camera/third_person.h"
#include "game/characters/hud/hud.h"
#include "game/characters/models.h"
#include "game/characters/player_script.h"
#include "game/core/movie.h"
#include "game/core/retire.h"
#include "game/core/spans.h"
#include "game/core/view_modes.h"
#include "game/frame/developer/testers.h"
#include "game/frame/level_start.h"
#include "game/frame/manager.h"
#include "game/frame/menu_slots.h"
#include "game/level/ground_effects.h"
#include "game/level/inserted_objects.h"
#include "game/level/level.h"
#include "game/level/light_switch.h"
#include "game/level/object_scripts.h"
#include "game/level/physics/destruction.h"
#include "game/level/physics/physics_objects.h"
#include "game/level/preloaded_models.h"
#include "game/level/rain.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/rules.h"
#include "game/scene/entity_list.h"
#include "game/scene/level_info.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/preparation.h"
#include "game/scene/selection_groups.h"
#include "game/scene/vegetation/vegetation.h"
#include "game/weapons/items.h"
#include "game/weapons/weapon_system.h"

namespace {

// Takes a level apart in a fixed sequence that GAM_ReleaseAfterLevel drives. The helpers pass
// nothing to each other but work on global managers, so their order alone decides what can still
// be used. Sounds, screens and the network game go first, then things, scripts and bodies, then
// landscape and collisions. ReturnToScene comes here both when a game is left and when a start has
// failed halfway, and restores the kept scene afterwards.
void StopSounds() {
  GAM_Camera_UnderwaterSound(nullptr, 0);  // the next level is heard from above the water
  COM_SndExt_ResetPlayers();
  SNDS_Music_StopAll();
  COM_MusicMng_Release();
  GAM_CED_Stop(false);
  // StartObjects got this from SNDEXT_SC_LoadScene. It must not outlive the unload below; the
  // second StopSounds of a release finds it null already.
  GM_level.sound_sector_scene = nullptr;
  SNDEXT_SC_UnloadScene();
}

void CloseScreens() {
  GM_menus.CloseLimbo();
  GM_movie.Stop();
  COM_SndExt_ClearEarWheeze();
  GM_MP_main.Release(false);
  GAM_options.Reset();
}

// With keep, the early return skips the full release and leaves the console alone. GAM_LeaveGame
// passes false; a failed start passes !single, so a multiplayer game survives a map that does not
// start.
void EndNetworkGame(bool keep) {
  if (keep) return GNT_main.ReleaseForNextMap();
  GNT_main.Release();
  CNS_Close(false);
}

void ReleaseThings() {
  GM_items.ReleaseLevel();
  GAM_OBJSCR_ReleaseScene();
  ED_sel_groups.ClearMemberFlag();
  GM_weapons.ForgetTraces();
  GAM_GEFF_ReleaseAll(false);
  PTC_Release(false);
  GM_entities.Release();
  GAM_light_switch.RestoreLevelLighting();
  GAM_plb_db.Release();
  SNDS_SetEnvironment(0, 0, 1);
}

void ReleasePhysics() {
  COM_SIK_Release();
  COM_Tesmor_Release();
  GM_PL_scripts.Release();
  GAM_LEVEL_Release();
  // The last scripts have heard of their end: nothing is broken, moved or inserted any more.
  if (ED_ent_list.root_nod) GAM_NOD_ResetDSTR(ED_ent_list.root_nod, true);
  GAM_phs_objects.Release();
  GAM_inserted_objects.Clear(true);
  GAM_fps_test.points.clear();
  COM_PtcExt_Release();
}

void ReleaseLandscape() {
  GAM_rain.Release();
  GAM_GROW_ReleaseAll();
  COM_GRASS_Release(GAM_level_grass);
  // A later start can fail before DressLevel creates new grass and still come through here.
  // Without the null it would release this grass a second time.
  GAM_level_grass = nullptr;
  COM_BARANIM_Tree_Release();
  COM_LADDER_Tree_Release();
  COM_EVENTS_Tree_Release();
  GAM_PREP_Release();
  // The same three flags as ALL_MAPS in level_start.cpp, which loads them: a map added there has
  // to be added here.
  GAM_level_info.Release(LMAP_RAIN | LMAP_VISIBILITY | LMAP_AI);
}

void ReleaseCollisionsAndCharacters() {
  // Undoes the COM_SetGameMode(true) of ResetForLevel.
  COM_SetGameMode(false);
  COL_Release();
  WAT_Release();
  GM_AIGA_Release();
  GAM_PL_common.models.ReleaseAll();
  ED_MPHELPERS_RemoveGameObjects();
  GM_hud.LevelReset();
  COM_FLRs_ReleaseAfterLevel();
  COM_ExLights_Release();
  ED_sec_link_store.Clear();
}

}  // namespace

// Every step has to cope with parts that were not built: if BuildAiGround fails, StartPhysics and
// DressLevel have not run, yet the whole sequence does.
void GAM_ReleaseAfterLevel(bool keep_network) {
  // Set before the first release, so scripts that hear of their end already find the level marked
  // as ended.
  GM_manager.has_ended = true;
  StopSounds();
  CloseScreens();
  EndNetworkGame(keep_network);
  GM_FreeRetired();  // characters, before what their bodies are made of
  ReleaseThings();
  ReleasePhysics();
  ReleaseLandscape();
  ReleaseCollisionsAndCharacters();
  StopSounds();  // once more: scripts have heard of their end since
  OSI_Release();
  GM_EndSpan(e_GM_Span::level);
}
