#include "engine/scene/node_geometry.h"

#include <algorithm>
#include <cfloat>

#include "base/box.h"
#include "engine/physics/face_tree.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/sectors.h"
#include "engine/scene/model_file.h"
#include "engine/scene/model_mesh.h"
#include "engine/scene/node.h"

constexpr float LIGHT_FACE_SIZE = 0.5f;
constexpr size_t FEW_FACES = 64;  // looked through one by one

void BES_POS_FillMoveFromMatrix(c_POS* pos, const c_Matrix* m) {
  if (!pos || !m) return;
  // A placement with its own matrix takes the values whole; otherwise the matrix is split into the
  // parts of the transform, written through references. Both ways end in the dirty flags, which
  // mark the placement as changed.
  if (pos->local_matrix) {
    *pos->local_matrix = *m;
  } else {
    auto& [p, r, s] = *pos->transform;
    GAM_MAT_Decompose(*m, &r.x, &r.y, &r.z, &s.x, &s.y, &s.z, &p.x, &p.y, &p.z);
  }
  pos->flags |= POS_FLAG_DIRTY | POS_FLAG_SCALE_DIRTY;
}

void BES_compute_nod_center_point(s_NOD* nod, c_Vector3* out) {
  *out = {};
  if (!nod) return;
  if (nod->mesh) *out = (nod->mesh->min + nod->mesh->max) * 0.5f;
  if (nod->pos) nod->pos->LocalToWorld(out, *out);
}

// ---- picking ----

static bool MissesBox(const I3D_mesh& mesh, c_Vector3 start, c_Vector3 seg) {
  constexpr float MARGIN = 0.001f;  // flat meshes
  // The part of the segment inside the box is narrowed axis by axis, as shares of its length. For
  // a box from 2 to 4 on x, start 0 and seg 10, the shares are 0.2 and 0.4, margin aside. If the
  // last entry comes after the first exit, the line misses.
  float enter = 0, leave = 1;
  for (int axis = 0; axis < 3; axis++) {
    const float lo = mesh.min[axis] - MARGIN - start[axis], hi = mesh.max[axis] + MARGIN - start[axis];
    // A segment that does not advance on this axis would divide by zero; it can only meet the box
    // if its start already lies between the two sides.
    if (seg[axis] == 0) {
      if (lo > 0 || hi < 0) return true;
      continue;
    }
    const float a = lo / seg[axis], b = hi / seg[axis];
    enter = std::max(enter, std::min(a, b));
    leave = std::min(leave, std::max(a, b));
  }
  return enter > leave;
}

// Share of the way to the triangle, or FLT_MAX.
static float MeetTriangle(const c_cface& face, c_Vector3 start, c_Vector3 seg) {
  constexpr float EDGE = 1e-5f;  // as in the trees: no line passes between two neighbours
  const c_Vector3 ab = face.v[1] - face.v[0], ac = face.v[2] - face.v[0];
  const c_Vector3 p = seg.Cross(ac);
  const float det = ab.Dot(p);
  // Zero means that the line runs parallel to the triangle or the triangle has no area. The sign
  // is not looked at, so both sides can be hit.
  if (det == 0) return FLT_MAX;
  const c_Vector3 from = start - face.v[0];
  const float u = from.Dot(p) / det;
  // Written as a negated range so that a NaN counts as a miss too.
  if (!(u >= -EDGE && u <= 1 + EDGE)) return FLT_MAX;
  const c_Vector3 q = from.Cross(ab);
  const float v = seg.Dot(q) / det;
  if (!(v >= -EDGE && u + v <= 1 + EDGE)) return FLT_MAX;
  const float t = ac.Dot(q) / det;
  return t >= 0 && t <= 1 ? t : FLT_MAX;
}

static const c_cface* MeetFaces(const std::vector<c_cface>& faces, c_Vector3 start, c_Vector3 seg, float* t) {
  const c_cface* met = nullptr;
  *t = FLT_MAX;
  for (const c_cface& face : faces) {
    const float at = MeetTriangle(face, start, seg);
    // The strict comparison keeps the first of equally near faces, and a miss, being FLT_MAX,
    // never replaces anything.
    if (at < *t) {
      *t = at;
      met = &face;
    }
  }
  return met;
}

static const c_cface* MeetMesh(s_BES_Model* model, const std::vector<c_cface>& faces, c_Vector3 start, c_Vector3 seg,
                               float* t) {
  // Trees are kept in the model under the address of the face list, so only the first query for a
  // list pays for building. The tree gets a copy of the faces, and the returned pointer leads into
  // the tree, not into the list.
  std::unique_ptr<c_FaceTree>& tree = model->trees[&faces];
  if (!tree) {
    tree = std::make_unique<c_FaceTree>();
    tree->Build(std::vector<c_cface>(faces));
  }
  *t = 1;
  const u32 met = tree->FirstOnLine(start, seg, CFACE_WALK | CFACE_MISSILE, t, [](const c_cface&) { return true; });
  return met == s_FacePacket::NONE ? nullptr : &tree->faces[met];
}

