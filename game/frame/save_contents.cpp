#include "game/frame/save_contents.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "engine/core/log.h"
#include "engine/files/block_fields.h"
#include "engine/physics/bodies.h"
#include "engine/render/saved_effects.h"
#include "engine/scene/node.h"
#include "engine/sound/emitters.h"
#include "engine/sound/music.h"
#include "engine/sound/players.h"
#include "game/ai/level_ai.h"
#include "game/characters/camera/camera.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/save.h"
#include "game/characters/player_script.h"
#include "game/characters/record/save.h"
#include "game/characters/speech/heartbeat.h"
#include "game/characters/speech/speech.h"
#include "game/core/bit_stream.h"
#include "game/core/level_folder.h"
#include "game/core/spans.h"
#include "game/core/view_modes.h"
#include "game/frame/manager.h"
#include "game/level/inserted_objects.h"
#include "game/level/ladders.h"
#include "game/level/level.h"
#include "game/level/level_script.h"
#include "game/level/light_switch.h"
#include "game/level/node_states.h"
#include "game/level/object_scripts.h"
#include "game/level/physics/doors.h"
#include "game/level/physics/glass.h"
#include "game/level/physics/physics_objects.h"
#include "game/level/player_detectors.h"
#include "game/level/preloaded_models.h"
#include "game/level/save_format.h"
#include "game/level/script_helpers.h"
#include "game/level/script_numbers.h"
#include "game/net/core/network_game.h"
#include "game/scene/entity_list.h"
#include "game/weapons/items.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/save.h"
#include "game/weapons/vehicles/vehicle.h"

