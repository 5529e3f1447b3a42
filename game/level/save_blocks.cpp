/*
 * Writes the state of a running level as a series of numbered blocks and puts it back from them.
 * One table pairs the id of each block with a function that saves it and, where there is one, a
 * function that loads it. Writing goes through the table from top to bottom, while reading looks
 * up a single id at a time. Most blocks are handed on to the object that owns the state; stages of
 * destruction, bodies, glass, globals, camera and object scripts are laid out here. Savers append
 * to the block that is open, and loaders move a shared position forward, so both sides must agree
 * on order and sizes.
 */
#include "game/level/save_blocks.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/files/save_blocks.h"
#include "engine/physics/bodies.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "engine/script/script.h"
#include "engine/sound/emitters.h"
#include "engine/sound/music.h"
#include "engine/sound/players.h"
#include "game/ai/level_ai.h"
#include "game/characters/camera/camera.h"
#include "game/characters/camera/view_modes.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player_script.h"
#include "game/characters/speech/heartbeat.h"
#include "game/characters/speech/speech.h"
#include "game/exports.h"
#include "game/frame/manager.h"
#include "game/frame/module.h"
#include "game/level/inserted_objects.h"
#include "game/level/level.h"
#include "game/level/level_script.h"
#include "game/level/light_switch.h"
#include "game/level/object_scripts.h"
#include "game/level/physics/doors.h"
#include "game/level/physics/glass.h"
#include "game/level/physics/physics_objects.h"
#include "game/level/player_detectors.h"
#include "game/level/preloaded_models.h"
#include "game/level/save_game.h"
#include "game/level/script_helpers.h"
#include "game/net/core/bit_stream.h"
#include "game/net/core/network_game.h"
#include "game/scene/entity_list.h"
#include "game/weapons/items.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"

