/*
 * Walks the scene tree below ED_ent_list.root_nod to prepare it for a game, and takes the results
 * off again in GAM_PREP_Release. Nodes named with '@' become spheres in a static array, over which
 * a search tree is built, so array and tree are made and dropped together. Queries for a segment
 * go through the registered callback, which joins that tree's finds with the spheres of plants.
 */
#include "game/scene/preparation.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "engine/core/messages.h"
#include "engine/physics/bodies.h"
#include "engine/physics/geometry.h"
#include "engine/physics/level_faces.h"
#include "engine/physics/materials.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/scene/search.h"
#include "game/core/level_folder.h"
#include "game/core/running_game.h"
#include "game/scene/entity_list.h"
#include "game/scene/vegetation/vegetation.h"

// ---- tree and collisions ----

// Everything below this node is for looking at: it must lie at the origin, so that its places are those of the scene.
static void MarkNiG() {
  // No node of that name is no error. One that hangs deeper or lies more than 0.001 off on an axis
  // gets a message and no mark; without a transform it counts as lying at the origin.
  s_NOD* nig = BES_NOD_GetEntity(ED_ent_list.root_nod, "NiG");
  if (!nig) return;
  if (nig->parent != ED_ent_list.root_nod) return COM_message("NiG dummy must in scene root");
  const c_Vector3 at = nig->pos && nig->pos->transform ? nig->pos->transform->position : c_Vector3();
  if (std::fabs(at.x) > 0.001f || std::fabs(at.y) > 0.001f || std::fabs(at.z) > 0.001f)
    return COM_message("NiG dummy must be placed in [0,0,0]");
  nig->flags |= NF_HIERARCHY_OFF;
}

void GAM_PREP_OptimizeHierarchy() {
  s_NOD* root = ED_ent_list.root_nod;
  BES_NOD_CreateStaticBounds(root);
  BES_NOD_ClearNoSenceStaticBounds(root);
  MarkNiG();
}

void GAM_PREP_BuildCollisionTree1() { COL_BuildOCT_from_NOD_1(ED_ent_list.root_nod); }

// Takes the level folder instead of a node, so that folder must be set before.
void GAM_PREP_BuildCollisionTree2(e_COL_Files files) {
  COL_BuildOCT_from_NOD_2(GAM_GetLevelSubDir(), files);
  COL_OCT_Fill_ColMats();
}

void GAM_PREP_AddConstraints(s_NOD* nod) {
  if (nod->kind == NK_CONSTRAINT) COM_Tesmor_AddConstraint(nod);
  for (s_NOD* child : nod->children) GAM_PREP_AddConstraints(child);
}

void GAM_PREP_ClearMarks(s_NOD* nod) {
  nod->flags &= ~NF_HIERARCHY_OFF;
  for (s_NOD* child : nod->children) GAM_PREP_ClearMarks(child);
}

// ---- spheres that dim the view ----

constexpr u32 FOUND_SPHERES = 1024;
// The search tree is built over this array's memory; adding to it afterwards could move the
// elements.
static std::vector<s_COM_EffSph> spheres;
static c_OctTree* sphere_tree;

void GAM_PREP_CollectEffectSpheres(s_NOD* nod, std::vector<s_COM_EffSph>* out) {
  const char* name = nod->dev_name;
  if (name[0] == '@' && name[1] && name[2]) {
    // For "@ab3" the code is 0x6261, first letter in the low byte, and the digit is 3. The casts
    // to u8 keep letters above 127 from spreading their sign over the code.
    const u32 code = static_cast<u8>(name[1]) | u32{static_cast<u8>(name[2])} << 8;
    if (c_COM_ColMat* material = COM_COLMAT_GetFromName(code, true)) {
      s_COM_EffSph sphere{{}, nod->radius, material, 0};
      if (nod->pos) {
        c_Vector3 scale;
        nod->pos->GetWorldPos(&sphere.pos);
        nod->pos->GetWorldScale(&scale);
        // A sphere can't be stretched, so the largest scale counts: radius 2 with scale (1, 3, 1)
        // gives 6.
        sphere.radius *= std::max({scale.x, scale.y, scale.z});
      }
      // Reading the fourth character is allowed, since the third is not the terminator.
      if (name[3] >= '0' && name[3] <= '9') sphere.digit = static_cast<u32>(name[3] - '0');
      out->push_back(sphere);
    }
  }
  for (s_NOD* child : nod->children) GAM_PREP_CollectEffectSpheres(child, out);
}

static void ReleaseSpheres() {
  COM_SphTree_Release(sphere_tree);
  sphere_tree = nullptr;
  spheres.clear();
}

void GAM_PREP_InitEffectSpheres() {
  ReleaseSpheres();
  GAM_PREP_CollectEffectSpheres(ED_ent_list.root_nod, &spheres);
  if (!spheres.empty()) {
    sphere_tree = COM_SphTree_New();
    COM_SphTree_Build(sphere_tree, spheres.data(), sizeof(s_COM_EffSph), offsetof(s_COM_EffSph, pos),
                      static_cast<u32>(spheres.size()));
  }
  COM_Register_GAM_GetEffSph(GAM_GetEffectSpheres);  // plants have some even where the level has none
}

void** GAM_GetEffectSpheres(const c_Vector3* from, const c_Vector3* to, u32* count) {
  static void* found[FOUND_SPHERES];
  // Goes in as the room in the list and comes back as the number found.
  u32 n = FOUND_SPHERES;
  if (sphere_tree)
    COM_SphTree_Collide(sphere_tree, from, to, found, &n);
  else
    n = 0;
  s_COM_EffSph* of_plants[GROW_SPHERES];
  const u32 plants = GAM_GROW_CollectSpheres(*from, *to - *from, of_plants, GROW_SPHERES);
  // Plants get the room that is left: after 1020 spheres of the level at most 4 of them fit.
  for (u32 i = 0; i < plants && n < FOUND_SPHERES; i++) found[n++] = of_plants[i];
  *count = n;
  return found;
}

// Depth first, and the given node itself may be the answer.
s_NOD* GAM_NOD_FindPhysicsObject(s_NOD* nod) {
  if (nod->kind == NK_OBJECT && nod->obj && nod->obj->flags & I3D_OBJ_DYNAMIC && nod->phs && nod->phs->design)
    return nod;
  for (s_NOD* child : nod->children)
    if (s_NOD* found = GAM_NOD_FindPhysicsObject(child)) return found;
  return nullptr;
}

void GAM_PREP_Release() {
  ReleaseSpheres();
  COM_Register_GAM_GetEffSph(nullptr);
  s_NOD* root = ED_ent_list.root_nod;
  // Without a tree the spheres and the callback are gone all the same.
  if (!root) return;
  GAM_PREP_ClearMarks(root);
  BES_NOD_ClearAllStaticBounds(root);
}
