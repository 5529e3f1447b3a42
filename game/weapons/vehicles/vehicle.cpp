/*
 * Sets up a vehicle from script records, takes it through destruction and rebuilding, and ends it.
 * Init ties it to its nodes; WheelControlInit then gives it wheels, engine and a physics vehicle.
 * Destroy and Rebuild stand on either side of the change of model, and the converted wheels kept
 * in physics_wheels let the second restore what the first removed. Release is the ordinary end,
 * while Forget also handles nodes that go away under a living vehicle. The server alone sends
 * health and kills occupants.
 */
#include "game/weapons/vehicles/vehicle.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "base/numbers.h"
#include "engine/core/texts.h"
#include "engine/scene/search.h"
#include "engine/sound/sectors.h"
#include "game/characters/player.h"
#include "game/core/forget.h"
#include "game/core/messages/sending.h"
#include "game/core/retire.h"
#include "game/core/running_game.h"
#include "game/core/script/sc_records.h"
#include "game/level/level.h"
#include "game/level/physics/line_collide.h"
#include "game/level/physics/tesmor.h"
#include "game/players/classes.h"
#include "game/players/objects.h"
#include "game/players/who_plays.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/vehicles/recorder.h"
#include "game/weapons/vehicles/shadow.h"

namespace {

constexpr u32 GROUP_VEHICLE = 8;     // bit of the collision group
constexpr float UPSIDE_DOWN = 0.2f;  // height of the up axis
constexpr float SHORT_OF_IT = 0.999f;

s_GM_veh_engine EngineOf(const s_SC_Vehicle_WheelControl& r) {
  s_GM_veh_engine e;
  e.rpm_max = r.rpm_max;
  e.rpm_idle = r.rpm_idle;
  e.rpm_fall = r.rpm_fall;
  e.rpm_driving = r.rpm_driving;
  e.rpm_cutoff = r.rpm_cutoff;
  e.rpm_overrev = r.rpm_overrev;
  e.overrev_brake = r.overrev_brake;
  // The record's sound and the engine's must have the same size and field order. The compiler
  // checks the size but not the order.
  for (u32 i = 0; i < VEH_SOUNDS; i++) e.sounds[i] = std::bit_cast<s_GM_veh_sound>(r.sounds[i]);
  std::ranges::copy(r.torque, e.torque);
  std::ranges::copy(r.gears, e.gears);
  std::ranges::copy(r.drag, e.drag);
  std::ranges::copy(r.shift_up, e.shift_up);
  std::ranges::copy(r.shift_down, e.shift_down);
  e.shift_delay = r.shift_delay;
  // The count stays below VEH_GEARS whatever the script asks for.
  e.gear_count = std::min(r.gear_count, VEH_GEARS - 1);
  e.final_drive = r.final_drive;
  e.start_sound = r.start_sound;
  e.stop_sound = r.stop_sound;
  e.start_rate = r.start_rate;
  e.stop_rate = r.stop_rate;
  return e;
}

s_GM_veh_wheel WheelOf(const s_SC_Vehicle_Wheel& r) {
  s_GM_veh_wheel w;
  w.nod = r.nod;
  w.pos = r.pos;
  w.suspension = r.suspension;
  w.physics_value = r.physics_value;
  w.rest_length = r.rest_length;
  w.radius = r.radius;
  w.torque = r.torque;
  w.torque_back = r.torque_back;
  w.torque_left = r.torque_left;
  w.torque_right = r.torque_right;
  w.brake_foot = r.brake_foot;
  w.brake_hand = r.brake_hand;
  w.brake_empty = r.brake_empty;
  w.brake_rolling = r.brake_rolling;
  w.steering = r.steering;
  // This is the place ReleaseWheels returns the node to, so it has to be read before steering or
  // suspension moves the wheel.
  w.first_pos = GM_PartPlace(r.nod).position;
  w.first_rot = GM_PartPlace(r.nod).rotation;
  return w;
}

}  // namespace

// Both are defined here because the header merely declares the animation and shadow classes, and
// their unique_ptr members need the full types to be destroyed.
c_GM_vehicle::c_GM_vehicle() = default;
c_GM_vehicle::~c_GM_vehicle() = default;

// ---- making ----