namespace {

// Stands where the next record would have its entity number, and so ends the lists of stages and
// bodies. The list of object scripts ends with 0 instead.
constexpr u32 END = 0xFFFFFFFF;
constexpr u32 BODY_STATE = 4096, GLASS_STATE = 1 << 20;  // bytes

// The type comes from the argument, so changing the type of a saved field changes the layout of
// its block. The Get on the other side names its type by hand and has to follow.
template <class T>
void Put(const T& value) {
  GAM_SAV_Extend(&value, sizeof value);
}
template <class T>
T Get(const u8* data, u32* position) {
  // Zeroed first, so that the result is defined even if the read doesn't fill it.
  T value{};
  GAM_SAV_Get(&value, data, position, sizeof value);
  return value;
}

// Every node of the scene that has a name which another run finds again.
template <class F>
void ForEachNamed(s_NOD* nod, u32 entity, F f) {
  // An entity's number holds for all nodes below it until another entity begins. Nodes above the
  // first entity have the number 0 and are passed over, though their children are still visited.
  if (nod->flags & NF_ENTITY) entity = nod->entity;
  if (entity) f(nod, entity);
  for (size_t i = 0; i < nod->children.size(); i++) ForEachNamed(nod->children[i], entity, f);
}

// ---- stages of destruction ----

void SaveStages() {
  ForEachNamed(ED_ent_list.root_nod, 0, [](const s_NOD* nod, u32 entity) {
    // A node that is its own current stage needs no record. Otherwise the id of the stage is
    // written, or 0 when the node has none at all.
    if (nod->dstr == nod) return;
    Put(entity), Put(nod->id), Put(nod->dstr ? nod->dstr->id : u64{0});
  });
  Put(END);
}

void LoadStages(const u8* data, u32* position) {
  while (!GAM_SAV_ReadFailed()) {
    const u32 entity = Get<u32>(data, position);
    if (entity == END) break;
    // Both ids are read before anything is looked up, so that a node which can't be found doesn't
    // shift the records after it.
    const u64 id = Get<u64>(data, position), stage_id = Get<u64>(data, position);
    s_NOD* nod = ED_ent_list.GetSubEntity(entity, id);
    s_NOD* stage = stage_id ? ED_ent_list.GetSubEntity(entity, stage_id) : nullptr;
    // A saved 0 sets the node to no stage. A stage that was saved but isn't found leaves the node
    // as it is, instead of being taken for that 0.
    if (nod && (stage || !stage_id)) ED_BES_NOD_ChangeDSTR(nod, stage, nullptr, 0, 0);
  }
  // Reached after END and after a failed read alike, because the stages changed up to then count
  // too.
  GM_level.SyncSoundPortals(ED_ent_list.root_nod);
}

// ---- bodies ----

void SaveBodies() {
  ForEachNamed(ED_ent_list.root_nod, 0, [](const s_NOD* nod, u32 entity) {
    // The state belongs to the stage that a node shows now, which may be the node itself. Nodes
    // marked as stages are skipped here, since they are reached through the node that has them as
    // its stage.
    s_NOD* stage = nod->flags & NF_STAGE ? nullptr : nod->dstr;
    u8 state[BODY_STATE];
    const u32 length = stage && stage->phs ? COM_Tesmor_SaveObjectState(stage, state, sizeof state) : 0;
    // Nothing has been put into the block yet, so a body without a state leaves no half record
    // behind.
    if (!length) return;
    // The id is that of the stage, not of the node that was visited; LoadBodies looks for it
    // directly.
    Put(entity), Put(stage->id);
    GAM_SAV_Extend(state, length);
  });
  Put(END);
}

void LoadBodies(const u8* data, u32* position) {
  while (!GAM_SAV_ReadFailed()) {
    const u32 entity = Get<u32>(data, position);
    if (entity == END) return;
    const u64 id = Get<u64>(data, position);
    // The state says its own length first.
    u32 length = 0, at = *position;
    // Reads through a copy of the position, because the length is part of the state. With a length
    // of 100, the Take below has to start at the length itself and cover those 4 bytes and the 96
    // after them.
    GAM_SAV_Get(&length, data, &at, sizeof length);
    const u8* state = length <= BODY_STATE ? GAM_SAV_Take(data, position, length) : nullptr;
    // A length above BODY_STATE or below its own 4 bytes can't come from SaveBodies. The rest of
    // the list is given up then, as the start of the next record is unknown.
    if (!state || length < sizeof length) return;
    u32 used = 0;
    COM_Tesmor_LoadObjectState(ED_ent_list.GetSubEntity(entity, id), state, &used);
  }
}

// ---- glass ----

void SaveGlass() {
  // The stream needs its full room beforehand, but only the bytes it has used go into the block.
  std::vector<u8> bytes(GLASS_STATE);
  s_GNT_BitStream out(bytes.data(), GLASS_STATE);
  if (GM_level.destructibles) GM_level.destructibles->Save(&out);
  GAM_SAV_Extend(bytes.data(), out.GetByteLength());
}

// ---- small ones ----

void SaveGlobals() {
  // The size goes first, so that a build with a larger or smaller array can still step over the
  // values.
  Put(static_cast<u32>(sizeof GAM_script_globals));
  Put(GAM_script_globals);
}

void LoadGlobals(const u8* data, u32* position) {
  const u32 size = Get<u32>(data, position);
  const u8* values = GAM_SAV_Take(data, position, size);
  // Copies what both sides have. If 400 bytes were saved and the array has 500, the last 100 keep
  // their present values; if 600 were saved, the last 100 are dropped.
  if (values) memcpy(GAM_script_globals.data(), values, std::min<size_t>(size, sizeof GAM_script_globals));
}

void SaveCamera() {
  Put(GAM_options.view_mode), Put(GAM_options.free_camera_collides);
  Put(GAM_free_camera.position), Put(GAM_free_camera.yaw), Put(GAM_free_camera.pitch);
}

void LoadCamera(const u8* data, u32* position) {
  // Read first because it was saved first, but applied only after the free camera has its position
  // and angles.
  const i32 mode = Get<i32>(data, position);
  GAM_options.free_camera_collides = Get<i32>(data, position);
  GAM_free_camera.position = Get<c_Vector3>(data, position);
  GAM_free_camera.yaw = Get<float>(data, position), GAM_free_camera.pitch = Get<float>(data, position);
  GAM_options.SetViewMode(mode);
  // Not part of the block: a loaded game starts without the pause.
  GAM_options.pause = 0;
}

void SaveSounds() {
  std::vector<u8> bytes(SAV_SCRATCH);
  // The inner call fills the buffer and returns how much of it is used. It runs before
  // GAM_SAV_Extend does, as its result is an argument.
  GAM_SAV_Extend(bytes.data(), COM_SndExt_Save(bytes.data(), SAV_SCRATCH));
}

// Neither a length nor a closing zero is stored, so whoever reads the path must take its length
// from the block.
void SaveLevelPath() {
  const std::string& path = GAM_SAV_GetCurrentLevel();
  GAM_SAV_Extend(path.data(), static_cast<u32>(path.size()));
}

// ---- the table ----

struct s_Block {
  u32 id;
  // Called with the block already begun; it only appends, and GAM_SAV_WriteBlocks ends the block.
  void (*save)();
  // `end` is the offset just behind the block. Loaders that take a pointer and a size need it, and
  // they set the position to it themselves.
  void (*load)(const u8* data, u32* position, u32 end);  // null: read by who reads the file
};
// Makes a lambda without captures, which converts to the plain function pointer of the table. Most
// loaders find their own end and leave `end` unused.
#define LOAD(call) [](const u8* data, u32* position, [[maybe_unused]] u32 end) { call; }

// The order of the rows is the order of the blocks in the file. SAV_STAGES stands before
// SAV_BODIES because the bodies' states belong to the stages that were current; move a row only
// after checking what its loader expects to be in place.
const s_Block blocks[] = {
    {SAV_MANAGER, [] { GM_manager.Save(); }, LOAD(GM_manager.Load(data, position))},
    {SAV_LEVEL_PATH, SaveLevelPath, nullptr},
    {SAV_GLOBALS, SaveGlobals, LOAD(LoadGlobals(data, position))},
    {SAV_CAMERA, SaveCamera, LOAD(LoadCamera(data, position))},
    {SAV_INSERTED, [] { GAM_inserted_objects.Save(); }, LOAD(GAM_inserted_objects.Load(data, position))},
    {SAV_EMITTERS, COM_ScrEmitor_Save, LOAD(COM_ScrEmitor_Load(data, position))},
    {SAV_LEVEL_SCRIPT, [] { GM_level_script.Save(); }, LOAD(GM_level_script.LoadSave(data, position))},
    {SAV_GLASS, SaveGlass,
     [](const u8* data, u32* position, u32 end) {
       // The stream gets just the bytes of this block. It doesn't move the position, which is
       // therefore set to the end by hand, also when there are no destructibles to fill.
       s_GNT_BitStream in(data + *position, end - *position);
       if (GM_level.destructibles) GM_level.destructibles->Load(&in);
       *position = end;
     }},
    {SAV_STAGES, SaveStages, LOAD(LoadStages(data, position))},
    {SAV_BODIES, SaveBodies, LOAD(LoadBodies(data, position))},
    {SAV_MOUNTED_WEAPONS, [] { GM_mwps.Save(); }, LOAD(GM_mwps.Load(data, position))},
    {SAV_VEHICLES, [] { GM_vehicles.Save(); }, LOAD(GM_vehicles.Load(data, position))},
    {SAV_EMPTY, [] {}, LOAD((void)data; (void)position)},
    {SAV_AI_BLOCKERS, [] { GM_AI_SaveBlock(SAV_AI_BLOCKERS); }, LOAD(GM_AI_LoadBlock(SAV_AI_BLOCKERS, data, position))},
    {SAV_LOUD_SHOTS, [] { GM_AI_SaveBlock(SAV_LOUD_SHOTS); }, LOAD(GM_AI_LoadBlock(SAV_LOUD_SHOTS, data, position))},
    {SAV_LEVEL, [] { GM_level.Save(); }, LOAD(GM_level.Load(data, position))},
    {SAV_AI, [] { GM_AI_SaveBlock(SAV_AI); }, LOAD(GM_AI_LoadBlock(SAV_AI, data, position))},
    {SAV_ITEMS, [] { GM_items.Save(); }, LOAD(GM_items.Load(data, position))},
    {SAV_DOORS, [] { GNT_main.doors->Save(); }, LOAD(GNT_main.doors->Load(data, position))},
    {SAV_PRELOADED, [] { GAM_plb_db.Save(); }, LOAD(GAM_plb_db.Load(data, position))},  // characters wear them
    {SAV_NETWORK, [] { GNT_main.Save(); }, LOAD(GNT_main.Load(data + *position, end - *position); *position = end)},
    {SAV_PLAYER_SCRIPTS, [] { GM_PL_scripts.Save(); }, LOAD(GM_PL_scripts.Load(data, position))},
    {SAV_PLAYERS, [] { GNT_main.SaveAi(); }, LOAD(GNT_main.LoadAi(data + *position, end - *position); *position = end)},
    {SAV_SPEECH, [] { GM_Speech.Save(); }, LOAD(GM_Speech.Load(data, position))},
    {SAV_DETECTORS, [] { GM_player_detectors.Save(); }, LOAD(GM_player_detectors.Load(data, position))},
    {SAV_OBJECT_SCRIPTS,
     [] {
       // The walk writes no end mark of its own. A 0 can serve as one, since ForEachNamed never
       // hands out a node with entity 0.
       GAM_SAV_NOD_ScriptsSave(ED_ent_list.root_nod, 0);
       Put(u32{0});
     },
     LOAD(GAM_SAV_EntScriptsLoad(data, position))},
    {SAV_HEARTBEAT, [] { GM_Heartbeat.Save(); }, LOAD(GM_Heartbeat.Load(data, position))},
    {SAV_HUD, [] { GM_hud.Save(); }, LOAD(GM_hud.Load(data, position))},
    {SAV_SOUNDS, SaveSounds, LOAD(COM_SndExt_Load(data, position))},
    {SAV_LIGHTING, [] { GAM_light_switch.Save(); }, LOAD(GAM_light_switch.Load(data, position))},
    {SAV_GLOBALS_SNAPSHOT, [] { GM_level.SaveGlobalsSnapshot(); }, LOAD(GM_level.LoadGlobalsSnapshot(data, position))},
    {SAV_SCRIPT_HELPERS, [] { GAM_script_helpers.Save(); }, LOAD(GAM_script_helpers.LoadSave(data, position))},
    {SAV_VISIBILITY, [] { Put(GAM_scene_visibility); },
     LOAD(GAM_SAV_Get(GAM_scene_visibility, data, position, sizeof GAM_scene_visibility))},
    {SAV_PHYSICS_OBJECTS, [] { GAM_phs_objects.Save(); }, LOAD(GAM_phs_objects.Load(data, position))},
    {SAV_MUSIC, COM_MusicMng_Save, LOAD(COM_MusicMng_Load(data, position))},
};
#undef LOAD

}  // namespace