namespace {

constexpr u32 GLASS_STATE = 1 << 20;  // bytes

// ---- glass ----

void SaveGlass() {
  std::vector<u8> bytes(GLASS_STATE);
  s_GNT_BitStream out(bytes.data(), GLASS_STATE);
  if (GM_level.destructibles) GM_level.destructibles->Save(&out);
  GAM_SAV_Extend(bytes.data(), out.GetByteLength());
}

// ---- small ones ----

void SaveGlobals() {
  GAM_SAV_Put(static_cast<u32>(sizeof GAM_script_globals));
  GAM_SAV_Extend(GAM_script_globals.data(), sizeof GAM_script_globals);
}

void LoadGlobals(const s_SAV_Reader& in) {
  const u32 size = in.Word();
  const u8* values = in.Take(size);
  if (values) memcpy(GAM_script_globals.data(), values, std::min<size_t>(size, sizeof GAM_script_globals));
}

void SaveCamera() {
  GAM_SAV_Put(GAM_options.view_mode, GAM_options.free_camera_collides);
  GAM_SAV_Put(GAM_free_camera.position, GAM_free_camera.yaw, GAM_free_camera.pitch);
}

void LoadCamera(const s_SAV_Reader& in) {
  const i32 mode = in.Get<i32>();
  in(GAM_options.free_camera_collides);
  in(GAM_free_camera.position, GAM_free_camera.yaw, GAM_free_camera.pitch);
  GAM_options.SetViewMode(mode);
  GAM_options.pause = false;
}

void SaveSounds() {
  std::vector<u8> bytes(SAV_SCRATCH);
  GAM_SAV_Extend(bytes.data(), COM_SndExt_Save(bytes.data(), SAV_SCRATCH));
}

template <class IO>
void LayoutVisibility(const IO& io) {
  io(GAM_scene_visibility.far_clip, GAM_scene_visibility.fog_start, GAM_scene_visibility.fog_end);
}

void SaveLevelPath() {
  const std::string path = GAM_SAV_GetCurrentLevel();
  GAM_SAV_Extend(path.data(), static_cast<u32>(path.size()));
}

void SaveEffects() {
  COM_PtcExt_Save();
  COM_FLRs_Save();
  COM_ExLights_Save();
}

void LoadEffects(const s_SAV_Reader& in) {
  COM_PtcExt_Load(in, GAM_SAV_GetNod);
  COM_FLRs_Load(in);
  COM_ExLights_Load(in);
}

// ---- the table ----

struct s_Block {
  u32 id;
  void (*save)();
  void (*load)(const s_SAV_Reader& in);  // null: read by who reads the file
};
#define LOAD(call) [](const s_SAV_Reader& in) { call; }

const s_Block BLOCKS[] = {
    {SAV_MANAGER, [] { GM_manager.Save(); }, LOAD(GM_manager.Load(in))},
    {SAV_RUN, [] { GAM_SAV_LayoutRun(GAM_SAV_Put, GM_run); }, LOAD(GM_manager.LoadRun(in))},
    {SAV_LEVEL_PATH, SaveLevelPath, nullptr},
    {SAV_ENTITY_NAMES, GAM_SAV_SaveEntityNames, GAM_SAV_LoadEntityNames},
    {SAV_GLOBALS, SaveGlobals, LoadGlobals},
    {SAV_CAMERA, SaveCamera, LoadCamera},
    {SAV_INSERTED, [] { GAM_inserted_objects.Save(); }, LOAD(GAM_inserted_objects.Load(in))},
    {SAV_SCRIPT_NUMBERS, GAM_SAV_SaveScriptNumbers, GAM_SAV_LoadScriptNumbers},
    {SAV_EMITTERS, COM_ScrEmitor_Save, COM_ScrEmitor_Load},
    {SAV_LEVEL_SCRIPT, [] { GM_level_script.Save(); }, LOAD(GM_level_script.LoadSave(in))},
    {SAV_GLASS, SaveGlass,
     [](const s_SAV_Reader& in) {
       const u32 size = static_cast<u32>(in.Left());
       s_GNT_BitStream panes(in.Take(size), size);
       if (GM_level.destructibles) GM_level.destructibles->Load(&panes);
     }},
    {SAV_STAGES, GAM_SAV_SaveStages, GAM_SAV_LoadStages},
    {SAV_GONE_BODIES, GAM_SAV_SaveGoneBodies, GAM_SAV_LoadGoneBodies},
    {SAV_BODIES, GAM_SaveTesmorObjectStates, GAM_LoadTesmorObjectStates},
    {SAV_NODE_CHANGES, GAM_SAV_SaveNodeChanges, GAM_SAV_LoadNodeChanges},
    {SAV_MOUNTED_WEAPONS, [] { GM_mwps.Save(); }, LOAD(GM_mwps.Load(in))},
    {SAV_VEHICLES, [] { GM_vehicles.Save(); }, LOAD(GM_vehicles.Load(in))},
    {SAV_EMPTY, [] {}, [](const s_SAV_Reader&) {}},
    {SAV_AI_BLOCKERS, [] { GM_AI_SaveBlock(SAV_AI_BLOCKERS); }, LOAD(GM_AI_LoadBlock(SAV_AI_BLOCKERS, in))},
    {SAV_LOUD_SHOTS, [] { GM_AI_SaveBlock(SAV_LOUD_SHOTS); }, LOAD(GM_AI_LoadBlock(SAV_LOUD_SHOTS, in))},
    {SAV_LEVEL, [] { GM_level.Save(); }, LOAD(GM_level.Load(in))},
    {SAV_AI, [] { GM_AI_SaveBlock(SAV_AI); }, LOAD(GM_AI_LoadBlock(SAV_AI, in))},
    {SAV_ITEMS, [] { GM_items.Save(); }, LOAD(GM_items.Load(in))},
    {SAV_DOORS, [] { GNT_doors.Save(); }, LOAD(GNT_doors.Load(in))},
    {SAV_PRELOADED, [] { GAM_plb_db.Save(); }, LOAD(GAM_plb_db.Load(in))},  // characters wear them
    {SAV_NETWORK, [] { GNT_main.Save(); }, LOAD(GNT_main.Load(in); in.Take(in.Left()); GAM_SAV_GiveScriptNumbers())},
    {SAV_PLAYER_SCRIPTS, [] { GM_PL_scripts.Save(); }, LOAD(GM_PL_scripts.Load(in))},
    {SAV_PLAYERS, [] { GNT_main.SaveAi(); }, LOAD(GNT_main.LoadAi(in); in.Take(in.Left()))},
    {SAV_SPEECH, [] { GM_Speech.Save(); }, LOAD(GM_Speech.Load(in))},
    {SAV_DETECTORS, [] { GM_player_detectors.Save(); }, LOAD(GM_player_detectors.Load(in))},
    {SAV_GIVEN_SCRIPTS, GAM_SAV_SaveGivenScripts, GAM_SAV_LoadGivenScripts},
    {SAV_OBJECT_SCRIPTS,
     [] {
       GAM_SAV_NOD_ScriptsSave(ED_ent_list.root_nod, 0);
       GAM_SAV_Put(u32{0});
     },
     GAM_SAV_EntScriptsLoad},
    {SAV_LADDERS, [] { GNT_ladders.Save(); }, LOAD(GNT_ladders.Load(in))},
    {SAV_HEARTBEAT, [] { GM_Heartbeat.Save(); }, LOAD(GM_Heartbeat.Load(in))},
    {SAV_HUD, [] { GM_hud.Save(); }, LOAD(GM_hud.Load(in))},
    {SAV_SOUNDS, SaveSounds, COM_SndExt_Load},
    {SAV_LIGHTING, [] { GAM_light_switch.Save(); }, LOAD(GAM_light_switch.Load(in))},
    {SAV_GLOBALS_SNAPSHOT, [] { GM_level.SaveGlobalsSnapshot(); }, LOAD(GM_level.LoadGlobalsSnapshot(in))},
    {SAV_SCRIPT_HELPERS, [] { GAM_script_helpers.Save(); }, LOAD(GAM_script_helpers.LoadSave(in))},
    {SAV_VISIBILITY, [] { LayoutVisibility(GAM_SAV_Put); }, LayoutVisibility<s_SAV_Reader>},
    {SAV_PHYSICS_OBJECTS, [] { GAM_phs_objects.Save(); }, LOAD(GAM_phs_objects.Load(in))},
    {SAV_MUSIC, COM_MusicMng_Save,
     LOAD(COM_MusicMng_Load(in, [](u32 entity, u64 id) { return ED_ent_list.GetSubEntity(entity, id); }))},
    {SAV_SCRIPT_FLAGS, GAM_SAV_SaveScriptFlags, GAM_SAV_LoadScriptFlags},
    {SAV_LOUD_SHOT_FLAGS, [] { GM_AI_SaveBlock(SAV_LOUD_SHOT_FLAGS); }, LOAD(GM_AI_LoadBlock(SAV_LOUD_SHOT_FLAGS, in))},
    {SAV_MORE_OF_WEAPONS, GM_WEAP_SaveMore, GM_WEAP_LoadMore},
    {SAV_MORE_OF_PLAYERS, GM_PL_SaveMore, GM_PL_LoadMore},
    {SAV_VOICES, [] { GM_Speech.SaveVoices(); }, LOAD(GM_Speech.RestartVoices(in))},
    {SAV_HUD_TEXTS, GM_HUD_SaveTexts, GM_HUD_LoadTexts},
    {SAV_EFFECTS, SaveEffects, LoadEffects},
};
#undef LOAD

}  // namespace

