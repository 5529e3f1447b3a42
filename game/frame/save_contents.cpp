/*
 * Turns the state of a running game into numbered blocks and gives each block back to its owner on
 * loading. A table names a save and a load function for each block; values registered elsewhere,
 * from GM_GetSavedValues, follow behind it. Writing walks the table from top to bottom, while
 * reading is driven by the loader, which passes one block at a time in the order of the file. So
 * the order of the table decides what is already restored when an owner loads.
 */
#include "game/frame/save_contents.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "engine/files/block_fields.h"
#include "engine/physics/bodies.h"
#include "engine/render/saved_effects.h"
#include "engine/scene/node.h"
#include "engine/script/script.h"
#include "engine/sound/emitters.h"
#include "engine/sound/music.h"
#include "engine/sound/players.h"
#include "game/ai/level_ai.h"
#include "game/characters/camera/camera.h"
#include "game/characters/camera/third_person.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/save.h"
#include "game/characters/player_script.h"
#include "game/characters/record/save.h"
#include "game/characters/speech/heartbeat.h"
#include "game/characters/speech/speech.h"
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

// ---- small ones ----

void LayoutGlobals(const auto& io) {
  // Writer and reader run through the same function, so the two can't drift apart. Changing its
  // fields changes what is read from saves that already exist.
  std::array<u32, SC_GLOBALS>& globals = GAM_script_globals;
  io.Former(sizeof(u32));
  io(NAMED(globals));
}

// The view mode is a parameter because a loaded one must not be assigned directly; the free camera
// is filled in place.
void LayoutCamera(const auto& io, i32& view_mode) {
  io(NAMED(view_mode, GAM_options.free_camera_collides));
  io(NAMED(GAM_free_camera.position, GAM_free_camera.yaw, GAM_free_camera.pitch));
}

void SaveCamera(const s_SAV_Writer& out) {
  i32 mode = GAM_options.view_mode;
  LayoutCamera(out, mode);
}

void LoadCamera(const s_SAV_Reader& in) {
  // Starts from the present mode, though the layout then puts the saved one in its place.
  i32 mode = GAM_options.view_mode;
  LayoutCamera(in, mode);
  // The mode goes through its setter, as a change of view may need more than the number.
  GAM_options.SetViewMode(mode);
  GAM_options.pause = false;
}

// Like LayoutGlobals it stands in the table with its type written out, once for writing and once
// for reading, as each entry there is a plain function pointer.
template <class IO>
void LayoutVisibility(const IO& io) {
  io(NAMED(GAM_scene_visibility.far_clip, GAM_scene_visibility.fog_start, GAM_scene_visibility.fog_end));
}

void SaveLevelPath(const s_SAV_Writer& out) {
  const std::string path = GAM_SAV_GetCurrentLevel();
  // Bare characters without a null; the loader takes the content of the block as the path, so
  // nothing may be added here.
  out.Block(path.data(), static_cast<u32>(path.size()));
}

// Three owners share one block with no marks between them, so LoadEffects has to call them in the
// same order.
void SaveEffects(const s_SAV_Writer& out) {
  COM_PtcExt_Save(out);
  COM_FLRs_Save(out);
  COM_ExLights_Save(out);
}

void LoadEffects(const s_SAV_Reader& in) {
  COM_PtcExt_Load(in, GAM_SAV_GetNod);
  COM_FLRs_Load(in);
  COM_ExLights_Load(in);
}

// ---- the table ----

struct s_Block {
  // Part of the file format: an id that changes turns the block into an unknown one for existing
  // saves. It must also be unique, since the loader refuses a file in which a known block comes
  // twice.
  u32 id;
  void (*save)(const s_SAV_Writer& out);
  void (*load)(const s_SAV_Reader& in);  // null: read by who reads the file
};
// The lambdas capture nothing, which lets them become plain function pointers; calls can use out
// and globals but no local variables. A comma outside of parentheses would split the macro's
// argument.
#define SAVE(call) [](const s_SAV_Writer& out) { call; }
#define LOAD(call) [](const s_SAV_Reader& in) { call; }

