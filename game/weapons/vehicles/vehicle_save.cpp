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

// Writes a vehicle into a saved game and builds it again from there. The layout functions describe
// each part once for both directions, so writing and reading cannot differ in order. What the
// vehicle doesn't hold itself, the wheel motion in the physics and whether an animation runs,
// travels beside it: Save collects it before the layout, and Load hands it back at the end. Load
// first reads everything, then checks it, and only then makes animations, physics and shadow. If
// the check fails it returns false, and the vehicle list releases the vehicle.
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

// The seat's nodes are stored in relation to top, the node of the vehicle's entity. Of the
// animations only the names are kept; Load fetches the animations themselves through LoadAnims.
void LayoutSeat(const auto& io, s_GM_veh_seat& s, s_NOD* top) {
  io(NAMED(s.kind, s.flags, s.dead_rule, s.name_text));
  io.SubNod(top, NAMED(s.view, s.exit, s.aim));
  io(NAMED(s.pitch_min, s.pitch_max, s.yaw_min, s.yaw_max));
  io.Along(NAMED(s.anim_names), [&](std::string& name) { io(NAMED(name)); });
  s_NOD* gun = s.gun ? s.gun->nod : nullptr;
  io.Nod(NAMED(gun));
  // A pointer means nothing in a later run, so the gun is saved as its node and looked up by it.
  // GM_mwps must therefore hold the mounted weapons before the vehicles are loaded.
  s.gun = GM_mwps.FindByNod(gun);
  io.SubNod(top, NAMED(s.camera));
  io(NAMED(s.camera_eye, s.overturn));
}

void LayoutSound(const auto& io, s_GM_veh_sound& s) {
  io(NAMED(s.sound, s.pos, s.pitch0, s.rpm0, s.pitch1, s.rpm1, s.level_driving, s.level_idle));
}

// Covers both the engine's fixed values and its running state. The playing handles are laid out
// too, but Load clears them afterwards.
void LayoutEngine(const auto& io, s_GM_veh_engine& e) {
  io(NAMED(e.rpm_max, e.rpm_idle, e.rpm_fall, e.rpm_driving, e.rpm_cutoff, e.rpm_overrev, e.overrev_brake));
  io.Along(NAMED(e.sounds), [&](s_GM_veh_sound& sound) { LayoutSound(io, sound); });
  io(NAMED(e.torque, e.shift_delay, e.gear_count, e.final_drive, e.gears, e.shift_up, e.shift_down, e.drag));
  io(NAMED(e.start_sound, e.stop_sound, e.start_rate, e.stop_rate));
  io(NAMED(e.manual, e.gear, e.rpm, e.rpm_smooth, e.rpm_wheels, e.all_brake, e.drives, e.reverse, e.was_back));
  io(NAMED(e.shift_timer, e.last_gear, e.level, e.playing, e.sound_level, e.direction, e.speed));
}

void LayoutWheel(const auto& io, s_GM_veh_wheel& w, s_NOD* top) {
  io.Former(sizeof(u32));
  io(NAMED(w.pos, w.suspension, w.physics_value, w.rest_length, w.radius, w.torque, w.torque_back, w.torque_left));
  io(NAMED(w.torque_right, w.brake_foot, w.brake_hand, w.brake_empty, w.brake_rolling, w.steering));
  io(NAMED(w.first_pos, w.first_rot, w.now_torque, w.now_brake, w.by_track));
  io.SubNod(top, NAMED(w.nod));
  io.Former(sizeof(u32));
}

void LayoutPhysicsWheel(const auto& io, s_Tesmor_wheel& w) {
  io(NAMED(w.attach, w.rot));
  io.Former(sizeof(float));
  io(NAMED(w.rest, w.radius, w.damping, w.spring));
  io.Former(3 * sizeof(u32));
  io(NAMED(w.material));
  io.Former(5 * sizeof(u32));
}

// Must name the same values as Get and Set of s_WheelMotion; one added in just one of the three
// places would be lost on the way.
void LayoutMotion(const auto& io, s_WheelMotion& m) {
  io(NAMED(m.motor, m.brake, m.steer, m.angle, m.speed, m.speed_limit, m.acceleration_limit, m.compression));
}

// The drive wheels, segments and wheels are lists with lengths of their own, and their nodes are
// again found from top.
void LayoutTrack(const auto& io, s_GM_veh_track& t, s_NOD* top) {
  io.Each(NAMED(t.drive_wheels), [&](auto& w) {
    io.SubNod(top, NAMED(w.nod));
    io(NAMED(w.radius, w.angle));
  });
  io.Each(NAMED(t.segments), [&](auto& s) {
    io.SubNod(top, NAMED(s.nod, s.wheel1, s.wheel2));
    io(NAMED(s.index1, s.index2, s.height, s.rotation, s.scale, s.angle, s.length, s.dy, s.dz));
  });
  io(NAMED(t.scroll, t.speed));
  io.Each(NAMED(t.wheels), [&](auto& w) {
    io.SubNod(top, NAMED(w.nod));
    io(NAMED(w.wheel, w.angle, w.height));
  });
  io(NAMED(t.spare));
}

