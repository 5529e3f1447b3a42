/*
 * Finds the level's faces near a picture, maps their corners into it and hands out triangles with
 * texture coordinates. A projector is set up first, then COM_TEXPROJ_Run collects faces and
 * Project cuts them into a stored list, which the First and Next calls walk. COM_TPR_calculate
 * borrows the same mapping for small marks but writes whole triangles straight into the caller's
 * array. The explosion mapper has its own mapping for each face and keeps its result in one shared
 * list, so its calls must go Init, FillFaces, Release.
 */
#include "engine/render/projector.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "base/numbers.h"
#include "engine/physics/level_faces.h"
#include "engine/physics/water.h"

struct s_TP_Tri {
  c_Vector3 v[3];
  float texel[3][3] = {};
};

// Settings stay from one run to the next, while `surface`, `made` and `next` belong to the latest
// run. The axes must have length 1, since Map reads distances straight from dot products with
// them.
struct s_TEXPROJ {
  bool orthogonal = false, clips_triangles = true, limits_angle = true, clips_near = true, soft = false;
  u32 max_faces = 100;
  float half_w = 1, half_h = 1;  // orthogonal: metres, else the tangents of half the angles
  float alpha_distance = 0, reach = 10;
  float surface = 0;  // of water, as far from the origin; what lies below it gets no picture
  c_Vector3 side, other_side, dir, origin;
  std::vector<s_TP_Tri> made;
  size_t next = 0;
};

