/*
 * Finds what lies under a screen point, along a ray or inside a screen rectangle. A pixel becomes
 * a world segment; ForUnlocked hands over each entity that may be hit, ForPickable walks its shown
 * nodes, and Meet gives the hit as a share of the segment, 0 at its start and 1 at its end. The
 * smallest share wins, after the filter and the kind of thing sought have had their say. Clicks
 * add a search for marks close by on the screen, while rectangles compare boxes and use no ray.
 * Sub-selection decides whether a node or its whole entity is reported.
 */
#include "game/editor/selection/picking.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/physics/geometry.h"
#include "engine/physics/shapes.h"
#include "engine/render/scene_draw.h"
#include "engine/render/spanned_width.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/scene/search.h"
#include "game/editor/selection/selection.h"
#include "game/editor/settings.h"
#include "game/editor/view/view_rendering.h"
#include "game/editor_tools/ai_array_commands.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/entity_list.h"
#include "game/scene/level_bitmap.h"
#include "game/scene/node_kinds.h"
#include "game/scene/nodes.h"
#include "game/scene/scene_queries.h"
#include "game/scene/special_objects.h"

namespace {

s_NOD* ShownFor(s_NOD* nod) {
  if (nod->kind != NK_LOD) return nod;
  // Null when the node has no data or no current level, so callers test the result before they use
  // it.
  return nod->data ? static_cast<s_BES_LodNod*>(nod->data)->current : nullptr;
}

// Leaves and the shade below things: their light is painted on, and nothing collides with them.
bool IsLeafy(const s_NOD* nod) {
  return nod->obj && nod->mesh && nod->obj->flags & I3D_OBJ_NO_LIGHTING && !(nod->flags & NF_LEVEL_COLLISION);
}

// Reads the mesh untested: ask IsLeafy first, as both callers do.
bool IsFlat(const s_NOD* nod) { return nod->mesh->max.z - nod->mesh->min.z < 0.01f; }

// Shade is wider than what one sees of it.
bool IsSeen(s_NOD* nod) { return REN_IsSeen(nod, ED_HiddenKinds()) && !(IsLeafy(nod) && IsFlat(nod)); }

bool HasLeaves(const s_NOD* nod) { return IsLeafy(nod) && !IsFlat(nod); }

void GrowByOwnBox(s_NOD* nod, s_bound* box) {
  s_bound own;
  c_Vector3 corners[8];
  if (!ED_NOD_GetOwnBox(nod, &own)) return;
  ED_ENT_GetBoxCorners(&own, nod, corners);
  for (const c_Vector3& corner : corners) ED_BOX_Grow(box, corner);
}

// Trunks stand below their own leaves; a bank only has some.
bool IsStem(s_NOD* nod) {
  // Only x and y are compared. A trunk from 4 to 5 under leaves from 0 to 9 is a stem; a bank from
  // 0 to 9 with leaves from 2 to 3 is not, and can still be ground.
  s_bound own = ED_NO_BOX, leaves = ED_NO_BOX;
  GrowByOwnBox(nod, &own);
  const auto collect = [&](const auto& self, s_NOD* part) -> void {
    if (HasLeaves(part)) GrowByOwnBox(part, &leaves);
    for (s_NOD* child : part->children)
      if (!(child->flags & NF_ENTITY)) self(self, child);
  };
  // Starts at the parent entity, since the leaves may be in another branch than the trunk.
  collect(collect, BES_GetParentEntity(nod));
  return leaves.min_x <= own.min_x && leaves.max_x >= own.max_x && leaves.min_y <= own.min_y &&
         leaves.max_y >= own.max_y;
}

// Parts of models that have a page of their own, and no look.
bool IsUnseenPart(const s_NOD* nod) {
  constexpr u32 KINDS[] = {NK_LIGHT, NK_SECTOR, NK_PORTAL, NK_OCCLUDER};
  return !(nod->flags & NF_ENTITY) && std::ranges::count(KINDS, nod->kind);
}

// "everything" takes even unseen nodes. "choice" takes seen ones and, during sub-selection, the
// unseen parts. "ground" takes seen ones without leaves and stems, so that a point falls through a
// tree onto what is below.
bool Counts(s_NOD* nod, e_ED_Sought sought) {
  if (sought == e_ED_Sought::everything) return true;
  if (sought == e_ED_Sought::choice && ED_sub_select && IsUnseenPart(nod)) return true;
  return IsSeen(nod) && (sought != e_ED_Sought::ground || !(HasLeaves(nod) || IsStem(nod)));
}

// The nodes of one entity that the view shows; what only takes room there has no look of its own.
template <class Visit>
void ForPickable(s_NOD* nod, const Visit& visit) {
  // From here on the walk follows the level of detail now shown; the children of the LOD node
  // itself are not visited.
  nod = ShownFor(nod);
  if (!nod || nod->flags & NF_BACKGROUND) return;
  if (nod->kind != NK_SECTOR_HELPER && !(nod->flags & (NF_LOCKED | NF_INACTIVE_SHAPE)) && !ED_IsNodeKindHidden(nod))
    visit(nod);
  // A locked or hidden node is not visited, but its children still are. Entities hung below are
  // left out, or their hits would be credited to this one.
  for (s_NOD* child : nod->children)
    if (!(child->flags & (NF_ENTITY | NF_STAGE_SLEEPS)) && BES_NOD_IsNoLowDstr(child)) ForPickable(child, visit);
}

// On a miss the outputs may have been written all the same, so they count only when this returns
// true.
bool Meet(s_NOD* nod, const s_ED_RayPick& ray, float* share, c_Vector3* normal) {
  if (nod->kind != UDK_AIA_POLY)
    return BES_NOD_LineIntersectCfaces(nod, &ray.start, &ray.segment, share, nullptr, normal);
  s_AIA_RayTest test{ray.start, ray.segment, static_cast<const s_AIA_PolyData*>(nod->data)};
  GAM_ED_AIARRAY_Manager(AIA_COMMAND_RAY_TEST, &test, nullptr);
  *share = test.result;
  *normal = test.normal;
  return test.result < AIA_NO_HIT;
}

void HitFaces(const s_NOD* nod, c_Vector3 origin, c_Vector3 direction, const std::vector<s_NOD*>& excluded,
              float* nearest) {
  // An excluded or background node ends its whole branch, whereas a locked one only loses its own
  // faces. Unlike ForPickable, this goes on into entities hung below.
  if (nod->flags & NF_BACKGROUND || std::ranges::find(excluded, nod) != excluded.end()) return;
  if (nod->cfaces && !(nod->flags & NF_LOCKED)) {
    const c_Matrix* world = nod->pos ? nod->pos->GetWorldMatrixPtr() : nullptr;
    for (const c_cface& face : *nod->cfaces) {
      c_Vector3 corners[3];
      for (int i = 0; i < 3; i++) GAM_MAT_TransformPointSafe(&corners[i], face.v[i], world);
      // The normal is made from the transformed corners, so that it fits the ray, which is in
      // world space, too.
      c_Vector3 normal = (corners[1] - corners[0]).Cross(corners[2] - corners[0]);
      normal.Normalize();
      *nearest = std::min(*nearest, COM_COL_RayFace(&origin, &direction, corners, &normal, nullptr));
    }
  }
  for (const s_NOD* child : nod->children) HitFaces(child, origin, direction, excluded, nearest);
}

bool Passes(const s_NOD* nod, u32 filter) {
  // Any filter other than PICK_ALL and PICK_SELECTED lets only unselected nodes pass.
  return filter == PICK_ALL || (filter == PICK_SELECTED) == ED_SEL_IsNodeSelected(nod);
}

}  // namespace

