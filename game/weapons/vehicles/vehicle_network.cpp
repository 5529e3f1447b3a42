// The driver's controls on their way to the server, and the vehicle's state on its way to the clients.
#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/core/texts.h"
#include "game/characters/hud/lines.h"
#include "game/characters/hud/notices.h"
#include "game/characters/record/input.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/level/messages.h"
#include "game/level/physics/tesmor.h"
#include "game/weapons/vehicles/vehicle.h"

namespace {

// Carries driving over the network in both directions. On a client, ApplyInput turns keys into
// controls and SendControlChanges sends only what differs from the last time; ReadControlMsg takes
// them in on the server. Elsewhere ApplyInput writes straight into the vehicle. For the way back,
// a ring of STEPS snapshots is kept with the controls held at each, and WriteNetState packs the
// oldest state with the controls since then. The client stores that record through ReadNetState,
// and PlayReplayStep plays it one step per call.
constexpr u32 STEPS = s_GM_veh_netstate::STEPS;
constexpr u32 MOST_WHEELS = 15;  // a message counts them in four bits
constexpr float HEALTH_STEPS = 63, STEERING_STEPS = 127, STEPS_PER_RPM = 0.01275f;

// Their order gives the ids in messages, from 1; the held ones are also the bits of a state, from the lowest.
constexpr e_GM_veh_control WIRE_CONTROLS[] = {VC_FORWARD,   VC_BACK,    VC_LEFT,     VC_RIGHT,
                                              VC_HANDBRAKE, VC_GEARBOX, VC_SHIFT_UP, VC_SHIFT_DOWN};
static_assert(std::size(WIRE_CONTROLS) == s_MSG_VehicleControl::CONTROLS);
constexpr u32 HELD_CONTROLS = 5;

// Packs a float into whole steps: 3000 rpm * 0.01275 is 38.25, goes out as 38 in 8 bits and comes
// back as about 2980. Fractions are cut off, values of zero or less become 0, and large ones stop
// at what the bits hold, here 255 steps or 20000 rpm.
template <class IO>
void Scaled(IO& io, float& value, float factor, u32 bits) {
  const float most = static_cast<float>((1u << bits) - 1);
  u32 steps = value > 0 ? static_cast<u32>(std::min(value * factor, most)) : 0;
  io.Bits(steps, bits);
  if constexpr (IO::reading) value = static_cast<float>(steps) / factor;
}

// Who has hit the key by chance would wonder where the reverse gear is.
void TellOfGears(bool by_hand) {
  constexpr u32 BY_HAND = 12135, AUTOMATIC = 12136;
  const std::u16string text = GAM_HUD_NameKeys(WTXT_Get(by_hand ? BY_HAND : AUTOMATIC));
  GM_notices.AddMessage(HUD_LIST_MESSAGES, text.c_str(), 8, 0xFFFFFFFF);
}

}  // namespace

// Writes and reads with the same calls, so their order is the format. A field added here changes
// it for both sides at once.
template <class IO>
void Layout(IO& io, s_GM_veh_netstate& s) {
  Scaled(io, s.health, HEALTH_STEPS, 6);
  // When reading, the bit from the message replaces this first value. Unchanged controls cost 5
  // bits once instead of 5 bits for each step.
  bool steady = std::ranges::count(s.controls, s.controls[0]) == STEPS;
  io.Bits(steady, 1);
  for (u32 i = 0; i < STEPS; i++) {
    if (steady && i > 0)
      s.controls[i] = s.controls[0];
    else
      io.Bits(s.controls[i], 5);
  }
  // Scaled knows no negative numbers, so the side travels as a bit of its own: -0.5 becomes left
  // with 63 steps of 127 and is read back as about -0.496.
  bool left = s.steering < 0;
  float steering = std::fabs(s.steering);
  io.Bits(left, 1);
  Scaled(io, steering, STEERING_STEPS, 7);
  s.steering = left ? -steering : steering;
  Scaled(io, s.rpm, STEPS_PER_RPM, 8);
  io.Bits(s.with_wheels, 1);
  // Without wheels neither count nor speeds are sent, so a reader must look at with_wheels before
  // it uses them.
  if (s.with_wheels) io.Bits(s.wheel_count, 4);
  for (u32 i = 0; s.with_wheels && i < s.wheel_count; i++) io.Packed(s.wheel_speed[i]);
  io.Bits(s.gear, 4);
  for (bool* flag : {&s.manual, &s.all_brake, &s.drives, &s.reverse, &s.was_back}) io.Bits(*flag, 1);
}
GNT_LAYOUT_OF(s_GM_veh_netstate);

