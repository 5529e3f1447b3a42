// Placing the ends of a way, searching the portals between them, and pulling the way tight.
#include <algorithm>
#include <cfloat>

#include "engine/physics/geometry.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/outline.h"

using namespace outline;

// ---- the ends ----

// A polygon whose portals are all closed is no place to start from or to go to.
bool c_GM_AiArray::IsUsable(s_GM_AiArrayPoly* polygon, const c_Vector3& point) {
  if (!OverlapsHeight(polygon->vertices, {&point, 1})) return false;
  RebuildAround(polygon);
  if (!polygon->cut) return true;
  if (std::ranges::any_of(polygon->pieces, [](const s_GM_AiArrayPiece& piece) { return !piece.nodes.empty(); }))
    return true;
  return !polygon->pieces.empty() &&
         std::ranges::count(polygon->neighbours, nullptr) == std::ssize(polygon->neighbours);
}

// Afterwards the portals of the polygon stay as they are until an obstacle changes.
void c_GM_AiArray::RebuildAround(s_GM_AiArrayPoly* polygon) {
  RebuildPolygon(polygon);
  for (s_GM_AiArrayPoly* neighbour : polygon->neighbours)
    if (neighbour && neighbour->dirty) RebuildPolygon(neighbour);
}

static s_GM_AiArrayPiece* FindPiece(s_GM_AiArrayPoly* polygon, const c_Vector3& point) {
  for (s_GM_AiArrayPiece& piece : polygon->pieces)
    if (IsInsideConvex(point, piece.vertices)) return &piece;
  return nullptr;
}

static float PlaneDistance(const s_GM_AiArrayPoly& polygon, const c_Vector3& point) {
  const auto height = HeightAt(polygon.vertices, point);
  return height ? std::fabs(*height - point.z) : NearestPoint(polygon.vertices, point).Dist(point);
}

// Where floors lie above each other, the one nearest in height counts.
c_GM_AiArray::s_Place c_GM_AiArray::Place(const c_Vector3& point) {
  constexpr float PROBE = 0.001f;
  s_GM_AiArrayPoly* best = nullptr;
  for (s_GM_AiArrayPoly* polygon : Query({point, PROBE})) {
    if (!IsInsideConvex(point, polygon->vertices) || !IsUsable(polygon, point) || !FindPiece(polygon, point)) continue;
    if (!best || PlaneDistance(*polygon, point) < PlaneDistance(*best, point)) best = polygon;
  }
  return {best, point};
}

bool c_GM_AiArray::SetStart(const c_Vector3& point) {
  start = Place(point);
  return start.polygon != nullptr;
}

bool c_GM_AiArray::SetEnd(const c_Vector3& point) {
  end = Place(point);
  return end.polygon != nullptr;
}

bool c_GM_AiArray::GetNearestPoint(const c_Vector3& point, s_GM_AiArrayPoly** polygon, c_Vector3* nearest,
                                   float within) {
  constexpr float FIRST_RADIUS = 5;
  if (polygons.empty()) return false;
  const float size = COM_SphTree_GetRootRadius(tree), farthest = std::min(2 * size, within);
  s_Place best;
  float best_distance = FLT_MAX;
  for (float radius = std::min(size, FIRST_RADIUS); !best.polygon && radius <= farthest; radius *= 2)
    for (s_GM_AiArrayPoly* candidate : Query({point, radius})) {
      const bool may_be_nearer = point.Dist(candidate->sphere.center) - candidate->sphere.radius < best_distance;
      if (!may_be_nearer || !IsUsable(candidate, point)) continue;
      for (const s_GM_AiArrayPiece& piece : candidate->pieces) {
        const c_Vector3 on_piece = NearestPoint(piece.vertices, point);
        if (on_piece.Dist(point) < best_distance) {
          best = {candidate, on_piece};
          best_distance = on_piece.Dist(point);
        }
      }
    }
  if (!best.polygon) return false;
  if (polygon) *polygon = best.polygon;
  if (nearest) *nearest = best.point;
  return true;
}

// ---- the search ----

static float Cross(const c_Vector3& a, const c_Vector3& b) { return a.x * b.y - a.y * b.x; }

// Answers where the shortest way between two points meets a portal; when both lie on one side of it, it is mirrored
// there.
static c_Vector3 ViaPoint(const c_Vector3& from, const c_Vector3& to, const s_GM_AiWayNode& portal) {
  const c_Vector3 &a = portal.end_a, &b = portal.end_b;
  const float from_off = std::fabs(Cross(b - a, from - a)), to_off = std::fabs(Cross(b - a, to - a));
  const c_Vector3 level = from_off > 0 ? Lerp(from, to, from_off / (from_off + to_off)) : from;
  const float across = Dot(level - a, b - a), width2 = Dist2(a, b);
  return across <= 0 ? a : across >= width2 ? b : Lerp(a, b, across / width2);
}

constexpr auto IS_LONGER = [](const auto& a, const auto& b) { return a.total > b.total; };