bool GAM_SAV_WriteBlocks(FILE* file) {
  for (const s_Block& block : BLOCKS) {
    if (block.id == SAV_LEVEL_SCRIPT && !GM_level_script.script) continue;
    GAM_SAV_Begin(block.id);
    block.save();
    if (!GAM_SAV_End(file)) return false;
  }
  for (const s_GM_LivingValue& value : GM_GetSavedValues()) {
    GAM_SAV_Begin(value.block);
    value.save(value.value);
    if (!GAM_SAV_End(file)) return false;
  }
  return true;
}

void GAM_SAV_BeginGameAnew() {
  for (const s_GM_LivingValue& value : GM_GetSavedValues())
    if (value.span == e_GM_Span::game) value.begin_anew(value.value);
}

bool GAM_SAV_IsKnownBlock(u32 id) {
  return std::ranges::find(BLOCKS, id, &s_Block::id) != std::end(BLOCKS) ||
         std::ranges::any_of(GM_GetSavedValues(), [id](const s_GM_LivingValue& value) { return value.block == id; });
}

bool GAM_SAV_ReadBlock(u32 id, const s_SAV_Reader& in) {
  for (const s_Block& block : BLOCKS) {
    if (block.id != id || !block.load) continue;
    block.load(in);
    return true;
  }
  for (const s_GM_LivingValue& value : GM_GetSavedValues()) {
    if (value.block != id) continue;
    value.load(value.value, in);
    return true;
  }
  return false;
}
