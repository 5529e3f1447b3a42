/*
 * Builds, converts and blends rotations. A spin becomes an axis and angle, then a quaternion that
 * is multiplied onto the old one. Matrices are first stripped to right-angled unit axes, the form
 * that the conversion to a quaternion needs. Results that could drift from unit length are
 * normalised before they are returned.
 */
#include "engine/physics/rotation.h"

#include <algorithm>

// `axis` must have unit length, or the result is no unit quaternion. Quaternions repeat after two
// full turns, so the half angle stays within -pi .. pi, where the series are accurate.
s_Quat TurnAbout(c_Vector3 axis, float angle) {
  const double x = std::remainder(double(angle), 4 * M_PI) * 0.5, x2 = x * x;
  double sine = 1, cosine = 1;
  for (int i = 22; i > 0; i -= 2) {
    sine = 1 - sine * x2 / (i * (i + 1));
    cosine = 1 - cosine * x2 / (i * (i - 1));
  }
  const float s = float(sine * x);
  return {float(cosine), axis.x * s, axis.y * s, axis.z * s};
}

// The arguments need no common length: only their ratio and signs count. For (1, -1) the ratio
// gives pi/4, and the negative cosine makes it 3 pi/4.
float AngleOf(float sine, float cosine) {
  const double s = std::fabs(double(sine)), c = std::fabs(double(cosine));
  if (s + c == 0) return 0;
  // Halved twice, the tangent is small enough for a short series.
  double t = std::min(s, c) / std::max(s, c);
  for (int i = 0; i < 2; i++) t = t / (1 + std::sqrt(1 + t * t));
  const double t2 = t * t;
  double sum = 0;
  for (int i = 13; i > 0; i -= 2) sum = 1.0 / i - sum * t2;
  double angle = 4 * t * sum;
  if (s > c) angle = M_PI / 2 - angle;
  if (cosine < 0) angle = M_PI - angle;
  return float(sine < 0 ? -angle : angle);
}

s_Quat QuatOf(const s_Axes& a) {
  s_Quat q;
  const float trace = a.x.x + a.y.y + a.z.z;
  // Each case divides by a component that is well away from zero. A half turn about x has trace -1
  // and takes the next branch: s = 4, x = 1, w = 0.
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
  // q and -q are the same rotation; the flipped sign takes the shorter way.
  const float side = a.w * b.w + a.x * b.x + a.y * b.y + a.z * b.z < 0 ? -t : t;
  s_Quat q{a.w * (1 - t) + b.w * side, a.x * (1 - t) + b.x * side, a.y * (1 - t) + b.y * side,
           a.z * (1 - t) + b.z * side};
  q.Normalize();
  return q;
}

s_Quat Spun(const s_Quat& q, c_Vector3 spin, float dt) {
  const float speed = spin.Length();
  // Written so that NaN also leaves the rotation alone.
  if (!(speed * dt > 1e-9f)) return q;
  // The turn stands on the left, so `spin` is in world axes.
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
  // Takes out shear; z is later rebuilt from x and y, so a flat z does no harm.
  y -= x * x.Dot(y);
  if (!(y.Length() > 1e-6f)) return {};
  y.Normalize();
  // A mirrored node: the third axis is stored turned round.
  if (scale && x.Cross(y).Dot(z) < 0) scale->z = -scale->z;
  return {x, y, x.Cross(y)};
}
