// Where a camera animation is at a frame or a time.
#include "game/scene/camera_paths/camera_paths.h"

#include <algorithm>

#include "base/numbers.h"

namespace {

c_Vector3 Unit(c_Vector3 v) {
  v.Normalize();
  return v;
}
c_Vector3 Mix(const c_Vector3& a, const c_Vector3& b, float x) { return a + (b - a) * x; }

// Direction and up are mixed in a straight line, which leaves them neither of unit length nor at a
// right angle; two cross products rebuild up around the mixed direction.
s_CAM_AnmSample Mix(const s_CAM_PosKey& a, const s_CAM_PosKey& b, float x) {
  const c_Vector3 dir = Mix(a.dir, b.dir, x);
  const c_Vector3 right = dir.Cross(Mix(a.up, b.up, x));
  return {Mix(a.pos, b.pos, x), Unit(dir), Unit(right.Cross(dir)), a.fov + x * (b.fov - a.fov)};
}

float Fraction(float frame, i32 from, i32 to) {
  // The difference is taken in 64 bits, as two far frames may lie more than an i32 apart. Frame
  // 12.5 between 10 and 20 gives 0.25.
  return std::clamp(Ratio(frame - from, static_cast<float>(i64{to} - from), 0), 0.0f, 1.0f);
}

// Times come from scripts and rates from files: their product may be anything.
i32 WholeFrame(float frame) {
  constexpr float FAR = 1e9f;
  // Not a number fails the comparison and gives -FAR; both limits fit an i32. Floor and not a bare
  // cast: -0.5 belongs to frame -1.
  return frame > -FAR ? static_cast<i32>(std::floor(std::min(frame, FAR))) : static_cast<i32>(-FAR);
}

}  // namespace

void s_CAM_PosKey::GetMatrix(c_Matrix* out, bool with_translation) const {
  GAM_MAT_FromTwoAxes(dir, up, out);
  if (with_translation) out->SetRow(3, pos);
}

// The right vector comes from the new direction: the old one would turn the picture over once the target has passed
// a quarter turn.
void s_CAM_PosKey::LookAt(const c_Vector3& target) {
  if (target == pos) return;
  const c_Vector3 wanted = Unit(target - pos);
  c_Vector3 right = wanted.Cross(up);
  // A target straight along up leaves no right vector, so the old direction supplies it.
  if (right.Length2() == 0) right = dir.Cross(up);
  dir = wanted;
  up = Unit(Unit(right).Cross(dir));
}

// Both end frames count: 0 to 100 at 30 per second last 101 / 30 = 3.37 seconds.
float c_CAM_Anim::GetLength() const { return static_cast<float>(end_frame - start_frame + 1) / fps; }

i32 c_CAM_Anim::FindPosKey(i32 frame, s_CAM_PosKey* out, e_CAM_Search direction) const {
  // The first key after the frame; the one before it is at or before the frame. With keys at 0, 10
  // and 20, frame 10 finds 10 backwards and 20 forwards.
  auto place = std::ranges::upper_bound(pos_keys, frame, {}, &s_CAM_PosKey::frame);
  if (direction == CAM_BACKWARDS ? place == pos_keys.begin() : place == pos_keys.end()) return CAM_NOT_FOUND;
  if (direction == CAM_BACKWARDS) place--;
  if (out) *out = Absolute(*place);
  return place->frame;
}

i32 c_CAM_Anim::FindTargetKey(i32 frame, s_CAM_TargetKey* out, e_CAM_Search direction) const {
  const bool back = direction == CAM_BACKWARDS;
  if (mode != CAM_MODE_TARGET) return CAM_NOT_FOUND;
  if (back ? frame < start_frame : frame > end_frame) return CAM_BAD_FRAME;
  // Unlike in FindPosKey, a key at the frame itself is found in both directions, so
  // GetFrameWithTarget gets one key twice and takes it unmixed.
  auto place = back ? std::ranges::upper_bound(target_keys, frame, {}, &s_CAM_TargetKey::frame)
                    : std::ranges::lower_bound(target_keys, frame, {}, &s_CAM_TargetKey::frame);
  if (back ? place == target_keys.begin() : place == target_keys.end()) return CAM_NOT_FOUND;
  if (back) place--;
  if (back ? place->frame < start_frame : place->frame > end_frame) return CAM_NOT_FOUND;
  if (out) *out = Absolute(*place);
  return place->frame;
}