template <class IO>
void LayoutVehicle(const IO& io, c_GM_vehicle& v, s_Outside& outside) {
  io(NAMED(v.entity));
  // The number in the save is translated into the present one before the entity's node is fetched.
  // All other nodes are found from that node, so the entity must come first.
  if (IO::reading) v.entity = GAM_SAV_FindEntity(v.entity);
  s_NOD* const top = ED_ent_list.GetNod(v.entity);
  io.SubNod(top, NAMED(v.script_nod, v.root));
  io(NAMED(v.name_text, v.name, v.anim_folder, v.disabled, v.destroyed, v.scripted_control, v.scripted_physics));
  io(NAMED(v.health));
  io.Each(NAMED(v.seats), [&](s_GM_veh_seat& seat) { LayoutSeat(io, seat, top); });
  io.Record(NAMED(v.engine), [&](s_GM_veh_engine& engine) { LayoutEngine(io, engine); });
  io.Record(NAMED(v.steering), [&](s_GM_veh_steering& s) {
    io.SubNod(top, NAMED(s.nod));
    io(NAMED(s.turn, s.max_angle, s.speed, s.return_speed, s.curve, s.value));
  });
  io.Each(NAMED(v.wheels), [&](s_GM_veh_wheel& wheel) { LayoutWheel(io, wheel, top); });
  // Both lists run parallel to the wheels. They are sized here, when the number of wheels is known
  // and before their entries are gone through.
  v.physics_wheels.resize(v.wheels.size());
  outside.wheels.resize(v.wheels.size());
  io.Along(NAMED(v.physics_wheels), [&](s_Tesmor_wheel& wheel) { LayoutPhysicsWheel(io, wheel); });
  io(NAMED(v.controls));
  io.Along("motion", outside.wheels, [&](s_WheelMotion& wheel) { LayoutMotion(io, wheel); });
  io(NAMED(outside.animated));
  // The flag comes before the file and time, because a reader learns from it whether they follow.
  if (outside.animated) io(NAMED(v.anim_file, v.anim_time));
  io.Former(sizeof(float));
  io.Each(NAMED(v.tracks), [&](std::unique_ptr<s_GM_veh_track>& track) {
    // While reading, a new slot holds no track yet, and LayoutTrack needs one to fill.
    if (!track) track = std::make_unique<s_GM_veh_track>();
    LayoutTrack(io, *track, top);
  });
  io(NAMED(v.shadow_reach, v.horn));
}

}  // namespace

void c_GM_vehicle::Save(const s_SAV_Writer& out) const {
  // Collected before the layout, since the physics and not the vehicle knows how each wheel turns
  // at this moment.
  s_Outside outside{std::vector<s_WheelMotion>(wheels.size()), IsAnimating()};
  for (u32 i = 0; i < wheels.size(); i++) outside.wheels[i].Get(root, i);
  // The shared layout takes a vehicle that it can change, as reading must; hence the cast in a
  // const method.
  LayoutVehicle(s_SAV_NodWriter{out}, const_cast<c_GM_vehicle&>(*this), outside);
}

bool c_GM_vehicle::Load(const s_SAV_Reader& in) {
  s_Outside outside;
  LayoutVehicle(s_SAV_NodReader{in}, *this, outside);
  // The nodes may be absent from the loaded scene, and the counts come from the save, so both are
  // checked before physics is built on them.
  if (in.Failed() || !script_nod || !root || !root->pos || wheels.size() > VEH_WHEELS || tracks.size() > VEH_TRACKS) {
    LG(LOG_WARNING, "Saved game: the vehicle of entity %d cannot be made again", entity);
    // The caller releases this vehicle next, so the half-read wheels and tracks are emptied first.
    wheels.clear();
    tracks.clear();
    return false;
  }
  std::ranges::fill(engine.playing, 0u);  // sounds are not saved
  // The count is limited before the gear, since the gear is held against it. If VEH_GEARS were 8,
  // a saved count of 9 and gear of 9 would both become 7.
  engine.gear_count = std::min(engine.gear_count, VEH_GEARS - 1);
  engine.gear = std::min(engine.gear, engine.gear_count);
  for (s_GM_veh_seat& seat : seats) seat.LoadAnims(anim_folder);
  if (!destroyed) {  // a wreck lies on its body, without wheels
    AddPhysics(nullptr, 0);
    COM_Tesmor_WakeUp(root);  // its model may be another one by now: it would hang in the air
  }
  // Comes after AddPhysics, which would otherwise start the wheels afresh and lose the saved
  // motion.
  for (u32 i = 0; i < wheels.size(); i++) outside.wheels[i].Set(root, i);
  // The name is moved out first, so StartAnim reads it from a temporary and not from the member
  // that it may set itself. The temporary lives until the call ends.
  if (outside.animated) StartAnim(std::exchange(anim_file, {}).c_str(), anim_time);
  MakeShadow();
  return true;
}
