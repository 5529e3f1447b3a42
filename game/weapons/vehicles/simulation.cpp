// A vehicle's step: the driver's controls become motor, brake and steering of its wheels; the physics does the rest.
#include <algorithm>
#include <bit>
#include <cmath>
#include <ranges>
#include <utility>

#include "base/bytes.h"
#include "base/numbers.h"
#include "engine/core/profiler.h"
#include "engine/physics/geometry.h"
#include "engine/physics/water.h"
#include "engine/render/effects.h"
#include "engine/sound/controls.h"
#include "engine/sound/sounds.h"
#include "game/ai/alerts.h"
#include "game/ai/level/dangers.h"
#include "game/core/messages/sending.h"
#include "game/core/retire.h"
#include "game/core/running_game.h"
#include "game/core/script/sc_records.h"
#include "game/level/level.h"
#include "game/net/core/network_game.h"
#include "game/players/who_plays.h"
#include "game/scene/level_info.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/vehicles/vehicle.h"

namespace {

// 60 / (2 * PI): turns radians per second into revolutions per minute.
constexpr float RPM_PER_RADIAN = 9.549296f;
constexpr float SPIN_UP_FREE = 50, SPIN_UP_BRAKED = 200;  // of a wheel, rad/s per second
constexpr float ABANDONED = 10;                           // seconds on its roof or under water
constexpr u32 MESSAGE_DAMAGE = 334, DAMAGE_ALL = 10000;   // to its script
constexpr u32 LAYER_HORN = 254, LAYER_START_STOP = 255;
constexpr u32 SOUND_ONCE = SNDS_PLACED | SNDS_PRIO_ENGINE, SOUND_LOOP = SOUND_ONCE | SNDS_OWN_FREQ | SNDS_OWN_VOLUME;

void SetWheel(s_NOD* root, u32 wheel, float torque, float brake, float speed_limit) {
  COM_Tesmor_SetVehicleWheelBrake(root, wheel, brake);
  // A braked wheel may change its speed four times as fast as a free one, so that brakes bite at
  // once.
  COM_Tesmor_SetVehicleWheelAngularAccelerationLimit(root, wheel, brake == 0 ? SPIN_UP_FREE : SPIN_UP_BRAKED);
  COM_Tesmor_SetVehicleWheelMotor(root, wheel, torque);
  COM_Tesmor_SetVehicleWheelAngularSpeedLimit(root, wheel, speed_limit);
}

void KeepAwake(s_NOD* root, bool driven) {
  if (!GNT_game.IsServer()) return;
  // A vehicle without torque on its wheels may fall asleep once it rests; one that is driven has
  // to be woken, or the motor would work on a sleeping body.
  COM_Tesmor_EnableSleeping(root, !driven);
  if (driven) COM_Tesmor_WakeUp(root);
}

bool IsUnderWater(const c_Vector3& at) {
  c_Vector3 up{0.001f, 0, GAM_LevelWaterDepth};
  const c_cface* faces[100];
  const u32 count = WAT_OCT_GetFacesLine(&at, &up, faces, std::size(faces));
  return std::any_of(faces, faces + count, [&](const c_cface* face) {
    float share = 0;
    // The line is cut to the depth of the water whose surface is being tested. A surface 2 m above
    // the point counts when its material is 5 m deep, but one 6 m above doesn't. Faces without a
    // material take the depth of the level.
    up.z = face->mat ? face->mat->water[WAT_DEPTH] : GAM_LevelWaterDepth;
    return CALC_InterLineCface(&at, &up, face, &share);
  });
}

}  // namespace

