/*
 * Tests points, segments and spheres against a box that may be turned. Each test first goes
 * through ToBox, which subtracts the center and takes dot products with the axes, so that plain
 * comparisons with the half sizes suffice. The results are true distances when the y and z axes
 * are perpendicular and of length 1, which is up to the caller.
 */
#include "base/box.h"

#include <algorithm>

void c_BoxOriented::SetFromBounds(const s_bound& b) {
  *this = {};
  center = {(b.min_x + b.max_x) * 0.5f, (b.min_y + b.max_y) * 0.5f, (b.min_z + b.max_z) * 0.5f};
  half_x = (b.max_x - b.min_x) * 0.5f;
  half_y = (b.max_y - b.min_y) * 0.5f;
  half_z = (b.max_z - b.min_z) * 0.5f;
}

// The axes form the columns, so a row vector times this matrix gives its dot products with them;
// the center has to be subtracted beforehand.
void c_BoxOriented::GetWorldToBoxMatrix(const c_Vector3& y, const c_Vector3& z, c_Matrix* out) {
  const c_Vector3 x = y.Cross(z);
  *out = {{{x.x, y.x, z.x, 0}, {x.y, y.y, z.y, 0}, {x.z, y.z, z.z, 0}, {0, 0, 0, 1}}};
}

c_Vector3 c_BoxOriented::ToBox(c_Vector3 p) const {
  const c_Vector3 d = p - center;
  return {d.Dot(axis_y.Cross(axis_z)), d.Dot(axis_y), d.Dot(axis_z)};
}

bool c_BoxOriented::ColPoint(const c_Vector3& point) const {
  const c_Vector3 q = ToBox(point), half = Half();
  for (int i = 0; i < 3; i++)
    if (!(-half[i] <= q[i] && q[i] <= half[i])) return false;
  return true;
}

bool c_BoxOriented::ColLine(const c_Vector3& from, const c_Vector3& to) const {
  const c_Vector3 a = ToBox(from), d = ToBox(to) - a, half = Half();
  for (int i = 0; i < 3; i++) {
    // A segment parallel to these two faces would divide by zero; the other axes decide.
    if (d[i] == 0) continue;
    const int j = (i + 1) % 3, k = (i + 2) % 3;
    for (const float face : {half[i], -half[i]}) {
      const float t = (face - a[i]) / d[i];
      if (t >= 0 && t <= 1 && std::fabs(a[j] + d[j] * t) <= half[j] && std::fabs(a[k] + d[k] * t) <= half[k])
        return true;
    }
  }
  return false;
}

bool c_BoxOriented::ColSphere(const s_sphere& sphere) const {
  const c_Vector3 q = ToBox(sphere.center), half = Half();
  float distance2 = 0;
  for (int i = 0; i < 3; i++) {
    // With a half size of 1, a center at 3 lies 2 outside and one at 0.5 adds 0.
    const float outside = std::max(std::fabs(q[i]) - half[i], 0.0f);
    distance2 += outside * outside;
  }
  return distance2 <= sphere.radius * sphere.radius;
}
