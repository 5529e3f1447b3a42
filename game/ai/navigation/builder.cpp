#include "game/ai/navigation/builder.h"

#include <algorithm>
#include <cstddef>
#include <set>

#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/physics/geometry.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/subtraction.h"

using namespace outline;

namespace {

using s_Polygon = c_GM_AiArrayBuilder::s_Polygon;

void Add(std::vector<s_Polygon>* list, t_Points points, u32 flags, const std::string& own_name, u32 entity) {
  constexpr float FARTHEST = 1.0e6f;  // metres; beyond it a float no longer tells one step from the next
  const bool is_placed = std::ranges::all_of(points, [](const c_Vector3& p) { return p.Length() < FARTHEST; });
  const c_Vector3 at = is_placed && !points.empty() ? points[0] : c_Vector3();
  const std::string name = FMT_Text("\"%s\" (%.1f %.1f %.1f)", own_name, at.x, at.y, at.z);
  t_Ring ring = CleanRing(points);
  const int orientation = Orientation(ring);
  // The two loops of a figure of eight may cancel each other's area.
  if (!is_placed || (!orientation && !HasSelfIntersection(ring)))
    return LG(LOG_ERROR, "AI polygon %s is degenerate and left out", name.c_str());
  if (orientation < 0) std::ranges::reverse(ring);
  list->push_back({std::move(ring), flags, name, entity});
}

c_Vector3 Direction(const c_Vector3& from, const c_Vector3& to) {
  c_Vector3 direction = Flat(to - from);
  direction.Normalize();
  return direction;
}

// The one or two points that a corner becomes when its edges move to their left. Whether it sticks out is the caller's
// to say: the edges alone look alike for a spike and for a slit.
t_Ring OffsetCorner(const c_Vector3& before, const c_Vector3& corner, const c_Vector3& after, float distance,
                    float bevel_cosine, bool sticks_out) {
  constexpr float DOUBLES_BACK = -0.999999f, NO_BEVEL2 = 0.000001f;
  const c_Vector3 in = Direction(before, corner), out = Direction(corner, after);
  const c_Vector3 left_in(-in.y, in.x, 0), left_out(-out.y, out.x, 0);
  const float cosine = in.Dot(out);
  const bool is_blunt = sticks_out || cosine >= bevel_cosine;
  if (is_blunt && cosine < DOUBLES_BACK) return {corner + left_out * distance};
  if (is_blunt) return {corner + (left_in + left_out) * (distance / (1 + cosine))};

  const float overshoot = distance * std::tan(std::acos(std::clamp(cosine, -1.0f, 1.0f)) / 4);
  const c_Vector3 first = corner + left_in * distance + in * overshoot;
  const c_Vector3 second = corner + left_out * distance - out * overshoot;
  return first.Dist2(second) > NO_BEVEL2 ? t_Ring{first, second} : t_Ring{first};
}

// A walkable polygon while the outline of all of them moves inwards.
struct s_Shrinking;
struct s_Corner {
  s_Shrinking* polygon = nullptr;
  size_t index = 0;
};
struct s_Shrinking {
  s_sphere sphere;
  t_Points points;
  std::vector<s_Corner> across;  // for each corner the same one of who shares the edge that leaves it; none: border
  std::vector<t_Ring> moved;     // what each corner becomes
};

void FindSharedEdges(s_Shrinking* a, s_Shrinking* b) {
  for (size_t i = 0; i < a->points.size(); i++)
    for (size_t k = 0; k < b->points.size(); k++)
      if (IsSameEdge(a->points, i, b->points, k)) a->across[i] = {b, (k + 1) % b->points.size()};
}

void FindSharedEdges(std::vector<s_Shrinking>* all) {
  const u32 total = static_cast<u32>(all->size());
  c_OctTree* const tree = COM_SphTree_New();
  COM_SphTree_Build(tree, all->data(), sizeof(s_Shrinking), offsetof(s_Shrinking, sphere), total);
  std::vector<void*> near(total);
  for (s_Shrinking& polygon : *all) {
    u32 count = total;
    COM_SphTree_Collide(tree, &polygon.sphere, near.data(), &count);
    for (void* other : std::span(near).first(count))
      if (other != &polygon) FindSharedEdges(&polygon, static_cast<s_Shrinking*>(other));
  }
  COM_SphTree_Release(tree);
}

const c_Vector3& Next(const s_Corner& corner) { return After(corner.polygon->points, corner.index); }

// The polygons that meet at a corner, from one whose border arrives there to the one whose border leaves.
std::vector<s_Corner> GetFan(s_Corner first) {
  constexpr size_t GOES_ROUND = 256;  // polygons that overlap can send the walk in a circle
  std::vector<s_Corner> fan;
  for (s_Corner at = first; at.polygon && fan.size() < GOES_ROUND; at = at.polygon->across[at.index]) fan.push_back(at);
  return fan;
}

// The ground around the corner. 180 degrees is a straight border, 360 the end of a gap without width, such as the one
// between stairs and the floor beside them.
float GetAngle(const std::vector<s_Corner>& fan) {
  float sum = 0;
  for (const s_Corner& at : fan) {
    const t_Points points = at.polygon->points;
    const c_Vector3 &corner = points[at.index], &next = After(points, at.index), &before = Before(points, at.index);
    const float angle = std::atan2(static_cast<float>(Turn(corner, next, before)), Dot(next - corner, before - corner));
    sum += angle < 0 ? angle + TWO_PI : angle;
  }
  return sum;
}

// All polygons of a fan keep their shared edges: one of them takes the bevel, the others the end on their side.
void MoveFan(const std::vector<s_Corner>& fan, const t_Ring& to) {
  const c_Vector3 corner = fan[0].polygon->points[fan[0].index];
  bool is_past_bevel = false;
  for (const s_Corner& at : fan) {
    t_Ring& moved = at.polygon->moved[at.index];
    const bool takes_bevel = &at == &fan.back() || Dot(to.back() - to.front(), Next(at) - corner) > 0;
    moved = is_past_bevel ? t_Ring{to.back()} : takes_bevel ? to : t_Ring{to.front()};
    is_past_bevel |= takes_bevel;
  }
}

// A polygon narrower than twice the distance turns over, about one axis or about both.
bool HasTurnedOver(const s_Shrinking& polygon, t_Points shrunk) {
  bool keeps_an_edge = false;
  for (size_t i = 0; i < polygon.points.size(); i++) {
    const c_Vector3 edge = polygon.moved[(i + 1) % polygon.moved.size()].front() - polygon.moved[i].back();
    keeps_an_edge |= Dot(edge, After(polygon.points, i) - polygon.points[i]) > 0;
  }
  return !keeps_an_edge || Orientation(shrunk) <= 0;
}

}  // namespace