// The order matters. The overturn check may kill occupants and retire the vehicle, so that is
// tested before anything else touches it. A running animation replaces the whole simulation below
// it, and a disabled vehicle is not driven at all.
void c_GM_vehicle::DoTick(float dt) {
  state_known = false;
  start_delay -= dt;
  horn_time -= dt;
  MoveSoundWalker();
  CheckOverturn(dt);
  if (GM_IsRetired(this)) return;
  UpdateSideFlag();
  if (anim) return TickAnim(dt);
  if (GNT_game.IsMpServer() && TickAbandoned(dt)) return;
  if (disabled) return;
  if (!GNT_game.IsServer()) PlayReplayStep();
  // Clears what the last driver held down; otherwise the vehicle would drive on after he is gone
  // or the engine is drowned.
  if (GNT_game.IsServer() && (!HasDriver() || seat_under_water)) std::ranges::fill(controls, 0u);
  if (GNT_game.IsMpServer()) {
    const c_PROF3_Scope measured(PROF_VEHICLE_SERVER_STATES);
    s_GM_veh_snapshot now;
    // Taken before TickDrive, so it shows the vehicle as the last step left it, with the controls
    // for this one.
    FillNetSnapshot(&now, true);
    PushNetSnapshot(now);
  }
  TickDrive(dt);
}

void c_GM_vehicle::TickDrive(float dt) {
  // Kept for TellListeners, which recognises a crash by the speed lost since the last step.
  const float speed_before = engine.speed;
  s_Tesmor_obj_state now;
  if (GetPhysicsState(&now)) {
    engine.speed = now.lin_vel.Length();
    // A vehicle that hardly moves has no direction; this avoids a division by almost nothing, and
    // ApplyDrag ignores such speeds anyway.
    engine.direction = engine.speed > 0.0001f ? now.lin_vel.DivBy(engine.speed) : c_Vector3();
    if (scripted_physics) RunScriptedPhysics();
  }
  Steer(dt);
  if (!wheels.empty()) {
    const float wheel_rpm = scripted_control ? DriveWheelsScripted() : DriveWheels();
    // The script that was asked about the wheels may have removed the vehicle.
    if (GM_IsRetired(this)) return;
    // With scripted physics RunScriptedPhysics has already set the rpm, which the gearbox would
    // overwrite.
    if (!scripted_physics) engine.Gearbox(dt, controls, wheel_rpm);
    engine.FollowWithSounds(dt);
    if (engine.level > 0.1f) StartEngineSounds();
    UpdateWheelNodes();
    UpdateTracks(dt);
  }
  if (physics_sync)
    ApplyDrag(dt);
  else if (sync_countdown)
    sync_countdown--;
  if (GNT_game.IsServer() && !scripted_physics) WadeThroughWater(dt);
  // Comes after the wheels, so they have worked with the level of the last step.
  TickEngineLevel(dt);
  TellListeners(dt, speed_before);
  WarnThoseAhead();
}

// ---- steering ----

float c_GM_vehicle::GetSteerCurve() const {
  // The curve describes one side only: a value of -0.5 is looked up at 5 and the result gets its
  // minus back.
  return std::copysign(GAM_VEH_GetCurve(steering.curve, std::fabs(steering.value) * 10), steering.value);
}

void c_GM_vehicle::Steer(float dt) {
  if (steering.max_angle == 0) return;
  float& value = steering.value;
  // Left wins when both are held. With a speed of 2, a step of 0.05 s moves the value by 0.1. On
  // the way back the maximum stops it at the centre: 0.02 less 0.05 gives 0, not a swing to the
  // other side.
  if (controls[VC_LEFT] || controls[VC_RIGHT])
    value = std::clamp(value + (controls[VC_LEFT] ? -dt : dt) * steering.speed, -1.0f, 1.0f);
  else
    value = std::copysign(std::max(0.0f, std::fabs(value) - dt * steering.return_speed), value);
  TurnSteeringWheel();
}

void c_GM_vehicle::TurnSteeringWheel() { GM_TurnPart(steering.nod, AXIS_Y, -GetSteerCurve() * steering.turn); }

// ---- wheels ----

