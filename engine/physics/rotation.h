// Rotations of bodies: unit quaternions and the three axes that they turn x, y and z into.
#pragma once

#include <algorithm>
#include <array>

#include "base/math.h"

struct s_Quat {
  float w = 1, x = 0, y = 0, z = 0;

  void Normalize() {
    const float length2 = w * w + x * x + y * y + z * z;
    if (!(length2 > 1e-20f) || !std::isfinite(length2)) {
      *this = {};
      return;
    }
    const float scale = 1 / std::sqrt(length2);
    w *= scale;
    x *= scale;
    y *= scale;
    z *= scale;
  }
  s_Quat Back() const { return {w, -x, -y, -z}; }
  void Store(float out[4]) const { std::ranges::copy(std::array{w, x, y, z}, out); }
};

// Cosine of half the angle between them.
inline float Likeness(const s_Quat& a, const s_Quat& b) {
  return std::fabs(a.w * b.w + a.x * b.x + a.y * b.y + a.z * b.z);
}

// Turns by b first, then by a.
inline s_Quat operator*(const s_Quat& a, const s_Quat& b) {
  return {a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z, a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
          a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x, a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w};
}

// The mathematics library answers differently from one processor or version to the next. What moves bodies comes from
// these instead, so that all machines agree to the last bit.
s_Quat TurnAbout(c_Vector3 axis, float angle);
float AngleOf(float sine, float cosine);  // -pi .. pi

// Where the axes x, y, z point after a turn: the rows of a rotation matrix.
struct s_Axes {
  c_Vector3 x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

  s_Axes() = default;
  s_Axes(c_Vector3 ax, c_Vector3 ay, c_Vector3 az) : x(ax), y(ay), z(az) {}
  explicit s_Axes(const s_Quat& q) {
    x = {1 - 2 * (q.y * q.y + q.z * q.z), 2 * (q.x * q.y + q.w * q.z), 2 * (q.x * q.z - q.w * q.y)};
    y = {2 * (q.x * q.y - q.w * q.z), 1 - 2 * (q.x * q.x + q.z * q.z), 2 * (q.y * q.z + q.w * q.x)};
    z = {2 * (q.x * q.z + q.w * q.y), 2 * (q.y * q.z - q.w * q.x), 1 - 2 * (q.x * q.x + q.y * q.y)};
  }
  const c_Vector3& operator[](int i) const { return i == 0 ? x : i == 1 ? y : z; }
  c_Vector3 ToWorld(c_Vector3 v) const { return x * v.x + y * v.y + z * v.z; }
  c_Vector3 ToBody(c_Vector3 v) const { return {x.Dot(v), y.Dot(v), z.Dot(v)}; }
};

// Scales act axis by axis.
inline c_Vector3 Times(c_Vector3 a, c_Vector3 b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
inline c_Vector3 Over(c_Vector3 a, c_Vector3 b) { return {a.x / b.x, a.y / b.y, a.z / b.z}; }

s_Quat QuatOf(const s_Axes&);  // of unit axes at right angles
s_Quat Between(const s_Quat& a, const s_Quat& b, float t);
// The turn that `spin` (radians per second) makes in dt.
s_Quat Spun(const s_Quat& q, c_Vector3 spin, float dt);
// The axes of a node's matrix without their lengths, which go to `scale`; a mirrored or flat matrix still gives a
// rotation.
s_Axes AxesOf(const c_Matrix&, c_Vector3* scale);