// Offers the list of the SAV_BODIES block, END included, to code outside this unnamed namespace.
void GAM_SaveTesmorObjectStates() { SaveBodies(); }
void GAM_LoadTesmorObjectStates(const u8* data, u32* position) { LoadBodies(data, position); }

int GAM_SAV_WriteBlocks(FILE* file) {
  for (const s_Block& block : blocks) {
    // Without a level script there is no block at all, not an empty one.
    if (block.id == SAV_LEVEL_SCRIPT && !GM_level_script.script) continue;
    GAM_SAV_Begin(block.id);
    block.save();
    // Stops at the first block that can't be ended; those before it have already been handed to
    // the file.
    if (!GAM_SAV_End(file)) return 0;
  }
  return 1;
}

// Also true for a block without a loader, such as SAV_LEVEL_PATH, for which GAM_SAV_ReadBlock
// returns 0.
bool GAM_SAV_IsKnownBlock(u32 id) { return std::ranges::find(blocks, id, &s_Block::id) != std::end(blocks); }

int GAM_SAV_ReadBlock(u32 id, const u8* data, u32* position, u32 end) {
  for (const s_Block& block : blocks) {
    if (block.id != id || !block.load) continue;
    block.load(data, position, end);
    // Says that a loader has run, not that the data was good; failed reads are told by
    // GAM_SAV_ReadFailed.
    return 1;
  }
  return 0;
}

