// The road into a level: its file becomes the scene, and the scene a running game.
#include <algorithm>

#include "base/codepage.h"
#include "engine/core/breadcrumbs.h"
#include "engine/core/calling_off.h"
#include "engine/core/game_link.h"
#include "engine/core/loader.h"
#include "engine/core/messages.h"
#include "engine/core/texts.h"
#include "engine/files/archive.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/physics/bodies.h"
#include "engine/physics/materials.h"
#include "engine/render/particles.h"
#include "engine/render/plants.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/barriers.h"
#include "engine/scene/ladders.h"
#include "engine/scene/node.h"
#include "engine/scene/scene_events.h"
#include "engine/scene/waypoints.h"
#include "engine/script/script.h"
#include "engine/sound/players.h"
#include "engine/sound/sectors.h"
#include "engine/sound/sounds.h"
#include "game/ai/hideout.h"
#include "game/ai/level_services.h"
#include "game/ai/navigation/builder.h"
#include "game/ai/navigation/level_arrays.h"
#include "game/characters/anim/state_machine.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player_script.h"
#include "game/characters/speech/generated_speech.h"
#include "game/core/frame_time.h"
#include "game/core/level_folder.h"
#include "game/core/module.h"
#include "game/core/running_game.h"
#include "game/core/view_modes.h"
#include "game/editor/test_game.h"
#include "game/editor/view/host_views.h"
#include "game/frame/cursor.h"
#include "game/frame/developer/testers.h"
#include "game/frame/developer/tools.h"
#include "game/frame/frame.h"
#include "game/frame/level_start.h"
#include "game/frame/manager.h"
#include "game/frame/quick_save.h"
#include "game/level/level.h"
#include "game/level/light_switch.h"
#include "game/level/object_scripts.h"
#include "game/level/physics/doors.h"
#include "game/level/physics/level_archive.h"
#include "game/level/physics/physics_objects.h"
#include "game/level/physics/start_states.h"
#include "game/level/rain.h"
#include "game/level/start_options.h"
#include "game/menus/single/own_copies.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/maps.h"
#include "game/scene/entity_list.h"
#include "game/scene/kept_scene.h"
#include "game/scene/level_info.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/preparation.h"
#include "game/scene/scenes.h"
#include "game/scene/vegetation/vegetation.h"
#include "game/scene/water_types.h"