// Written from top to bottom, and restored in that order. What belongs to a level must stand below
// SAV_LEVEL_PATH, and an owner below what it needs, as the network's characters stand below the
// preloaded models. Loaders that may leave a rest take it with in.Take(in.Left()), because a block
// that isn't read to its end counts as damage. Glass does so even when the level has nothing
// destructible.
const s_Block BLOCKS[] = {
    {SAV_NAMES, [](const s_SAV_Writer&) {}, [](const s_SAV_Reader&) {}},
    {SAV_MANAGER, SAVE(GM_manager.Save(out)), LOAD(GM_manager.Load(in))},
    {SAV_RUN, SAVE(GAM_SAV_LayoutRun(out, GM_run)), LOAD(GM_manager.LoadRun(in))},
    {SAV_LEVEL_PATH, SaveLevelPath, nullptr},
    {SAV_ENTITY_NAMES, GAM_SAV_SaveEntityNames, GAM_SAV_LoadEntityNames},
    {SAV_SCRIPT_VARIABLES, SCR_SaveLists, SCR_LoadLists},
    {SAV_GLOBALS, LayoutGlobals<s_SAV_Writer>, LayoutGlobals<s_SAV_Reader>},
    {SAV_CAMERA, SaveCamera, LoadCamera},
    {SAV_INSERTED, SAVE(GAM_inserted_objects.Save(out)), LOAD(GAM_inserted_objects.Load(in))},
    {SAV_SCRIPT_NUMBERS, GAM_SAV_SaveScriptNumbers, GAM_SAV_LoadScriptNumbers},
    {SAV_EMITTERS, COM_ScrEmitor_Save, COM_ScrEmitor_Load},
    {SAV_LEVEL_SCRIPT, SAVE(GM_level_script.Save(out)), LOAD(GM_level_script.LoadSave(in))},
    {SAV_GLASS, SAVE(if (GM_level.destructibles) GM_level.destructibles->Save(out)),
     LOAD(if (GM_level.destructibles) GM_level.destructibles->Load(in); in.Take(in.Left()))},
    {SAV_STAGES, GAM_SAV_SaveStages, GAM_SAV_LoadStages},
    {SAV_GONE_BODIES, GAM_SAV_SaveGoneBodies, GAM_SAV_LoadGoneBodies},
    {SAV_BODIES, GAM_SAV_SaveBodies, GAM_SAV_LoadBodies},
    {SAV_NODE_CHANGES, GAM_SAV_SaveNodeChanges, GAM_SAV_LoadNodeChanges},
    {SAV_MOUNTED_WEAPONS, SAVE(GM_mwps.Save(out)), LOAD(GM_mwps.Load(in))},
    {SAV_VEHICLES, SAVE(GM_vehicles.Save(out)), LOAD(GM_vehicles.Load(in))},
    {SAV_EMPTY, [](const s_SAV_Writer&) {}, [](const s_SAV_Reader&) {}},
    {SAV_AI_BLOCKERS, SAVE(GM_AI_SaveBlock(SAV_AI_BLOCKERS, out)), LOAD(GM_AI_LoadBlock(SAV_AI_BLOCKERS, in))},
    {SAV_LOUD_SHOTS, SAVE(GM_AI_SaveBlock(SAV_LOUD_SHOTS, out)), LOAD(GM_AI_LoadBlock(SAV_LOUD_SHOTS, in))},
    {SAV_LEVEL, SAVE(GM_level.Save(out)), LOAD(GM_level.Load(in))},
    {SAV_AI, SAVE(GM_AI_SaveBlock(SAV_AI, out)), LOAD(GM_AI_LoadBlock(SAV_AI, in))},
    {SAV_ITEMS, SAVE(GM_items.Save(out)), LOAD(GM_items.Load(in))},
    {SAV_DOORS, SAVE(GNT_doors.Save(out)), LOAD(GNT_doors.Load(in))},
    {SAV_PRELOADED, SAVE(GAM_plb_db.Save(out)), LOAD(GAM_plb_db.Load(in))},  // characters wear them
    {SAV_NETWORK, SAVE(GNT_main.Save(out)), LOAD(GNT_main.Load(in); in.Take(in.Left()); GAM_SAV_GivePeopleNumbers())},
    {SAV_PLAYER_SCRIPTS, SAVE(GM_PL_scripts.Save(out)), LOAD(GM_PL_scripts.Load(in))},
    {SAV_PLAYERS, SAVE(GNT_main.SaveAi(out)), LOAD(GNT_main.LoadAi(in); in.Take(in.Left()))},
    {SAV_SPEECH, SAVE(GM_Speech.Save(out)), LOAD(GM_Speech.Load(in))},
    {SAV_DETECTORS, SAVE(GM_player_detectors.Save(out)), LOAD(GM_player_detectors.Load(in))},
    {SAV_GIVEN_SCRIPTS, GAM_SAV_SaveGivenScripts, GAM_SAV_LoadGivenScripts},
    {SAV_OBJECT_SCRIPTS, SAVE(GAM_SAV_NOD_ScriptsSave(out, ED_ent_list.root_nod, 0)), GAM_SAV_EntScriptsLoad},
    {SAV_LADDERS, SAVE(GNT_ladders.Save(out)), LOAD(GNT_ladders.Load(in))},
    {SAV_HEARTBEAT, SAVE(GM_Heartbeat.Save(out)), LOAD(GM_Heartbeat.Load(in))},
    {SAV_HUD, SAVE(GM_hud.Save(out)), LOAD(GM_hud.Load(in))},
    // As one hears them above the water: the camera finds it again, and would muffle them once more.
    {SAV_SOUNDS, SAVE(GAM_Camera_UnderwaterSound(nullptr, 0); COM_SndExt_Save(out)), COM_SndExt_Load},
    {SAV_LIGHTING, SAVE(GAM_light_switch.Save(out)), LOAD(GAM_light_switch.Load(in))},
    {SAV_GLOBALS_SNAPSHOT, SAVE(GM_level.SaveGlobalsSnapshot(out)), LOAD(GM_level.LoadGlobalsSnapshot(in))},
    {SAV_SCRIPT_HELPERS, SAVE(GAM_script_helpers.Save(out)), LOAD(GAM_script_helpers.LoadSave(in))},
    {SAV_VISIBILITY, LayoutVisibility<s_SAV_Writer>, LayoutVisibility<s_SAV_Reader>},
    {SAV_PHYSICS_OBJECTS, SAVE(GAM_phs_objects.Save(out)), LOAD(GAM_phs_objects.Load(in))},
    {SAV_MUSIC, COM_MusicMng_Save, LOAD(COM_MusicMng_Load(in, GAM_SAV_FindNod))},
    {SAV_SCRIPT_FLAGS, GAM_SAV_SaveScriptFlags, GAM_SAV_LoadScriptFlags},
    {SAV_LOUD_SHOT_FLAGS, SAVE(GM_AI_SaveBlock(SAV_LOUD_SHOT_FLAGS, out)),
     LOAD(GM_AI_LoadBlock(SAV_LOUD_SHOT_FLAGS, in))},
    {SAV_MORE_OF_WEAPONS, GM_WEAP_SaveMore, GM_WEAP_LoadMore},
    {SAV_MORE_OF_PLAYERS, GM_PL_SaveMore, GM_PL_LoadMore},
    {SAV_VOICES, SAVE(GM_Speech.SaveVoices(out)), LOAD(GM_Speech.RestartVoices(in))},
    {SAV_HUD_TEXTS, GM_HUD_SaveTexts, GM_HUD_LoadTexts},
    {SAV_EFFECTS, SaveEffects, LoadEffects},
};
#undef SAVE
#undef LOAD

