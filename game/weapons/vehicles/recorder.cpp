/*
 * Samples a vehicle's motion into frames, saves them, and plays a saved recording back by forcing
 * the vehicle's state. AddFrame takes pose, velocities and drive state; SaveVa writes them through
 * the same LayoutFrame with which Load reads them, while SaveManm writes only positions and
 * rotations. In playback TickAnim advances the clock, Apply picks the frame, and ApplyFrame pushes
 * it into body and engine before wheels, sounds and tracks are refreshed. TickAnim uses the
 * animation without a check, so StartAnim must have succeeded first.
 */
#include "game/weapons/vehicles/recorder.h"

#include <algorithm>
#include <cstring>

#include "base/bytes.h"
#include "base/numbers.h"
#include "engine/core/log.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/scene/node.h"
#include "game/core/forget.h"
#include "game/level/level_script.h"
#include "game/weapons/vehicles/vehicle.h"

namespace {

// Must match LayoutFrame: position 12, rotation 16, two velocities 24, then time, rpm and steering
// 12 and one byte for drives, together 65.
constexpr size_t FRAME_BYTES = 65;
constexpr float KEYS_PER_SECOND = 4800;

// The order of these calls is the file format. One template serves writer and reader, so a change
// here alters both sides at once, and old files no longer fit.
template <class IO, class Frame>
void LayoutFrame(IO& io, Frame& f) {
  io.Value(f.state.pos);
  for (auto& part : f.state.rot) io.Value(part);
  io.Value(f.state.lin_vel);
  io.Value(f.state.ang_vel);
  io.Value(f.time);
  io.Value(f.drive.rpm);
  io.Value(f.drive.steering);
  io.Value(f.drive.drives);
}

bool Write(const char* path, const s_ByteWriter& out) {
  return fwriteall_safe(path, out.bytes.data(), out.bytes.size());
}

}  // namespace

// ---- recording ----

static c_GM_VehRecorder* recording = nullptr;

c_GM_VehRecorder::~c_GM_VehRecorder() {
  // The callback of Init outlives this object and would otherwise write through a dangling
  // pointer.
  if (recording == this) recording = nullptr;
}

void c_GM_VehRecorder::Init(c_GM_vehicle* recorded) {
  vehicle = recorded;
  name = recorded->root->dev_name;
  frames.clear();
  recording = this;
  // The callback captures nothing, so it finds the recorder through the static pointer. It
  // compares addresses, as it is told of other removed things too.
  GM_OnForget([](e_GM_Gone, const void* gone) {
    if (recording && recording->vehicle == gone) recording->vehicle = nullptr;
  });
}

void c_GM_VehRecorder::AddFrame(float time) {
  s_GM_veh_frame frame;
  // A step without a physics state leaves a gap in time instead of an empty frame.
  if (!vehicle || !COM_Tesmor_GetState(vehicle->root, &frame.state)) return;
  frame.time = time;
  vehicle->GetDriveState(&frame.drive);
  frames.push_back(frame);
}

bool c_GM_VehRecorder::SaveVa(const char* path) const {
  s_ByteWriter out;
  out.U32(static_cast<u32>(frames.size()));
  for (const s_GM_veh_frame& frame : frames) LayoutFrame(out, frame);
  return Write(path, out);
}

bool c_GM_VehRecorder::SaveManm(const char* path) const {
  // A frame takes 36 bytes: a key and a position are 16, a key and a rotation 20. The 53 are the
  // thirteen words below and the zero that ends the name, so a name of 4 letters with 10 frames
  // gives 4 + 360 + 53 = 417.
  const u32 count = static_cast<u32>(frames.size()), block = static_cast<u32>(name.size()) + 36 * count + 53;
  // The added half rounds to the nearest key: 0.1 s becomes 480.
  const auto key_of = [](const s_GM_veh_frame& frame) { return static_cast<u32>(frame.time * KEYS_PER_SECOND + 0.5f); };
  s_ByteWriter out;
  out.Block("MANM", 4);
  for (const u32 word : {2u, 1u, 0u}) out.U32(word);  // version, tracks
  for (const u32 word : {1u, block, count, count, 0u, 0u, 1u, 2u, 0u, 0u, 96 * count, 96u, 50u}) out.U32(word);
  out.TextZ(name);
  for (const s_GM_veh_frame& frame : frames) {
    out.U32(key_of(frame));
    out.Vec3(frame.state.pos);
  }
  for (const s_GM_veh_frame& frame : frames) {
    const float* const q = frame.state.rot;
    out.U32(key_of(frame));
    out.Vec3({q[1], q[2], q[3]});
    // The scalar part moves from first to last place and changes its sign, which for a unit
    // quaternion means the inverse rotation.
    out.F32(-q[0]);
  }
  return Write(path, out);
}

