/*
 * Answers what the present camera can see, and gathers objects until they are lit and handed to
 * the driver. The camera here is a copy, from which the side planes and the far distance are
 * derived. Follow renews them when the driver's camera has changed, but only some functions call
 * it: the tests of boxes and faces, the view distance and the billboards use the copy as it
 * stands. Drawn objects go through Draw into `collected`, and REN_DrawCollected has them shaded by
 * Lit, possibly on several threads.
 */
#include "engine/render/scene_view.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "engine/render/light_detail.h"
#include "engine/render/lighting.h"
#include "engine/render/scene_draw.h"
#include "engine/render/shading.h"
#include "engine/render/spanned_width.h"
#include "engine/scene/node.h"

namespace {

I3D_CameraProp camera;  // a copy of the renderer's, with its planes
c_Vector3 plane[4];     // sides of the view, pointing inwards, through the camera
float far_distance = 100;
s_REN_VideoOpt video_options;

void UpdatePlanes() {
  c_Vector3 ahead = camera.dir;
  ahead.Normalize();
  c_Vector3 right = ahead.Cross(camera.up);
  right.Normalize();
  const c_Vector3 up = right.Cross(ahead);
  const float width = I3D_driver ? static_cast<float>(I3D_driver->ScreenWidth()) : 4;
  const float height = I3D_driver ? static_cast<float>(I3D_driver->ScreenHeight()) : 3;
  const float per_pixel = std::tan(std::clamp(camera.fov, 0.01f, 3.1f) * 0.5f) / I3D_SpannedWidth(width, height);
  const float half_w = width * per_pixel, half_h = height * per_pixel;
  // For a point x to the right and d ahead, this asks whether x + d * half_w is at least 0. With
  // half_w 0.5, a point 10 ahead is inside up to 5 to the left. Normals of length 1 make the
  // product a distance that can be compared with a radius.
  plane[0] = right + ahead * half_w;
  plane[1] = -right + ahead * half_w;
  plane[2] = up + ahead * half_h;
  plane[3] = -up + ahead * half_h;
  for (c_Vector3& p : plane) p.Normalize();
  far_distance = camera.far_ * (I3D_driver ? I3D_driver->ViewDistanceFactor() : 1);
}

// Whoever sets the renderer's camera directly changes this view too.
void Follow() {
  if (!I3D_driver) return;
  I3D_CameraProp now;
  I3D_driver->GetCamera(&now);
  // The factor can change while the camera stays the same, so the product is compared too.
  // UpdatePlanes computes it in the same way, which lets the test for equality hold.
  const float far = now.far_ * I3D_driver->ViewDistanceFactor();
  if (!memcmp(&now, &camera, sizeof now) && far == far_distance) return;
  camera = now;
  UpdatePlanes();
}

// Up to four planes only the sides count; from five on, near and far are both tested. A ball that
// merely reaches in counts as inside.
bool Inside(const c_Vector3& to, float radius, u32 planes) {
  for (u32 i = 0; i < std::min(planes, 4u); i++)
    if (to.Dot(plane[i]) < -radius) return false;
  if (planes < 5) return true;
  const float depth = to.Dot(camera.dir);
  return depth > camera.near_ - radius && depth < far_distance + radius;
}

}  // namespace

void REN_SetCamera(const I3D_CameraProp* in) {
  if (!in) return;
  if (I3D_driver) I3D_driver->SetCamera(in);
  camera = *in;
  UpdatePlanes();
}

const I3D_CameraProp* REN_Get_REN_camera() {
  Follow();
  return &camera;
}

s_REN_VideoOpt* REN_GetVideoOpt() { return &video_options; }

bool REN_sphere_visible(const s_sphere* s) { return REN_sphere_visible_planes(s, 6); }

bool REN_sphere_visible_planes(const s_sphere* s, u32 planes) {
  Follow();
  return Inside(s->center - camera.pos, s->radius, planes);
}

bool REN_BoxVisible(const c_Vector3& mid, const c_Vector3& half) {
  const c_Vector3 to = mid - camera.pos;
  for (const c_Vector3& p : plane) {
    // How far the box extends along the normal: for the normal (0.6, 0.8, 0) and the halves (1, 2,
    // 3) it is 2.2.
    const float reach = std::fabs(p.x) * half.x + std::fabs(p.y) * half.y + std::fabs(p.z) * half.z;
    if (to.Dot(p) < -reach) return false;
  }
  return to.Length() - half.Length() < far_distance;
}