void c_GM_AiArrayBuilder::AddWalkable(t_Points points, u32 flags, const std::string& name, u32 entity) {
  Add(&walkable, points, flags, name, entity);
}

void c_GM_AiArrayBuilder::AddBlocked(t_Points points, const std::string& name) { Add(&blocked, points, 0, name, 0); }

void c_GM_AiArrayBuilder::ShrinkWalkable() {
  constexpr float MARGIN = 0.01f;
  std::vector<s_Shrinking> all;
  for (const s_Polygon& polygon : walkable) {
    s_Shrinking& added = all.emplace_back(s_Shrinking{BoundingSphere(polygon.points), polygon.points, {}, {}});
    added.sphere.radius += MARGIN;
    added.across.resize(polygon.points.size());
    for (const c_Vector3& point : polygon.points) added.moved.push_back({point});
  }
  FindSharedEdges(&all);

  for (s_Shrinking& polygon : all)
    for (size_t i = 0; i < polygon.points.size(); i++) {
      if (polygon.across[i].polygon) continue;
      const auto fan = GetFan({&polygon, (i + 1) % polygon.points.size()});
      MoveFan(fan, OffsetCorner(polygon.points[i], After(polygon.points, i), Next(fan.back()), shrink, walkable_cosine,
                                GetAngle(fan) <= PI));
    }

  for (size_t i = 0; i < all.size(); i++) {
    t_Ring shrunk;
    for (const t_Ring& corner : all[i].moved) shrunk.insert(shrunk.end(), corner.begin(), corner.end());
    shrunk = CleanRing(shrunk);
    if (HasTurnedOver(all[i], shrunk) && !HasSelfIntersection(shrunk)) {
      LG(LOG_ERROR, "AI polygon %s is too narrow to walk on and left out", walkable[i].name.c_str());
      shrunk.clear();
    }
    walkable[i].points = std::move(shrunk);
  }
  std::erase_if(walkable, [](const s_Polygon& polygon) { return polygon.points.empty(); });
}

void c_GM_AiArrayBuilder::GrowRing(t_Ring* ring) const {
  if (shrink <= 0) return;
  t_Ring grown;
  for (size_t i = 0; i < ring->size(); i++) {
    const c_Vector3 &corner = (*ring)[i], &from = After(*ring, i), &to = Before(*ring, i);
    const t_Ring moved = OffsetCorner(from, corner, to, shrink, blocked_cosine, Turn(from, corner, to) >= 0);
    grown.insert(grown.end(), moved.rbegin(), moved.rend());
  }
  *ring = std::move(grown);
}