namespace {

constexpr u32 ALL_MAPS = LMAP_RAIN | LMAP_VISIBILITY | LMAP_AI;
constexpr u32 MOST_GRASS = 50000;

// Announces the next step to whoever waits, and to a crash report.
void Step(const char* text) {
  COM_EXCP_SetTxtProc(CRUMB_STEP, text);
  if (text) COM_INFW_SetText("%s", text);
}

void Silence() {
  COM_SndExt_PlayerFade_ZeroAll();
  COM_SndExt_StopPlayers();
}

void SilenceScene(bool single) {
  constexpr float SINGLE_PLAYER_RANGE = 200;
  constexpr u32 RANGE = 5;
  Step(nullptr);
  COM_LDR_StartPart(0.1f, 7);
  GAM_I3D_SuspendScene();
  Silence();
  ED_MPHELPERS_ToGame();
  s_SNDS_WorldParams world;
  SNDS_GetWorldParams(&world);
  world.v[RANGE] = single ? SINGLE_PLAYER_RANGE : 0;
  SNDS_SetWorldParams(&world);
  SNDS_SetHearableRatio(1);  // a script may have changed it for the level before
}

void ResetForLevel(bool from_save) {
  if (!from_save) GM_level.SnapshotGlobals();
  GAM_light_switch.SaveLevelLighting();
  GAM_time.countdown = GAM_START_COUNTDOWN;
  GAM_time.from_save = from_save;
  GM_GenSpeech.Init();
  COM_INFW_Create();
  GAM_GROW_ReleaseAll();
  GAM_options.player_view = 1;
  Step("Single game server");
  PTC_Release(false);
  Step("AiWiz init");
  COM_SetGameMode(true);
}

void LoadLevelData() {
  Step("Load level bitmap");
  GAM_level_info.Load(ALL_MAPS);
  Step("Init searchway");
  COM_WAY_RecalculateLengths();
  Step("Optimize hiearchy");
  GAM_PREP_OptimizeHierarchy();
  Step("Init barrier anims");
  COM_BARANIM_Tree_Create(ED_ent_list.root_nod);
  Step("Init event tree");
  COM_EVENTS_Tree_Build();
}

// Between two steps somebody may call it off.
bool GoesOn() {
  COM_LDR_Update();
  return !COM_IsCalledOff();
}

// False: the ground of the AI is impossible.
bool BuildAiGround(s_AIA_Flaw* flaw) {
  Step("Init AIGA_Manager");
  return GM_AIGA_Init(flaw);
}

bool BuildCollisions() {
  GAM_PREP_BuildCollisionTree1();
  if (!GoesOn()) return false;
  Step("Create collisions");
  GAM_PREP_BuildCollisionTree2(static_cast<e_COL_Files>(GAM_start_options.collision_option));
  return GoesOn();
}

void StartPhysics() {
  GAM_PHS_Start(GAM_PhysicsTickCallback);
  GM_entities.InitForGame(ED_ent_list.root_nod);
  Step("Init effsph");
  GAM_PREP_InitEffectSpheres();
}

void StartGameplay(bool level_start, bool single, bool from_save) {
  Step("Init gameplay");
  GAM_FPSTEST_Load();
  GM_level.Init(from_save, level_start);
  if (single) {
    Step("GNT_main.InitSingleGame");
    GNT_main.InitSingleGame();
  }
  if (!from_save) {
    Step("Init players");
    GAM_InitScenePlayers(level_start);
  }
  Step("Init Scripts");
  if (level_start || GAM_start_options.use_object_scripts || GNT_game.kind != GNT_KIND_SINGLE)
    GAM_OBJSCR_BindScene(from_save);
}

void DressLevel() {
  Step("Init grow");
  GAM_GROW_InitLevel();
  Step("Init grass");
  GAM_level_grass = COM_GRASS_Create(GAM_GetLevelSubDir(), MOST_GRASS);
  Step("Init rain");
  GAM_rain.Init();
  Step("Init Ladders");
  COM_LADDER_Tree_Create(ED_ent_list.root_nod);
}

void StartObjects(bool from_save) {
  GNT_main.OnLevelStart(from_save);
  GM_entities.BuildInterestTree();
  if (!from_save) GAM_StartPhysicsObjects(true);
  GM_level.sound_sector_scene = SNDEXT_SC_LoadScene(GM_level.sound_sectors);
  GM_level.OpenSoundPortals(ED_ent_list.root_nod);
  GNT_doors.CreateSounds();
}

void ApplyWaterTypes() {
  constexpr int DEPTH = 4;
  for (const s_ED_WaterType& water : ED_water_types) {
    GAM_LevelWaterDepth = std::max(GAM_LevelWaterDepth, water.values[DEPTH]);
    c_COM_ColMat* const material = COM_COLMAT_GetFromName(water.material, true);
    if (!material) continue;
    GAM_level_info.Remember(material);
    material->fog_colour = u32{water.colour[0]} << 16 | u32{water.colour[1]} << 8 | water.colour[2];
    std::copy(std::begin(water.values), std::end(water.values), material->water);
  }
}

// The scripts of the level's characters say how much they still have to load.
void StartPlayerScripts() {
  constexpr float FIRST_TICK = 0.001f;
  GM_manager.scripts_load = true;
  GM_manager.scripts_to_load = GM_PL_scripts.SendTimeTick(FIRST_TICK);
  if (GM_manager.scripts_to_load)
    COM_LDR_StartPart(0.15f, GM_manager.scripts_to_load);
  else
    GM_manager.scripts_load = false;
}

void ShowGame() {
  GAM_state = GAM_STATE_GAME;
  COM_INFW_Release();
  GAM_options.ReleaseWalker();
  COM_LDR_Update();
  c_GM_pl_anims::PreloadEventSounds();
  Step(nullptr);
}

void ShowLevelInCaption() { I3D_driver->SetCaption(GAM_GetAppWindowName()); }

template <class F>
void ForEachBody(s_NOD* nod, F f) {
  if (nod->phs && nod->phs->body) f(nod);
  for (s_NOD* const child : nod->children) ForEachBody(child, f);
}

// Goes back to the scene, whatever stage the game has reached.
void ReturnToScene(bool keep_network) {
  GAM_ReleaseAfterLevel(keep_network);
  GAM_RestoreScene();
  COM_LDR_Kill();
  COM_INFW_Release();
  GAM_state = GAM_STATE_EDITOR;
  I3D_driver->ShowScene(true);
  ShowLevelInCaption();
}

void BeginLoading() {
  COM_LDR_Begin(0.001f);
  GAM_SetCursor();
  GAM_time.countdown = 0;
  GAM_time.from_save = false;
}

std::string GetLevelPicture(const char* path) {
  if (s_GM_MP_Map* const map = GNT_game.IsMultiplayer() ? GM_MP_running.GetMap() : nullptr) return map->GetPicture();
  const s_GM_CampaignLevel* const mission = GM_manager.campaign.FindLevelOfFile(path, GM_manager.position);
  return mission ? mission->picture : "";
}

// The scene may be the game's own, chosen in place of the player's copy: the rest of its folder then is, too. Menus
// look at both, so each start chooses anew.
void ChooseFiles(const std::string& scene) {
  FS_ReadShippedFirst(nullptr);
  if (!GM_run.ends_in_editor && GM_run.kind != GM_RUN_LEVEL) GMENU_ReadChosenCopy(scene);
}

// Where others play too, the menu would ask first.
e_COM_WayOut GetWayOut() {
  const bool among_others = GNT_game.dedicated || (GNT_main.server && GNT_main.server->map_is_changing);
  return among_others ? COM_BY_CLOSING : COM_BY_ESCAPE;
}

// Whoever has left the level goes where "Leave" leads, and nobody speaks of a failure. Else the reason is kept for who
// wanted the level: a single player reads it as soon as the game's manager has ended his game, a server may have
// others.
bool EndLoading(const std::string& path, bool single, const std::string& why, u32 entity = 0) {
  COM_LDR_Kill();
  if (COM_IsCalledOff()) {
    GNT_main.SetNetError(GNT_ERR_LEFT, 0);
    return false;
  }
  const std::string name = path.empty() ? "The new scene" : path;
  GAM_failed_start = {GAM_GetLevelTitle(name), FMT_Text("%s does not start: %s.", name, why), entity, path};
  if (single) GNT_main.SetNetError(GNT_ERR_NO_MAP, 0);
  return false;
}

// A network game goes on; only its level has been released.
void EndWhatRuns(bool single) {
  BeginLoading();
  GAM_SceneClock = 0;
  COM_RemoveDirectory("dev\\logs\\vehsrv");
  COM_RemoveDirectory("dev\\logs\\vehcln");
  Silence();
  if (GAM_state == GAM_STATE_GAME && single) GAM_LeaveGame();
  BeginLoading();
}

}  // namespace