// A face is dropped only if all three corners lie beyond the same limit. One whose corners are
// outside different sides still counts, since it may cross the view.
bool REN_FaceVisible(const c_Vector3& a, const c_Vector3& b, const c_Vector3& c) {
  const c_Vector3 to[3] = {a - camera.pos, b - camera.pos, c - camera.pos};
  const auto all = [&](auto is_outside) { return is_outside(to[0]) && is_outside(to[1]) && is_outside(to[2]); };
  for (const c_Vector3& p : plane)
    if (all([&](const c_Vector3& v) { return v.Dot(p) < 0; })) return false;
  return !all([](const c_Vector3& v) { return v.Dot(camera.dir) > far_distance; });
}

// With a dist_scale of 2, something 10 away counts as 20 away and gives 400, so distance limits
// and coarser levels are reached sooner.
float REN_ViewDistance2(const c_Vector3& p) { return p.Dist2(camera.pos) * camera.dist_scale * camera.dist_scale; }

bool REN_Bbox_IsIn2DRect(const s_bound* b, const c_POS* pos, const float rect[4]) {
  if (!b || !I3D_driver) return false;
  const c_Matrix* world = pos ? const_cast<c_POS*>(pos)->GetWorldMatrixPtr() : nullptr;
  for (int i = 0; i < 8; i++) {
    c_Vector3 p = BoxCorner(*b, i);
    GAM_MAT_TransformPointSafe(&p, p, world);
    float x, y;
    // One corner that cannot be projected settles it, as the whole box has to be inside.
    if (!I3D_driver->ProjectPoint(p, &x, &y)) return false;
    if (x < rect[0] || x > rect[2] || y < rect[1] || y > rect[3]) return false;
  }
  return true;
}

void COM_I3DCamera_DirUp_From_RXYZ(float rx, float ry, float rz, c_Vector3* dir, c_Vector3* up) {
  c_Matrix m;
  GAM_MAT_FromEuler(&m, rx, ry, -rz);
  if (dir) *dir = m.Row(1);
  if (up) *up = m.Row(2);
}

const c_Matrix& REN_WorldMatrix(const s_NOD* nod) {
  static const c_Matrix identity = [] {
    c_Matrix m;
    m.SetIdentity();
    return m;
  }();
  return nod && nod->pos ? *nod->pos->GetWorldMatrixPtr() : identity;
}

bool REN_IsBackground(const s_NOD* nod) {
  while (nod && !(nod->flags & NF_BACKGROUND)) nod = nod->parent;
  return nod != nullptr;
}

// --- objects and plants ---

namespace {

struct s_Collected {  // an object, with all that may be changed before it is drawn
  // Not copied, so the object has to live until REN_DrawCollected has run.
  const I3D_obj* obj;
  c_Matrix world;
  u32 alpha, items;
  bool in_front, background;
  e_I3D_Patch patch;
  u32 even_light;       // of a plant; 0 = lit as it stands
  // A position in collected_skins rather than a pointer, since that list may move when it grows.
  size_t skins, nskin;  // in place of the materials' own textures
};
std::vector<s_Collected> collected;
std::vector<I3D_TEX> collected_skins;
bool collecting_objects = false;

// Any thread may call this. The light is kept until the thread's next object.
s_I3D_MeshDraw Lit(const s_Collected& c) {
  // The returned draw points into this list, and into `collected` for its matrix, so neither may
  // change while the draw is in use.
  static thread_local std::vector<u32> light;
  s_I3D_MeshDraw draw;
  s_ShownMesh shown{c.obj->mesh, &c.obj->baked};
  light.clear();
  if (c.even_light) {
    light.assign(c.obj->mesh->CornerCount(), c.even_light);
  } else if (!c.background) {
    shown = LDE_Refine(*c.obj, c.world);
    SHD_Object(*c.obj, shown, c.world, &light);
  }
  draw.mesh = shown.mesh;
  draw.world = &c.world;
  draw.light = light.empty() ? nullptr : light.data();
  draw.alpha = c.alpha;
  draw.items = c.items;
  draw.background = c.background;
  draw.in_front = c.in_front;
  draw.patch = c.patch;
  draw.tex = c.nskin ? &collected_skins[c.skins] : nullptr;
  return draw;
}

bool IsHidden(const s_Collected& c) {
  if (c.background || c.in_front) return false;
  return I3D_driver->Hides(SHD_WorldSphere(*c.obj, c.world));
}

void Draw(const s_Collected& c) {
  collected.push_back(c);
  if (!collecting_objects) REN_DrawCollected();
}

}  // namespace