// ---- along a ray ----

s_ED_RayPick ED_SEL_RayAtScreen(float x, float y) {
  constexpr float DEPTH = 1000, HEADROOM = 50;
  I3D_CameraProp camera;
  I3D_driver->GetCamera(&camera);
  const float half_width = static_cast<float>(I3D_driver->ScreenWidth()) / 2;
  const float half_height = static_cast<float>(I3D_driver->ScreenHeight()) / 2;
  // Sideways distance for one pixel on a plane one unit ahead of the camera.
  const float per_pixel = std::tan(camera.fov / 2) / I3D_SpannedWidth(half_width, half_height);
  c_Matrix view;
  GAM_MAT_FromTwoAxes(camera.dir, camera.up, &view);
  // The middle of the screen gives no sideways part. Screen y grows downwards, hence the swapped
  // subtraction. The forward part is 1 and the vector is not normalized, so each segment reaches
  // equally deep, and a share of 0.25 is 250 units ahead at any pixel.
  const c_Vector3 way = GAM_MAT_TransformVector({(x - half_width) * per_pixel, 1, (half_height - y) * per_pixel}, view);
  // The map is seen from far above the level.
  const float above = GAM_level_bitmap.shown ? camera.pos.z - GAM_level_bitmap.bounds.max_z - HEADROOM : 0;
  // With the camera at height 900 looking straight down and the level's top at 100, the start
  // moves 750 ahead, to height 150. Distances from the start are then not distances from the
  // camera.
  return {camera.pos + way * above, way * DEPTH};
}