// Brake and share of the torque that the controls ask of a wheel.
void c_GM_vehicle::ControlWheel(s_GM_veh_wheel* w) const {
  // In reverse the two controls change roles: back accelerates and forward brakes.
  const u32 accelerates = controls[engine.reverse ? VC_BACK : VC_FORWARD];
  const u32 brakes = controls[engine.reverse ? VC_FORWARD : VC_BACK];
  w->now_brake = (brakes ? w->brake_foot : 0) + (controls[VC_HANDBRAKE] ? w->brake_hand : 0);
  if (!HasDriver()) w->now_brake += w->brake_empty;
  w->now_torque = 0;
  // Brake and torque exclude each other; whoever brakes a wheel also takes it out of the sharing
  // in DriveWheels.
  if (w->now_brake != 0) return;
  // The exact comparison works because TickEngineLevel clamps the level to 1. An engine still
  // starting or stopping gives no torque.
  if (engine.level == 1) {
    if (accelerates) w->now_torque = engine.gear ? w->torque : w->torque_back;
    // These add to the torque even when nobody accelerates, so a vehicle whose two sides have
    // opposite signs here can turn on the spot.
    if (controls[VC_LEFT]) w->now_torque += w->torque_left;
    if (controls[VC_RIGHT]) w->now_torque += w->torque_right;
  }
  // Also applies when the shares above cancel out. A wheel with a rolling brake therefore counts
  // as braked while it coasts.
  if (w->now_torque == 0) w->now_brake = w->brake_rolling;
}

// Needs two passes over the wheels: the torque can't be divided before the shares of all of them
// are known. Returns the mean rpm of the freely turning wheels, from which the gearbox works.
float c_GM_vehicle::DriveWheels() {
  const c_PROF3_Scope measured(PROF_VEHICLE_WHEELS);
  const float angle = GetSteerCurve() * steering.max_angle;
  float shares = 0, free_speed = 0, free_count = 0;
  const auto touches = [this](u32 wheel) { return COM_Tesmor_GetVehicleWheelCompression(root, wheel) > 0; };
  // With the whole vehicle in the air the unbraked wheels count again, or there would be no speed
  // left to average.
  const bool flies = std::ranges::none_of(std::views::iota(0u, static_cast<u32>(wheels.size())), touches);
  for (u32 i = 0; i < wheels.size(); i++) {
    s_GM_veh_wheel& w = wheels[i];
    // Half the angle, as a quaternion needs it, of a turn about z that starts from a quarter turn.
    // Straight ahead gives 45 degrees; a wheel steered by 30 degrees gives (90 - 30) / 2 = 30.
    const float half = (PI / 2 - angle * w.steering) / 2;
    const float turn[4] = {std::cos(half), 0, 0, std::sin(half)};
    COM_Tesmor_SetVehicleWheelSteer(root, i, turn);
    ControlWheel(&w);
    // Absolute values keep opposite wheels from cancelling: shares of 1 and -1 add up to 2, and
    // each wheel gets half the torque in its own direction.
    shares += std::fabs(w.now_torque);
    // One that spins in the air would keep the gear too high for those that climb.
    if (w.now_brake != 0 || !(flies || touches(i))) continue;
    free_speed += COM_Tesmor_GetVehicleWheelAngularSpeed(root, i);
    free_count++;
  }
  KeepAwake(root, shares != 0);

  // Each 1000 rpm above the limit brakes with the full overrev_brake: 6500 rpm over a limit of
  // 6000 with a factor of 200 gives 100. Any overrev also cuts the torque of all wheels below.
  const float overrev = std::max(0.0f, engine.rpm - engine.rpm_overrev) * 0.001f * engine.overrev_brake;
  // The wheel speed that belongs to the highest rpm in this gear: 6000 rpm, a final drive of 4 and
  // a ratio of 0.5 give 750 rpm, about 78.5 rad/s.
  const float fastest = std::fabs(Ratio(engine.rpm_max, engine.final_drive, 0) * engine.GetRatio()) / RPM_PER_RADIAN;
  // Assumed until one wheel turns out to be free of brakes.
  engine.all_brake = 1;
  engine.drives = 0;
  for (u32 i = 0; i < wheels.size(); i++) {
    s_GM_veh_wheel& w = wheels[i];
    const float torque = overrev > 0 ? 0 : engine.GetTorque() * Ratio(w.now_torque, shares, 0);
    w.now_brake = std::max(w.now_brake, overrev);
    if (w.now_brake == 0) {
      engine.all_brake = 0;
      engine.drives |= torque != 0;
    }
    SetWheel(root, i, torque, w.now_brake, fastest);
  }
  return Ratio(free_speed, free_count, 0) * RPM_PER_RADIAN;
}

