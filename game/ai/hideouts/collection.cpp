// The level's hideouts and places of interest: where they come from and how they are found.
#include <algorithm>
#include <cstddef>
#include <span>
#include <utility>

#include "base/placement.h"
#include "engine/physics/geometry.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "engine/scene/waypoints.h"
#include "engine/script/handles.h"
#include "game/ai/area.h"
#include "game/ai/hideout.h"
#include "game/scene/special_objects.h"

// LoadRef in shapes.cpp looks up saved hideouts in this instance, so it has to be filled by
// InitForGame before references are loaded.
c_GM_Entities GM_entities;

// ---- from the scene ----

static c_Vector3 ToWorld(const s_NOD* nod, c_Vector3 local = {}) {
  // The source is a copy because the result is written over local. A node without pos gives the
  // local point back unchanged.
  if (nod->pos) nod->pos->LocalToWorld(&local, c_Vector3(local));
  return local;
}

// Subtracting the node's origin removes its position and leaves a direction whose length still
// shows how far the node stretches along x.
static c_Vector3 GetXAxis(const s_NOD* nod) { return ToWorld(nod, {1, 0, 0}) - ToWorld(nod); }

// A marker without the named part is used itself, so callers get a node in either case.
static const s_NOD* FindPart(s_NOD* marker, const char* name) {
  const s_NOD* const part = BES_GetNodNoEntity(marker, name);
  return part ? part : marker;
}

// A waypoint becomes one circle, one point, or a line for each link it owns. An unknown id adds
// nothing.
static void AddWaypoint(const s_NOD* nod, std::vector<c_GM_Hideout>* hideouts) {
  const c_COM_WP* const waypoint = COM_WP_Get(static_cast<u32>(nod->value));
  if (!waypoint) return;
  const auto add = [&](auto shape) { hideouts->push_back({nullptr, {}, waypoint->flags, 0, std::move(shape)}); };
  const c_Vector3 at = ToWorld(nod);
  // The circle flag comes before the links, so a circle never gives lines even if it has some.
  if (waypoint->flags & WPF_CIRCLE) return add(s_GM_HideCircle{at, waypoint->radius, {}});
  if (!waypoint->nlinks) return add(s_GM_HidePoint{at});
  // The stored number of links is capped at the array's size before the span is cut.
  for (const u16 link : std::span(waypoint->link).first(std::min<u32>(waypoint->nlinks, WP_MAX_LINKS))) {
    const c_COM_WP* const other = COM_WP_Get(link);
    // Two linked waypoints make one line, added by the one with the lower id: of 3 and 7, 3 adds
    // it and 7 passes over it. The lower one must therefore list the link.
    if (link <= waypoint->id || !other || !other->nod) continue;
    const c_Vector3 to = ToWorld(other->nod);
    // Both nodes are kept because LinkLines recognises neighbouring lines by a shared one. Mask
    // and profile stay empty until the line is measured or loaded.
    add(s_GM_HideLine{at, to, at.Dist(to), 0, {}, {nod, other->nod}, {}});
  }
}

static s_GM_HideExtended MakeCorner(s_NOD* marker) {
  s_GM_HideExtended corner;
  corner.pos = ToWorld(FindPart(marker, "Icon"));
  corner.ends[0] = GetXAxis(FindPart(marker, "Arrow01"));
  corner.ends[1] = GetXAxis(FindPart(marker, "Arrow02"));
  for (u32 end : {0, 1}) {
    // Each slot takes the direction of the opposite arm: units 0 and 3 come from ends[1], units 1
    // and 2 from ends[0]. _ComputeExt_Extended relies on this when it reads units[end ^ 1] to get
    // an arm's own direction.
    c_Vector3 other = corner.ends[end ^ 1];
    other.Normalize();
    corner.units[end] = corner.units[3 - end] = other;
    // The heading looks away from the other arm and counts from +y towards +x. If the other arm
    // points along (1, 0, 0), it is -PI / 2, which looks along -x.
    corner.headings[end] = std::atan2(-other.x, -other.y);
  }
  return corner;
}

