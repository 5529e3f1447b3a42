/*
 * Samples animation tracks at a given tick and builds matrices from them. Each getter checks the
 * track number, has FindKeys() pick the keys on either side of the tick, and blends them in the
 * way the track's kind asks for. GetMatrix() joins rotation, scale, position and field of view,
 * and SetMatrixAtTime() does the same from seconds. A getter that answers false has left its
 * output untouched.
 */
#include "game/characters/anim/manm.h"

#include <algorithm>
#include <optional>

#include "base/numbers.h"

namespace {

constexpr float DEFAULT_FOV = 0.31415927f;

struct s_Segment {
  u32 a, b;  // the same key where only one side has one
  // Share of the way from `a` to `b`.
  float u;
};

// Keys before the time count only inside the track's range or behind it, keys after it only inside or before.
template <class Key>
std::optional<s_Segment> FindKeys(const std::vector<Key>& keys, const s_MANM_TrackInfo& info, i32 tick) {
  // A binary search, so the keys must be sorted by tick.
  const auto count = [&](auto is_before) {
    return static_cast<u32>(std::partition_point(keys.begin(), keys.end(), is_before) - keys.begin());
  };
  // With keys at 0, 10 and 20, tick 14 gives keys 1 and 2 and a share of 0.4. Tick 10 gives key 1
  // for both, because one count includes the tick itself and the other doesn't.
  const u32 reached = count([tick](const Key& key) { return key.tick <= tick; });
  // With no key reached, `a` wraps round to a huge index; `has_a` is false then and keeps it from
  // being used.
  const u32 a = reached - 1, b = count([tick](const Key&key) { return key.tick < tick; });
  const bool has_a = tick >= info.first_tick && reached > 0, has_b = tick <= info.last_tick && b < keys.size();
  // Beyond one end of the keys the nearest one holds, as only one side is missing. A track without
  // keys has neither.
  if (!has_a && !has_b) return std::nullopt;
  if (!has_b) return s_Segment{a, a, 0};
  if (!has_a) return s_Segment{b, b, 1};
  // 64 bits, because two ticks far apart can differ by more than an i32 holds.
  const i64 start = keys[a].tick;
  return s_Segment{a, b, Ratio(static_cast<float>(tick - start), static_cast<float>(keys[b].tick - start), 0)};
}

template <class T>
T Between(const T& a, const T& b, float u) {
  return a + (b - a) * u;
}

bool GetVector(const std::vector<s_MANM_VecKey>& keys, u32 kind, TCBInterpolator* tcb, const s_MANM_TrackInfo& info,
               i32 tick, c_Vector3* out) {
  const auto segment = FindKeys(keys, info, tick);
  if (!segment) return false;
  const auto [a, b, u] = *segment;
  if (a == b)
    *out = keys[a].value;
  else if (kind == MANM_POS_TCB || kind == MANM_SCALE_TCB)
    *out = tcb->Evaluate(keys, a, b, u);
  else if (kind == MANM_POS_HYBRID || kind == MANM_SCALE_HYBRID)
    *out = HybridInterpolator::Evaluate(keys, info.ticks_per_frame, a, b, u);
  else
    *out = Between(keys[a].value, keys[b].value, u);
  return true;
}

c_Matrix GAM_MANM_BasisToMatrix(const c_Vector3& direction, const c_Vector3& up) {
  c_Matrix matrix;
  // The direction is the y axis and up the z axis; their cross product gives x, so a direction of
  // y with an up of z makes the identity.
  matrix.SetRow(0, direction.Cross(up));
  matrix.SetRow(1, direction);
  matrix.SetRow(2, up);
  return matrix;
}

s_MANM_Quat GAM_MANM_MatrixToQuat(const c_Matrix& matrix) {
  const auto& m = matrix.m;
  // Undoes GAM_MANM_QuatToMatrix(). The identity has a trace of 3, so the root is 2 and w becomes
  // 1.
  if (const float trace = m[0][0] + m[1][1] + m[2][2]; trace > 0) {
    const float root = std::sqrt(trace + 1), s = 0.5f / root;
    return {(m[2][1] - m[1][2]) * s, (m[0][2] - m[2][0]) * s, (m[1][0] - m[0][1]) * s, root / 2};
  }
  // Without a positive trace w may be close to 0 and no good divisor. The largest diagonal element
  // picks the largest of x, y and z instead, and `j` and `k` follow it in a circle: 2, then 0 and
  // 1.
  int i = m[1][1] > m[0][0];
  if (m[2][2] > m[i][i]) i = 2;
  const int j = (i + 1) % 3, k = (j + 1) % 3;
  const float root = std::sqrt(m[i][i] - (m[j][j] + m[k][k]) + 1), s = Ratio(0.5f, root, 0);
  c_Vector3 v;
  v[i] = root / 2;
  v[j] = (m[i][j] + m[j][i]) * s;
  v[k] = (m[i][k] + m[k][i]) * s;
  return {v.x, v.y, v.z, (m[k][j] - m[j][k]) * s};
}

void GAM_MANM_QuatToMatrix(const float rotation[4], c_Matrix* out) {
  // Takes w first, and a quaternion of length 1, as nothing is normalised here.
  const double w = rotation[0], x = rotation[1], y = rotation[2], z = rotation[3];
  const auto row = [out](int i, double a, double b, double c) { out->SetRow(i, {float(a), float(b), float(c)}); };
  row(0, 1 - 2 * (y * y + z * z), 2 * (x * y - w * z), 2 * (w * y + x * z));
  row(1, 2 * (w * z + x * y), 1 - 2 * (z * z + x * x), 2 * (y * z - w * x));
  row(2, 2 * (x * z - w * y), 2 * (w * x + y * z), 1 - 2 * (y * y + x * x));
}

s_MANM_Quat EvalRotBasis(const s_MANM_RotKey& a, const s_MANM_RotKey& b, float u) {
  c_Vector3 direction = Between(a.dir, b.dir, u), up = Between(a.up, b.up, u);
  // Compares addresses: the same key on both sides needs no blending, and its axes are used as
  // they stand.
  if (&a != &b) {
    // Blended axes are no longer at right angles. The double cross product keeps only the part of
    // `up` square to the direction: (0, 1, 1) against (0, 1, 0) becomes (0, 0, 1).
    up = direction.Cross(up).Cross(direction);
    direction.Normalize();
    up.Normalize();
  }
  return GAM_MANM_MatrixToQuat(GAM_MANM_BasisToMatrix(direction, up));
}

s_MANM_Quat EvalRot(s_MANM_Track* track, u32 a, u32 b, float u) {
  const std::vector<s_MANM_RotKey>& keys = track->rot;
  // These three kinds are also called with `a` equal to `b`; only the plain kind below returns the
  // key directly.
  if (track->rot_kind == MANM_ROT_TCB) return track->rot_tcb.Evaluate(keys, a, b, u);
  if (track->rot_kind == MANM_ROT_HYBRID) return track->rot_hybrid.Evaluate(keys, a, b, u);
  if (track->rot_kind == MANM_ROT_BASIS) return EvalRotBasis(keys[a], keys[b], u);
  if (a == b) return keys[a].value;
  s_MANM_Quat rotation = GAM_QUAT_Slerp(keys[a].value, keys[b].value, u);
  GAM_QUAT_Normalize(&rotation);
  return rotation;
}

}  // namespace

