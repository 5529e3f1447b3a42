/*
 * Brings the movable objects of a level to rest before play begins. Init puts them back to their
 * noted places, collects every node with a body and makes a sign for each. If the stored file has
 * the same signs in the same order, the resting states are loaded from it; otherwise the engine
 * simulates the objects one after another. For a new level the result is written and read back at
 * once. The signs describe the places before settling, so they can be compared at the next start.
 */
#include "game/level/physics/start_states.h"

#include <cmath>
#include <string>

#include "base/bytes.h"
#include "base/clock.h"
#include "engine/core/calling_off.h"
#include "engine/core/loader.h"
#include "engine/core/log.h"
#include "engine/files/paths.h"
#include "engine/physics/bodies.h"
#include "engine/physics/level_faces.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/core/level_folder.h"
#include "game/level/object_scripts.h"
#include "game/level/physics/physics_objects.h"
#include "game/scene/entity_list.h"
#include "game/weapons/vehicles/vehicle.h"

namespace {

// VERSION must change with the layout of the file, as it is the only thing that tells an old
// layout from a new one. END stands where an entity number would, so no entity may have it.
constexpr u32 VERSION = 4, STATE_SIZE = 4096, END = 0xFFFFFFFF;
constexpr u32 LONGEST = 3000, MOST_STEPS = 600;  // ms and rounds for one object to come to rest
constexpr u32 HINGE_GROUP = 256;

bool settling;

struct s_Sign {  // tells whether an object stands as it did when the file was written
  u32 entity = 0;
  float mass = 0;
  u64 id = 0;
  float checksum = 0;
  c_Vector3 pos;
  float rot[4] = {};