void c_GM_vehicle::FillScriptInput(s_GM_VehicleInput* out) {
  const auto held = [this](e_GM_veh_control control) { return controls[control] ? 1.0f : 0.0f; };
  *out = {held(VC_FORWARD), held(VC_BACK), held(VC_LEFT), held(VC_RIGHT), held(VC_HANDBRAKE)};
  s_Tesmor_obj_state now;
  if (!GetPhysicsState(&now)) return;
  out->speed = now.lin_vel.Length();
  out->angular_speed = now.ang_vel.Length();
  // Length loses the sign, so it is restored from the forward axis: the script sees a negative
  // speed when the vehicle rolls backwards.
  if (out->speed > 0.001f && now.lin_vel.Dot(GM_PartAxis(root, AXIS_Y)) < 0) out->speed = -out->speed;
}

float c_GM_vehicle::DriveWheelsScripted() {
  const c_PROF3_Scope measured(PROF_VEHICLE_SCRIPT);
  s_GM_VehicleInput input;
  FillScriptInput(&input);
  float shares = 0, speeds = 0;
  // A vehicle at rest with no control held doesn't bother the script. Its wheels keep their last
  // settings, and without shares it may fall asleep.
  const bool asked = input.speed != 0 || input.angular_speed != 0 || GetControlBits();
  for (u32 i = 0; asked && i < wheels.size(); i++) {
    // Set anew for each wheel, so nothing is carried over from the one before when the script
    // leaves a value alone.
    float share = 0, brake = 0, speed_limit = 0;
    GM_level.ObjScr_VehicleWheel(script_nod, i, input, &share, &brake, &speed_limit);
    SetWheel(root, i, engine.GetTorque() * share, brake, speed_limit);
    shares += std::fabs(share);
    speeds += COM_Tesmor_GetVehicleWheelAngularSpeed(root, i);
  }
  KeepAwake(root, shares != 0);
  return Ratio(speeds, static_cast<float>(wheels.size()), 0) * RPM_PER_RADIAN;
}

void c_GM_vehicle::RunScriptedPhysics() {
  const c_PROF3_Scope measured(PROF_VEHICLE_SCRIPT);
  constexpr float TOUCHES = 0.01f;
  s_GM_VehicleInput input;
  FillScriptInput(&input);
  u32 contacts = 0;
  // One bit for each wheel on the ground: the first and the third give 1 + 4 = 5.
  for (u32 i = 0; i < wheels.size(); i++)
    if (COM_Tesmor_GetVehicleWheelCompression(root, i) > TOUCHES) contacts |= 1u << i;
  const float range = engine.rpm_max - engine.rpm_driving;
  // Tells the script how far the rpm lies between driving and maximum. With 1000 and 5000, an rpm
  // of 3000 is 0.5; if the script answers 0.75, it becomes 4000.
  float ratio = Ratio(engine.rpm - engine.rpm_driving, range, 0);
  c_Vector3 impulses[3], points[3];
  // Goes in as the room in the arrays and comes back as the number of impulses to apply.
  u32 count = std::size(impulses);
  GM_level.ObjScr_VehiclePhysics(script_nod, root, input, contacts, &ratio, &engine.drives, &count, impulses, points);
  // An answer that isn't finite leaves the rpm as it was.
  if (IsFinite(range * ratio)) engine.rpm = engine.rpm_driving + range * ratio;
  for (u32 i = 0; i < count; i++) COM_Tesmor_ApplyExternalImpulse(root, &impulses[i], &points[i]);
}

