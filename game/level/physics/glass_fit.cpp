// Stretches the fragments of a glass template over a pane and gives them its look.
#include <algorithm>
#include <cfloat>

#include "engine/physics/bodies.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "game/level/physics/glass.h"

namespace {

c_Vector3 Apply(const c_Matrix& m, const c_Vector3& p) {
  c_Vector3 out;
  GAM_MAT_TransformPoint(&out, p, m);
  return out;
}

c_Matrix Inverse(const c_Matrix& m) {
  c_Matrix out;
  GAM_MAT_Inverse(m, &out);
  return out;
}

struct s_Box {
  c_Vector3 lo{FLT_MAX, FLT_MAX, FLT_MAX}, hi{-FLT_MAX, -FLT_MAX, -FLT_MAX};

  void Add(const I3D_mesh& mesh, const c_Matrix& to_box) {
    for (const s_I3D_Item& item : mesh.items)
      for (const c_Vector3& p : item.pos) {
        const c_Vector3 at = Apply(to_box, p);
        for (int i = 0; i < 3; i++) {
          lo[i] = std::min(lo[i], at[i]);
          hi[i] = std::max(hi[i], at[i]);
        }
      }
  }
  c_Vector3 Centre() const { return (lo + hi) * 0.5f; }
};

// Takes a point of a fragment to its place in the stretched pane; both are in the fragment's own space.
struct s_Fit {
  // Both matrices change with each fragment, while from, to and stretch are shared by all of them
  // and hold in the pane's space.
  c_Matrix to_pane, back;
  c_Vector3 from, to, stretch;  // centres of the fragments and of the pane

  c_Vector3 operator()(const c_Vector3& p) const {
    // The offset from the fragments' common centre is scaled per axis in the pane's space, then
    // the point goes back. With a stretch of 2 on an axis, a point 0.25 from that centre ends up
    // 0.5 from the pane's centre.
    c_Vector3 at = Apply(to_pane, p) - from;
    for (int i = 0; i < 3; i++) at[i] *= stretch[i];
    return Apply(back, at + to);
  }
};

void FitFaces(std::vector<c_cface>* faces, const s_Fit& fit) {
  for (c_cface& face : *faces) {
    for (c_Vector3& v : face.v) v = fit(v);
    // Unequal stretch tilts a face, so its normal is rebuilt from the moved corners; their order
    // decides which way it points.
    face.n = (face.v[1] - face.v[0]).Cross(face.v[2] - face.v[0]);
    face.n.Normalize();
  }
}

void FitDesign(s_BES_PHS_init* phs, const s_Fit& fit) {
  s_collision_design& design = *phs->design;
  const c_Vector3 old = phs->com;
  phs->com = fit(old);
  // Vertices and spheres are stored relative to phs->com, so the old centre is added before the
  // fit and the new one taken off after it. The faces in design.shoot have no such offset and are
  // fitted directly.
  for (auto& vertex : design.vtx) vertex.p = fit(vertex.p + old) - phs->com;
  for (auto& sphere : design.sph) sphere.c = fit(sphere.c + old) - phs->com;
  FitFaces(&design.shoot, fit);
  COM_Tesmor_RebuildCollisionDesignTree(&design);
}

void FitFragment(s_NOD* nod, const s_Fit& fit, float largest) {
  for (s_I3D_Item& item : nod->mesh->items) {
    for (c_Vector3& p : item.pos) p = fit(p);
    for (c_Vector3& n : item.nrm) n.Normalize();
  }
  if (nod->cfaces) FitFaces(nod->cfaces.get(), fit);
  // A radius has one factor for three axes; the largest is taken, as a smaller one could leave
  // stretched corners outside it.
  nod->radius *= largest;
  if (nod->phs && nod->phs->design) FitDesign(nod->phs, fit);
}

// ---- texture ----

struct s_Mapping {  // of one channel: a triangle of the pane goes on over its whole plane
  c_Vector3 origin, side[2], normal;
  float uv[3][2] = {};