s_GAM_FailedStart GAM_failed_start;

std::u16string GAM_GetLevelTitle(const std::string& path) {
  const s_GM_MP_Map* const map = GNT_game.IsMultiplayer() ? GM_MP_running.GetMap() : nullptr;
  const s_GM_MP_MapMode* const mode = GM_MP_running.GetMode();
  if (map) return GM_MP_maps.GetMapTitle(map->name) + (mode ? u" - " + GM_MP_maps.GetModeTitle(mode->name) : u"");
  const s_GM_CampaignLevel* const mission = GM_manager.campaign.FindLevelOfFile(path.c_str(), GM_manager.position);
  if (mission && mission->name_text) return WTXT_Get(mission->name_text);
  const std::string file = path.substr(path.rfind('\\') + 1);
  return TXT_WidenText(file.substr(0, file.rfind('.')));
}

void GAM_ShowLoadedLevel(const std::string& path) {
  COM_LDR_SetTitle(GAM_GetLevelTitle(path));
  COM_LDR_ShowPicture(GetLevelPicture(path.c_str()).c_str());
}

void GAM_LeaveGame() {
  if (GAM_state != GAM_STATE_GAME) return;
  GAM_WriteDueSave();
  GAM_VAR_End();
  ReturnToScene(false);
}

// ---- the road into a level ----