bool c_GM_vehicle::Init(const s_SC_VehicleInit& record) {
  // Refuses before anything is stored, so a failed Init leaves the vehicle as it was constructed.
  if (!record.script_nod || !record.root || !record.root->pos) return false;
  script_nod = record.script_nod;
  root = record.root;
  flag_nod = record.flag;
  // Without a parent entity the number stays 0.
  if (const s_NOD* const holder = BES_GetParentEntity(script_nod)) entity = holder->entity;
  name_text = record.name_text;
  horn = record.horn;
  shadow_reach = record.shadow;
  if (record.name) name = record.name;
  if (record.anim_folder) anim_folder = record.anim_folder;
  if (record.icon) icon = record.icon;
  // These three use root, and the shadow also takes shadow_reach, so they follow the assignments.
  MoveSoundWalker();
  JoinVehicleGroup();
  MakeShadow();
  return true;
}

void c_GM_vehicle::JoinVehicleGroup() {
  s_Tesmor_obj_state now;
  // The bit is added to the group the body already has: 3 becomes 11. If the state can't be read,
  // the group is left alone.
  if (COM_Tesmor_GetState(root, &now)) COM_Tesmor_ChangeColGroup(root, now.col_group | GROUP_VEHICLE);
}

void c_GM_vehicle::MakeShadow() { shadow = std::make_unique<c_GM_veh_shadow>(root, shadow_reach); }

void c_GM_vehicle::MoveSoundWalker() {
  const c_Vector3 at = GM_PartPos(root);
  // The first call creates the walker and later ones move it. After ReleaseSoundWalker the next
  // call creates a new one.
  sound_walker ? sound_walker->Move(at) : void(sound_walker = SNDEXT_CreateSectorPtrWalker(&at));
}

void c_GM_vehicle::ReleaseSoundWalker() {
  if (sound_walker) std::exchange(sound_walker, nullptr)->Release();
}

void c_GM_vehicle::WheelControlInit(const s_SC_Vehicle_WheelControl& record) {
  const u32 count = record.wheels ? std::min(record.wheel_count, VEH_WHEELS) : 0;
  // Comes first, so that on a second call WheelOf reads the resting places and not turned wheels.
  // It also drops the tracks, which must then be added again.
  ReleaseWheels();
  AddPhysics(record.wheels, count);
  scripted_control = record.scripted_control;
  scripted_physics = record.scripted_physics;
  engine = EngineOf(record);
  steering = {record.steering_nod, record.steering_turn, record.steering_max, record.steering_speed,
              record.steering_return};
  std::ranges::copy(record.steering_curve, steering.curve);
  for (u32 i = 0; i < count; i++) wheels.push_back(WheelOf(record.wheels[i]));
  LinkNetObject();
}

s_Tesmor_wheel c_GM_vehicle::ConvertWheel(const s_SC_Vehicle_Wheel& wheel) {
  constexpr float HALF_ROOT = 0.70710677f;  // rolls along the vehicle's y axis
  s_Tesmor_wheel out;
  out.attach = wheel.pos;
  // Two equal parts of 0.7071 make a unit quaternion for a quarter turn, as sine and cosine of 45
  // degrees are equal.
  out.rot[0] = out.rot[3] = HALF_ROOT;
  out.rest = wheel.rest_length;
  out.radius = wheel.radius;
  out.damping = wheel.damping;
  out.spring = wheel.spring;
  out.material = COM_Tesmor_GetMaterialIndexByMaterialName(wheel.material);
  return out;
}

// Null: the wheels of the last time are used again.
void c_GM_vehicle::AddPhysics(const s_SC_Vehicle_Wheel* given, u32 count) {
  if (given) physics_wheels.clear();
  // With a null list the count must be 0, since the entries are read without a further check.
  for (u32 i = 0; i < count; i++) physics_wheels.push_back(ConvertWheel(given[i]));
  const s_Tesmor_vehicle vehicle{root, static_cast<u32>(physics_wheels.size()), physics_wheels.data()};
  COM_Tesmor_AddVehicle(&vehicle);
}

c_GNT_TesmorObj* c_GM_vehicle::FindNetObject() const {
  // Null in single player as well as when the body has no synchronised object, so callers have to
  // test it.
  return GNT_game.IsMultiplayer() && root ? GNT_tesmor.FindByNod(root) : nullptr;
}

// Linking comes last: an object without a vehicle counts as a plain one, and so gets among those that clients follow.
void c_GM_vehicle::LinkNetObject() {
  c_GNT_TesmorObj* const object = FindNetObject();
  if (!object) return;
  if (GNT_game.IsServer()) {
    // After a rebuild the object may still be linked to this vehicle. It is unlinked first so that
    // MarkChanged meets a plain object.
    object->SetVehicle(nullptr);
    if (!(object->flags & TESMOR_DYNAMIC)) GNT_tesmor.MarkChanged(root);
    if (!COM_Tesmor_IsSleeping(root)) SetPhysicsSync();
  }
  object->SetVehicle(this);
}