// Who clicks on a wall means that, and not the room that ends there.
static float OrderOf(const s_NOD* nod, float share) {
  constexpr float BEHIND = 0.0002f;
  return IsUnseenPart(nod) ? share + BEHIND : share;
}

void ED_SEL_RayPickTree(s_NOD* root, s_ED_RayPick* ray) {
  constexpr float AS_NEAR = 0.0001f;  // the later node wins: it lies on the one before
  if (root->flags & NF_BACKGROUND) return;
  ForPickable(root, [ray](s_NOD* nod) {
    if (!Passes(nod, ray->filter)) return;
    float share = 0;
    c_Vector3 normal;
    if (!Meet(nod, *ray, &share, &normal)) return;
    const float order = ray->sought == e_ED_Sought::choice ? OrderOf(nod, share) : share;
    // BEHIND must stay larger than AS_NEAR. With a wall and a room both at 0.5, the room's order
    // is 0.5002: less 0.0001 it is not below 0.5, so the wall stays, and if the room came first
    // the wall still replaces it. Counts comes last because its stem test may walk a whole entity.
    if (!(order - AS_NEAR < ray->best) || !Counts(nod, ray->sought)) return;
    ray->best = order;
    ray->nod = nod;
    // Uses the true share and not the order, or points on unseen parts would lie behind their
    // surface.
    ray->point = ray->start + ray->segment * share;
    ray->normal = normal;
  });
}

static bool IsMark(const s_NOD* root) {
  constexpr u32 OTHERS[] = {NK_MODEL, NK_SECTOR, NK_BACKGROUND, UDK_AIA_POLY};
  return !std::ranges::count(OTHERS, root->kind) && root->pos && !ED_IsNodeKindHidden(root);
}

// Nobody sees a mark from inside.
static bool IsAround(s_NOD* root, c_Vector3 eye) {
  // For a root that is no mark the box is never grown, so only marks can be ruled out here.
  s_bound box = ED_NO_BOX;
  if (IsMark(root)) GrowByOwnBox(root, &box);
  return eye.x > box.min_x && eye.x < box.max_x && eye.y > box.min_y && eye.y < box.max_y && eye.z > box.min_z &&
         eye.z < box.max_z;
}

static c_Vector3 Eye() {
  I3D_CameraProp camera;
  I3D_driver->GetCamera(&camera);
  return camera.pos;
}

static bool MayHold(s_NOD* root, e_ED_Sought sought, c_Vector3 eye) {
  if (sought == e_ED_Sought::choice) return ED_NOD_MayChoose(root) && !IsAround(root, eye);
  return sought != e_ED_Sought::ground ||
         !(IsMark(root) || root->kind == UDK_AIA_POLY || ED_NOD_HasSpecialData(root));  // nobody stands on a sound
}

