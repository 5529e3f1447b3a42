// Rotations of bones. Here a * b turns by a first, then by b, like the row-vector matrices: the quaternion of a bone is
// the inverse of that of a body with the same axes.
#pragma once
#include <cmath>

#include "base/math.h"
#include "engine/physics/rotation.h"

inline s_Quat QUAT_Inverse(const s_Quat& q) { return {q.w, -q.x, -q.y, -q.z}; }

// The rotation of GAM_MAT_FromEuler.
inline s_Quat QUAT_FromEuler(const c_Vector3& a) {
  const s_Quat x{std::cos(a.x / 2), std::sin(a.x / 2), 0, 0};
  const s_Quat y{std::cos(a.y / 2), 0, std::sin(a.y / 2), 0};
  const s_Quat z{std::cos(a.z / 2), 0, 0, std::sin(a.z / 2)};
  return x * y * z;
}

// Straight blend, normalised: exact enough between neighbouring poses, and cheap.
inline s_Quat QUAT_Blend(const s_Quat& a, const s_Quat& b, float t) {
  const float side = a.w * b.w + a.x * b.x + a.y * b.y + a.z * b.z < 0 ? -t : t;
  const s_Quat q{a.w + b.w * side - a.w * t, a.x + b.x * side - a.x * t, a.y + b.y * side - a.y * t,
                 a.z + b.z * side - a.z * t};
  const float length2 = q.w * q.w + q.x * q.x + q.y * q.y + q.z * q.z;
  if (length2 < 1e-12f) return a;  // opposite rotations: there is no middle
  const float scale = 1 / std::sqrt(length2);
  return {q.w * scale, q.x * scale, q.y * scale, q.z * scale};
}

inline void QUAT_ToMatrix(const s_Quat& q, c_Matrix* m) {
  m->SetRow(0, {1 - 2 * (q.y * q.y + q.z * q.z), 2 * (q.x * q.y - q.w * q.z), 2 * (q.x * q.z + q.w * q.y)});
  m->SetRow(1, {2 * (q.x * q.y + q.w * q.z), 1 - 2 * (q.x * q.x + q.z * q.z), 2 * (q.y * q.z - q.w * q.x)});
  m->SetRow(2, {2 * (q.x * q.z - q.w * q.y), 2 * (q.y * q.z + q.w * q.x), 1 - 2 * (q.x * q.x + q.y * q.y)});
}

// Takes the rotation from the matrix's rows, which must have unit length and stand at right angles.
inline s_Quat QUAT_FromMatrix(const c_Matrix& m) {
  const float(&r)[4][4] = m.m;
  const float trace = r[0][0] + r[1][1] + r[2][2];
  s_Quat q;
  if (trace > 0) {
    const float s = std::sqrt(trace + 1) * 2;
    q = {s / 4, (r[2][1] - r[1][2]) / s, (r[0][2] - r[2][0]) / s, (r[1][0] - r[0][1]) / s};
  } else if (r[0][0] > r[1][1] && r[0][0] > r[2][2]) {
    const float s = std::sqrt(1 + r[0][0] - r[1][1] - r[2][2]) * 2;
    q = {(r[2][1] - r[1][2]) / s, s / 4, (r[0][1] + r[1][0]) / s, (r[0][2] + r[2][0]) / s};
  } else if (r[1][1] > r[2][2]) {
    const float s = std::sqrt(1 + r[1][1] - r[0][0] - r[2][2]) * 2;
    q = {(r[0][2] - r[2][0]) / s, (r[0][1] + r[1][0]) / s, s / 4, (r[1][2] + r[2][1]) / s};
  } else {
    const float s = std::sqrt(1 + r[2][2] - r[0][0] - r[1][1]) * 2;
    q = {(r[1][0] - r[0][1]) / s, (r[0][2] + r[2][0]) / s, (r[1][2] + r[2][1]) / s, s / 4};
  }
  return QUAT_Blend(q, q, 0);
}