void c_GM_vehicle::ApplyDrag(float dt) {
  // A polynomial in the speed gives the deceleration, and the step makes it a loss of speed. At 10
  // m/s, factors of 0.1, 0.02 and 0.003 give 0.6, so 0.05 s cost 0.03 m/s. Multiplied by the mass
  // this is the impulse.
  const float v = engine.speed, loss = (engine.drag[0] + engine.drag[1] * v + engine.drag[2] * v * v) * dt;
  s_Tesmor_obj_state now;
  // A negative loss would push the vehicle forward; the negation refuses that and NaN together.
  if (v < 0.1f || !(loss > 0) || !GetPhysicsState(&now)) return;
  const c_Vector3 impulse = engine.direction * (-loss * now.mass), at = GM_PartPos(root);
  COM_Tesmor_ApplyExternalImpulse(root, &impulse, &at);
}

// Water holds back each wheel that is in it: the vehicle slows down, and doesn't roll over where the bed falls away.
void c_GM_vehicle::WadeThroughWater(float dt) {
  constexpr float RESISTANCE = 0.13f;  // share of the speed that is lost in a metre
  s_Tesmor_obj_state now;
  if (!(GAM_LevelWaterDepth > 0) || engine.speed < 0.1f || !GetPhysicsState(&now)) return;
  const c_Matrix place = GM_PartMatrix(root);
  // Speed times step is the way covered, so the loss doesn't depend on the step rate. At 5 m/s,
  // 0.02 s take 0.013 of the speed; with 2000 kg on 4 wheels each accounts for 6.5. The minimum
  // keeps one long step from reversing the motion.
  const float loss = std::min(1.0f, RESISTANCE * engine.speed * dt) * now.mass / static_cast<float>(wheels.size());
  for (const s_GM_veh_wheel& wheel : wheels) {
    c_Vector3 at;
    GAM_MAT_TransformPoint(&at, wheel.pos, place);
    if (!IsUnderWater(at)) continue;
    // Uses the velocity at the wheel itself, turning included, so water on one side also acts on
    // the vehicle's rotation.
    const c_Vector3 impulse = (now.lin_vel + now.ang_vel.Cross(at - now.pos)) * -loss;
    COM_Tesmor_ApplyExternalImpulse(root, &impulse, &at);
  }
}

void c_GM_vehicle::PlaceWheel(const s_GM_veh_wheel& wheel, float compression) {
  s_POS_Transform place = GM_PartPlace(wheel.nod);
  // Compression shortens the way along the suspension: a rest length of 0.3 pressed by 0.1 leaves
  // 0.2. The rest of the place is read first and kept.
  place.position = wheel.pos + wheel.suspension * (wheel.rest_length - compression);
  GM_SetPartPlace(wheel.nod, place);
}

void c_GM_vehicle::UpdateWheelNodes() {
  const c_PROF3_Scope measured(PROF_VEHICLE_WHEELS);
  const float angle = GetSteerCurve() * steering.max_angle;
  for (u32 i = 0; i < wheels.size(); i++) {
    const s_GM_veh_wheel& wheel = wheels[i];
    PlaceWheel(wheel, COM_Tesmor_GetVehicleWheelCompression(root, i));
    // Wheels marked as moved by a track don't take their roll from the physics here.
    if (!wheel.by_track) GM_TurnPart(wheel.nod, AXIS_X, COM_Tesmor_GetVehicleWheelAngle(root, i));
    GM_TurnPart(wheel.nod, AXIS_Z, angle * wheel.steering);
  }
}

void c_GM_vehicle::WriteWheelCompressions(std::vector<u8>* out) const {
  s_ByteWriter record;
  record.U32(static_cast<u32>(wheels.size()));
  for (u32 i = 0; i < wheels.size(); i++) record.F32(COM_Tesmor_GetVehicleWheelCompression(root, i));
  out->insert(out->end(), record.bytes.begin(), record.bytes.end());
}

