/*
 * Measures polygons as seen from above and cuts convex ones by one another. Most tests rest on the
 * sign of Turn, which tells the side of an edge; divided by the edge's length it is a distance, so
 * tolerances in metres are multiplied by that length. SplitOffRight is the one cutting step:
 * SubtractConvex and IntersectConvex apply it edge by edge and need counter-clockwise rings, whose
 * inside lies to the left. No state is kept between calls.
 */
#include "game/ai/navigation/outline.h"

#include <algorithm>
#include <cfloat>

#include "base/numbers.h"
#include "engine/physics/geometry.h"
#include "game/scene/scene_queries.h"

namespace outline {

int Orientation(t_Points ring) {
  constexpr double NO_AREA = 0.0001;
  if (!std::ranges::all_of(ring, [](const c_Vector3& point) { return IsFinite(point); })) return 0;
  // Signed triangles cancel outside the ring, so a concave one also comes out right. A unit square
  // sums to 2, twice its area, and NO_AREA is measured on that scale.
  double area = 0;
  for (size_t i = 2; i < ring.size(); i++) area += Turn(ring[0], ring[i - 1], ring[i]);
  return area > NO_AREA ? 1 : area < -NO_AREA ? -1 : 0;
}

t_Ring CleanRing(t_Points ring) {
  t_Ring clean;
  for (const c_Vector3& point : ring)
    if (clean.empty() || Dist2(point, clean.back()) >= SAME_POINT2) clean.push_back(point);
  while (clean.size() > 1 && Dist2(clean.front(), clean.back()) < SAME_POINT2) clean.pop_back();
  return clean;
}

bool HasSelfIntersection(t_Points ring) {
  // Edges that share a corner are left out: k starts two further on, and for the first edge the
  // last is dropped too, so a ring of four compares edge 0 with 2 and 1 with 3.
  for (size_t i = 0; i < ring.size(); i++)
    for (size_t k = i + 2; k < ring.size() - (i == 0); k++) {
      const auto at = IntersectLines(ring[i], After(ring, i), ring[k], After(ring, k));
      if (at && at->s > 0 && at->s <= 1 && at->t > 0 && at->t <= 1) return true;
    }
  return false;
}

t_Ring ConvexHull(t_Ring points) {
  std::ranges::sort(points, {}, [](const c_Vector3& p) { return std::pair(p.x, p.y); });
  t_Ring hull;
  for (int half = 0; half < 2 && !points.empty(); half++) {
    // The second pass walks back along the other side and must not take away corners of the first.
    // The last point of a pass starts the next one and is therefore dropped.
    const size_t fixed = hull.size();
    for (const c_Vector3& point : points) {
      while (hull.size() >= fixed + 2 && Turn(hull[hull.size() - 2], hull.back(), point) <= 0) hull.pop_back();
      hull.push_back(point);
    }
    hull.pop_back();
    std::ranges::reverse(points);
  }
  return CleanRing(hull);
}

c_Vector3 Mean(t_Points points) {
  c_Vector3 sum;
  for (const c_Vector3& point : points) sum += point;
  return sum.DivBy(static_cast<float>(points.size()));
}

s_sphere BoundingSphere(t_Points points) {
  s_sphere sphere{Mean(points), 0};
  for (const c_Vector3& point : points) sphere.radius = std::max(sphere.radius, point.Dist(sphere.center));
  return sphere;
}

s_bound Bounds(t_Points points) {
  s_bound box = ED_NO_BOX;
  for (const c_Vector3& point : points) ED_BOX_Grow(&box, point);
  return box;
}

bool OverlapsHeight(t_Points a, t_Points b) {
  constexpr float REACH = 1;
  const s_bound first = Bounds(a), second = Bounds(b);
  return first.max_z + REACH >= second.min_z && second.max_z >= first.min_z - REACH;
}

bool IsInsideConvex(const c_Vector3& point, t_Points ring) {
  constexpr double SLACK = 0.0005;  // metres: a point that was put onto an edge is rounded to either side of it
  for (size_t i = 0; i < ring.size(); i++) {
    const double turn = Turn(ring[i], After(ring, i), point);
    if (!(turn >= 0 || turn * turn <= SLACK * SLACK * Dist2(ring[i], After(ring, i)))) return false;
  }
  return true;
}

static bool HasSeparatingEdge(t_Points ring, t_Points other, float tolerance) {
  for (size_t i = 0; i < ring.size(); i++) {
    const c_Vector3 &a = ring[i], &b = After(ring, i);
    // An edge of length 0 gives 0 for each Turn and would pass as separating.
    if (Dist2(a, b) < SAME_POINT2) continue;
    const double depth = tolerance * a.DistXY(b);
    if (std::ranges::none_of(other, [&](const c_Vector3& point) { return Turn(a, b, point) > depth; })) return true;
  }
  return false;
}

// Two convex polygons that are apart are separated by a line along an edge of one of them, so the
// edges of both have to be tried.
bool AreSeparated(t_Points a, t_Points b, float tolerance) {
  return HasSeparatingEdge(a, b, tolerance) || HasSeparatingEdge(b, a, tolerance);
}

// Leaves what lies to the left of a -> b in the ring and returns the rest. Either is empty when there is nothing.
static t_Ring SplitOffRight(t_Ring* ring, const c_Vector3& a, const c_Vector3& b) {
  constexpr double ON_LINE = 0.001;  // metres; keeps slivers from coming into being
  const double slack = ON_LINE * a.DistXY(b);
  const auto side = [&](const c_Vector3& point) {
    const double turn = Turn(a, b, point);
    return std::fabs(turn) <= slack ? 0 : turn;
  };
  t_Ring left, right;
  // Points on the line go to both sides; without these flags a ring that merely touches the line
  // would return that edge as a piece without area.
  bool has_left = false, has_right = false;
  for (size_t i = 0; i < ring->size(); i++) {
    const c_Vector3 &point = (*ring)[i], &next = After(*ring, i);
    const double here = side(point), there = side(next);
    has_left |= here > 0;
    has_right |= here < 0;
    if (here >= 0) left.push_back(point);
    if (here <= 0) right.push_back(point);
    if (here * there >= 0) continue;
    // The two distances give the place of the cut: 3 here and -1 there cut at 0.75 of the way.
    left.push_back(Lerp(point, next, static_cast<float>(here / (here - there))));
    right.push_back(left.back());
  }
  *ring = has_left ? std::move(left) : t_Ring();
  return has_right ? std::move(right) : t_Ring();
}

void SubtractConvex(t_Ring ring, t_Points cutter, std::vector<t_Ring>* out) {
  constexpr float ONLY_TOUCHES = 0.01f;
  if (AreSeparated(ring, cutter, ONLY_TOUCHES)) return out->push_back(std::move(ring));
  // What an edge splits off lies outside the cutter and is finished; the rest goes on to the next
  // edge, and what is left after the last lies inside and is dropped. A square in the middle of a
  // larger one leaves four parts.
  for (size_t i = 0; i < cutter.size() && !ring.empty(); i++) {
    t_Ring outside = SplitOffRight(&ring, cutter[i], After(cutter, i));
    if (!outside.empty()) out->push_back(std::move(outside));
  }
}

t_Ring IntersectConvex(t_Ring ring, t_Points other) {
  for (size_t i = 0; i < other.size() && !ring.empty(); i++) SplitOffRight(&ring, other[i], After(other, i));
  return ring;
}

// Returns the plane's height at the point if that lies well inside the triangle. The corners go counter-clockwise.
static std::optional<float> HeightInTriangle(const c_Vector3& a, const c_Vector3& b, const c_Vector3& c,
                                             const c_Vector3& point) {
  constexpr double MARGIN = 0.00001;
  const double for_a = Turn(b, c, point), for_b = Turn(c, a, point), for_c = Turn(a, b, point);
  if (!(for_a > MARGIN && for_b > MARGIN && for_c > MARGIN)) return std::nullopt;
  return static_cast<float>((for_a * a.z + for_b * b.z + for_c * c.z) / (for_a + for_b + for_c));
}

std::optional<float> HeightAt(t_Points ring, const c_Vector3& point) {
  for (size_t i = 2; i < ring.size(); i++)
    if (const auto z = HeightInTriangle(ring[0], ring[i - 1], ring[i], point)) return z;
  return std::nullopt;
}

static c_Vector3 ClosestPointOnTriangle(t_Points corners, const c_Vector3& point) {
  const c_Vector3 normal = (corners[1] - corners[0]).Cross(corners[2] - corners[0]);
  c_Vector3 best = point - normal * Ratio(normal.Dot(point - corners[0]), normal.Length2(), 0);
  float best_dist2 = FLT_MAX;
  for (size_t i = 0; i < corners.size(); i++) {
    const c_Vector3 edge = After(corners, i) - corners[i];
    // edge.Cross(normal) points out of the triangle in either orientation, because the normal
    // turns with it. If the point is beyond no edge, its projection stays the answer; otherwise
    // the nearest point on the edges it is beyond replaces it.
    if ((point - corners[i]).Dot(edge.Cross(normal)) < 0) continue;
    c_Vector3 on_edge;
    CALC_NearestPointLineSegment(&point, &corners[i], &edge, &on_edge);
    if (on_edge.Dist2(point) < best_dist2) {
      best = on_edge;
      best_dist2 = on_edge.Dist2(point);
    }
  }
  return best;
}

c_Vector3 NearestPoint(t_Points ring, const c_Vector3& point) {
  c_Vector3 best = ring[0];
  for (size_t i = 2; i < ring.size(); i++) {
    const c_Vector3 corners[] = {ring[0], ring[i - 1], ring[i]};
    const c_Vector3 nearest = ClosestPointOnTriangle(corners, point);
    if (nearest.Dist2(point) < best.Dist2(point)) best = nearest;
  }
  return best;
}

}  // namespace outline