// Keeps the id and not the pointer; 0 stands for no object.
void c_GM_vehicle::SetNetObj(c_GNT_TesmorObj* object) { net_object = object ? object->id : 0; }

// ---- health and destruction ----

void c_GM_vehicle::SetHealth(float value) {
  // NaN would pass through the clamp and differ from any health, so it would be stored and sent.
  if (std::isnan(value)) return;
  value = std::clamp(value, 0.0f, 1.0f);
  // Compared after clamping, so 1.4 on an undamaged vehicle changes nothing and sends no message.
  if (value == health) return;
  health = value;
  if (!GNT_game.IsServer()) return;
  // Extends the countdown to at least VEH_SYNC_STEPS and never shortens a longer one.
  sync_countdown = std::max(sync_countdown, VEH_SYNC_STEPS);
  GNT_SendToClients(s_GNT_To::All(), SRV_VEHICLE_HEALTH, s_MSG_VehicleHealth{entity, health});
}

void c_GM_vehicle::KillOccupant(u32 seat, c_GM_player* killer, u32 weapon) {
  c_GM_player* const victim = seats[seat].occupant;
  // The seat index must be valid. The damage is three times full health: 300 for a victim who has
  // 100.
  if (victim && GNT_game.IsServer()) victim->Kill(killer, weapon, 3 * victim->health.Full());
}

void c_GM_vehicle::Destroy(u32 killer, u32 weapon) {
  destroyed = true;
  engine.level = 0;  // a wreck has no ticks in which its engine could run down
  RemoveSideFlag();
  // Takes away the physics vehicle but leaves physics_wheels filled, because Rebuild makes the new
  // one from them.
  COM_Tesmor_DelVehicle(root);
  for (u32 i = 0; i < seats.size(); i++) KillOccupant(i, GM_CharacterById(killer), weapon);
}

void c_GM_vehicle::Rebuild() {
  seat_under_water = 0;
  overturn_time = water_timer = under_water_time = 0;
  RemoveSideFlag();
  ReleaseSoundWalker();
  MoveSoundWalker();
  JoinVehicleGroup();
  // Adds the physics vehicle again with the wheels converted earlier, as the script's records are
  // not at hand here.
  AddPhysics(nullptr, 0);
  if (GNT_game.IsServer()) {
    LinkNetObject();
    if (c_GNT_TesmorObj* const object = FindNetObject()) object->SetVehicleResend(VEH_SYNC_STEPS);
  } else if (GNT_game.IsRunning()) {
    GNT_players->ForEachGMPlayer([this](c_GM_player* character) {
      if (character->link.type == PL_LINK_VEHICLE && character->link.vehicle == this)
        character->link.body_shown = false;
    });
  }
}

// ---- ending ----

bool c_GM_vehicle::Remove(s_NOD* script_nod) {
  c_GM_vehicle* const vehicle = GM_vehicles.FindById(script_nod);
  if (vehicle) vehicle->Release();
  return vehicle != nullptr;
}

void c_GM_vehicle::Release() {
  // Has to come before the search by root further down, which would otherwise find this very
  // vehicle and leave its physics in place.
  GM_vehicles.Forget(this);
  // The object may already belong to a newer vehicle on the same body; that link must stay.
  if (c_GNT_TesmorObj* const object = FindNetObject(); object && object->vehicle == this) object->SetVehicle(nullptr);
  if (!GM_Retire(this)) return;
  GM_Forget(e_GM_Gone::vehicle, this);
  RemoveSideFlag();
  ReleaseSoundWalker();
  ReleaseWheels();
  if (!GM_vehicles.FindByNod(root)) COM_Tesmor_DelVehicle(root);  // a script may have made the next one by now
  for (s_GM_veh_seat& seat : seats) seat.Release();
}

void c_GM_vehicle::ReleaseWheels() {
  // Tracks hold indices into the wheels, so they go before the list is emptied.
  ReleaseTracks();
  // Place and rotation return to the first ones, while the scale stays as it is now.
  for (const s_GM_veh_wheel& w : wheels) GM_SetPartPlace(w.nod, {w.first_pos, w.first_rot, GM_PartPlace(w.nod).scale});
  wheels.clear();
  physics_wheels.clear();
}

