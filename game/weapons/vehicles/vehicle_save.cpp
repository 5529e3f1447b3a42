// A vehicle in a saved game. Who sits in it comes back with the characters.
#include <algorithm>
#include <utility>

#include "engine/core/log.h"
#include "game/level/node_fields.h"
#include "game/level/save_format.h"
#include "game/scene/entity_list.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/recorder.h"
#include "game/weapons/vehicles/vehicle.h"

namespace {

struct s_WheelMotion {  // what the physics keeps of a wheel
  float motor = 0, brake = 0, steer[4] = {1, 0, 0, 0};
  float angle = 0, speed = 0, speed_limit = 0, acceleration_limit = 0, compression = 0;

  void Get(s_NOD* root, u32 i) {
    motor = COM_Tesmor_GetVehicleWheelMotor(root, i);
    brake = COM_Tesmor_GetVehicleWheelBrake(root, i);
    COM_Tesmor_GetVehicleWheelSteer(root, i, steer);
    angle = COM_Tesmor_GetVehicleWheelAngle(root, i);
    speed = COM_Tesmor_GetVehicleWheelAngularSpeed(root, i);
    speed_limit = COM_Tesmor_GetVehicleWheelAngularSpeedLimit(root, i);
    acceleration_limit = COM_Tesmor_GetVehicleWheelAngularAccelerationLimit(root, i);
    compression = COM_Tesmor_GetVehicleWheelCompression(root, i);
  }
  void Set(s_NOD* root, u32 i) const {
    COM_Tesmor_SetVehicleWheelMotor(root, i, motor);
    COM_Tesmor_SetVehicleWheelBrake(root, i, brake);
    COM_Tesmor_SetVehicleWheelSteer(root, i, steer);
    COM_Tesmor_SetVehicleWheelAngle(root, i, angle);
    COM_Tesmor_SetVehicleWheelAngularSpeed(root, i, speed);
    COM_Tesmor_SetVehicleWheelAngularSpeedLimit(root, i, speed_limit);
    COM_Tesmor_SetVehicleWheelAngularAccelerationLimit(root, i, acceleration_limit);
    COM_Tesmor_SetVehicleWheelCompression(root, i, compression);
  }
};

struct s_Outside {  // of the record, but not in the vehicle itself
  std::vector<s_WheelMotion> wheels;
  u32 animated = 0;
};

template <class IO>
void LayoutSeat(IO& io, s_GM_veh_seat& s, s_NOD* top) {
  io.Value(s.kind);
  io.Value(s.flags);
  io.Value(s.dead_rule);
  io.Value(s.name_text);
  io.SubNod(top, s.view);
  io.SubNod(top, s.exit);
  io.SubNod(top, s.aim);
  io.Value(s.pitch_min);
  io.Value(s.pitch_max);
  io.Value(s.yaw_min);
  io.Value(s.yaw_max);
  for (std::string& name : s.anim_names) io.Value(name);
  s_NOD* gun = s.gun ? s.gun->nod : nullptr;
  io.Nod(gun);
  s.gun = GM_mwps.FindByNod(gun);
  io.SubNod(top, s.camera);
  io.Value(s.camera_eye);
  io.Value(s.overturn);
}

template <class IO>
void LayoutWheel(IO& io, s_GM_veh_wheel& w, s_NOD* top) {
  u32 unused = 0;
  io.Value(unused);
  io.Value(w.pos);
  io.Value(w.suspension);
  for (float* value : {&w.physics_value, &w.rest_length, &w.radius, &w.torque, &w.torque_back, &w.torque_left,
                       &w.torque_right, &w.brake_foot, &w.brake_hand, &w.brake_empty, &w.brake_rolling, &w.steering})
    io.Value(*value);
  io.Value(w.first_pos);
  io.Value(w.first_rot);
  io.Value(w.now_torque);
  io.Value(w.now_brake);
  io.Value(w.by_track);
  io.SubNod(top, w.nod);
  io.Value(w.by_track);
}

template <class IO>
void LayoutTrack(IO& io, s_GM_veh_track& t, s_NOD* top) {
  io.Size(t.drive_wheels, 16);
  for (auto& w : t.drive_wheels) {
    io.SubNod(top, w.nod);
    io.Value(w.radius);
    io.Value(w.angle);
  }
  io.Size(t.segments, 60);
  for (auto& s : t.segments) {
    io.SubNod(top, s.nod);
    io.SubNod(top, s.wheel1);
    io.SubNod(top, s.wheel2);
    io.Value(s.index1);
    io.Value(s.index2);
    for (float* value : {&s.height, &s.rotation, &s.scale, &s.angle, &s.length, &s.dy, &s.dz}) io.Value(*value);
  }
  io.Value(t.scroll);
  io.Value(t.speed);
  io.Size(t.wheels, 20);
  for (auto& w : t.wheels) {
    io.SubNod(top, w.nod);
    io.Value(w.wheel);
    io.Value(w.angle);
    io.Value(w.height);
  }
  io.Value(t.spare);
}

template <class IO>
void LayoutVehicle(IO& io, c_GM_vehicle& v, s_Outside& outside) {
  io.Value(v.entity);
  if (IO::reading) v.entity = GAM_SAV_FindEntity(v.entity);
  s_NOD* const top = ED_ent_list.GetNod(v.entity);
  io.SubNod(top, v.script_nod);
  io.SubNod(top, v.root);
  io.Value(v.name_text);
  io.Value(v.name);
  io.Value(v.anim_folder);
  io.Value(v.disabled);
  io.Value(v.destroyed);
  io.Value(v.scripted_control);
  io.Value(v.scripted_physics);
  io.Value(v.health);
  io.Size(v.seats, 100);
  for (s_GM_veh_seat& seat : v.seats) LayoutSeat(io, seat, top);
  io.Value(v.engine);
  s_GM_veh_steering& s = v.steering;
  io.SubNod(top, s.nod);
  io.Value(s.turn);
  io.Value(s.max_angle);
  io.Value(s.speed);
  io.Value(s.return_speed);
  io.Value(s.curve);
  io.Value(s.value);
  io.Size(v.wheels, 124);
  v.physics_wheels.resize(v.wheels.size());
  outside.wheels.resize(v.wheels.size());
  for (s_GM_veh_wheel& wheel : v.wheels) LayoutWheel(io, wheel, top);
  for (s_Tesmor_wheel& wheel : v.physics_wheels) io.Value(wheel);
  io.Value(v.controls);
  for (s_WheelMotion& wheel : outside.wheels) io.Value(wheel);
  io.Value(outside.animated);
  if (outside.animated) {
    io.Value(v.anim_file);
    io.Value(v.anim_time);
  }
  io.Value(v.health);
  io.Size(v.tracks, 24);
  for (auto& track : v.tracks) {
    if (!track) track = std::make_unique<s_GM_veh_track>();
    LayoutTrack(io, *track, top);
  }
  io.Value(v.shadow_reach);
  io.Value(v.horn);
}

}  // namespace