// The order of this walk becomes the order of the list. The cache depends on it, as both its
// weights and its records go by position.
void c_GM_Entities::CollectFromScene(s_NOD* nod) {
  if (nod->kind == NK_WAYPOINT) {
    AddWaypoint(nod, &hideouts);
  } else if (const auto* corner = ED_SpecialObj_GetOwn(nod, ED_SOT_CORNER)) {
    hideouts.push_back({nullptr, {}, corner->ai_flag ? u32{WPF_CROUCH_ONLY} : 0, 0, MakeCorner(nod)});
  } else if (ED_SpecialObj_GetOwn(nod, ED_SOT_INTEREST_POINT)) {
    const s_NOD* const ball = FindPart(nod, "Interest_array");
    // The ball's x axis spans its diameter, so a length of 4 gives a radius of 2.
    AddInterestPoint({ToWorld(ball), GetXAxis(ball).Length() / 2});
  }
  for (s_NOD* child : nod->children)
    if (child->flags & NF_ENTITY) CollectFromScene(child);
}

static s_sphere GetBounds(const c_GM_Hideout& hideout) {
  constexpr float POINT_RADIUS = 0.1f;
  if (const auto* point = hideout.Point()) return {point->pos, POINT_RADIUS};
  if (const auto* line = hideout.Line()) return {(line->a + line->b) * 0.5f, line->length / 2};
  if (const auto* circle = hideout.Circle()) return {circle->centre, circle->radius};
  const s_GM_HideExtended& corner = *hideout.Extended();
  // The sphere is centred between the tips of the two arms and must reach both tips and the corner
  // itself. Arms (2, 0, 0) and (0, 2, 0) give the middle (1, 1, 0) and about 1.41 to all three.
  const c_Vector3 middle = (corner.ends[0] + corner.ends[1]) * 0.5f;
  return {corner.pos + middle, std::max({middle.Length(), middle.Dist(corner.ends[0]), middle.Dist(corner.ends[1])})};
}

void c_GM_Entities::ComputeBounds() {
  for (c_GM_Hideout& hideout : hideouts) hideout.sphere = GetBounds(hideout);
  if (!tree) tree = COM_SphTree_New();
  // The tree works on the list's own memory, so hideouts must not be added or removed after this
  // without building it again.
  COM_SphTree_Build(tree, hideouts.data(), sizeof(c_GM_Hideout), offsetof(c_GM_Hideout, sphere),
                    static_cast<u32>(hideouts.size()));
}

void c_GM_Entities::LinkLines() {
  constexpr float MARGIN = 0.5f;
  for (c_GM_Hideout& hideout : hideouts) {
    auto* const line = std::get_if<s_GM_HideLine>(&hideout.shape);
    if (!line) continue;
    c_GM_Hideout* near[128];
    u32 count = std::size(near);
    // This search needs the tree from ComputeBounds. The margin widens the sphere so that lines
    // which only touch at an end are found too.
    GetHideouts({hideout.sphere.center, hideout.sphere.radius + MARGIN}, near, &count, nullptr, nullptr, 0);
    for (c_GM_Hideout* other : std::span(near, count))
      if (other != &hideout && other->Line() &&
          std::ranges::find_first_of(line->waypoints, other->Line()->waypoints) != std::end(line->waypoints))
        line->links.push_back(other);
  }
}

// The order matters: Release empties the old list, the tree needs the collected hideouts, linking
// needs the tree, and measuring needs the links to tell neighbours from crowded places. Without a
// root the list stays empty.
void c_GM_Entities::InitForGame(s_NOD* root) {
  Release();
  if (root) CollectFromScene(root);
  ComputeBounds();
  LinkLines();
  InitExtData();
}

// The tree keeps a list of its own: doors that are made later must not move what it points to.
void c_GM_Entities::BuildInterestTree() {
  interests_in_tree = interests;
  if (!interest_tree) interest_tree = COM_SphTree_New();
  // The offset is 0 because the elements are themselves the spheres.
  COM_SphTree_Build(interest_tree, interests_in_tree.data(), sizeof(s_sphere), 0, static_cast<u32>(interests.size()));
}

void c_GM_Entities::Release() {
  // Script handles go by the hideout's address, so they are dropped while the list still exists.
  // The reset at the end also clears the tree pointers, and ComputeBounds then makes a new tree.
  for (const c_GM_Hideout& hideout : hideouts) SCR_Drop(&hideout);
  COM_SphTree_Release(tree);
  COM_SphTree_Release(interest_tree);
  *this = {};
}

// ---- searches ----