// ---- controls ----

u32 c_GM_vehicle::GetControlBits() const {
  u32 bits = 0;
  // Bit i stands for WIRE_CONTROLS[i]: forward and right held together give 1 + 8 = 9.
  // PlayReplayStep takes the bits apart in the same order.
  for (u32 i = 0; i < HELD_CONTROLS; i++) bits |= controls[WIRE_CONTROLS[i]] ? 1u << i : 0;
  return bits;
}

void c_GM_vehicle::ApplyInput(const s_GM_pl_input& input, u32 driver) {
  u32 wanted[VEH_CONTROLS] = {};
  wanted[VC_FORWARD] = input.forward;
  wanted[VC_BACK] = input.backward;
  wanted[VC_LEFT] = input.strafe_left;
  wanted[VC_RIGHT] = input.strafe_right;
  wanted[VC_HANDBRAKE] = input.prone_held;
  wanted[VC_GEARBOX] = input.drop_weapon;
  wanted[VC_SHIFT_UP] = input.slot_key[0];
  wanted[VC_SHIFT_DOWN] = input.slot_key[1];
  if (input.fire_pressed) PlayHorn(true);
  // Names the mode that the key is about to bring, hence the negation. With a single gear there is
  // nothing to tell.
  if (input.drop_weapon && engine.gear_count > 1) TellOfGears(!engine.manual);
  if (GNT_game.IsMpClient()) {
    if (input.drop_weapon) engine.manual = !engine.manual;  // of a vehicle that stands the server tells nothing
    return SendControlChanges(wanted, driver);
  }
  // The gearbox and shift controls are requests that stay set until they are cleared elsewhere.
  // Without this a request not yet handled would be wiped by the next input, while the held
  // controls simply follow the keys.
  for (const e_GM_veh_control request : {VC_GEARBOX, VC_SHIFT_UP, VC_SHIFT_DOWN}) wanted[request] |= controls[request];
  std::ranges::copy(wanted, controls);
}

void c_GM_vehicle::SendControlChanges(const u32 (&wanted)[VEH_CONTROLS], u32 driver) {
  s_MSG_VehicleControl message;
  message.driver = driver;
  for (u32 i = 0; i < std::size(WIRE_CONTROLS); i++) {
    const bool now = wanted[WIRE_CONTROLS[i]], before = last_sent[WIRE_CONTROLS[i]];
    // Held controls tell both press and release, requests only the press. Shift up pressed while
    // driving forward sends id 7 as on and nothing when let go; letting go of forward sends id 1
    // as off.
    if (now != before && (now || i < HELD_CONTROLS)) message.changes.push_back({i + 1, now});
  }
  // Remembered even when nothing is sent: the silent release of a request must be noted, or its
  // next press would not count as a change.
  std::ranges::copy(wanted, last_sent);
  if (!message.changes.empty()) GNT_SendToServer(CLN_VEHICLE_CONTROL, message);
}

// A vehicle whose driver's program has died would drive on. If his line comes back, so do his feet: he tells only what
// changes.
void c_GM_vehicle::SetDriverSilent(bool silent) {
  // A second call with the same state must do nothing, since it would fill held_before with zeros
  // and lose the controls kept there.
  if (silent == driver_silent) return;
  driver_silent = silent;
  if (silent) std::ranges::fill(held_before, 0u);
  // With forward held, going silent leaves the controls at zero and forward in held_before; the
  // swap on his return brings it back.
  std::swap(controls, held_before);
}

void c_GM_vehicle::ReadControlMsg(const s_MSG_VehicleControl& m) {
  // The kept controls must return before the changes are applied, or the swap would throw those
  // changes away.
  SetDriverSilent(false);
  // Ids start at 1, hence the index less one. A request is set whatever its on value says.
  for (const auto& change : m.changes) controls[WIRE_CONTROLS[change.id - 1]] = change.on || change.id > HELD_CONTROLS;
}

// ---- the server's snapshots ----