bool BES_NOD_LineIntersectCfaces(s_NOD* nod, const c_Vector3* start, const c_Vector3* seg, float* t, c_Vector3* hit,
                                 c_Vector3* normal) {
  if (!nod || !nod->cfaces) return false;
  c_Matrix to_world, to_node;
  to_world.SetIdentity();
  if (nod->pos) nod->pos->CopyWorldMatrix(&to_world);
  // One segment is moved into the node's space instead of every face into the world. Shares along
  // a line survive this change, so the t found there also gives the hit point from the world start
  // and seg.
  GAM_MAT_Inverse(to_world, &to_node);
  c_Vector3 local;
  // The start is a point and takes the shift of the matrix; the segment is a direction and must
  // not.
  GAM_MAT_TransformPoint(&local, *start, to_node);
  const c_Vector3 way = GAM_MAT_TransformVector(*seg, to_node);
  if (nod->mesh && MissesBox(*nod->mesh, local, way)) return false;

  float nearest;
  s_BES_Model* model = nod->mesh ? nod->model_root->model.get() : nullptr;
  // A tree is used only for nodes with a mesh whose model is there and that have more than 64
  // faces; others are not worth building one for or have no model to keep it.
  const c_cface* met = model && nod->cfaces->size() > FEW_FACES ? MeetMesh(model, *nod->cfaces, local, way, &nearest)
                                                                : MeetFaces(*nod->cfaces, local, way, &nearest);
  if (!met) return false;
  if (t) *t = nearest;
  if (hit) *hit = *start + *seg * nearest;
  if (normal) {  // by the inverse, so that it stays upright on stretched nodes
    const c_Vector3 n = met->n;
    // With a node stretched by 2 along x, the inverse holds 0.5 there, and a normal along (1, 1,
    // 0) becomes (0.5, 1, 0) before it is normalized.
    for (int i = 0; i < 3; i++) (*normal)[i] = n.Dot({to_node.m[i][0], to_node.m[i][1], to_node.m[i][2]});
    normal->Normalize();
  }
  return true;
}

void BES_NOD_DUM_Fill_nod_cface(s_NOD* nod, float size) {
  if (!nod) return;
  c_ModelMesh box;
  box.Box({size, size, size}, {});
  nod->cfaces = box.MakeHitFaces(0);
}

void BES_NOD_LIG_Fill_nod_cface(s_NOD* nod) { BES_NOD_DUM_Fill_nod_cface(nod, LIGHT_FACE_SIZE); }
void BES_NOD_LvlCamera_Fill_nod_cface(s_NOD* nod, float size) { BES_NOD_DUM_Fill_nod_cface(nod, size); }
void BES_NOD_Northstar_Fill_nod_cface(s_NOD* nod, float size) { BES_NOD_DUM_Fill_nod_cface(nod, size); }

// ---- renderer objects ----

void BES_NOD_SetI3DobjFlags(s_NOD* nod, u32 flags) {
  if (!nod) return;
  if (nod->obj) nod->obj->flags |= flags;
  for (s_NOD* child : nod->children) BES_NOD_SetI3DobjFlags(child, flags);
}

void BES_NOD_SetObjsAlpha(s_NOD* nod, u32 alpha) {
  if (!nod) return;
  if (nod->obj) nod->obj->alpha = std::min(alpha, 255u);
  for (s_NOD* child : nod->children) BES_NOD_SetObjsAlpha(child, alpha);
}

void BES_Fill_FL_UNDERSECTOR(s_NOD* nod) {
  if (!nod) return;
  // A child is marked before the descent, so the mark passes on to everything below a sector. The
  // starting node itself is not marked, and old marks are not taken away.
  const bool inside = nod->kind == NK_SECTOR || nod->flags & NF_SECTOR_LINK_MARK;
  for (s_NOD* child : nod->children) {
    if (inside) child->flags |= NF_SECTOR_LINK_MARK;
    BES_Fill_FL_UNDERSECTOR(child);
  }
}

// ---- world boxes ----

struct s_Extent {
  // Starts inside out, so that the first point added sets both ends, and an extent without points
  // can be told by lo lying above hi.
  c_Vector3 lo{FLT_MAX, FLT_MAX, FLT_MAX}, hi{-FLT_MAX, -FLT_MAX, -FLT_MAX};