namespace {

constexpr u32 MOST_WATER = 500;        // faces
// About 96 degrees between direction and normal, so a face must lean at least some 6 degrees
// towards the projector.
constexpr float LIMIT_COSINE = -0.1f;  // flatter faces take no picture
constexpr float PLANE_DISTANCE = 0.05f;

// Inside the picture u and v run from 0 to 1. The distance is measured along the projector's
// direction and not along the ray to the point.
struct s_Corner {  // a point of a face with its place in the picture
  c_Vector3 p;
  float u, v, distance;
};

// Cuts a polygon where `side` is negative.
template <class F>
void Cut(std::vector<s_Corner>* poly, F side) {
  std::vector<s_Corner> out;
  // Goes round the edges from a to b, the last one leading back to the first corner. A kept corner
  // is copied and each change of sign adds the crossing point, so the order round the polygon
  // stays as it was. An empty polygon stays empty.
  for (size_t i = 0; i < poly->size(); i++) {
    const s_Corner &a = (*poly)[i], &b = (*poly)[(i + 1) % poly->size()];
    const float sa = side(a), sb = side(b);
    if (sa >= 0) out.push_back(a);
    if ((sa >= 0) == (sb >= 0)) continue;
    // The signs differ here, so the divisor cannot be 0. With sa = 3 and sb = -1 the crossing lies
    // at 3 / 4 of the way to b.
    const float t = sa / (sa - sb);
    out.push_back({a.p + (b.p - a.p) * t, a.u + (b.u - a.u) * t, a.v + (b.v - a.v) * t,
                   a.distance + (b.distance - a.distance) * t});
  }
  poly->swap(out);
}

// True only if all three corners lie beyond the same edge of the picture. A triangle that passes a
// corner of the picture slantwise may still get through; the cuts in Project then leave nothing of
// it.
bool MissesPicture(const s_Corner c[3]) {
  const auto all = [&](auto beyond) { return beyond(c[0]) && beyond(c[1]) && beyond(c[2]); };
  return all([](const s_Corner& k) { return k.u < 0; }) || all([](const s_Corner& k) { return k.u > 1; }) ||
         all([](const s_Corner& k) { return k.v < 0; }) || all([](const s_Corner& k) { return k.v > 1; });
}

s_Corner Map(const s_TEXPROJ& t, const c_Vector3& p) {
  const c_Vector3 to = p - t.origin;
  const float distance = to.Dot(t.dir);
  // A perspective picture widens with distance. The lower bound keeps points at or behind the
  // origin from dividing by 0 or turning the picture over. With half_w 0.5, a point 4 m ahead and
  // 1 m to the side gets u = 0.5 + 1 / (2 * 0.5 * 4) = 0.75.
  const float spread = t.orthogonal ? 1 : std::max(distance, 0.001f);
  return {p, 0.5f + to.Dot(t.side) / (2 * t.half_w * spread), 0.5f + to.Dot(t.other_side) / (2 * t.half_h * spread),
          distance};
}

// Soft pictures are whole up to their reach and gone at twice of it: what casts them may stand on the ground or above.
float Strength(const s_TEXPROJ& t, float distance) {
  if (!t.soft) return 1;
  // With a reach of 10 and an alpha distance of 0, a point at 15 m gets 2 - 1.5 = 0.5. The alpha
  // distance shifts the whole fade along the direction.
  return std::clamp(2 - (distance - t.alpha_distance) / t.reach, 0.0f, 1.0f);
}

// Turns one face into zero or more triangles at the end of `made`. The cheap tests on the three
// corners come before the polygon is built, as most of the cost lies in the cuts.
void Project(s_TEXPROJ* t, const c_cface& face, bool is_water = false) {
  const float facing = face.n.Dot(t->dir) * (is_water ? -1 : 1);  // the faces of water look into it
  if (facing > (t->limits_angle ? LIMIT_COSINE : 0)) return;
  s_Corner c[3];
  for (int i = 0; i < 3; i++) c[i] = Map(*t, face.v[i]);
  const float far = t->soft ? t->reach * 2 : t->reach;
  const auto all = [&](auto beyond) { return beyond(c[0]) && beyond(c[1]) && beyond(c[2]); };
  // Only a face wholly beyond the far end is dropped; one that crosses it is kept and not cut
  // there.
  if (MissesPicture(c) || all([&](const s_Corner& k) { return k.distance > far; })) return;
  if (t->clips_near && all([](const s_Corner& k) { return k.distance < 0; })) return;
  std::vector<s_Corner> poly(c, c + 3);
  if (t->clips_near) Cut(&poly, [](const s_Corner& k) { return k.distance; });
  // Ground behind the water's surface is cut away, while the water's own faces are spared. Without
  // water `surface` is the largest float and the cut removes nothing.
  if (!is_water) Cut(&poly, [&](const s_Corner& k) { return t->surface - k.distance; });
  if (t->clips_triangles) {
    Cut(&poly, [](const s_Corner& k) { return k.u; });
    Cut(&poly, [](const s_Corner& k) { return 1 - k.u; });
    Cut(&poly, [](const s_Corner& k) { return k.v; });
    Cut(&poly, [](const s_Corner& k) { return 1 - k.v; });
  }
  // A fan around the first corner: five corners give three triangles, and fewer than three corners
  // give none.
  for (size_t i = 2; i < poly.size(); i++) {
    s_TP_Tri& tri = t->made.emplace_back();
    const s_Corner* corner[3] = {&poly[0], &poly[i - 1], &poly[i]};
    for (int k = 0; k < 3; k++) {
      tri.v[k] = corner[k]->p;
      tri.texel[k][0] = corner[k]->u;
      tri.texel[k][1] = corner[k]->v;
      tri.texel[k][2] = Strength(*t, corner[k]->distance);
    }
  }
}

std::vector<const c_cface*> WaterNear(const c_Vector3& centre, float radius) {
  std::vector<const c_cface*> faces(MOST_WATER);
  const s_sphere around{centre, radius};
  faces.resize(WAT_OCT_GetFaces(&around, faces.data(), MOST_WATER));
  return faces;
}

// What lies lower than a water's surface may also be a dry pit beside it.
void KeepAbove(std::vector<s_Corner>* poly, float surface) {
  // The cuts work on a copy, which finds the part that is both below the surface and inside the
  // picture. The polygon itself is cut only after water has been found over that part.
  std::vector<s_Corner> low = *poly;
  Cut(&low, [&](const s_Corner& k) { return surface - k.p.z; });
  Cut(&low, [](const s_Corner& k) { return k.u; });
  Cut(&low, [](const s_Corner& k) { return 1 - k.u; });
  Cut(&low, [](const s_Corner& k) { return k.v; });
  Cut(&low, [](const s_Corner& k) { return 1 - k.v; });
  if (low.empty()) return;
  c_Vector3 middle;
  for (const s_Corner& k : low) middle += k.p * (1 / static_cast<float>(low.size()));
  // Ends 0.1 above the surface, so that the line passes through it and does not just touch it:
  // from 3.2 under a surface at 5 it goes up 1.9.
  const c_Vector3 up{0, 0, surface - middle.z + 0.1f};
  if (WAT_GetLineFirstCollision(&middle, &up, nullptr, nullptr))
    Cut(poly, [&](const s_Corner& k) { return k.p.z - surface; });
}

struct s_Blast {
  std::vector<s_I3D_VtxMap> vertices;
} blast;

}  // namespace