i32 s_MANM_TrackInfo::GetTick(float seconds) const {
  // At 30 frames a second and 160 ticks a frame, half a second lies 2400 ticks after the first.
  const double tick = double(fps) * ticks_per_frame * seconds + first_tick;
  // Clamped before the cast, as converting a double outside the range of an i32 is undefined; NaN
  // passes through a clamp and needs its own test.
  return std::isnan(tick) ? first_tick : static_cast<i32>(std::clamp<double>(tick, INT32_MIN, INT32_MAX));
}

bool c_MANM_Animation::DeleteTrack(u32 track) {
  if (track >= tracks.size()) return false;
  // Later tracks move down by one, so numbers and name pointers obtained earlier no longer hold.
  tracks.erase(tracks.begin() + track);
  return true;
}

int c_MANM_Animation::FindTrack(const char* name) const {
  // A null or empty name finds nothing, and of several tracks with one name the first is returned.
  for (u32 i = 0; name && *name && i < tracks.size(); i++)
    if (tracks[i].name == name) return static_cast<int>(i);
  return -1;
}

const char* c_MANM_Animation::GetTrackName(u32 track) const {
  return track < tracks.size() ? tracks[track].name.c_str() : nullptr;
}

bool c_MANM_Animation::GetTrackInfo(u32 track, s_MANM_TrackInfo* out) const {
  if (!out || track >= tracks.size()) return false;
  *out = tracks[track].info;
  return true;
}

