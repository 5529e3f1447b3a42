// The rings are split wherever they meet; a stretch borders the result when exactly one of its sides is free.
#include "game/ai/navigation/subtraction.h"

#include <algorithm>
#include <set>
#include <utility>

#include "engine/core/calling_off.h"

namespace outline {
namespace {

// Metres. A point that lies on two edges of a corner is near enough to it to be taken for the corner.
constexpr float ON_EDGE = 0.002f, SAME_POINT = 0.008f;

// The first ring added is the ground, on which IsGround and GetFreeSides rely. Rings share their
// points by index, so stretches of different rings that coincide compare equal. GetFreeRegion
// replaces the edges by their parts, so it comes after the last AddRing.
class c_Overlay {
 public:
  void AddRing(t_Points ring) {
    std::vector<u32> corners;
    for (const c_Vector3& point : ring) corners.push_back(AddPoint(point));
    // The bounds are those of the given corners, which may differ from the merged ones by up to
    // SAME_POINT; hence that gap in the calls of Meet.
    s_Ring& added = rings.emplace_back(s_Ring{{}, Bounds(ring)});
    for (size_t i = 0; i < corners.size(); i++) {
      const s_Edge edge{corners[i], corners[(i + 1) % corners.size()]};
      if (edge.from != edge.to) added.edges.push_back(edge);
    }
  }

  s_Region GetFreeRegion() {
    // A ring is also paired with itself, as it may cross itself. The crossings are found before an
    // edge is split, because they are stored under whole edges.
    for (size_t i = 0; i < rings.size() && !COM_IsCalledOff(); i++)
      for (size_t k = i; k < rings.size(); k++)
        if (Meet(rings[i].bounds, rings[k].bounds, SAME_POINT)) AddCrossings(rings[i], rings[k]);
    for (s_Ring& ring : rings) SplitEdges(&ring);

    std::vector<s_Edge> border;
    for (const s_Ring& ring : rings)
      for (const s_Edge& edge : ring.edges) {
        if (COM_IsCalledOff()) return {};
        const auto [left, right] = GetFreeSides(edge);
        // The free side has to be on the left, so an edge that has it on the right is turned
        // round.
        if (left != right) border.push_back(left ? edge : s_Edge{edge.to, edge.from});
      }
    std::ranges::sort(border);
    // Edges of two rings along the same stretch give the same border twice.
    border.erase(std::unique(border.begin(), border.end()), border.end());
    return {points, border};
  }

 private:
  struct s_Ring {
    std::vector<s_Edge> edges;
    s_bound bounds;
  };
  bool IsGround(const s_Ring& ring) const { return &ring == &rings[0]; }

  u32 AddPoint(const c_Vector3& point) {
    const auto same = std::ranges::find_if(points, [&](const c_Vector3& p) { return p.DistXY(point) < SAME_POINT; });
    const u32 index = static_cast<u32>(same - points.begin());
    // A later point within SAME_POINT takes the place and height of the earlier one.
    if (same == points.end()) points.push_back(point);
    return index;
  }

  void AddCrossings(const s_Ring& first, const s_Ring& second) {
    for (const s_Edge& a : first.edges)
      for (const s_Edge& b : second.edges) {
        const auto at = IntersectLines(points[a.from], points[a.to], points[b.from], points[b.to]);
        // Crossings at the end of an edge are left to SplitEdges, which finds the points that lie
        // on an edge.
        if (!at || at->s <= 0 || at->s >= 1 || at->t <= 0 || at->t >= 1) continue;
        const u32 point = AddPoint(Lerp(points[a.from], points[a.to], static_cast<float>(at->s)));
        crossings.insert({{a, point}, {b, point}});
      }
  }

  void SplitEdges(s_Ring* ring) {
    std::vector<s_Edge> parts;
    std::vector<std::pair<float, u32>> stops;
    for (const s_Edge& edge : ring->edges) {
      if (COM_IsCalledOff()) return;
      const c_Vector3 a = points[edge.from], b = points[edge.to];
      const float length = a.DistXY(b);
      stops.clear();
      for (u32 i = 0; i < points.size(); i++) {
        // Points are at least SAME_POINT apart, so the length is not 0.
        const double off = std::fabs(Turn(a, b, points[i])) / length;
        if (off > 2 * SAME_POINT || i == edge.from || i == edge.to) continue;
        if (off > ON_EDGE && !crossings.contains({edge, i})) continue;
        const float t = Dot(points[i] - a, b - a) / Dist2(a, b);
        if (t > 0 && t < 1) stops.push_back({t, i});
      }
      std::ranges::sort(stops);
      u32 from = edge.from;
      for (const auto& [t, point] : stops) {
        // The heights of the result come from the ground, so a point on its edge takes the height
        // there, even if a cutter brought it.
        if (IsGround(*ring)) points[point].z = Lerp(a, b, t).z;
        parts.push_back({from, point});
        from = point;
      }
      parts.push_back({from, edge.to});
    }
    ring->edges = std::move(parts);
  }

  // How often the ring winds around the two sides of an edge, counted along a ray from its middle to the left.
  std::pair<int, int> GetWindings(const s_Ring& ring, const s_Edge& edge) const {
    const c_Vector3 &a = points[edge.from], &b = points[edge.to];
    const auto ahead = [&](const c_Vector3& p) {
      return (p.x - (double(a.x) + b.x) / 2) * (b.x - a.x) + (p.y - (double(a.y) + b.y) / 2) * (b.y - a.y);
    };
    int left = 0, along = 0;
    for (const s_Edge& other : ring.edges) {
      const int same = (other == edge) - (other == s_Edge{edge.to, edge.from});
      along += same;
      const c_Vector3 &p = points[other.from], &q = points[other.to];
      const double from = ahead(p), to = ahead(q);
      if (same || (from > 0) == (to > 0)) continue;
      const double t = from / (from - to);
      // An edge that passes the ray from ahead to behind runs counter-clockwise and adds 1. For
      // the lower edge of a counter-clockwise square the upper edge makes left 1; the edge itself
      // makes along 1, so the right side gets 0.
      if (Turn(a, b, p) * (1 - t) + Turn(a, b, q) * t > 0) left += from > 0 ? 1 : -1;
    }
    return {left, left - along};
  }

  std::pair<bool, bool> GetFreeSides(const s_Edge& edge) const {
    const c_Vector3 middle = Lerp(points[edge.from], points[edge.to], 0.5f);
    const s_bound place = Bounds({&middle, 1});
    const auto [ground_left, ground_right] = GetWindings(rings[0], edge);
    // Above 0 means inside a counter-clockwise ring, so the ground and the cutters need that
    // orientation.
    bool left = ground_left > 0, right = ground_right > 0;
    for (const s_Ring& cutter : rings) {
      // A cutter whose bounds do not reach the middle winds around it 0 times and can be passed
      // over.
      if (IsGround(cutter) || !Meet(cutter.bounds, place, SAME_POINT)) continue;
      const auto [cut_left, cut_right] = GetWindings(cutter, edge);
      left &= cut_left <= 0;
      right &= cut_right <= 0;
    }
    return {left, right};
  }

  t_Ring points;
  std::vector<s_Ring> rings;                   // the ground first
  std::set<std::pair<s_Edge, u32>> crossings;  // they split their edges also when they became a point beside them
};

}  // namespace

s_Region Subtract(t_Points ground, std::span<const t_Points> cutters) {
  c_Overlay overlay;
  overlay.AddRing(ground);
  for (const t_Points cutter : cutters)
    if (!COM_IsCalledOff()) overlay.AddRing(cutter);
  return overlay.GetFreeRegion();
}

}  // namespace outline