void c_GM_vehicle::ReadWheelCompressions(const u8* data, u32 size, u32* position) {
  s_ByteReader in(data, size);
  in.Skip(*position);
  const u32 count = in.Count(sizeof(float));
  for (u32 i = 0; i < count; i++) {
    const float compression = in.F32();
    // The value is read before it is judged. Even if the number of wheels differs, the whole
    // record is consumed and the position ends behind it, where the next data starts.
    if (count != wheels.size() || !IsFinite(compression)) continue;
    COM_Tesmor_SetVehicleWheelCompression(root, i, compression);
    PlaceWheel(wheels[i], compression);
  }
  *position = static_cast<u32>(in.position);
}

// ---- sounds ----

void c_GM_vehicle::PlayEngineSound(u32 sound, u32 layer, u32 flags) {
  if (!sound || !script_nod) return;
  SNDS_PlaySound(nullptr, sound, COM_SndCtrl_Create(script_nod, SND_CTRL_VEHICLE, layer), SND_CTRL_VEHICLE, this, flags,
                 sound_walker, 0);
}

void c_GM_vehicle::StartEngineSounds() {
  // Called step after step, but the exchange marks a loop as playing, so it isn't started twice.
  for (u32 i = 0; i < VEH_SOUNDS; i++)
    if (engine.sounds[i].sound && !std::exchange(engine.playing[i], 1))
      PlayEngineSound(engine.sounds[i].sound, i, SOUND_LOOP);
}

void c_GM_vehicle::TickEngineLevel(float dt) {
  constexpr float RUNNING = 0.99999f;
  const float before = engine.level;
  const bool runs = HasDriver() && !seat_under_water;
  // The rates are shares per second: a start_rate of 0.5 needs 2 seconds from standstill to full.
  engine.level = std::clamp(before + dt * (runs ? engine.start_rate : -engine.stop_rate), 0.0f, 1.0f);
  if (before == 0 && engine.level > 0 && start_delay <= 0)
    PlayEngineSound(engine.start_sound, LAYER_START_STOP, SOUND_ONCE);
  // Sounds when the level leaves its top, so an engine that is cut off while still starting makes
  // no stopping sound.
  if (before >= RUNNING && engine.level < RUNNING) PlayEngineSound(engine.stop_sound, LAYER_START_STOP, SOUND_ONCE);
}

// The faster the engine turns, the further it is heard; a crash is heard furthest.
void c_GM_vehicle::TellListeners(float dt, float speed_before) {
  constexpr float PERIOD = 0.5f, IDLING = 15, RACING = 60, CRASH = 70, CRASH_SPEED = 3;
  c_GM_player* const driver = GetDriver();
  // Losing more than 3 m/s within a single step counts as a crash.
  const bool crashes = speed_before - engine.speed > CRASH_SPEED;
  listeners_time -= dt;
  // A crash is reported at once; the ordinary noise waits for its period to run out.
  if (!driver || !(crashes || (engine.level > 0 && listeners_time <= 0))) return;
  listeners_time = PERIOD;
  const float racing = Ratio(engine.rpm_smooth - engine.rpm_idle, engine.rpm_max - engine.rpm_idle, 0);
  // Halfway between idling and maximum rpm the radius is halfway between 15 and 60, that is 37.5.
  const s_sphere heard{GM_PartPos(root), crashes ? CRASH : std::lerp(IDLING, RACING, std::clamp(racing, 0.0f, 1.0f))};
  AlertEnemiesInSphere(GNT_NOISE_MOTION, &heard, driver, nullptr);
}