  // Writes p as origin + s * side[0] + t * side[1] and blends the corners' coordinates with s and
  // t. With sides (2,0,0) and (0,2,0), a point 1 along the first side gives s = 8 / 16 = 0.5,
  // halfway between the first two corners. Nothing is clamped, so points outside the triangle
  // continue its picture, and distance from its plane has no effect. A triangle without area
  // yields its first corner's coordinates.
  void Get(const c_Vector3& p, float out[2]) const {
    const c_Vector3 d = p - origin;
    const float n2 = normal.Length2();
    const float s = n2 > 0 ? d.Cross(side[1]).Dot(normal) / n2 : 0, t = n2 > 0 ? side[0].Cross(d).Dot(normal) / n2 : 0;
    for (int i = 0; i < 2; i++) out[i] = uv[0][i] + s * (uv[1][i] - uv[0][i]) + t * (uv[2][i] - uv[0][i]);
  }
};

bool GetMapping(const s_I3D_Item& item, size_t first, u32 channel, s_Mapping* out) {
  if (first + 2 >= item.idx.size()) return false;
  for (u32 i = 0; i < 3; i++) {
    const u32 vertex = item.idx[first + i];
    if (vertex >= item.pos.size() || vertex * 2 + 1 >= item.uv[channel].size()) return false;
    std::copy_n(item.uv[channel].data() + vertex * 2, 2, out->uv[i]);
  }
  out->origin = item.pos[item.idx[first]];
  out->side[0] = item.pos[item.idx[first + 1]] - out->origin;
  out->side[1] = item.pos[item.idx[first + 2]] - out->origin;
  out->normal = out->side[0].Cross(out->side[1]);
  return true;
}

// The first triangle of the pane that looks the same way; the narrow sides have pictures and light of their own.
size_t FindTriangle(const s_I3D_Item& item, const c_Vector3& normal) {
  size_t best = 0;
  float most = -FLT_MAX;
  for (size_t i = 0; i + 2 < item.idx.size(); i += 3) {
    const u32 vertex = item.idx[i];
    const float alike = vertex < item.nrm.size() ? item.nrm[vertex].Dot(normal) : 0;
    // The margin makes the first of several nearly equal triangles win, so rounding in the normals
    // can't switch corners of one flat side between triangles. Without indices the result is 0,
    // which callers must still check against idx.
    if (alike <= most + 0.001f) continue;
    most = alike;
    best = i;
  }
  return best;
}

void TextureFragment(s_NOD* nod, const c_Matrix& to_pane, const I3D_obj& pane) {
  const s_I3D_Item& pane_item = pane.mesh->items.front();
  // Baked values are used only if the pane has exactly one for each corner; otherwise an index
  // could miss its value.
  const bool is_baked = pane.baked.size() == pane.mesh->CornerCount();
  for (s_I3D_Item& item : nod->mesh->items) {
    item.nch = pane_item.nch;
    for (u32 channel = 0; channel < pane_item.nch; channel++) item.uv[channel].resize(item.pos.size() * 2);
    for (size_t i = 0; i < item.pos.size(); i++) {
      const c_Vector3 normal = i < item.nrm.size() ? GAM_MAT_TransformVector(item.nrm[i], to_pane) : c_Vector3{0, 0, 1};
      const size_t triangle = FindTriangle(pane_item, normal);
      s_Mapping mapping;
      for (u32 channel = 0; channel < pane_item.nch; channel++)
        if (GetMapping(pane_item, triangle, channel, &mapping))
          mapping.Get(Apply(to_pane, item.pos[i]), item.uv[channel].data() + i * 2);
      // Each fragment corner takes the value of the chosen triangle's first corner, without
      // blending.
      if (is_baked && triangle < pane_item.idx.size()) nod->obj->baked.push_back(pane.baked[pane_item.idx[triangle]]);
    }
  }
}

void TakeMaterial(s_NOD* nod, const I3D_obj* pane) {
  if (nod->obj) nod->obj->TakeMaterial(pane);
  for (s_NOD* child : nod->children) TakeMaterial(child, pane);
}

}  // namespace

void GAM_DSTR_FitTemplate(s_NOD* pane, s_NOD* fragments) {
  const c_Matrix world = *pane->pos->GetWorldMatrixPtr(), from_world = Inverse(world);
  c_Vector3 rot, scale, at;
  GAM_MAT_Decompose(world, &rot.x, &rot.y, &rot.z, &scale.x, &scale.y, &scale.z, &at.x, &at.y, &at.z);
  // The parent takes the pane's place before the children's world matrices are read below, since
  // those depend on it.
  fragments->pos->SetPos(at);
  fragments->pos->SetRot(rot);
  fragments->pos->SetScale(scale.x, scale.y, scale.z);

  c_Matrix identity;
  identity.SetIdentity();
  s_Box pane_box, all;
  pane_box.Add(*pane->mesh, identity);
  std::vector<c_Matrix> to_pane;
  for (s_NOD* nod : fragments->children) {
    // Leads from the fragment's space through the world into the pane's. All matrices and the
    // common box must be complete before the first fragment is changed, because the stretch
    // depends on the whole set.
    to_pane.push_back(c_Matrix::Product(from_world, *nod->pos->GetWorldMatrixPtr()));
    all.Add(*nod->mesh, to_pane.back());
  }
  s_Fit fit;
  fit.from = all.Centre();
  fit.to = pane_box.Centre();
  for (int i = 0; i < 3; i++) {
    const float wanted = pane_box.hi[i] - pane_box.lo[i], has = all.hi[i] - all.lo[i];
    // A pane 3 wide over fragments 2 wide gives 1.5. Fragments without extent on an axis keep 1
    // there, which avoids a division by zero.
    fit.stretch[i] = has > 0 ? wanted / has : 1;
  }
  const float largest = std::max({fit.stretch.x, fit.stretch.y, fit.stretch.z});
  for (size_t i = 0; i < fragments->children.size(); i++) {
    s_NOD* nod = fragments->children[i];
    fit.to_pane = to_pane[i];
    fit.back = Inverse(to_pane[i]);
    FitFragment(nod, fit, largest);
    if (!nod->obj) continue;
    nod->obj->Prop(I3D_PROP_COPY, pane->obj);
    nod->obj->Refresh();
    // TextureFragment reads the pane's first mesh item, so a pane without items must not get
    // there.
    if (!pane->mesh->items.empty()) TextureFragment(nod, to_pane[i], *pane->obj);
  }
  TakeMaterial(fragments, pane->obj);
  BES_UpdateSecList(fragments);  // lit as the room that the pane is in
}