template <class Visit>
static void ForUnlocked(e_ED_Sought sought, const Visit& visit) {
  const c_Vector3 eye = Eye();
  // Slot 0 is skipped: entity 0 means that nothing was picked.
  for (u32 i = 1; i < ED_ent_list.count; i++) {
    s_NOD* const root = ED_ent_list.GetNod(i);
    if (root && ED_ent_list.Get(i)->TakesCommands(nullptr) && MayHold(root, sought, eye)) visit(root);
  }
}

s_ED_RayPick ED_SEL_RayPickScene(s_ED_RayPick ray) {
  s_ED_RayPick nearest = ray;
  ForUnlocked(ray.sought, [&](s_NOD* root) {
    // Each tree starts from the caller's ray, not from the best so far. Between trees there is no
    // tolerance: at equal order the earlier slot stays.
    s_ED_RayPick one = ray;
    ED_SEL_RayPickTree(root, &one);
    if (one.best < nearest.best) nearest = one;
  });
  return nearest;
}

s_ED_RayPick ED_SEL_RayPickGround(s_ED_RayPick ray) {
  ray.sought = e_ED_Sought::ground;
  return ED_SEL_RayPickScene(ray);
}

static s_ED_SelItem EntryOfHit(s_NOD* nod) {
  const s_ED_SelItem entry = ED_SEL_EntryOf(nod);
  // Without sub-selection the node is dropped, so a click on any part means the whole entity.
  return {entry.entity, ED_sub_select ? entry.nod : nullptr};
}

// Marks of lights, people and sounds are a few pixels wide from afar: a click beside one means it, too.
static s_NOD* FindMarkBeside(float x, float y, const s_ED_RayPick& hit) {
  constexpr float REACH = 7;  // pixels
  // A mark farther away than the surface hit is passed over, so none is picked through a wall.
  // Without a hit, depth sets no limit.
  const float depth = hit.nod ? hit.point.Dist(hit.start) : FLT_MAX;
  float nearest = REACH;
  s_NOD* found = nullptr;
  ForUnlocked(e_ED_Sought::choice, [&](s_NOD* root) {
    if (!IsMark(root) || !Passes(root, hit.filter)) return;
    const c_Vector3 place = ED_NOD_WorldPos(root);
    float mark_x = 0, mark_y = 0;
    if (place.Dist(hit.start) > depth || !I3D_driver->ProjectPoint(place, &mark_x, &mark_y)) return;
    // Strictly nearer: a mark exactly 7 pixels away is out, and of two equally near ones the
    // earlier slot wins.
    if (const float away = std::hypot(mark_x - x, mark_y - y); away < nearest) {
      nearest = away;
      found = root;
    }
  });
  return found;
}

bool c_ED_Selection::PickAtScreen(float x, float y, s_ED_SelItem* out, u32 filter) {
  s_ED_RayPick ray = ED_SEL_RayAtScreen(x, y);
  ray.filter = filter;
  ray.sought = e_ED_Sought::choice;
  ray = ED_SEL_RayPickScene(ray);
  // A mark hit directly is kept. Otherwise one beside the click goes before whatever the ray met,
  // even a wall right under the pointer.
  const i32 hit = ED_GetEntityIndexOfNod(ray.nod);
  if (s_NOD* const mark =
          hit > 0 && IsMark(ED_ent_list.GetNod(static_cast<u32>(hit))) ? nullptr : FindMarkBeside(x, y, ray))
    ray.nod = mark;
  *out = EntryOfHit(ray.nod);
  // Set on a miss as well, so the previous pick does not linger.
  last_picked = out->entity;
  return out->entity != 0;
}