void c_GM_AiArrayBuilder::SubtractAll(const s_Polygon& ground, std::span<const s_bound> blocked_bounds) {
  constexpr float HEIGHT_MARGIN = 1.5f;
  constexpr float ALMOST_TOUCHES = 0.02f;  // such a corner splits a shared edge, and must do so on both of its sides
  const s_bound own = Bounds(ground.points);
  std::vector<t_Points> cutters;
  for (size_t i = 0; i < blocked.size(); i++) {
    const s_bound& b = blocked_bounds[i];
    if (Meet(own, b, ALMOST_TOUCHES) && own.min_z <= b.max_z + HEIGHT_MARGIN && b.min_z - HEIGHT_MARGIN <= own.max_z)
      cutters.push_back(blocked[i].points);
  }
  if (cutters.empty()) return result.push_back(ground);
  for (t_Ring& part : DecomposeWithHoles(Subtract(ground.points, cutters)))
    result.push_back({std::move(part), ground.flags, ground.name});
}

bool c_GM_AiArrayBuilder::Run(s_AIA_Flaw* flaw) {
  ShrinkWalkable();
  for (const s_Polygon& ground : walkable)
    if (HasSelfIntersection(ground.points)) {
      const std::string text = FMT_Text(
          "AI polygon %s crosses itself once its border has moved inwards: its corners are out of order, or it is too "
          "narrow somewhere",
          ground.name);
      COM_message("%s", text);
      if (flaw) *flaw = {text, ground.entity};
      return false;
    }

  std::vector<s_bound> blocked_bounds;
  for (s_Polygon& hole : blocked) {
    GrowRing(&hole.points);
    blocked_bounds.push_back(Bounds(hole.points));
  }
  for (const s_Polygon& ground : walkable) SubtractAll(ground, blocked_bounds);
  return true;
}

std::vector<size_t> c_GM_AiArrayBuilder::Fill(c_GM_AiArray* array) const {
  std::vector<size_t> origins;
  array->BeginAdding();
  for (size_t i = 0; i < result.size(); i++) {
    array->AddPolygon(result[i].points, result[i].flags);
    origins.resize(array->GetPolygonCount(), i);
  }
  array->Build();
  return origins;
}

// ---- flaws that the start puts up with ----

static bool IsSameGround(t_Points a, t_Points b) {
  constexpr float ONLY_TOUCHES = 0.02f, OTHER_FLOOR = 0.5f;
  if (AreSeparated(a, b, ONLY_TOUCHES)) return false;
  const t_Ring common = IntersectConvex({a.begin(), a.end()}, b);
  return !common.empty() && NearestPoint(b, Mean(common)).Dist(Mean(common)) < OTHER_FLOOR;
}

static double GetArea(t_Points ring) {
  double area = 0;
  for (size_t i = 2; i < ring.size(); i++) area += Turn(ring[0], ring[i - 1], ring[i]) / 2;
  return area;
}

static void ReportOverlaps(c_GM_AiArray* array, const auto& name_of) {
  std::set<std::string> told;  // a line for each polygon is enough, however many lie in a heap
  for (u32 i = 0; i < array->GetPolygonCount(); i++) {
    const s_GM_AiArrayPoly* const own = array->GetPolygon(i);
    for (const s_GM_AiArrayPoly* other : array->Query(own->sphere)) {
      if (other <= own || !IsSameGround(own->vertices, other->vertices)) continue;
      if (told.insert(name_of(own)).second)
        LG(LOG_WARNING, "AI polygon %s overlaps %s: ways lead only across shared edges", name_of(own), name_of(other));
      break;
    }
  }
}

// Names all islands but the largest.
static void ReportIslands(c_GM_AiArray* array, const auto& name_of) {
  struct s_Island {
    const s_GM_AiArrayPoly* first = nullptr;
    double area = 0;
  };
  std::vector<s_Island> islands;
  for (u32 i = 0; i < array->GetPolygonCount(); i++) {
    const s_GM_AiArrayPoly* const polygon = array->GetPolygon(i);
    if (polygon->component > islands.size()) islands.push_back({polygon});
    islands[polygon->component - 1].area += GetArea(polygon->vertices);
  }
  const auto largest = std::ranges::max_element(islands, {}, &s_Island::area);
  for (const s_Island& island : islands) {
    if (&island == &*largest) continue;
    const c_Vector3& at = island.first->sphere.center;
    LG(LOG_WARNING, "AI polygon %s is not connected: no way leads from the main ground to %.1f %.1f %.1f",
       name_of(island.first), at.x, at.y, at.z);
  }
}

void c_GM_AiArrayBuilder::ReportFlaws(c_GM_AiArray* array, std::span<const size_t> origins) const {
  const auto name_of = [&](const s_GM_AiArrayPoly* polygon) -> const std::string& {
    return result[origins[static_cast<size_t>(polygon - array->GetPolygon(0))]].name;
  };
  ReportOverlaps(array, name_of);
  ReportIslands(array, name_of);
}