// ---- scripts of objects ----

void GAM_SAV_NOD_ScriptsSave(s_NOD* root, u32 entity) {
  ForEachNamed(root, entity, [](const s_NOD* nod, u32 owner) {
    if (!nod->obj_script) return;
    // One record is the entity, the node's id, the two times and then the script's variables.
    // GAM_SAV_EntScriptsLoad reads them in this order.
    Put(owner), Put(nod->id), Put(nod->obj_script->elapsed), Put(nod->obj_script->interval);
    if (!GAM_SAV_ExtendScript(nod->obj_script->script)) COM_message("GAM_SAV_NOD_ScriptsSave() error");
  });
}

void GAM_SAV_EntScriptsLoad(const u8* data, u32* position) {
  while (!GAM_SAV_ReadFailed()) {
    const u32 entity = Get<u32>(data, position);
    if (!entity) return;
    const u64 id = Get<u64>(data, position);
    const float elapsed = Get<float>(data, position), interval = Get<float>(data, position);
    s_NOD* nod = ED_ent_list.GetSubEntity(entity, id);
    s_GAM_ObjScript* link = nod ? nod->obj_script : nullptr;
    u32 size = 0;
    // Called even without a node or a script, with 0 for the script, because the variables have to
    // be passed over before the next record can be read. Hence the checks for both come only after
    // it.
    const int taken = GAM_SAV_GetScript(link ? link->script : 0, data, position, &size);
    if (!nod) {
      COM_message("GAM_SAV_EntScriptsLoad()\nSubentity not found: %d / %d / %d", entity, id >> 32, id & 0xFFFFFFFF);
      continue;
    }
    LG(LOG_INFO, "load script for: %s", nod->dev_name);
    if (!link) {
      COM_message("GAM_SAV_EntScriptsLoad()\nEntity without script: %s", nod->dev_name);
      continue;
    }
    link->elapsed = elapsed;
    link->interval = interval;
    // A mismatch is only reported: the times stay restored, and the level is still told about the
    // node.
    if (taken != static_cast<int>(size))
      COM_message("GAM_SAV_EntScriptsLoad()\nSCR_LoadScriptGlobals() failed [ %d / %d ]", taken, size);
    GM_level.ObjScr_Restored(nod);
  }
}

s_NOD* GAM_SAV_GetSubNod(s_NOD* root, const u8* data, u32* position) {
  // A 0 means that no node was saved, and no id follows it. Any other number only says that there
  // is one, as the search goes by id below `root`.
  if (!Get<u32>(data, position)) return nullptr;
  return BES_GetSubEntity(root, Get<u64>(data, position));
}