  // Entity, mass and id must be equal, while the computed floats may differ a little. The
  // differences must be below the tolerance, so a value that is not a number never fits.
  bool Fits(const s_Sign& other) const {
    const auto near = [](float a, float b, float tolerance) { return std::fabs(a - b) < tolerance; };
    for (int i = 0; i < 4; i++)
      if (!near(rot[i], other.rot[i], 0.0001f)) return false;
    return entity == other.entity && mass == other.mass && id == other.id && near(checksum, other.checksum, 0.0001f) &&
           GAM_VEC_IsNear(pos, other.pos, 0.001f);
  }
};

// Serves the reader and the writer alike, so the two cannot drift apart. The order of these lines
// is the order in the file.
template <class IO, class T>
void Layout(IO& io, T& sign) {
  io.Value(sign.entity);
  io.Value(sign.mass);
  io.Value(sign.id);
  io.Value(sign.checksum);
  io.Value(sign.pos);
  for (auto& part : sign.rot) io.Value(part);
}

struct s_Object {
  s_NOD* nod = nullptr;
  s_Sign sign;
  bool is_fixed = false;  // others rest on it
};

std::string FilePath() { return std::string(GAM_GetLevelSubDir()) + "\\tesmor.mss"; }

// Walks the tree depth first and takes nodes that have a body. ReadFile compares the signs by
// position, so the order of this walk is part of what must match. Bodies of mass 0 are signed too,
// since the others rest on them.
void Collect(s_NOD* nod, std::vector<s_Object>* out) {
  s_Tesmor_obj_state state;
  if (nod->phs && nod->obj && COM_Tesmor_GetState(nod, &state)) {
    s_Object object{nod, {}, state.mass == 0};
    const s_NOD* entity = BES_GetParentEntity(nod);
    object.sign.entity = entity ? entity->entity : 0;
    object.sign.mass = state.mass;
    object.sign.id = nod->id;
    object.sign.checksum = COM_Tesmor_ComputeCollisionDesignControlSum(nod->phs->design);
    object.sign.pos = state.pos;
    std::copy(std::begin(state.rot), std::end(state.rot), object.sign.rot);
    out->push_back(object);
  }
  for (s_NOD* child : nod->children) Collect(child, out);
}

// ---- reading ----

bool ReadStates(s_ByteReader& in) {
  // Running out of bytes before END counts as failure.
  while (!in.failed) {
    const u32 entity = in.U32();
    if (entity == END) return true;
    const u64 id = in.U64();
    const u32 length = in.U32();
    // A copy of the reader, so that looking at the inner length does not move the real position.
    // The length is checked against the bytes left before the engine gets a bare pointer to them.
    s_ByteReader state = in;  // begins with its length once more, and is read by that
    if (length > STATE_SIZE || length > in.Left() || state.U32() != length || state.failed) return false;
    u32 used = 0;
    COM_Tesmor_LoadObjectState(ED_ent_list.GetSubEntity(entity, id), in.data + in.position, &used);
    in.Skip(length);
  }
  return false;
}

void ReadVehicles(s_ByteReader& in) {
  const u32 count = in.U32();
  for (u32 i = 0; i < count && !in.failed; i++) {
    c_GM_vehicle* vehicle = GM_vehicles.FindByNetId(in.U32());
    // Stops at an unknown vehicle: its block carries no length of its own here, so there is no
    // telling where the next one begins.
    if (!vehicle) return;
    u32 position = static_cast<u32>(in.position);
    vehicle->ReadWheelCompressions(in.data, static_cast<u32>(in.size), &position);
    // The position comes back from the vehicle and is held within the file.
    in.position = std::min<size_t>(position, in.size);
  }
}

bool ReadFile(const std::vector<s_Object>& objects) {
  std::vector<u8> bytes;
  if (!COL_ReadCache(FilePath().c_str(), &bytes)) return false;
  s_ByteReader in(bytes);
  if (in.U32() != VERSION || in.U32() != objects.size()) return false;
  // All signs are compared before the first body is touched, so a file of another state of the
  // level changes nothing.
  for (const s_Object& object : objects) {
    s_Sign stored;
    Layout(in, stored);
    if (in.failed || !stored.Fits(object.sign)) return false;
  }
  COM_INFW_SetText("TesmorStartState Loading...");
  if (!ReadStates(in)) return false;
  ReadVehicles(in);
  return true;
}

// ---- settling ----

void WriteLog(const std::vector<s_Object>& objects) {
  constexpr const char* PATH = "dev\\logs\\tesmor startstate.txt";
  FS_Delete(PATH);
  int number = 0;
  for (const s_Object& object : objects) {
    const s_NOD* entity = BES_GetParentEntity(object.nod);
    COM_AddToLogFile(PATH, "%d) %s parent:%s entity:%s m:%2.2f", number++, object.nod->dev_name,
                     object.nod->parent ? object.nod->parent->dev_name : "", entity ? entity->dev_name : "",
                     object.nod->phs->mass);
  }
}

void SettleOne(const s_Object& object, u32 number, u32 count) {
  s_NOD* group[HINGE_GROUP] = {object.nod};
  u32 members = HINGE_GROUP;
  // Objects joined by hinges must be freed together, else one would hang on a partner that is
  // still static. Without such a group the object is handled alone.
  if (!COM_Tesmor_EnumAllHingeGroupObjectsByOneOfThem(object.nod, group, &members)) {
    group[0] = object.nod;
    members = 1;
  }
  for (u32 i = 0; i < members; i++) {
    COM_Tesmor_MakeItDynamic(group[i]);
    COM_Tesmor_WakeUp(group[i]);
  }
  const s_NOD* entity = BES_GetParentEntity(object.nod);
  const u64 start = clk::Now();
  // Ends when nothing moves any more, after 3000 ms of real time, or after 600 rounds, which are
  // 30 s of simulated time at 0.05 s each.
  for (u32 step = 0; step < MOST_STEPS && !COM_IsCalledOff(); step++) {
    COM_Tesmor_DoTick(0.05f);
    const u32 passed = static_cast<u32>((clk::Now() - start) / 1000000), moving = COM_Tesmor_GetNumSimulated();
    if (!moving || passed >= LONGEST) return;
    if (step % 20 == 0)
      COM_INFW_SetText("%d/%d [%s-%s] s/c %d/%d tl:%2.2f - TesmorStartState", number, count,
                       entity ? entity->dev_name : "", object.nod->dev_name, moving, COM_Tesmor_GetNumGnaweds(),
                       static_cast<float>(LONGEST - passed) * 0.001f);
  }
}

// Takes a copy, since the caller still needs the fixed objects for the file.
void Settle(std::vector<s_Object> objects) {
  std::erase_if(objects, [](const s_Object& object) { return object.is_fixed; });
  settling = true;
  WriteLog(objects);
  // All are held still first and then freed one by one. Those that have settled stay dynamic, so a
  // later object can still push them or come to rest on them.
  for (const s_Object& object : objects) COM_Tesmor_MakeItStatic(object.nod);
  for (u32 i = 0; i < objects.size(); i++) SettleOne(objects[i], i, static_cast<u32>(objects.size()));
  settling = false;
  GAM_obj_events.Release();  // nothing of this has happened in the game
}

// ---- writing ----

void WriteFile(const std::vector<s_Object>& objects) {
  COM_INFW_SetText("TesmorStartState Saving...");
  s_ByteWriter out;
  out.U32(VERSION);
  out.U32(static_cast<u32>(objects.size()));
  // These signs were taken before settling. With the resting places in them the file would not fit
  // at the next start, when RestoreAll has put the objects back.
  for (const s_Object& object : objects) Layout(out, object.sign);
  COM_INFW_SetText("TesmorStartState Saving.States..");
  for (const s_Object& object : objects) {
    u8 state[STATE_SIZE];
    // Fixed objects have a sign but no state. There can thus be fewer states than signs, which is
    // why they end with END and carry no count.
    const u32 length = object.is_fixed ? 0 : COM_Tesmor_SaveObjectState(object.nod, state, sizeof state);
    if (!length) continue;
    out.U32(object.sign.entity);
    out.U64(object.sign.id);
    out.U32(length);
    out.Block(state, length);
  }
  out.U32(END);
  out.U32(GM_vehicles.Count());
  for (u32 i = 0; i < GM_vehicles.Count(); i++) {
    out.U32(GM_vehicles.Get(i)->entity);
    GM_vehicles.Get(i)->WriteWheelCompressions(&out.bytes);
  }
  if (COL_WriteCache(FilePath().c_str(), std::move(out.bytes))) COM_INFW_SetText("TesmorStartState Saved...");
}

}  // namespace

bool TesmorStartState::IsSettling() { return settling; }

void TesmorStartState::Init(bool of_new_level) {
  COM_INFW_SetText("TesmorStartState init");
  // Has to precede Collect, which takes the places for the signs.
  GAM_phs_objects.RestoreAll();  // at the restart of a map they lie wherever the game has left them
  std::vector<s_Object> objects;
  Collect(ED_ent_list.root_nod, &objects);
  if (ReadFile(objects)) return;
  Settle(objects);
  // In a new round bodies may be missing, so the result serves this round only and leaves the file
  // alone.
  if (!of_new_level) return;
  WriteFile(objects);
  ReadFile(objects);  // rounded as all later starts will have them, else the first game would go another way
}
