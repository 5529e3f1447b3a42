// Polygons as seen from above: z plays no part unless a name or a comment says so.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "base/box.h"
#include "base/math.h"

namespace outline {

using t_Ring = std::vector<c_Vector3>;
using t_Points = std::span<const c_Vector3>;

constexpr float SAME_POINT2 = 0.00001f;  // squared distance within which two vertices are one

// Twice the area of the triangle; above 0 when c lies to the left of a -> b.
inline double Turn(const c_Vector3& a, const c_Vector3& b, const c_Vector3& c) {
  return (double(b.x) - a.x) * (double(c.y) - a.y) - (double(b.y) - a.y) * (double(c.x) - a.x);
}
inline float Dot(const c_Vector3& a, const c_Vector3& b) { return a.x * b.x + a.y * b.y; }
inline float Dist2(const c_Vector3& a, const c_Vector3& b) { return Dot(a - b, a - b); }
inline c_Vector3 Flat(const c_Vector3& v) { return {v.x, v.y, 0}; }
inline c_Vector3 Lerp(const c_Vector3& a, const c_Vector3& b, float t) { return a + (b - a) * t; }
inline const c_Vector3& After(t_Points ring, size_t i) { return ring[i + 1 < ring.size() ? i + 1 : 0]; }
inline const c_Vector3& Before(t_Points ring, size_t i) { return ring[i ? i - 1 : ring.size() - 1]; }

// Whether edge i of one ring is edge k of another that lies on its other side. In space.
inline bool IsSameEdge(t_Points a, size_t i, t_Points b, size_t k) {
  return a[i].Dist2(After(b, k)) <= SAME_POINT2 && After(a, i).Dist2(b[k]) <= SAME_POINT2;
}

struct s_Crossing {
  double s = 0, t = 0;  // along the first and the second line, 0 to 1 between their points
};
inline std::optional<s_Crossing> IntersectLines(const c_Vector3& a, const c_Vector3& b, const c_Vector3& c,
                                                const c_Vector3& d) {
  constexpr double PARALLEL = 1e-9;
  const double side_a = Turn(c, d, a), slope = side_a - Turn(c, d, b);
  if (std::fabs(slope) < PARALLEL) return std::nullopt;
  return s_Crossing{side_a / slope, -Turn(a, b, c) / slope};
}

int Orientation(t_Points ring);   // 1 counter-clockwise, -1 clockwise, 0 without area or with a point that is no number
t_Ring CleanRing(t_Points ring);  // without points that repeat the one before
bool HasSelfIntersection(t_Points ring);
t_Ring ConvexHull(t_Ring points);  // counter-clockwise
c_Vector3 Mean(t_Points points);
s_sphere BoundingSphere(t_Points points);  // in space
s_bound Bounds(t_Points points);
inline bool Meet(const s_bound& a, const s_bound& b, float gap) {
  return a.min_x <= b.max_x + gap && b.min_x <= a.max_x + gap && a.min_y <= b.max_y + gap && b.min_y <= a.max_y + gap;
}
bool OverlapsHeight(t_Points a, t_Points b);  // they come within 1 m of each other in z

// The rings must be convex and counter-clockwise here.
bool IsInsideConvex(const c_Vector3& point, t_Points ring);                   // the edge counts as inside
bool AreSeparated(t_Points a, t_Points b, float tolerance);                   // neither reaches deeper into the other
void SubtractConvex(t_Ring ring, t_Points cutter, std::vector<t_Ring>* out);  // appends the convex parts that are left
t_Ring IntersectConvex(t_Ring ring, t_Points other);  // with the heights of `ring`; may be empty
// These see the ring in space, as a fan of triangles around its first point.
std::optional<float> HeightAt(t_Points ring, const c_Vector3& point);  // none on the edges of the triangles
c_Vector3 NearestPoint(t_Points ring, const c_Vector3& point);

}  // namespace outline
