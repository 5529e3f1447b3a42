#include "engine/physics/rotation.h"

s_Quat QuatOf(const s_Axes& a) {
  s_Quat q;
  const float trace = a.x.x + a.y.y + a.z.z;
  if (trace > 0) {
    const float s = std::sqrt(trace + 1) * 2;
    q = {s / 4, (a.y.z - a.z.y) / s, (a.z.x - a.x.z) / s, (a.x.y - a.y.x) / s};
  } else if (a.x.x > a.y.y && a.x.x > a.z.z) {
    const float s = std::sqrt(1 + a.x.x - a.y.y - a.z.z) * 2;
    q = {(a.y.z - a.z.y) / s, s / 4, (a.y.x + a.x.y) / s, (a.z.x + a.x.z) / s};
  } else if (a.y.y > a.z.z) {
    const float s = std::sqrt(1 + a.y.y - a.x.x - a.z.z) * 2;
    q = {(a.z.x - a.x.z) / s, (a.y.x + a.x.y) / s, s / 4, (a.z.y + a.y.z) / s};
  } else {
    const float s = std::sqrt(1 + a.z.z - a.x.x - a.y.y) * 2;
    q = {(a.x.y - a.y.x) / s, (a.z.x + a.x.z) / s, (a.z.y + a.y.z) / s, s / 4};
  }
  q.Normalize();
  return q;
}

s_Quat Between(const s_Quat& a, const s_Quat& b, float t) {
  const float side = a.w * b.w + a.x * b.x + a.y * b.y + a.z * b.z < 0 ? -t : t;
  s_Quat q{a.w * (1 - t) + b.w * side, a.x * (1 - t) + b.x * side, a.y * (1 - t) + b.y * side,
           a.z * (1 - t) + b.z * side};
  q.Normalize();
  return q;
}

s_Quat Spun(const s_Quat& q, c_Vector3 spin, float dt) {
  const float speed = spin.Length();
  if (!(speed * dt > 1e-9f)) return q;
  s_Quat turned = TurnAbout(spin * (1 / speed), speed * dt) * q;
  turned.Normalize();
  return turned;
}

s_Axes AxesOf(const c_Matrix& m, c_Vector3* scale) {
  c_Vector3 x = m.Row(0), y = m.Row(1), z = m.Row(2);
  const c_Vector3 lengths{x.Length(), y.Length(), z.Length()};
  if (scale)
    *scale = {lengths.x > 1e-6f ? lengths.x : 1, lengths.y > 1e-6f ? lengths.y : 1, lengths.z > 1e-6f ? lengths.z : 1};
  if (!(lengths.x > 1e-6f) || !(lengths.y > 1e-6f)) return {};
  x *= 1 / lengths.x;
  y -= x * x.Dot(y);
  if (!(y.Length() > 1e-6f)) return {};
  y.Normalize();
  // A mirrored node: the third axis is stored turned round.
  if (scale && x.Cross(y).Dot(z) < 0) scale->z = -scale->z;
  return {x, y, x.Cross(y)};
}