// The caller owns the projector. Its switches go one way only: to undo one, make a new projector.
s_TEXPROJ* COM_TEXPROJ_CteateTextureProjector() { return new s_TEXPROJ; }
void COM_TEXPROJ_DestroyTextureProjector(s_TEXPROJ* t) { delete t; }
void COM_TEXPROJ_EnableOrtogonalProjection(s_TEXPROJ* t) { t->orthogonal = true; }
void COM_TEXPROJ_DisableSortingAndTriangleClipping(s_TEXPROJ* t) { t->clips_triangles = false; }
void COM_TEXPROJ_DisableLimitAngle(s_TEXPROJ* t) { t->limits_angle = false; }
void COM_TEXPROJ_DisableNearPlaneClipping(s_TEXPROJ* t) { t->clips_near = false; }
void COM_TEXPROJ_EnableOthoDistaiceSoftAlphaBlending(s_TEXPROJ* t) { t->soft = true; }
void COM_TEXPROJ_SetMaxProjectFaces(s_TEXPROJ* t, u32 n) { t->max_faces = n; }
void COM_TEXPROJ_SetProjectorFov(s_TEXPROJ* t, float w, float h) {
  // Map divides by both halves, so they are kept above 0.
  t->half_w = std::max(w, 0.001f);
  t->half_h = std::max(h, 0.001f);
}
void COM_TEXPROJ_SetAlphaDistance(s_TEXPROJ* t, float d) { t->alpha_distance = d; }
void COM_TEXPROJ_SetProjectorMaxProjectionDistance(s_TEXPROJ* t, float d) { t->reach = std::max(d, 0.001f); }

void COM_TEXPROJ_SetProjectorSpace(s_TEXPROJ* t, const c_Matrix* m) {
  t->side = m->Row(0);
  t->other_side = m->Row(1);
  t->dir = m->Row(2);
  t->origin = m->Row(3);
  // Any scale in the matrix is dropped here; the size of the picture comes from SetProjectorFov
  // alone.
  for (c_Vector3* axis : {&t->side, &t->other_side, &t->dir}) axis->Normalize();
}

bool COM_TEXPROJ_Run(s_TEXPROJ* t) {
  // Triangles handed out after an earlier run are no longer valid from here on.
  t->made.clear();
  t->next = 0;
  if (!IsFinite(t->origin) || !IsFinite(t->dir)) return false;
  const float depth = t->soft ? t->reach * 2 : t->reach;
  const float wide = t->orthogonal ? 1 : depth;
  // The ball around the middle reaches the corners of the box that holds the whole projection. An
  // orthogonal picture with halves of 1 and a depth of 10 needs sqrt(1 + 1 + 25), about 5.2. In
  // perspective the halves are tangents and are first multiplied by the depth.
  const float radius = c_Vector3(t->half_w * wide, t->half_h * wide, depth * 0.5f).Length();
  const c_Vector3 middle = t->origin + t->dir * (depth * 0.5f), way = t->dir * depth;
  float share = 1;
  const bool over_water = WAT_GetLineFirstCollision(&t->origin, &way, &share, nullptr);
  // `share` is the part of the way to the first water: 0.3 of a depth of 10 puts the surface at 3
  // m. It must be known before the first Project.
  t->surface = over_water ? share * depth : std::numeric_limits<float>::max();
  if (over_water)
    for (const c_cface* face : WaterNear(middle, radius)) Project(t, *face, true);
  for (const c_cface* face : COM_TEXPROJ_GetFaces({middle, radius})) {
    if (t->made.size() >= t->max_faces) break;
    Project(t, *face);
  }
  // One face can give several triangles and the water above is not counted against the limit, so
  // the list may have run past it.
  if (t->made.size() > t->max_faces) t->made.resize(t->max_faces);
  return !t->made.empty();
}

// Starts the walk again. The cursor lies in the projector, so two walks over the same one disturb
// each other.
const s_TP_Tri* COM_TEXPROJ_GetFirstProjectedTriangle(s_TEXPROJ* t) {
  t->next = 0;
  return COM_TEXPROJ_GetNextProjectedTriangle(t);
}
const s_TP_Tri* COM_TEXPROJ_GetNextProjectedTriangle(s_TEXPROJ* t) {
  return t->next < t->made.size() ? &t->made[t->next++] : nullptr;
}
const c_Vector3* COM_TEXPROJ_GetVertex_A(const s_TP_Tri* t) { return &t->v[0]; }
const c_Vector3* COM_TEXPROJ_GetVertex_B(const s_TP_Tri* t) { return &t->v[1]; }
const c_Vector3* COM_TEXPROJ_GetVertex_C(const s_TP_Tri* t) { return &t->v[2]; }
const float* COM_TEXPROJ_GetTexel_a(const s_TP_Tri* t) { return t->texel[0]; }
const float* COM_TEXPROJ_GetTexel_b(const s_TP_Tri* t) { return t->texel[1]; }
const float* COM_TEXPROJ_GetTexel_c(const s_TP_Tri* t) { return t->texel[2]; }

