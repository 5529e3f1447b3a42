/*
 * Measures the distance to a box whose corners are rounded by a radius, and builds the line and
 * moving-ball tests on that one measurement. Sweep advances the ball towards the surface until the
 * gap is almost gone, and Line is a sweep of a ball without size, after its own check for a start
 * inside. The caller's `t` goes in as the limit of the search and comes back smaller on a hit.
 */
#include "engine/physics/solid.h"

float s_Solid::Distance(c_Vector3 point, c_Vector3* normal) const {
  const c_Vector3 p = axes.ToBody(point - center);
  c_Vector3 out;
  for (int a = 0; a < 3; a++) out[a] = p[a] > half[a] ? p[a] - half[a] : p[a] < -half[a] ? p[a] + half[a] : 0;
  const float length = out.Length();
  if (length > 1e-9f) {
    *normal = axes.ToWorld(out * (1 / length));
    return length - radius;
  }
  int nearest = 2;  // a ball's own centre: up
  for (int a = 0; a < 2; a++)
    if (half[a] - std::fabs(p[a]) < half[nearest] - std::fabs(p[nearest])) nearest = a;
  *normal = axes[nearest] * (p[nearest] < 0 ? -1.0f : 1.0f);
  return std::fabs(p[nearest]) - half[nearest] - radius;
}

s_TreeBox s_Solid::Bound() const {
  c_Vector3 reach;
  for (int a = 0; a < 3; a++)
    reach[a] = std::fabs(axes.x[a]) * half.x + std::fabs(axes.y[a]) * half.y + std::fabs(axes.z[a]) * half.z + radius;
  return {center - reach, center + reach};
}

bool s_Solid::Line(c_Vector3 start, c_Vector3 seg, float* t, c_Vector3* normal) const {
  s_SweepHit hit;
  hit.t = *t;
  c_Vector3 n;
  if (Distance(start, &n) <= 0) {
    *t = 0;
    *normal = n;
    return true;
  }
  if (!Sweep(start, 0, 0, seg, &hit)) return false;
  *t = hit.t;
  *normal = hit.normal;
  return true;
}

bool s_Solid::Sweep(c_Vector3 point, float ball, float slack, c_Vector3 move, s_SweepHit* hit) const {
  const float along = -1e-4f * move.Length();
  float t = 0;
  for (int step = 0; step < 32; step++) {
    c_Vector3 n;
    const float gap = Distance(point + move * t, &n) - ball;
    if (step == 0 && gap < -slack) {
      hit->t = -1;
      hit->normal = n;
      return true;
    }
    const float speed = n.Dot(move);
    if (!(speed < along)) return false;
    if (gap <= 1e-4f) {
      hit->t = t;
      hit->normal = n;
      return true;
    }
    // The form is convex, so this step never passes the surface: a gap of 2 closed at 10 adds 0.2
    // to `t`.
    t -= gap / speed;
    if (!(t < hit->t)) return false;
  }
  return false;
}