float c_MANM_Animation::GetLength(u32 track) const {
  if (track >= tracks.size()) return 0;
  const s_MANM_TrackInfo& info = tracks[track].info;
  const double rate = double(info.fps) * info.ticks_per_frame;
  // The last tick counts as well: ticks 0 to 4799 at 4800 a second last 1 second. Doubles keep the
  // difference from overflowing.
  return rate > 0 ? static_cast<float>((double(info.last_tick) - info.first_tick + 1) / rate) : 0;
}

bool c_MANM_Animation::GetPos(u32 track, i32 tick, c_Vector3* out) {
  if (track >= tracks.size()) return false;
  s_MANM_Track& t = tracks[track];
  return GetVector(t.pos, t.pos_kind, &t.pos_tcb, t.info, tick, out);
}

bool c_MANM_Animation::GetScale(u32 track, i32 tick, c_Vector3* out) {
  if (track >= tracks.size()) return false;
  s_MANM_Track& t = tracks[track];
  return GetVector(t.scale, t.scale_kind, &t.scale_tcb, t.info, tick, out);
}

bool c_MANM_Animation::GetRot(u32 track, i32 tick, float out[4]) {
  if (track >= tracks.size()) return false;
  const auto segment = FindKeys(tracks[track].rot, tracks[track].info, tick);
  if (!segment) return false;
  const s_MANM_Quat q = EvalRot(&tracks[track], segment->a, segment->b, segment->u);
  // The struct keeps w last, the array has it first, as GAM_MANM_QuatToMatrix() expects.
  out[0] = q.w;
  out[1] = q.x;
  out[2] = q.y;
  out[3] = q.z;
  return true;
}

bool c_MANM_Animation::GetFov(u32 track, i32 tick, float* out) {
  if (track >= tracks.size()) return false;
  const std::vector<s_MANM_FovKey>& keys = tracks[track].fov;
  // The field of view is blended in a straight line whatever the track's kinds; a single key comes
  // out unchanged, as both ends are then the same.
  const auto segment = FindKeys(keys, tracks[track].info, tick);
  if (!segment) return false;
  *out = Between(keys[segment->a].fov, keys[segment->b].fov, segment->u);
  return true;
}

bool c_MANM_Animation::GetMatrix(u32 track, i32 tick, c_Matrix* out, float* fov, u32 flags) {
  if (track >= tracks.size()) return false;
  // A part that isn't asked for, or has no keys to give, stays as in the identity, and the answer
  // is still true.
  out->SetIdentity();
  if (float rotation[4]; flags & MANM_MATRIX_ROT && GetRot(track, tick, rotation)) GAM_MANM_QuatToMatrix(rotation, out);
  // Scales the rows the rotation has just filled, so it has to come after it; the position goes
  // into row 3 and isn't scaled.
  if (c_Vector3 scale; flags & MANM_MATRIX_SCALE && GetScale(track, tick, &scale))
    for (int i = 0; i < 3; i++) out->SetRow(i, out->Row(i) * scale[i]);
  if (c_Vector3 position; flags & MANM_MATRIX_POS && GetPos(track, tick, &position)) out->SetRow(3, position);
  if (flags & MANM_MATRIX_FOV && fov && !GetFov(track, tick, fov)) *fov = DEFAULT_FOV;
  return true;
}

bool c_MANM_Animation::SetMatrixAtTime(u32 track, float seconds, c_Matrix* out, float* fov, u32 flags) {
  return track < tracks.size() && GetMatrix(track, tracks[track].info.GetTick(seconds), out, fov, flags);
}