std::vector<s_ED_SelItem> c_ED_Selection::PickAllAtScreen(float x, float y) {
  std::vector<s_ED_SelItem> entries;
  s_ED_SelItem nearest;
  // This pick may be a mark that the ray itself misses, so it is found separately and put first.
  if (!PickAtScreen(x, y, &nearest)) return entries;
  const s_ED_RayPick ray = ED_SEL_RayAtScreen(x, y);
  std::vector<std::pair<float, s_NOD*>> hits;
  ForUnlocked(e_ED_Sought::choice, [&](s_NOD* root) {
    if (root->flags & NF_BACKGROUND) return;
    ForPickable(root, [&](s_NOD* nod) {
      float share = 0;
      c_Vector3 normal;
      if (Meet(nod, ray, &share, &normal) && Counts(nod, e_ED_Sought::choice))
        hits.emplace_back(OrderOf(nod, share), nod);
    });
  });
  // By distance, with unseen parts just behind their walls; equal ones stay in the order of the
  // walk.
  std::ranges::stable_sort(hits, {}, &std::pair<float, s_NOD*>::first);
  entries.push_back(nearest);
  // Several nodes of one entity may give the same entry, and the first one is in the list already:
  // each is added once.
  for (const auto& [share, nod] : hits)
    if (const s_ED_SelItem entry = EntryOfHit(nod); !std::ranges::count(entries, entry)) entries.push_back(entry);
  return entries;
}

bool c_ED_Selection::PickScreenPoint(float x, float y, c_Vector3* point, c_Vector3* normal, u32 filter) {
  s_ED_RayPick ray = ED_SEL_RayAtScreen(x, y);
  ray.filter = filter;
  ray = ED_SEL_RayPickScene(ray);
  // On a miss neither point nor normal is touched.
  if (!ray.nod) return false;
  *point = ray.point;
  if (normal) *normal = ray.normal;
  return true;
}

bool ED_NOD_RayHitFaces(c_Vector3 origin, const std::vector<s_NOD*>& trees, const std::vector<s_NOD*>& excluded,
                        c_Vector3 direction, float* nearest) {
  // The caller sets the limit in *nearest beforehand; true means that this call found a face
  // closer than that.
  const float before = *nearest;
  for (s_NOD* tree : trees)
    if (std::ranges::none_of(excluded, [tree](s_NOD* top) { return BES_NOD_Is_Child(top, tree); }))
      HitFaces(tree, origin, direction, excluded, nearest);
  return *nearest < before;
}

// ---- inside a rectangle ----

void s_ED_RectPick::PickList_Push(s_NOD* nod) { found.push_back({entity, nod->flags & NF_ENTITY ? nullptr : nod}); }

void ED_SEL_RectPickTree(s_NOD* root, s_ED_RectPick* pick) {
  if (root->flags & NF_BACKGROUND) return;
  // Holes go with their houses. A copy of the ground would lie on other ground, and no way leads across.
  if (const s_AIA_PolyData* area = ED_AIARRAY_GetPoly(root); area && area->kind == AIA_WALKABLE) return;
  s_bound box;
  if (ED_sub_select) {
    // Each node is measured by its own box here; otherwise the box of the whole entity decides.
    ForPickable(root, [&](s_NOD* nod) {
      if (ED_NOD_GetOwnBox(nod, &box) && REN_Bbox_IsIn2DRect(&box, nod->pos, pick->rect)) pick->PickList_Push(nod);
    });
  } else if (ShownFor(root) && !ED_IsNodeKindHidden(root) && ED_SEL_GetBox({pick->entity, nullptr}, &box) &&
             REN_Bbox_IsIn2DRect(&box, root->pos, pick->rect)) {
    pick->PickList_Push(root);
  }
}

std::vector<s_ED_SelItem> c_ED_Selection::PickRectangle(float x0, float y0, float x1, float y1) {
  // The corners may come from a drag in any direction: (300, 200) to (100, 250) becomes 100, 200,
  // 300, 250.
  s_ED_RectPick pick{{std::min(x0, x1), std::min(y0, y1), std::max(x0, x1), std::max(y0, y1)}, 0, {}};
  ForUnlocked(e_ED_Sought::choice, [&](s_NOD* root) {
    // Must be set before the tree is searched: the box lookup and the entries found both read it.
    pick.entity = root->entity;
    ED_SEL_RectPickTree(root, &pick);
  });
  return pick.found;
}