void c_GM_vehicle::Save(const s_SAV_Writer& out) const {
  s_Outside outside{std::vector<s_WheelMotion>(wheels.size()), IsAnimating()};
  for (u32 i = 0; i < wheels.size(); i++) outside.wheels[i].Get(root, i);
  s_SAV_NodWriter io{out};
  LayoutVehicle(io, const_cast<c_GM_vehicle&>(*this), outside);
}

bool c_GM_vehicle::Load(const s_SAV_Reader& in) {
  s_Outside outside;
  s_SAV_NodReader io{in};
  LayoutVehicle(io, *this, outside);
  if (in.Failed() || !script_nod || !root || !root->pos || wheels.size() > VEH_WHEELS || tracks.size() > VEH_TRACKS) {
    LG(LOG_WARNING, "Saved game: the vehicle of entity %d cannot be made again", entity);
    wheels.clear();
    tracks.clear();
    return false;
  }
  std::ranges::fill(engine.playing, 0u);  // sounds are not saved
  engine.gear_count = std::min(engine.gear_count, VEH_GEARS - 1);
  engine.gear = std::min(engine.gear, engine.gear_count);
  for (s_GM_veh_seat& seat : seats) seat.LoadAnims(anim_folder);
  AddPhysics(nullptr, 0);
  for (u32 i = 0; i < wheels.size(); i++) outside.wheels[i].Set(root, i);
  if (outside.animated) StartAnim(std::exchange(anim_file, {}).c_str(), anim_time);
  MakeShadow();
  return true;
}