void c_GM_vehicle::FillNetSnapshot(s_GM_veh_snapshot* out, bool only_moving) {
  *out = {};
  s_GM_veh_netstate& d = out->drive;
  d.steering = steering.value;
  d.rpm = engine.rpm;
  d.gear = engine.gear;
  d.manual = engine.manual != 0;
  d.all_brake = engine.all_brake != 0;
  d.drives = engine.drives != 0;
  d.reverse = engine.reverse != 0;
  d.was_back = engine.was_back != 0;
  d.wheel_count = std::min(static_cast<u32>(wheels.size()), MOST_WHEELS);
  for (u32 i = 0; i < d.wheel_count; i++) d.wheel_speed[i] = COM_Tesmor_GetVehicleWheelAngularSpeed(root, i);
  s_Tesmor_obj_state now;
  // A resting vehicle gets no pose unless the caller asks for it with only_moving off; ready then
  // stays false.
  if ((physics_sync || sync_countdown || !only_moving) && GetPhysicsState(&now)) {
    out->ready = true;
    out->pose.position = now.pos;
    std::ranges::copy(now.rot, out->pose.rotation);
    out->pose.moving = physics_sync != 0;
    out->pose.linear = now.lin_vel;
    out->pose.angular = now.ang_vel;
  }
}

void c_GM_vehicle::PushNetSnapshot(const s_GM_veh_snapshot& newest) {
  const s_GM_veh_snapshot& before = snapshots[snapshot];
  // The newest snapshot overwrites the oldest, and the slot after it is then the oldest. If STEPS
  // were 4, index 3 would be followed by 0, with the oldest at 1.
  snapshot = (snapshot + 1) % STEPS;
  snapshots[snapshot] = newest;
  if (!newest.ready) snapshots[snapshot].pose = before.pose;
  snapshot_controls[snapshot] = GetControlBits();
}

// Clients start from the oldest snapshot and repeat the steps since then with the same controls.
bool c_GM_vehicle::WriteNetState(s_GNT_TesmorStateSlot* out, bool full, bool with_wheels) {
  // Without the full state, only a turned steering wheel is worth sending.
  if (!full && steering.value == 0) return false;
  s_GM_veh_snapshot sent = snapshots[(snapshot + 1) % STEPS];
  // If the oldest snapshot has no pose, the present state takes its place, with the pose asked for
  // even at rest.
  if (!sent.ready) FillNetSnapshot(&sent, false);
  sent.drive.health = health;
  sent.drive.with_wheels = with_wheels;
  // Ordered from the oldest step to the newest, as PlayReplayStep reads them.
  for (u32 i = 0; i < STEPS; i++) sent.drive.controls[i] = snapshot_controls[(snapshot + 1 + i) % STEPS];
  out->has_vehicle = 1;
  out->vehicle = sent.drive;
  out->has_pose = full && sent.ready;
  out->pose = sent.pose;
  return true;
}

// ---- a client plays them back ----

void c_GM_vehicle::ReadNetState(const s_GNT_TesmorStateSlot& state) {
  SetReplayRecord(state.has_vehicle ? &state.vehicle : nullptr);
}

void c_GM_vehicle::SetReplayRecord(const s_GM_veh_netstate* record) {
  // A step count of STEPS means that nothing is left to play, so a null record ends a running
  // replay.
  replay_step = record ? 0 : STEPS;
  if (record) replay = *record;
}

void c_GM_vehicle::PlayReplayStep() {
  if (replay_step >= STEPS) return;
  if (!health_told) health = replay.health;
  // The full state is set at the first step only; the later steps change just the held controls
  // and let the vehicle drive on from there.
  if (replay_step == 0) {
    steering.value = replay.steering;
    engine.rpm = replay.rpm;
    // Four bits can name a gear up to 15, more than this engine may have.
    engine.gear = std::min(replay.gear, engine.gear_count);
    engine.manual = replay.manual;
    engine.all_brake = replay.all_brake;
    engine.drives = replay.drives;
    engine.reverse = replay.reverse;
    engine.was_back = replay.was_back;
    for (u32 i = 0; replay.with_wheels && i < replay.wheel_count; i++)
      COM_Tesmor_SetVehicleWheelAngularSpeed(root, i, replay.wheel_speed[i]);
  }
  for (u32 i = 0; i < HELD_CONTROLS; i++) controls[WIRE_CONTROLS[i]] = replay.controls[replay_step] >> i & 1;
  replay_step++;
}