// The camera holds the first key before it, and the last one after it.
s_CAM_PosKey c_CAM_Anim::PosBetweenKeys(i32 frame, float exact_frame) {
  s_CAM_PosKey a = base, b;
  const bool before = FindPosKey(frame, &a, CAM_BACKWARDS) != CAM_NOT_FOUND;
  const bool after = FindPosKey(frame, &b, CAM_FORWARDS) != CAM_NOT_FOUND;
  // With keys on one side only the nearest is held; without keys a is still base.
  if (!before || !after) {
    s_CAM_PosKey held = after ? b : a;
    held.frame = frame;
    return held;
  }
  const float x = Fraction(exact_frame, a.frame, b.frame);
  s_CAM_AnmSample mixed = Mix(a, b, x);
  // The path counts keys and not frames: 0.25 of the way from key 1 is 1.25. It replaces the
  // straight-line position; if it has no such time, that one stays.
  if (pos_path.Eval(FindKeyIndex(a.frame, CAM_SET_CAMERA) + x, mixed.pos, true)) mixed.pos += base.pos;
  return {frame, mixed.pos, mixed.dir, mixed.up, mixed.fov};
}

s_CAM_PosKey c_CAM_Anim::GetPosAtFrame(i32 frame) { return PosBetweenKeys(frame, static_cast<float>(frame)); }

s_CAM_PosKey c_CAM_Anim::GetPosAtTime(float time) { return PosBetweenKeys(WholeFrame(fps * time), fps * time); }

s_CAM_TargetKey c_CAM_Anim::InterpolateTarget(const s_CAM_TargetKey& a, const s_CAM_TargetKey& b, i32 frame) {
  // Also the case of a frame outside the keys, and of no keys at all, where both are target_base.
  if (a.frame == b.frame) return {frame, a.pos, a.ease};
  const float x = Fraction(static_cast<float>(frame), a.frame, b.frame);
  c_Vector3 pos;
  return {frame,
          target_path.Eval(FindKeyIndex(a.frame, CAM_SET_TARGET) + x, pos, true) ? pos + target_base.pos : b.pos};
}

e_CAM_Result c_CAM_Anim::GetFrameWithTarget(i32 frame, s_CAM_PosKey* camera, s_CAM_TargetKey* target) {
  s_CAM_TargetKey a = target_base, b = target_base;
  const i32 before = FindTargetKey(frame, &a, CAM_BACKWARDS), after = FindTargetKey(frame, &b, CAM_FORWARDS);
  // Start is tested by the backward search and end by the forward one; on failure neither output
  // is written.
  if (before == CAM_BAD_FRAME || after == CAM_BAD_FRAME) return CAM_BAD_FRAME;
  *target = InterpolateTarget(before == CAM_NOT_FOUND ? b : a, after == CAM_NOT_FOUND ? a : b, frame);
  *camera = GetPosAtFrame(frame);
  camera->LookAt(target->pos);
  return CAM_DONE;
}

void c_CAM_Anim::SetFrame(i32 frame) {
  if (mode == CAM_MODE_TARGET)
    GetFrameWithTarget(frame, &current, &current_target);
  else
    current = GetPosAtFrame(frame);
}

void c_CAM_Anim::SetTime(float time) {
  if (mode == CAM_MODE_TARGET)
    SetFrame(WholeFrame(fps * time));
  else
    current = GetPosAtTime(time);
}

bool c_CAM_Anim::NearestPathPoint(const c_Vector3& position, c_Vector3* out, e_CAM_KeySet set) const {
  // The path is stored relative to this point, so the query goes in and the answer comes out
  // shifted by it.
  const c_Vector3& origin = set == CAM_SET_CAMERA ? base.pos : target_base.pos;
  if (!(set == CAM_SET_CAMERA ? pos_path : target_path).NearestPoint(position - origin, *out)) return false;
  *out += origin;
  return true;
}

void CAM_ANM_Free(c_CAM_Anim* anim) { delete anim; }

bool CAM_ANM_Eval(c_CAM_Anim* anim, float time, s_CAM_AnmSample* out, c_Vector3* target) {
  if (!anim || !out || !IsFinite(anim->fps * time)) return false;
  const float frames = anim->fps * time, x = frames - std::floor(frames);
  // On a whole frame both samples are the same one. From start frame 10 at 30 per second, time
  // 0.05 is 1.5 frames and mixes frames 11 and 12 half and half.
  const i32 first = anim->start_frame + WholeFrame(frames), second = first + (x > 0);
  if (anim->mode == CAM_MODE_KEYS) {
    *out = Mix(anim->GetPosAtFrame(first), anim->GetPosAtFrame(second), x);
    return true;
  }

  // The length includes the last frame's own interval, in which nothing moves.
  s_CAM_PosKey a, b;
  s_CAM_TargetKey target_a, target_b;
  if (anim->GetFrameWithTarget(std::min(first, anim->end_frame), &a, &target_a) != CAM_DONE ||
      anim->GetFrameWithTarget(std::min(second, anim->end_frame), &b, &target_b) != CAM_DONE)
    return false;
  *out = Mix(a, b, x);
  if (target) *target = Mix(target_a.pos, target_b.pos, x);
  return true;
}