// The computer's soldiers step out of its way.
void c_GM_vehicle::WarnThoseAhead() {
  constexpr float SLOW = 1.5f, LIFE = 0.3f, BESIDE_WHEELS = 0.5f, SECONDS_AHEAD = 6, SEEN = 60;
  if (wheels.empty()) return;
  c_Vector3 velocity = GetVelocity();
  if (engine.speed < SLOW) {
    // A slow vehicle whose engine doesn't drive it threatens nobody. One that is about to move
    // gets an assumed speed along its axis, backwards when the gear is 0.
    if (!engine.drives) return;
    // Once it rolls, there is no time left for those who stand at its bumpers.
    velocity = GM_PartAxis(root, AXIS_Y) * (engine.gear ? SLOW : -SLOW);
  }
  // The wheel furthest from the middle sets the width of the lane: at 0.9 m it becomes 1.4.
  const auto side = [](const s_GM_veh_wheel& wheel) { return std::fabs(wheel.pos.x); };
  const s_SC_AI_MovingPeril warning{.flags = MOVING_PERIL_PASSES,
                                    .side = GM_SIDES,
                                    .nod = root,
                                    .start = GM_PartPos(root),
                                    .velocity = velocity,
                                    .radius = side(*std::ranges::max_element(wheels, {}, side)) + BESIDE_WHEELS,
                                    .path = {0, 0, SECONDS_AHEAD},
                                    .reach = {SEEN, SEEN},
                                    .values = {std::bit_cast<u32>(LIFE)}};
  // The peril is short-lived, so the update fails once it has run out, and a new one takes its
  // place.
  if (!GM_level.MovingPeril_Update(peril, &warning)) peril = GM_level.MovingPeril_Create(&warning);
}

void c_GM_vehicle::PlayHorn(bool local) {
  // The pause holds back the local player only; a horn that the server reports is played
  // regardless.
  if (!horn || (local && horn_time > 0)) return;
  const u32 milliseconds = SNDS_GetSoundLength(horn);
  // Covers the sound and a short gap: 800 ms give 1 second. A sound of unknown length also blocks
  // for 1 second.
  horn_time = milliseconds ? static_cast<float>(milliseconds) * 0.001f + 0.2f : 1;
  // The server tells everybody, the driver too.
  if (local && GNT_game.IsMultiplayer() && net_object)
    GNT_SendToServer(CLN_VEHICLEHORN, s_MSG_Number{net_object});
  else
    PlayEngineSound(horn, LAYER_HORN, SOUND_ONCE);
}

// ---- on its roof, under water ----

void c_GM_vehicle::CheckOverturn(float dt) {
  if (!GNT_game.IsServer()) return;
  // 1 when upright, 0 on its side and -1 on its roof. A seat with an overturn of 0 thus kills its
  // occupant once the vehicle tips past its side.
  const float upright = GM_PartAxis(root, AXIS_Z).z;
  for (u32 i = 0; i < seats.size(); i++)
    if (seats[i].overturn > upright) KillOccupant(i, nullptr, 0);
  // Water is looked for about once a second, as each test searches the level's faces. The time
  // gathered meanwhile is added as a whole, and a single check without a seat under water sets the
  // sum back to 0.
  if ((water_timer += dt) <= 1) return;
  under_water_time += std::exchange(water_timer, 0.0f);
  seat_under_water = std::ranges::any_of(seats, [this](const s_GM_veh_seat& seat) { return IsSeatUnderWater(seat); });
  if (!seat_under_water) {
    under_water_time = 0;
    return;
  }
  if (!GNT_game.IsMultiplayer()) return;
  for (u32 i = 0; i < seats.size(); i++)
    if (const u32 player = seats[i].GetOccupantId())
      GNT_main.server->Msg_VehicleUsingChange(0, {entity, static_cast<u16>(player), static_cast<u8>(i), 0});
}

bool c_GM_vehicle::IsSeatUnderWater(const s_GM_veh_seat& seat) const {
  return IsUnderWater(GM_PartPos(seat.gun && seat.gun->pitch_nod ? seat.gun->pitch_nod : seat.aim));
}

bool c_GM_vehicle::TickAbandoned(float dt) {
  if (destroyed || disabled) return false;
  if (IsUpsideDown()) overturn_time = IsEmpty() ? overturn_time + dt : 0;
  if (overturn_time <= ABANDONED && under_water_time <= ABANDONED) return false;
  // Cleared before the script is told, so the message isn't repeated in the next step. The caller
  // stops its step on true, since the script may have destroyed the vehicle.
  overturn_time = under_water_time = 0;
  GM_level.ObjScr_Message(script_nod, MESSAGE_DAMAGE, DAMAGE_ALL, 0, nullptr);
  return true;
}