bool ED_SCN_Init(const char* path, bool single, bool from_save) {
  const c_COM_Leavable leavable(GetWayOut());
  EndWhatRuns(single);
  GAM_failed_start = {};
  if (!ED_TESTGAME_SetAside())
    return EndLoading(path, single, "the changes of the scene that is being edited can't be written");
  if (single) GAM_SwitchLevelBF(nullptr);  // that of a map played before would take the place of one's own level
  if (single) ChooseFiles(path);
  GAM_ShowLoadedLevel(path);
  if (!single) GM_ai_pace.BeginAnew();  // each map has its own
  GNT_game.SetWeaponsPickup(GNT_game.IsMultiplayer() ? 1 : 0, GNT_game.IsMultiplayer() ? 0 : 2);
  if (!ED_SCN_OpenLevel(path))
    return EndLoading(path, single, BF_FileExist(path) ? "its file is damaged" : "there is no such file");
  GAM_ResetCamera();
  ED_TakeSceneView();
  return GAM_StartGame(true, single, from_save);
}

static bool BuildGame(bool level_start, bool single, bool from_save, s_AIA_Flaw* flaw) {
  LoadLevelData();
  // A network game without a level may be at work on the message that names it. Its manager ends it.
  if (!GoesOn() || !BuildAiGround(flaw)) return false;
  GM_manager.OnGroundBuilt();
  if (!BuildCollisions()) return false;
  StartPhysics();
  if (!GoesOn()) return false;
  StartGameplay(level_start, single, from_save);
  if (!GoesOn()) return false;
  DressLevel();
  if (!GoesOn()) return false;
  StartObjects(from_save);
  return GoesOn();
}

bool GAM_StartGame(bool level_start, bool single, bool from_save) {
  if (!ED_ent_list.root_nod) return EndLoading(GAM_loaded_file, single, "it is empty");
  const c_COM_Leavable leavable(GetWayOut());
  s_AIA_Flaw flaw;
  GAM_failed_start = {};
  SCR_BeginLevel();
  GAM_KeepScene();
  SilenceScene(single);
  ResetForLevel(from_save);
  if (!BuildGame(level_start, single, from_save, &flaw)) {
    ReturnToScene(!single);
    return EndLoading(GAM_loaded_file, single, flaw.text, flaw.entity);
  }
  COM_StayFromNowOn();  // nobody's first events are cut off
  ApplyWaterTypes();
  ShowGame();
  if (!from_save) StartPlayerScripts();
  ShowLevelInCaption();
  return true;
}

void GAM_ChangeEditor_Game(bool level_start, bool single, int, bool from_save) {
  if (GAM_state != GAM_STATE_EDITOR) return GAM_LeaveGame();
  if (!level_start) {
    ED_TESTGAME_KeepScene();
    OSI_Set("");  // the editor's last word
  }
  GAM_StartGame(level_start, single, from_save);
}

bool GAM_RestartForSave() {
  if (GM_run.ends_in_editor) ED_TESTGAME_KeepScene();
  ChooseFiles(GAM_SAV_GetCurrentLevel());
  COM_LDR_Begin(0.02f);
  GAM_ShowLoadedLevel(GAM_loaded_file);
  COM_LDR_ShowLevelWallpaper(GAM_GetLevelSubDir());
  return GAM_StartGame(true, true, true);
}

void GAM_StartPhysicsObjects(bool of_new_level) {
  s_NOD* const root = ED_ent_list.root_nod;
  if (!root) return;
  ForEachBody(root, COM_Tesmor_MakeItStatic);
  TesmorStartState::Init(of_new_level);
  ForEachBody(root, [](s_NOD* nod) {
    COM_Tesmor_MakeItDynamic(nod);
    COM_Tesmor_GoSleep(nod);
  });
  for (const c_GNT_Door& door : GNT_doors.doors)
    if (door.latched) COM_Tesmor_MakeItStatic(door.nod);  // else a locked door would swing when it is shot at
  GAM_obj_events.Release();                               // nothing has moved for the scripts
}