// Passes the kept pointers by reference so that a visitor can clear them. A new member that holds
// a node belongs here too, or Forget would leave it pointing at a node that is gone.
template <class F>
void c_GM_vehicle::ForEachPart(F visit) {
  visit(script_nod);
  visit(root);
  visit(flag_nod);
  visit(side_flag);
  visit(steering.nod);
  for (s_GM_veh_wheel& wheel : wheels) visit(wheel.nod);
  for (s_GM_veh_seat& seat : seats) {
    visit(seat.view);
    visit(seat.exit);
    visit(seat.aim);
    visit(seat.camera);
  }
  for (const auto& track : tracks) {
    for (auto& wheel : track->drive_wheels) visit(wheel.nod);
    for (auto& wheel : track->wheels) visit(wheel.nod);
    for (auto& segment : track->segments) {
      visit(segment.nod);
      visit(segment.wheel1);
      visit(segment.wheel2);
    }
  }
}

void c_GM_vehicle::Forget(const s_NOD* part) {
  const bool is_whole = part == root || part == script_nod;
  // Losing a mere part clears the pointers to it and the vehicle lives on.
  if (!is_whole) return ForEachPart([part](s_NOD*& kept) { kept = kept == part ? nullptr : kept; });
  Release();
  // Release may return early when GM_Retire says no, so wheels and physics are released here as
  // well. After a full Release the lists are empty and this adds nothing.
  ReleaseWheels();
  COM_Tesmor_DelVehicle(root);
  // Comes last, because putting the wheels and tracks back still needs their nodes.
  ForEachPart([](s_NOD*& kept) { kept = nullptr; });
}

// ---- the flag of the side that holds it ----

void c_GM_vehicle::UpdateSideFlag() {
  if (!GNT_game.IsMultiplayer() || !flag_nod) return;
  const auto held = std::ranges::find_if(seats, [](const s_GM_veh_seat& seat) { return seat.GetOccupantId(); });
  // The first occupied seat decides, in the order of the seats. GM_SIDES stands for an empty
  // vehicle.
  const u32 side = held == seats.end() ? GM_SIDES : held->occupant->GetSide();
  // Skips the work while the right flag hangs. Without a flag the model is looked up again on each
  // call.
  if (side_flag && side == side_shown) return;
  RemoveSideFlag();
  s_NOD* const model = side < 2 ? GM_MP_classes.sides[side].GetFlagModel() : nullptr;
  if (!model) return;
  side_flag = BES_NOD_Duplicate(model, nullptr, false, 0);
  side_shown = side;
  BES_NOD_SetParent(side_flag, flag_nod);
  side_flag->pos->SetParent(flag_nod->pos);
  side_flag->pos->flags |= POS_FLAG_DIRTY;
}

void c_GM_vehicle::RemoveSideFlag() { BES_ReleaseNOD(std::exchange(side_flag, nullptr)); }

// ---- questions ----

bool c_GM_vehicle::TestHit(const c_Vector3& start, const c_Vector3& direction, float* distance) const {
  float share = 0;
  if (!COM_Tesmor_FireToObject(root, &start, &direction, nullptr)) return false;
  // The share is the part of `direction` up to the hit: 0.5 of a 20 m line is 10 m.
  COM_Tesmor_GetShot(0, nullptr, &share, nullptr, nullptr);
  // Ends the line slightly before the hit, at 9.99 m for a hit at 10 m, so that what is tested
  // next is the space in front of the vehicle.
  const c_Vector3 way = direction * (share * SHORT_OF_IT);
  s_COM_COL_info_col hits[16];
  s_GAM_COL_LineCollide line;
  line.flags = COLF_GEOMETRY | COLF_PHYSICS | COLF_PHYSICS_SYNC;
  line.start = &start;
  line.segment = &way;
  line.results = hits;
  line.capacity = std::size(hits);
  // Something else in the way means no hit, while the vehicle's own physics body as first result
  // does not count as an obstacle. The distance is left unwritten when the answer is false.
  if (GAM_COL_GetLineCollide(&line) && !(hits[0].kind == GAM_COL_HIT_PHYSICS && hits[0].nod == root)) return false;
  if (distance) *distance = way.Length();
  return true;
}

// For an up axis of length 1 its z is the cosine of the tilt, so 0.2 is reached at about 78
// degrees; lying on its side counts as well.
bool c_GM_vehicle::IsUpsideDown() const { return GM_PartAxis(root, AXIS_Z).z < UPSIDE_DOWN; }

const char16_t* c_GM_vehicle::GetName() const {
  // A name given as text wins over the text number, and the fixed words serve when there is
  // neither.
  return !name.empty() ? name.c_str() : name_text ? WTXT_Get(name_text) : u"no name";
}

bool c_GM_vehicle::GetPhysicsState(s_Tesmor_obj_state* out) {
  // A successful answer is kept and reused until state_known is cleared; a failed one is asked for
  // again on the next call. On failure `out` is not written.
  if (!state_known) state_known = COM_Tesmor_GetState(root, &state);
  if (state_known) *out = state;
  return state_known;
}
