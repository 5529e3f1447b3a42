/*
 * Answers questions about a ring of corners as seen from above: which way it winds, how it splits
 * into triangles and where a ray meets it. The winding comes first, because cutting triangles off
 * needs to know which corners point outward. A ray is then tested against those triangles. Heights
 * play no part in the splitting but are kept in the corners, so the ray meets the triangles in
 * full space.
 */
#include "game/editor_tools/ai_array_geometry.h"

#include <algorithm>

#include "base/numbers.h"

namespace {

// Adding the size before taking 1 away keeps the unsigned index from wrapping at corner 0. The
// ring must not be empty.
t_AIA_Triangle CornerAt(const t_AIA_Ring& ring, size_t i) {
  return {ring[(i + ring.size() - 1) % ring.size()], ring[i], ring[(i + 1) % ring.size()]};
}

// The orientation of the corner when its triangle holds no other point of the ring, else 0.
int EarOrientation(const t_AIA_Ring& ring, size_t i) {
  const t_AIA_Triangle corner = CornerAt(ring, i);
  // Runs over the points other than the corner and its two neighbours. A ring of three has none,
  // so its corner is judged by its turn alone.
  for (size_t other = i + 2; other < i + ring.size() - 1; other++)
    if (ED_AIARRAY_PointInTriangle2D(ring[other % ring.size()], corner)) return 0;
  return ED_AIARRAY_Orientation2D(corner[0], corner[1], corner[2]);
}

// An edge owns its lower end, so a corner at the height of the point counts once or, as a tip, twice or not at all.
bool IsInside(const t_AIA_Ring& ring, c_Vector3 point) {
  bool inside = false;
  c_Vector3 from = ring.back();
  for (const c_Vector3& to : ring) {
    if ((from.y > point.y) != (to.y > point.y))
      inside ^= from.x + (to.x - from.x) * (point.y - from.y) / (to.y - from.y) >= point.x;
    from = to;
  }
  return inside;
}

}  // namespace

// The z of the cross product leaves heights out: (0,0), (1,0), (0,1) give 1, the same points in
// reverse give -1.
int ED_AIARRAY_Orientation2D(c_Vector3 a, c_Vector3 b, c_Vector3 c) {
  const float z = (b - a).Cross(c - a).z;
  return (z > 0) - (z < 0);
}

bool ED_AIARRAY_PointInTriangle2D(c_Vector3 point, const t_AIA_Triangle& t) {
  // Comparing with -turn lets either winding pass and counts a point on an edge, whose orientation
  // is 0. A triangle without area holds nothing.
  const int turn = ED_AIARRAY_Orientation2D(t[0], t[1], t[2]);
  for (size_t i = 0; i < 3; i++)
    if (ED_AIARRAY_Orientation2D(t[i], t[(i + 1) % 3], point) == -turn) return false;
  return turn != 0;
}

int ED_AIARRAY_PolyWinding(const t_AIA_Ring& ring) {
  for (size_t n = 0; n < ring.size(); n++) {
    const size_t i = (n + ring.size() - 1) % ring.size();
    const int turn = EarOrientation(ring, i);
    if (!turn) continue;
    const t_AIA_Triangle ear = CornerAt(ring, i);
    // An empty corner may be a tip or a notch. In (0,4), (0,0), (4,0), (1,1) the last corner turns
    // clockwise, but the middle of its triangle lies outside the ring, so the ring winds the other
    // way: 1.
    return IsInside(ring, (ear[0] + ear[1] + ear[2]).DivBy(3)) ? turn : -turn;
  }
  return 0;
}

std::vector<t_AIA_Triangle> ED_AIARRAY_Triangulate(t_AIA_Ring ring) {
  std::vector<t_AIA_Triangle> triangles;
  const auto is_above = [](c_Vector3 a, c_Vector3 b) { return a.x == b.x && a.y == b.y; };  // a corner clicked twice
  ring.erase(std::unique(ring.begin(), ring.end(), is_above), ring.end());
  if (ring.size() > 1 && is_above(ring.front(), ring.back())) ring.pop_back();
  // A winding of 0, as for fewer than three corners or corners in a line, gives no triangles.
  const int winding = ED_AIARRAY_PolyWinding(ring);
  while (winding && ring.size() > 2) {
    size_t ear = 0;
    while (ear < ring.size() && EarOrientation(ring, ear) != winding) ear++;
    // With no ear left, what was cut so far is returned; without this the loop would never end.
    if (ear == ring.size()) break;
    triangles.push_back(CornerAt(ring, ear));
    ring.erase(ring.begin() + static_cast<ptrdiff_t>(ear));
  }
  return triangles;
}

float ED_AIARRAY_RayTriangle(c_Vector3 origin, c_Vector3 direction, const t_AIA_Triangle& t) {
  const c_Vector3 side1 = t[1] - t[0], side2 = t[2] - t[0], offset = origin - t[0];
  const c_Vector3 p = direction.Cross(side2), q = offset.Cross(side1);
  const float determinant = side1.Dot(p);
  if (determinant == 0) return AIA_NO_HIT;
  const float u = offset.Dot(p) / determinant, v = direction.Dot(q) / determinant, along = side2.Dot(q) / determinant;
  // The sign of the determinant is not tested, so a triangle is hit from both sides. Edges count,
  // and a hit behind the origin does not.
  return u >= 0 && v >= 0 && u + v <= 1 && along >= 0 ? along : AIA_NO_HIT;
}

void ED_AIARRAY_RayPolygon(const t_AIA_Ring& ring, s_AIA_RayTest* ray) {
  ray->result = AIA_NO_HIT;
  for (const t_AIA_Triangle& t : ED_AIARRAY_Triangulate(ring)) {
    const float along = ED_AIARRAY_RayTriangle(ray->origin, ray->direction, t);
    if (along >= ray->result) continue;
    ray->result = along;
    // Points down for a triangle that runs counter-clockwise from above. After a miss the normal
    // keeps its earlier value.
    ray->normal = (t[2] - t[0]).Cross(t[1] - t[0]);
    ray->normal.Normalize();
  }
}

c_Vector3 ED_AIARRAY_ClosestPointOnSegment(c_Vector3 point, c_Vector3 from, c_Vector3 to) {
  const c_Vector3 edge = to - from;
  // The clamp holds the point between the ends, so a point beyond one of them gets that end
  // itself.
  return from + edge * std::clamp(Ratio((point - from).Dot(edge), edge.Length2(), 0), 0.0f, 1.0f);
}