void REN_CollectObjects() { collecting_objects = true; }

// In a forest most trees stand behind others. They cost next to nothing once the nearest ones, which come first in the
// list, are painted; with fewer objects it takes longer to wait for those.
void REN_DrawCollected() {
  constexpr u32 CROWD = 2000, NEAREST = 250;
  collecting_objects = false;
  if (collected.empty()) return;
  Follow();  // from now on the threads only read the camera
  const u32 count = static_cast<u32>(collected.size());
  // Of 3000 objects the first 250 are painted and noted, and the other 2750 are tested against
  // them; 1999 go in one call, untested.
  const u32 before = count < CROWD ? 0 : NEAREST;
  if (before) {
    I3D_driver->DrawMeshes(before, [](u32 i) { return Lit(collected[i]); });
    I3D_driver->NoteFront();
  }
  const auto rest = std::span(collected).subspan(before);
  const auto largest =
      std::ranges::max_element(rest, {}, [](const s_Collected& c) { return c.obj->mesh->CornerCount(); });
  // A hidden object yields an empty draw, which leaves the numbering intact. The last argument
  // counts from `before`, as the indices of this call do.
  I3D_driver->DrawMeshes(
      count - before, [&](u32 i) { return before && IsHidden(rest[i]) ? s_I3D_MeshDraw() : Lit(rest[i]); },
      static_cast<u32>(largest - rest.begin()));
  collected.clear();
  collected_skins.clear();
}

void REN_DrawObjectAs(const I3D_obj& obj, const s_NOD* nod, const s_REN_ObjectDraw& how) {
  if (!I3D_driver || !I3D_driver->IsPainting() || !obj.mesh) return;
  const size_t skins = collected_skins.size(), nskin = how.tex ? obj.mesh->items.size() : 0;
  // Copied, so the caller's textures need not outlast the call. There must be one for each item of
  // the mesh.
  collected_skins.insert(collected_skins.end(), how.tex, how.tex + nskin);
  Draw({&obj, how.world ? *how.world : REN_WorldMatrix(nod), obj.alpha * how.alpha / 255, how.items, how.in_front,
        REN_IsBackground(nod), how.patch, 0, skins, nskin});
}

void REN_DrawObject(const I3D_obj& obj, const s_NOD* nod) { REN_DrawObjectAs(obj, nod, {}); }

void REN_DrawPlant(const I3D_obj& obj, const s_NOD* nod, u32 alpha, float light) {
  if (!I3D_driver || !I3D_driver->IsPainting() || !obj.mesh) return;
  const s_lig_scene_lighting scene = SHD_SceneLight(nullptr);
  const u32 even = SHD_Pack(scene.colour1 + scene.colour2 * (0.75f * light));
  Draw({&obj, REN_WorldMatrix(nod), alpha, I3D_ITEMS_ALL, false, false, e_I3D_Patch::none, even, 0, 0});
}

c_Matrix REN_Billboard(const s_NOD* nod) {
  c_Matrix m = REN_WorldMatrix(nod);
  c_Vector3 away = m.Row(3) - camera.pos;
  if (nod->flags & NF_BILLBOARD_Z) away.z = 0;
  // Closer than 0.001 there is no usable direction, so the node keeps the place it has.
  if (away.Length2() < 1e-6f) return m;
  away.Normalize();
  const c_Vector3 size{m.Row(0).Length(), m.Row(1).Length(), m.Row(2).Length()};
  c_Vector3 right = away.Cross({0, 0, 1});
  // Seen from straight above or below, the product with the vertical vanishes, and the x axis
  // takes its place.
  if (right.Length2() < 1e-6f) right = {1, 0, 0};
  right.Normalize();
  // The axes are replaced, but the sizes and the position stay. If `away` points along y, `right`
  // is x and the third row points up along z.
  m.SetRow(0, right * size.x);
  m.SetRow(1, away * size.y);
  m.SetRow(2, right.Cross(away) * size.z);
  return m;
}