void c_GM_vehicle::GetDriveState(s_GM_veh_drivestate* out) const {
  *out = {engine.rpm_smooth, steering.value, engine.drives != 0};
}

// ---- playing ----

bool c_GM_VehAnim::Load(c_GM_vehicle* driven, const char* path) {
  std::vector<u8> bytes;
  if (!FS_ReadAll(path, &bytes)) return false;
  s_ByteReader in(bytes);
  vehicle = driven;
  current = 0;
  frames.assign(in.Count(FRAME_BYTES), {});
  for (s_GM_veh_frame& frame : frames) LayoutFrame(in, frame);
  const auto is_sound = [](const s_GM_veh_frame& f) { return IsFinite(f.time + f.drive.rpm + f.drive.steering); };
  // An empty recording is refused because Apply and SetAtEndAndStopAnim index the frames without a
  // check. One NaN or infinity among the three values spoils their sum, so a single test finds it.
  if (!frames.empty() && std::ranges::all_of(frames, is_sound)) return true;
  LG(LOG_ERROR, "%s is no recording of a vehicle", path);
  return false;
}

bool c_GM_VehAnim::Apply(float time) {
  // Written as a negation so that a NaN time ends the playback as well.
  if (!(time <= GetLength())) {
    current = 0;
    return false;
  }
  while (current + 1 < frames.size() && frames[current + 1].time < time) current++;
  ApplyFrame(current);
  return true;
}

void c_GM_VehAnim::ApplyFrame(size_t index) {
  const s_GM_veh_frame& frame = frames[index];
  s_Tesmor_obj_state state;
  // The present state is read first, so that what the recording doesn't replace, such as the mass,
  // stays as it is.
  if (COM_Tesmor_GetState(vehicle->root, &state)) {
    state.pos = frame.state.pos;
    state.lin_vel = frame.state.lin_vel;
    state.ang_vel = frame.state.ang_vel;
    std::ranges::copy(frame.state.rot, state.rot);
    COM_Tesmor_SetState(vehicle->root, &state, true);
  }
  vehicle->ApplyAnimFrameDrive(frame.drive);
}

void c_GM_vehicle::ApplyAnimFrameDrive(const s_GM_veh_drivestate& recorded) {
  engine.rpm_smooth = recorded.rpm;
  engine.drives = recorded.drives;
  engine.level = 1;
  // GetSteerCurve looks its curve up by this value, which Steer also keeps within -1 to 1.
  steering.value = std::clamp(recorded.steering, -1.0f, 1.0f);
  for (u32 i = 0; i < VEH_SOUNDS; i++) engine.sound_level[i] = engine.GetSoundLevel(i);
}

void c_GM_vehicle::StartAnim(const char* path, float time) {
  auto loaded = std::make_unique<c_GM_VehAnim>();
  // Loading goes into a separate object, so a file that fails leaves the vehicle untouched.
  if (anim || !loaded->Load(this, path)) return;
  anim = std::move(loaded);
  anim_file = path;
  anim_time = time;
  // The wheels roll along, whatever the last step or the lack of a driver asked of them.
  for (u32 i = 0; i < wheels.size(); i++) {
    COM_Tesmor_SetVehicleWheelBrake(root, i, 0);
    COM_Tesmor_SetVehicleWheelMotor(root, i, 0);
  }
}

void c_GM_vehicle::StopAnim() {
  anim = nullptr;
  anim_file.clear();
}

float c_GM_vehicle::GetAnimLength() const { return anim ? anim->GetLength() : 0; }

void c_GM_vehicle::TickAnim(float dt) {
  anim_time += dt;
  anim->Apply(anim_time) ? ShowAnimFrame(dt) : EndAnim();
}

void c_GM_vehicle::ShowAnimFrame(float dt) {
  UpdateWheelNodes();
  StartEngineSounds();
  UpdateTracks(dt);
  TurnSteeringWheel();
}

void c_GM_vehicle::EndAnim() {
  // Stopping comes before the script is told: StartAnim refuses while an animation is set, and the
  // script may want to start the next one.
  StopAnim();
  GM_level_script.OnVehicleAnimEnd(script_nod);
}

void c_GM_vehicle::SetAtEndAndStopAnim() {
  if (!anim) return;
  anim->ApplyFrame(anim->frames.size() - 1);
  // No time passes here; the call only brings the visible parts in line with the last frame.
  ShowAnimFrame(0);
  EndAnim();
}