// Labels the portals that lead on from a piece; `entered` is null for that of the start.
void c_GM_AiArray::Reach(s_GM_AiArrayPiece* piece, s_GM_AiWayNode* entered, float bound) {
  constexpr float WORTH_IT = 0.001f;  // metres; ways that only rounding tells apart are not followed twice
  RebuildAround(piece->polygon);
  const c_Vector3 from = entered ? entered->via : start.point;
  const float so_far = entered ? entered->cost : 0;
  for (s_GM_AiWayNode* node : piece->nodes) {
    const bool is_known = node->stamp == search_stamp;
    if (is_known && (node->is_done || node->cost <= so_far)) continue;
    if (entered && !graph.IsLinked(*entered, *node, piece->polygon->flags)) continue;
    const c_Vector3 via = ViaPoint(from, end.point, *node);
    const float cost = so_far + via.Dist(from), estimate = via.Dist(end.point);
    if (!(cost + estimate <= (is_known ? node->cost + node->estimate - WORTH_IT : bound))) continue;
    node->stamp = search_stamp;
    node->is_done = false;
    node->predecessor = entered;
    node->entry_side = node->side[1] == piece;
    node->via = via;
    node->cost = cost;
    node->estimate = estimate;
    open.push_back({cost + estimate, node});
    std::ranges::push_heap(open, IS_LONGER);
  }
}

// The portal through which the shortest way enters the last piece.
s_GM_AiWayNode* c_GM_AiArray::Search(s_GM_AiArrayPiece* first, const s_GM_AiArrayPiece* last, float bound) {
  open.clear();
  Reach(first, nullptr, bound);
  while (!open.empty()) {
    std::ranges::pop_heap(open, IS_LONGER);
    s_GM_AiWayNode* const node = open.back().node;
    open.pop_back();
    if (node->is_done) continue;
    node->is_done = true;
    if (node->FarSide() == last) return node;
    Reach(node->FarSide(), node, bound);
  }
  return nullptr;
}

void c_GM_AiArray::FindWay(float bound) {
  path_nodes.clear();
  way_points.clear();
  sections.clear();
  if (!start.polygon || !end.polygon || start.polygon->component != end.polygon->component) return;
  search_stamp++;
  RebuildPolygon(start.polygon);
  RebuildPolygon(end.polygon);
  s_GM_AiArrayPiece* const first = FindPiece(start.polygon, start.point);
  const s_GM_AiArrayPiece* const last = FindPiece(end.polygon, end.point);
  if (!first || !last) return;

  if (first != last) {
    s_GM_AiWayNode* const goal = Search(first, last, bound);
    has_labels = true;
    if (!goal) return;
    for (s_GM_AiWayNode* node = goal; node; node = node->predecessor) path_nodes.push_back(node);
    std::ranges::reverse(path_nodes);
  }
  MakeWayPoints();
  MakeSections();
}

// ---- the result ----

// The pieces meet only within this, so a point this near to a portal may lie on either side of it.
constexpr float TOUCHES2 = 4 * SAME_POINT2;

static bool Touches(const c_Vector3& point, const s_GM_AiWayNode& portal) {
  return Dist2(ViaPoint(point, point, portal), point) < TOUCHES2;
}

// True when the portal has no width as seen from the point: whoever comes along its line passes its nearer end first.
static bool IsInLine(const c_Vector3& point, const s_GM_AiWayNode& portal) {
  const c_Vector3 along = portal.end_b - portal.end_a;
  const float off = Cross(along, point - portal.end_a);
  return off * off <= TOUCHES2 * Dot(along, along);
}

// The way points between two that are fixed lie where the straight line crosses their portals.
void c_GM_AiArray::StraightenWay(u32 first, u32 last) {
  for (u32 i = first + 1; i < last; i++)
    way_points[i] = ViaPoint(way_points[i - 1], way_points[last], *path_nodes[i - 1]);
}

// A funnel opens from the last fixed point and narrows with each portal; where its sides cross, the way bends.
void c_GM_AiArray::MakeWayPoints() {
  const u32 last = static_cast<u32>(path_nodes.size()) + 1;
  way_points.assign(last + 1, start.point);
  way_points[last] = end.point;
  enum { RIGHT, LEFT };
  u32 apex = 0;
  const auto portal_end = [&](u32 i, u32 side) -> const c_Vector3& {
    if (i == last) return end.point;
    const s_GM_AiWayNode& node = *path_nodes[i - 1];
    const c_Vector3& from = way_points[apex];
    if (IsInLine(from, node)) return Dist2(from, node.end_a) < Dist2(from, node.end_b) ? node.end_a : node.end_b;
    return side == node.entry_side ? node.end_a : node.end_b;
  };

  u32 limit_at[2] = {};
  c_Vector3 limit[2];
  for (u32 i = 1; i <= last; i++) {
    if (i < last && Touches(way_points[apex], *path_nodes[i - 1])) continue;
    for (const u32 side : {RIGHT, LEFT}) {
      const c_Vector3 ray = portal_end(i, side) - way_points[apex];
      const float inwards = side == RIGHT ? 1 : -1;
      if (Cross(limit[side], ray) * inwards < 0) continue;
      const u32 other = side ^ 1;
      if (Cross(limit[other], ray) * inwards <= 0) {
        limit[side] = ray;
        limit_at[side] = i;
        continue;
      }
      i = limit_at[other];
      way_points[i] = portal_end(i, other);
      StraightenWay(apex, i);
      apex = i;
      limit[RIGHT] = limit[LEFT] = {};
      break;
    }
  }
  StraightenWay(apex, last);
}

void c_GM_AiArray::MakeSections() {
  sections.push_back({start.polygon, 0, 0});
  for (u32 i = 0; i < path_nodes.size(); i++) {
    s_GM_AiArrayPoly* const next = path_nodes[i]->FarSide()->polygon;
    if (next == sections.back().polygon) continue;
    sections.back().last = i + 1;
    sections.push_back({next, i + 1, 0});
  }
  sections.back().last = static_cast<u32>(way_points.size()) - 1;
}
