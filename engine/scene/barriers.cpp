/*
 * Turns scene nodes that carry a barrier width above zero into a list of line pairs in world
 * space, and searches that list with a sphere. COM_BARANIM_Tree_Create walks the tree and fills
 * the list; both lookups scan it from front to back. A pointer they return holds until its node is
 * released or the list is rebuilt or dropped.
 */
#include "engine/scene/barriers.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "engine/core/log.h"
#include "engine/physics/geometry.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"

constexpr u32 PER_ENTITY = 4096;  // ids: entity index x 4096 + number inside the entity

static std::vector<std::unique_ptr<c_BARANIM>> barriers;  // in scene order; callers keep pointers

static void ForgetBarrier(s_NOD* nod) {
  if (!nod->extra || barriers.empty()) return;
  std::erase_if(barriers, [=](const auto& barrier) { return barrier->nod == nod; });
}

// Both lines run along x; point 0 lies on the -y side.
static std::unique_ptr<c_BARANIM> Make(s_NOD* nod, const s_BES_BarrierDef& def) {
  auto barrier = std::make_unique<c_BARANIM>();
  barrier->nod = nod;
  c_Vector3 left, right;
  for (int i = 0; i < 2; i++) {
    // With a width of 2 and a depth of 1, point 0 gets the line from (-1, -0.5, 0) to (1, -0.5, 0)
    // in the node's own space.
    const float y = def.depth * (i ? 0.5f : -0.5f);
    nod->pos->LocalToWorld(&left, {-def.width / 2, y, 0});
    nod->pos->LocalToWorld(&right, {def.width / 2, y, 0});
    barrier->point[i] = {def.type[i], left, right - left};
  }
  // Without normalising, the node's scale would enter the dot product that the lookup compares
  // with `tol`.
  barrier->dir = -nod->pos->GetWorldMatrixPtr()->Row(1);
  barrier->dir.Normalize();
  return barrier;
}

// An entity node starts a count of its own for everything below it, while its siblings go on with
// the outer count. The third barrier of entity 2 gets id 2 x 4096 + 2 = 8194.
static void Collect(s_NOD* nod, u32 entity, u32* number) {
  u32 own_number = 0;
  if (nod->flags & NF_ENTITY) {
    entity = nod->entity;
    number = &own_number;
  }
  if (nod->extra && nod->extra->barrier.width > 0 && nod->pos) {
    // One more would take the first id of the next entity.
    if (*number < PER_ENTITY) {
      barriers.push_back(Make(nod, nod->extra->barrier));
      barriers.back()->id = entity * PER_ENTITY + (*number)++;
    } else {
      LG(LOG_ERROR, "entity %u has more than %u barriers", entity, PER_ENTITY);
    }
  }
  for (s_NOD* child : nod->children) Collect(child, entity, number);
}

void COM_BARANIM_Tree_Create(s_NOD* root) {
  BES_AddReleaseListener(ForgetBarrier);
  barriers.clear();
  u32 number = 0;
  if (root) Collect(root, 0, &number);
}

void COM_BARANIM_Tree_Release() { barriers.clear(); }

static c_Vector3 Nearest(const s_BARANIM_Point& line, const c_Vector3& p) {
  c_Vector3 nearest;
  CALC_NearestPointLineSegment(&p, &line.pos, &line.dir, &nearest);
  return nearest;
}

c_BARANIM* COM_BARANIM_Get(const s_sphere* sphere, int* point, c_Vector3* target, const c_Vector3* dir, float tol) {
  c_BARANIM* found = nullptr;
  float nearest = sphere->radius;
  for (const auto& barrier : barriers) {
    for (int i = 0; i < 2; i++) {
      const c_Vector3 crossing = i ? barrier->dir : -barrier->dir;
      if (dir && crossing.Dot(*dir) <= tol) continue;
      const c_Vector3 at = Nearest(barrier->point[i], sphere->center);
      const float distance = at.Dist(sphere->center);
      // A line exactly at the radius still counts, and of two equally near ones the earlier in
      // scene order stays.
      if (distance > nearest || (found && distance == nearest)) continue;
      nearest = distance;
      found = barrier.get();
      if (point) *point = i;
      if (target) *target = at;
    }
  }
  return found;
}

c_BARANIM* COM_BARANIM_Get(const s_sphere* sphere, u32 id) {
  for (const auto& barrier : barriers) {
    if (barrier->id != id) continue;
    for (const s_BARANIM_Point& line : barrier->point)
      if (Nearest(line, sphere->center).Dist(sphere->center) <= sphere->radius) return barrier.get();
  }
  return nullptr;
}
