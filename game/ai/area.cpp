/*
 * Tests points, segments and spheres against a set of spheres and oriented boxes, and builds one
 * sphere around the whole set. The tests go through the spheres first, then the boxes, and stop at
 * the first hit, so an empty area answers false. Both enclosing spheres come from one helper,
 * which gets the radius of a box from its caller; that choice is the sole difference between them.
 */
#include "game/ai/area.h"

#include <algorithm>

#include "engine/files/block_fields.h"
#include "engine/physics/geometry.h"

bool s_GM_area::IsInside(const c_Vector3& point) const {
  for (const s_sphere& sphere : spheres)
    if (point.Dist2(sphere.center) < sphere.radius * sphere.radius) return true;
  for (const c_BoxOriented& box : boxes)
    if (box.ColPoint(point)) return true;
  return false;
}

bool s_GM_area::IntersectsSegment(const c_Vector3& start, const c_Vector3& delta) const {
  const float length = delta.Length();
  // Dividing by a zero length would spoil the direction; the negated test sends a NaN length this
  // way too.
  if (!(length > 0)) return IsInside(start);
  const c_Vector3 direction = delta.DivBy(length), end = start + delta;
  for (const s_sphere& sphere : spheres)
    if (CALC_InterLineGlobeOpt(&start, &direction, length, &sphere, nullptr)) return true;
  for (const c_BoxOriented& box : boxes)
    if (box.ColLine(start, end) || box.ColPoint(start) || box.ColPoint(end)) return true;
  return false;
}

bool s_GM_area::IntersectsSphere(const s_sphere& sphere) const {
  for (const s_sphere& own : spheres) {
    const float reach = own.radius + sphere.radius;
    if (own.center.Dist2(sphere.center) < reach * reach) return true;
  }
  return std::ranges::any_of(boxes, [&](const c_BoxOriented& box) { return box.ColSphere(sphere); });
}

static s_sphere Enclose(const s_GM_area& area, float (*box_radius)(const c_BoxOriented&)) {
  constexpr s_sphere FAR_BELOW_THE_LEVEL{{33, 44, -55000}, 66};
  const size_t count = area.spheres.size() + area.boxes.size();
  // Without this an empty area would divide by a count of zero below.
  if (!count) return FAR_BELOW_THE_LEVEL;
  s_sphere all;
  // The mean of the centres becomes the middle: spheres of radius 1 at x = 0 and x = 10 give
  // centre 5 and radius 6.
  for (const s_sphere& sphere : area.spheres) all.center += sphere.center;
  for (const c_BoxOriented& box : area.boxes) all.center += box.center;
  all.center.Div(static_cast<float>(count));
  const auto reach = [&](const c_Vector3& centre, float radius) {
    all.radius = std::max(all.radius, all.center.Dist(centre) + radius);
  };
  for (const s_sphere& sphere : area.spheres) reach(sphere.center, sphere.radius);
  for (const c_BoxOriented& box : area.boxes) reach(box.center, box_radius(box));
  return all;
}

void s_GM_area::GetBoundingSphere(s_sphere* out) const {
  *out = Enclose(*this, [](const c_BoxOriented& box) { return std::max({box.half_x, box.half_y, box.half_z}); });
}

// Half sizes of 3, 4 and 12 count as 13 here, the distance to a corner; GetBoundingSphere takes
// 12.
s_sphere s_GM_area::GetEnclosingSphere() const {
  return Enclose(*this, [](const c_BoxOriented& box) { return std::hypot(box.half_x, box.half_y, box.half_z); });
}

void s_GM_area::Save(const s_SAV_Writer& out) const { out(NAMED(spheres, boxes)); }

void s_GM_area::Load(const s_SAV_Reader& in) { in(NAMED(spheres, boxes)); }