// A block: its number, its size with these 8 bytes, and what its owner writes.
bool WriteBlock(FILE* file, u32 id, auto save) {
  // The block is gathered in memory first, because its size stands in front of the content and is
  // known only afterwards.
  s_ByteWriter block;
  block.U32(id);
  // Holds the place for the size.
  block.U32(0);
  save(s_SAV_Writer{block});
  const u32 size = static_cast<u32>(block.bytes.size());
  // Overwrites the zero behind the 4 bytes of the id. The address is taken after the owner has
  // written, as the buffer may have moved while it grew. With 12 bytes of content the size is 20;
  // an empty block such as SAV_EMPTY has 8.
  memcpy(block.bytes.data() + sizeof id, &size, sizeof size);
  // One item of the whole size, so the result is 1 only if all of it was taken. The size is at
  // least 8, never 0, for which fwrite would return 0.
  return fwrite(block.bytes.data(), size, 1, file) == 1;
}

}  // namespace

// Stops at the first block that can't be written; GAM_SAV_Save then cancels the file.
bool GAM_SAV_WriteBlocks(FILE* file) {
  for (const s_Block& block : BLOCKS) {
    // A level without a script leaves this block out entirely. The loader accepts that, since it
    // insists on the path, level and network blocks alone.
    if (block.id == SAV_LEVEL_SCRIPT && !GM_level_script.script) continue;
    if (!WriteBlock(file, block.id, block.save)) return false;
  }
  // Their ids must differ from those in the table: GAM_SAV_ReadBlock looks there first, and an id
  // written twice would make the file unloadable.
  for (const s_GM_LivingValue& value : GM_GetSavedValues())
    if (!WriteBlock(file, value.block, [&](const s_SAV_Writer& out) { value.save(value.value, out); })) return false;
  return true;
}

// The loader calls this right after the level has started and before the later blocks are read. A
// value whose block is missing in the save so stays as at the beginning, instead of keeping what
// the former game left in it. Called later it would wipe out what was loaded. Values of other
// spans aren't touched here.
void GAM_SAV_BeginGameAnew() {
  for (const s_GM_LivingValue& value : GM_GetSavedValues())
    if (value.span == e_GM_Span::game) value.begin_anew(value.value);
}

// Also true for SAV_LEVEL_PATH, which has no load function. The loader uses this to tell a block
// it may skip from one whose order and number count.
bool GAM_SAV_IsKnownBlock(u32 id) {
  return std::ranges::find(BLOCKS, id, &s_Block::id) != std::end(BLOCKS) ||
         std::ranges::any_of(GM_GetSavedValues(), [id](const s_GM_LivingValue& value) { return value.block == id; });
}

bool GAM_SAV_ReadBlock(u32 id, const s_SAV_Reader& in) {
  for (const s_Block& block : BLOCKS) {
    // An entry without a load function is passed over, so the search goes on and ends in false for
    // SAV_LEVEL_PATH; the loader handles that block before it would get here.
    if (block.id != id || !block.load) continue;
    block.load(in);
    return true;
  }
  for (const s_GM_LivingValue& value : GM_GetSavedValues()) {
    if (value.block != id) continue;
    // The registered function gets the address kept with the value, so it restores the value in
    // place.
    value.load(value.value, in);
    return true;
  }
  return false;
}
