// A front of edges surrounds what is not covered yet. A polygon starts on one of them and grows triangle by triangle.
#include "game/ai/navigation/convex_partition.h"

#include <algorithm>

#include "engine/core/calling_off.h"

namespace outline {
namespace {

constexpr double STRAIGHT = 0.0001;  // metres that a point may lie on the wrong side of a convex polygon's edge
constexpr double ROOMY = 0.01;       // metres that a triangle keeps from being a sliver, wherever it can
constexpr double NARROW = 0.001;     // else: a thinner one is no area, and those on its two sides would lose each other

bool BendsLeft(const c_Vector3& a, const c_Vector3& b, const c_Vector3& c) {
  return Turn(a, b, c) >= -STRAIGHT * a.DistXY(c);
}

class c_Front {
 public:
  explicit c_Front(const s_Region& region) : points(region.points), edges(region.edges) {}

  // `choose` picks the edge on which the next polygon starts.
  std::vector<t_Ring> Cover(auto&& choose) {
    std::vector<t_Ring> polygons;
    // A sound region needs fewer triangles than this; one whose edges cross could go on for ever.
    steps_left = 3 * edges.size();
    while (!edges.empty() && steps_left && !COM_IsCalledOff()) {
      t_Ring polygon = Grow(choose(edges));
      if (polygon.size() >= 3) polygons.push_back(std::move(polygon));
    }
    return polygons;
  }

 private:
  t_Ring Grow(s_Edge base) {
    t_Ring polygon{points[base.from], points[base.to]};
    std::optional<u32> tip;
    for (const double room : {ROOMY, NARROW, 0.0})
      if (!tip) tip = FindTip(base, polygon, room);
    if (!tip) Retire(base);
    while (tip && steps_left && !COM_IsCalledOff()) {
      steps_left--;
      polygon.push_back(points[*tip]);
      Retire(base);
      if (!Retire({base.to, *tip})) edges.push_back({*tip, base.to});
      if (Retire({*tip, base.from})) break;
      base.to = *tip;
      edges.push_back(base);
      tip = FindTip(base, polygon, ROOMY);
    }
    return polygon;
  }

  bool Retire(s_Edge edge) {
    const auto found = std::ranges::find(edges, edge);
    if (found == edges.end()) return false;
    edges.erase(found);
    return true;
  }

  // Finds the point that turns least, of those that keep the polygon convex and its triangle empty.
  std::optional<u32> FindTip(s_Edge base, t_Points polygon, double room) {
    const c_Vector3 &first = polygon.front(), &last = polygon.back();
    const double least_turn = room * first.DistXY(last);
    candidates.clear();
    for (const s_Edge& edge : edges) {
      const c_Vector3& tip = points[edge.from];
      if (!(Turn(first, last, tip) > least_turn)) continue;
      if (!BendsLeft(polygon[polygon.size() - 2], last, tip) || !BendsLeft(tip, first, polygon[1])) continue;
      candidates.push_back({-Dot(last - first, tip - last) / tip.DistXY(last), edge.from});
    }
    std::ranges::sort(candidates);
    for (const auto& [turn, tip] : candidates)
      if (IsEmpty(base, tip, room / 2)) return tip;
    return std::nullopt;
  }

  bool IsEmpty(s_Edge base, u32 tip, double room) {
    const c_Vector3 &a = points[base.from], &b = points[base.to], &c = points[tip];
    const double beside_bc = -room * b.DistXY(c), beside_ca = -room * c.DistXY(a);
    const auto crosses = [](const c_Vector3& p, const c_Vector3& q, const c_Vector3& from, const c_Vector3& to) {
      return Turn(from, to, p) * Turn(from, to, q) < 0 && Turn(p, q, from) * Turn(p, q, to) < 0;
    };
    const auto disturbs = [&](const s_Edge& edge) {
      const c_Vector3 &p = points[edge.from], &q = points[edge.to];
      const bool is_corner = edge.from == base.from || edge.from == base.to || edge.from == tip;
      if (!is_corner && Turn(a, b, p) > 0 && Turn(b, c, p) >= beside_bc && Turn(c, a, p) >= beside_ca) return true;
      return crosses(p, q, b, c) || crosses(p, q, c, a);
    };
    // Candidates come in the order of their directions: what was in the way of one mostly is in that of the next.
    if (last_in_way < edges.size() && disturbs(edges[last_in_way])) return false;
    const auto found = std::ranges::find_if(edges, disturbs);
    last_in_way = static_cast<size_t>(found - edges.begin());
    return found == edges.end();
  }

  const t_Ring& points;
  std::vector<s_Edge> edges;
  std::vector<std::pair<float, u32>> candidates;
  size_t steps_left = 0, last_in_way = 0;
};

bool IsConvex(t_Points ring) {
  for (size_t i = 0; i < ring.size(); i++)
    if (!BendsLeft(Before(ring, i), ring[i], After(ring, i))) return false;
  return true;
}

}  // namespace

std::vector<t_Ring> DecomposeWithHoles(const s_Region& region) {
  const auto length2 = [&](const s_Edge& edge) { return Dist2(region.points[edge.from], region.points[edge.to]); };
  bool shortest = false;
  return c_Front(region).Cover([&](const std::vector<s_Edge>& front) {
    shortest = !shortest;
    return shortest ? std::ranges::min(front, {}, length2) : std::ranges::max(front, {}, length2);
  });
}

std::vector<t_Ring> DecomposeRing(t_Points ring) {
  const int orientation = Orientation(ring);
  s_Region region{CleanRing(ring), {}};
  const u32 count = static_cast<u32>(region.points.size());
  if (!orientation || count < 3) return {};
  if (orientation < 0) std::ranges::reverse(region.points);
  if (IsConvex(region.points)) return {region.points};

  for (u32 i = 0; i < count; i++) region.edges.push_back({i, (i + 1) % count});
  auto polygons = c_Front(region).Cover([](const std::vector<s_Edge>& front) { return front[0]; });
  std::ranges::reverse(polygons);
  return polygons;
}

}  // namespace outline