void COM_TPR_calculate(s_TPR_Request* r) {
  r->made = 0;
  if (!r->vtx || !(r->size > 0) || !IsFinite(r->target) || !IsFinite(r->eye)) return;
  s_TEXPROJ t;
  t.dir = r->target - r->eye;
  t.dir.Normalize();
  // The cross product with the upright axis fades to nothing when looking almost straight up or
  // down, so another axis takes over there.
  c_Vector3 side = t.dir.Cross(std::fabs(t.dir.z) > 0.99f ? c_Vector3{0, 1, 0} : c_Vector3{0, 0, 1});
  side.Normalize();
  const c_Vector3 down = t.dir.Cross(side);
  t.side = side * std::cos(r->rotation) + down * std::sin(r->rotation);
  t.other_side = down * std::cos(r->rotation) - side * std::sin(r->rotation);
  // With the origin in the target, the target itself gets u = v = 0.5, the middle of the picture.
  t.origin = r->target;
  t.orthogonal = true;
  t.half_w = r->size;
  t.half_h = r->size;
  // The corners of the square lie 1.41 sizes from the target, so 1.5 sizes take them in.
  for (const c_cface* face : COM_TEXPROJ_GetFaces({r->target, r->size * 1.5f})) {
    if (r->made == r->limit) break;
    // Only faces whose plane passes within 5 cm of the target are marked, which keeps a mark from
    // spreading onto steps or walls beside it.
    if (std::fabs((r->target - face->v[0]).Dot(face->n)) > PLANE_DISTANCE || t.dir.Dot(face->n) > r->facing) continue;
    s_Corner c[3];
    for (int i = 0; i < 3; i++) c[i] = Map(t, face->v[i]);
    if (MissesPicture(c)) continue;
    // Three vertices for each triangle: the third one, with `made` at 2, starts at vtx[6]. The
    // triangles are not cut, so u and v may leave 0..1.
    s_I3D_VtxWT* out = r->vtx + r->made++ * 3;
    for (int i = 0; i < 3; i++) out[i] = {c[i].p + face->n * r->offset, 0xFFFFFFFF, c[i].u, c[i].v};
  }
}

// Soot stays above the water: what lies on the bed would darken the surface over it.
u32 COM_ExplMapper_Init(const s_sphere* sphere) {
  blast.vertices.clear();
  if (!sphere || !(sphere->radius > 0)) return 0;
  const std::vector<const c_cface*> water = WaterNear(sphere->center, sphere->radius);
  for (const c_cface* face : COM_TEXPROJ_GetFaces(*sphere)) {
    // Height of the centre over the face's plane. A centre up to 0.1 behind the plane still counts
    // and gets full strength below.
    const float distance = (sphere->center - face->v[0]).Dot(face->n);
    if (distance < -0.1f || distance > sphere->radius) continue;
    c_Vector3 side = face->n.Cross(std::fabs(face->n.z) > 0.9f ? c_Vector3{0, 1, 0} : c_Vector3{0, 0, 1});
    side.Normalize();
    const c_Vector3 other = face->n.Cross(side);
    // Fades with the distance from the plane, the same for the whole face: 1 m away at a radius of
    // 4 gives 0.75 and an alpha of 191.
    const float strength = 1 - std::max(distance, 0.0f) / sphere->radius;
    const u32 argb = static_cast<u32>(strength * 255) << 24 | 0xFFFFFF;
    // A point one radius from the centre along an axis lands on the picture's edge, at 0 or 1.
    const float scale = 0.5f / sphere->radius;
    std::vector<s_Corner> poly;
    for (const c_Vector3& p : face->v) {
      const c_Vector3 to = p - sphere->center;
      poly.push_back({p, 0.5f + to.Dot(side) * scale, 0.5f + to.Dot(other) * scale, 0});
    }
    if (!water.empty()) KeepAbove(&poly, water.back()->v[0].z);
    for (size_t i = 2; i < poly.size(); i++)
      for (const s_Corner& k : {poly[0], poly[i - 1], poly[i]})
        blast.vertices.push_back({k.p + face->n * 0.002f, argb, k.u, k.v, strength});
  }
  return static_cast<u32>(blast.vertices.size() / 3);
}

// `out` must have room for three times the number that Init returned.
void COM_ExplMapper_FillFaces(s_I3D_VtxMap* out) { std::copy(blast.vertices.begin(), blast.vertices.end(), out); }
void COM_ExplMapper_Release() { blast.vertices.clear(); }

std::vector<const c_cface*> COM_TEXPROJ_GetFaces(const s_sphere& around) {
  std::vector<const c_cface*> faces(512);
  for (;;) {
    const u32 room = static_cast<u32>(faces.size()), found = COL_OCT_GetFaces_Low(&around, faces.data(), room);
    // A full array cannot show whether more faces were left out, so the query is repeated with
    // twice the room until some stays free.
    faces.resize(found < room ? found : size_t{room} * 2);
    if (found < room) return faces;
  }
}
