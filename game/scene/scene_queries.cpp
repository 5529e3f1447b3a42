/*
 * Measures nodes and entities and looks entities up by kind. Boxes start as ED_NO_BOX, whose
 * minimum lies above its maximum, and grow point by point; one that is still inverted at the end
 * has met no point. For the whole scene, the corners of each entity's box are first brought to
 * world space.
 */
#include "game/scene/scene_queries.h"

#include <algorithm>
#include <cmath>

#include "engine/physics/shapes.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/node.h"
#include "game/scene/entity_list.h"
#include "game/scene/nodes.h"

void ED_BOX_Grow(s_bound* box, c_Vector3 p) {
  box->min_x = std::min(box->min_x, p.x);
  box->max_x = std::max(box->max_x, p.x);
  box->min_y = std::min(box->min_y, p.y);
  box->max_y = std::max(box->max_y, p.y);
  box->min_z = std::min(box->min_z, p.z);
  box->max_z = std::max(box->max_z, p.z);
}

bool ED_NOD_GetOwnBox(const s_NOD* nod, s_bound* out) {
  s_bound box = ED_NO_BOX;
  if (nod->mesh) {
    // Two opposite corners are enough for a mesh. The box is in the node's own space, and on false
    // the output is untouched.
    ED_BOX_Grow(&box, nod->mesh->min);
    ED_BOX_Grow(&box, nod->mesh->max);
  } else if (nod->cfaces) {
    for (const c_cface& face : *nod->cfaces)
      for (const c_Vector3& corner : face.v) ED_BOX_Grow(&box, corner);
  }
  if (box.min_x > box.max_x) return false;
  *out = box;
  return true;
}

void ED_ENT_GetBoxCorners(const s_bound* box, s_NOD* nod, c_Vector3 out[8]) {
  const c_Matrix* world = nod->pos ? nod->pos->GetWorldMatrixPtr() : nullptr;
  for (int i = 0; i < 8; i++) {
    // Adding 1 makes the corners go round the face: for i = 0 to 3, x is min, max, max, min while
    // y is min, min, max, max. The next four repeat this at max_z.
    const c_Vector3 corner{(i + 1) & 2 ? box->max_x : box->min_x, i & 2 ? box->max_y : box->min_y,
                           i & 4 ? box->max_z : box->min_z};
    GAM_MAT_TransformPointSafe(&out[i], corner, world);
  }
}

static bool HasSky(const s_NOD* nod) {
  return nod->flags & NF_BACKGROUND || std::ranges::any_of(nod->children, HasSky);
}

void ED_ENT_GetSceneBBox(s_bound* scene, bool with_sky) {
  constexpr float FARTHEST = 100000;
  const auto is_near = [](c_Vector3 p) {
    return std::fabs(p.x) < FARTHEST && std::fabs(p.y) < FARTHEST && std::fabs(p.z) < FARTHEST;
  };
  *scene = ED_NO_BOX;
  for (const auto& entity : ED_ent_list.ent) {
    if (!entity || !entity->nod || entity->bes.empty() || !entity->bounds) continue;
    if (!with_sky && HasSky(entity->nod)) continue;
    c_Vector3 corners[8];
    ED_ENT_GetBoxCorners(entity->bounds.get(), entity->nod, corners);
    // One corner too far out drops the whole entity.
    if (!std::ranges::all_of(corners, is_near)) continue;
    for (const c_Vector3& corner : corners) ED_BOX_Grow(scene, corner);
  }
}

s_NOD* ED_ENT_FindNextOfKind(u32 start, u32 kind) {
  // The start itself is included, so a search goes on from the index after the last find.
  for (u32 i = std::max(start, 1u); i < ED_ent_list.count; i++)
    if (s_NOD* root = ED_ent_list.GetNod(i); root && root->kind == kind) return root;
  return nullptr;
}