static u32 KeepIf(c_GM_Hideout** list, u32* count, auto&& wanted) {
  // An unwanted entry is replaced by the last one, and i stays put so that the newcomer is tested
  // as well: A, B, C without B becomes A, C. The order of the list is not kept.
  for (u32 i = 0; i < *count;) {
    if (wanted(*list[i]))
      i++;
    else
      list[i] = list[--*count];
  }
  return *count;
}

// A line counts as taken while somebody else holds one that continues it.
static bool IsFreeFor(const c_GM_Hideout& hideout, const c_GM_player* character) {
  // A place held by the asking character itself does not count as taken.
  const auto is_taken = [&](const c_GM_Hideout* place) { return place->occupant && place->occupant != character; };
  return !is_taken(&hideout) && !(hideout.Line() && std::ranges::any_of(hideout.Line()->links, is_taken));
}

u32 c_GM_Entities::GetHideouts(const s_sphere& sphere, c_GM_Hideout** out, u32* count, const c_GM_player* character,
                               const s_GM_area* area, float height_diff) {
  // On entry count holds the room in out, afterwards the number found. The filters below then
  // shrink it further.
  COM_SphTree_Collide(tree, &sphere, reinterpret_cast<void**>(out), count);
  return KeepIf(out, count, [&](const c_GM_Hideout& hideout) {
    c_Vector3 at;
    hideout.GetRefPos(&at);
    // Without a character, occupied hideouts stay in the list; a height_diff of 0 or less turns
    // off the height test.
    if (character && !IsFreeFor(hideout, character)) return false;
    if (height_diff > 0 && std::fabs(at.z - sphere.center.z) > height_diff) return false;
    return !area || area->IsInside(at);
  });
}

u32 c_GM_Entities::GetHideoutsInArea(const s_GM_area* area, c_GM_Hideout** out, u32* count, u32 filter) {
  // The area's sphere only gathers candidates; the exact test follows. HIDE_ONLY_FREE looks at the
  // hideout's own occupant and, unlike IsFreeFor, not at linked lines.
  GetHideouts(area->GetEnclosingSphere(), out, count, nullptr, nullptr, 0);
  return KeepIf(out, count, [&](const c_GM_Hideout& hideout) {
    return !(filter & HIDE_ONLY_FREE && hideout.occupant) && area->IsInside(hideout.sphere.center);
  });
}

// The limit shrinks with each better find. A hideout exactly at the limit is not taken, the first
// of two equals wins, and an empty list gives null.
static c_GM_Hideout* PickNearest(std::span<c_GM_Hideout*> list, float limit2, auto&& distance2) {
  c_GM_Hideout* best = nullptr;
  for (c_GM_Hideout* hideout : list)
    if (const float own = distance2(*hideout); own < limit2) {
      best = hideout;
      limit2 = own;
    }
  return best;
}

c_GM_Hideout* c_GM_Entities::FindNearestHideout(const c_Vector3& point, float distance) {
  c_GM_Hideout* near[10];
  u32 count = std::size(near);
  GetHideouts({point, distance}, near, &count, nullptr, nullptr, 0);
  // The tree goes by bounding spheres, so the true distance to the shape decides here. With a
  // distance of 3 the limit is 9, and a circle of radius 5 seen from its centre, at 25, is left
  // out.
  return PickNearest({near, count}, distance * distance,
                     [&](const c_GM_Hideout& h) { return h.PointDistance2(point); });
}

c_GM_Hideout* c_GM_Entities::FindHideout(u32 kind, const c_Vector3& centre) {
  // The second value is a square: centres up to 0.3 apart count as the same place.
  constexpr float PROBE = 0.1f, SAME_PLACE2 = 0.09f;
  c_GM_Hideout* near[16];
  u32 count = std::size(near);
  GetHideouts({centre, PROBE}, near, &count, nullptr, nullptr, 0);
  // Other kinds go first, so that a closer hideout of another kind cannot hide the one looked for.
  KeepIf(near, &count, [&](const c_GM_Hideout& hideout) { return hideout.GetKind() == kind; });
  return PickNearest({near, count}, SAME_PLACE2, [&](const c_GM_Hideout& h) { return centre.Dist2(h.sphere.center); });
}

// The pointers handed out lead into interests_in_tree and hold only until BuildInterestTree or
// Release runs again.
u32 c_GM_Entities::GetInterestPoints(const s_sphere& sphere, const s_sphere** out, u32* count) {
  COM_SphTree_Collide(interest_tree, &sphere, reinterpret_cast<void**>(const_cast<s_sphere**>(out)), count);
  return *count;
}