  bool Empty() const { return lo.x > hi.x; }
  void Add(c_Vector3 p) {
    for (int i = 0; i < 3; i++) {
      lo[i] = std::min(lo[i], p[i]);
      hi[i] = std::max(hi[i], p[i]);
    }
  }
  void Add(const s_Extent& b) {
    // The inside-out ends of an empty extent would stretch this one to the limits of float.
    if (!b.Empty()) {
      Add(b.lo);
      Add(b.hi);
    }
  }
  // All eight corners are placed, since after a turn the two extreme ones no longer span the box.
  void AddBox(const s_NOD* nod) {
    for (int i = 0; i < 8; i++) {
      c_Vector3 corner = BoxCorner(nod->mesh->min, nod->mesh->max, i);
      if (nod->pos) nod->pos->LocalToWorld(&corner, corner);
      Add(corner);
    }
  }
};

static void AddTree(const s_NOD* nod, s_Extent* all) {
  if (nod->mesh) all->AddBox(nod);
  // A light counts as a cube reaching its radius to each side, so that it is linked wherever its
  // light may fall.
  if (nod->kind == NK_LIGHT && nod->data && nod->pos) {
    const float reach = static_cast<const s_lig_light*>(nod->data)->radius;
    c_Vector3 at;
    nod->pos->GetWorldPos(&at);
    all->Add(at - c_Vector3(reach, reach, reach));
    all->Add(at + c_Vector3(reach, reach, reach));
  }
  for (const s_NOD* child : nod->children) AddTree(child, all);
}

static void DropBound(s_NOD* nod) {
  delete nod->stat_bound;
  nod->stat_bound = nullptr;
}

void BES_UpdateSecList(s_NOD* nod) {
  if (!nod) return;
  // The node has moved, so it is not static, and neither is what holds it.
  BES_NOD_ClearAllStaticBounds(nod);
  for (s_NOD* above = nod; above; above = above->parent) {
    DropBound(above);
    // Below or at a background node nothing is linked with sectors; the walk ends here, and bounds
    // further up stay.
    if (above->flags & NF_BACKGROUND) return;
  }
  s_Extent extent;
  AddTree(nod, &extent);
  if (extent.Empty()) return;
  const c_Vector3 centre = (extent.lo + extent.hi) * 0.5f;
  // Half the diagonal, so the sphere holds the whole box: from (0, 0, 0) to (2, 2, 2) the centre
  // is (1, 1, 1) and the radius about 1.73.
  const float radius = centre.Dist(extent.hi);
  COM_SPO_UpdateSectorItemsDependences(nod, &centre, &radius, 1);
}

static bool Moves(const s_NOD* nod) {
  return nod->kind >= NK_USER || nod->obj_script || (nod->phs && (nod->phs->mass > 0 || nod->phs->door)) ||
         (nod->obj && nod->obj->walker) || (nod->pos && nod->pos->flags & POS_FLAG_FROZEN) ||
         nod->flags & (NF_BILLBOARD | NF_BILLBOARD_Z | NF_BACKGROUND);
}

// The node's box goes into `extent`; false when something in it can move, by itself or `carried` by a node above.
static bool BindTree(s_NOD* nod, bool carried, s_Extent* extent) {
  DropBound(nod);
  const bool moves = carried || Moves(nod);
  bool rests = !moves;
  if (nod->mesh) extent->AddBox(nod);
  for (s_NOD* child : nod->children) {
    s_Extent below;
    // The call stands on the right of &=, which does not stop early, so every child is visited and
    // loses its old bound even when a sibling moves.
    rests &= BindTree(child, moves, &below);
    extent->Add(below);
  }
  // One moving part keeps all nodes above it from getting a bound, while resting siblings have
  // theirs already. With a still house and a door under one root, the house has a bound and the
  // root has none.
  if (!rests || extent->Empty()) return rests;
  nod->stat_bound = new s_NOD_Bound{(extent->lo + extent->hi) * 0.5f, (extent->hi - extent->lo) * 0.5f};
  return true;
}

// Nothing has to be kept between the steps of one preparation.

void BES_NOD_CreateStaticBounds(s_NOD* root) {
  s_Extent extent;
  if (root) BindTree(root, false, &extent);
}

// The bounds of single meshes below another bound only repeat what the mesh's own sphere says.
void BES_NOD_ClearNoSenceStaticBounds(s_NOD* root) {
  if (!root) return;
  if (root->children.empty()) DropBound(root);
  for (s_NOD* child : root->children) BES_NOD_ClearNoSenceStaticBounds(child);
}

void BES_NOD_ClearAllStaticBounds(s_NOD* root) {
  if (!root) return;
  DropBound(root);
  for (s_NOD* child : root->children) BES_NOD_ClearAllStaticBounds(child);
}
