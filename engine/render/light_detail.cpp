/*
 * Cuts the triangles of an object into smaller ones near lamps, so that light computed at corners
 * alone still shows on large faces. LDE_Refine asks for the lamps that reach the object and
 * returns its own mesh if there are none or no edge is too long for them. Otherwise the triangles
 * go through c_Refiner, which splits them until TooLong is content or a limit is met, and writes
 * them to a mesh kept for the thread. LDE_CoarseCorners puts the same test to a part without
 * cutting it, so that baking and drawing agree on which faces are coarse.
 */
#include "engine/render/light_detail.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/render/i3d_driver.h"
#include "engine/render/scene_view.h"

namespace {

// Splitting stops at 60000 corners, below the 65535 that the indices can take, which leaves room
// for the remaining triangles to go out whole.
constexpr u32 MOST_LIGHTS = 8, MOST_CORNERS = 60000;
constexpr u32 FULL = 0xFFFF;  // triangles hold 16-bit numbers
// An edge is halved at most once per round, so its pieces are no shorter than 1/128 of it, and one
// triangle gives at most 4^7 = 16384.
constexpr int MOST_SPLITS = 7;
constexpr float EDGE_OF_RADIUS = 0.3f;  // the longest edge that shows a light well
constexpr float SHORTEST = 0.4f;        // metres

// `world` is `pos` after the object's matrix. It is carried along so that edges can be measured in
// metres without transforming each new corner.
struct s_Corner {
  c_Vector3 pos, normal, world;
  float u = 0, v = 0;
  u32 baked = 0;
};

// Averages four bytes at once, rounding down: the shared bits plus half of those that differ. The
// mask drops the bit that the shift brings in from the byte above. For 0x10 and 0x30 that is 0x10
// + 0x10 = 0x20.
u32 Middle(u32 a, u32 b) { return (a & b) + ((a ^ b) >> 1 & 0x7F7F7F7F); }

s_Corner Middle(const s_Corner& a, const s_Corner& b) {
  return {(a.pos + b.pos) * 0.5f, (a.normal + b.normal) * 0.5f, (a.world + b.world) * 0.5f,
          (a.u + b.u) * 0.5f,     (a.v + b.v) * 0.5f,           Middle(a.baked, b.baked)};
}

// Looks at the edge alone, so that the triangles on both its sides decide alike and no gap opens between them.
bool TooLong(t_Lamps lights, const c_Vector3& a, const c_Vector3& b) {
  const c_Vector3 along = b - a;
  const float length2 = along.Length2();
  if (length2 < SHORTEST * SHORTEST) return false;
  for (const s_ShadeLight* light : lights) {
    // A lamp of radius 5 allows edges of 1.5 m. One of radius 1 would ask for 0.3 m, so the floor
    // of 0.4 m applies.
    const float longest = std::max(light->radius * EDGE_OF_RADIUS, SHORTEST);
    if (length2 < longest * longest) continue;
    // The middle of a large triangle can be lit while its edges are not: reach as far as the edge is long.
    const float reach = light->radius + std::sqrt(length2) * 0.6f;
    // The point of the edge nearest to the lamp, held between its ends. length2 can't be zero
    // here, as short edges have already returned.
    const float t = std::clamp((light->pos - a).Dot(along) / length2, 0.0f, 1.0f);
    if (light->pos.Dist2(a + along * t) < reach * reach) return true;
  }
  return false;
}

class c_Refiner {
 public:
  c_Refiner(t_Lamps l, s_I3D_Item* to, std::vector<u32>* light) : lights(l), out(to), baked(light) {}

  // Rotates the corners so that Cut finds a long edge first, and a second one right after it. If
  // c-a and a-b are long, the call is Cut(c, a, b). Rotating, unlike swapping, keeps the winding.
  void Triangle(const s_Corner& a, const s_Corner& b, const s_Corner& c, int splits) {
    const bool room = splits < MOST_SPLITS && out->pos.size() < MOST_CORNERS;
    const bool ab = room && TooLong(lights, a.world, b.world), bc = room && TooLong(lights, b.world, c.world),
               ca = room && TooLong(lights, c.world, a.world);
    const int cuts = ab + bc + ca;
    if (!cuts) return Emit(a, b, c);
    if (cuts == 3) return CutAll(a, b, c, splits + 1);
    const bool two = cuts == 2;
    if (ab && (bc || !two)) return Cut(a, b, c, two, splits + 1);
    if (bc && (ca || !two)) return Cut(b, c, a, two, splits + 1);
    Cut(c, a, b, two, splits + 1);
  }

 private:
  void CutAll(const s_Corner& a, const s_Corner& b, const s_Corner& c, int splits) {
    const s_Corner p = Middle(a, b), q = Middle(b, c), r = Middle(c, a);
    Triangle(a, p, r, splits);
    Triangle(p, b, q, splits);
    Triangle(r, q, c, splits);
    Triangle(p, q, r, splits);
  }
  // From a to b, and if it has two long edges from b to c as well.
  void Cut(const s_Corner& a, const s_Corner& b, const s_Corner& c, bool two, int splits) {
    const s_Corner p = Middle(a, b), q = two ? Middle(b, c) : c;
    // With one long edge q is c, and these two triangles fill the whole. With two, they leave the
    // piece a, q, c for the third call.
    Triangle(a, p, q, splits);
    Triangle(p, b, q, splits);
    if (two) Triangle(a, q, c, splits);
  }
  // Corners are not shared: each one is appended, so its index is the size before it. Positions,
  // normals, coordinates and baked light must grow in step.
  void Emit(const s_Corner& a, const s_Corner& b, const s_Corner& c) {
    for (const s_Corner* k : {&a, &b, &c}) {
      // The triangle is left unfinished here; LDE_Refine sees the full size and throws the mesh
      // away.
      if (out->pos.size() >= FULL) return;
      out->idx.push_back(static_cast<u16>(out->pos.size()));
      out->pos.push_back(k->pos);
      out->nrm.push_back(k->normal);
      out->uv[0].insert(out->uv[0].end(), {k->u, k->v});
      baked->push_back(k->baked);
    }
  }
  const t_Lamps lights;
  s_I3D_Item* out;
  std::vector<u32>* baked;
};

// `baked` must point to the light of this part's first corner, or be null. A missing normal
// becomes straight up, and missing coordinates stay 0.
s_Corner CornerOf(const s_I3D_Item& item, size_t i, const c_Matrix& world, const u32* baked) {
  s_Corner c;
  c.pos = item.pos[i];
  c.normal = i < item.nrm.size() ? item.nrm[i] : c_Vector3{0, 0, 1};
  GAM_MAT_TransformPoint(&c.world, c.pos, world);
  if (item.uv[0].size() > i * 2 + 1) {
    c.u = item.uv[0][i * 2];
    c.v = item.uv[0][i * 2 + 1];
  }
  if (baked) c.baked = baked[i];
  return c;
}

// `triangle` is the place of the first corner in `idx`, so it goes 0, 3, 6.
bool IsCoarse(const s_I3D_Item& item, size_t triangle, const c_Matrix& world, t_Lamps lights) {
  c_Vector3 p[3];
  for (size_t k = 0; k < 3; k++) GAM_MAT_TransformPoint(&p[k], item.pos[item.idx[triangle + k]], world);
  return TooLong(lights, p[0], p[1]) || TooLong(lights, p[1], p[2]) || TooLong(lights, p[2], p[0]);
}

bool IsCoarse(const I3D_mesh& mesh, const c_Matrix& world, t_Lamps lights) {
  for (const s_I3D_Item& item : mesh.items)
    for (size_t i = 0; i + 2 < item.idx.size(); i += 3)
      if (IsCoarse(item, i, world, lights)) return true;
  return false;
}

}  // namespace

// A corner shared by a coarse and a fine face counts as coarse.
std::vector<bool> LDE_CoarseCorners(const s_I3D_Item& item, const c_Matrix& world, t_Lamps lights) {
  std::vector<bool> coarse(item.pos.size());
  for (size_t i = 0; i + 2 < item.idx.size(); i += 3)
    if (IsCoarse(item, i, world, lights))
      for (size_t k = 0; k < 3; k++) coarse[item.idx[i + k]] = true;
  return coarse;
}

s_ShownMesh LDE_Refine(const I3D_obj& obj, const c_Matrix& world) {
  static thread_local I3D_mesh mesh;
  static thread_local std::vector<u32> baked;
  std::array<const s_ShadeLight*, MOST_LIGHTS> reaching;
  const t_Lamps lights(reaching.data(), SHD_Reaching(SHD_WorldSphere(obj, world), &obj, reaching.data(), MOST_LIGHTS));
  if (lights.empty() || obj.flags & I3D_OBJ_NO_LIGHTING || !IsCoarse(*obj.mesh, world, lights))
    return {obj.mesh, &obj.baked};

  // Baked light lies in one row for all parts, and `at` is where the current part begins.
  size_t at = 0;
  // Light with another number of corners doesn't fit this mesh and is not read.
  const bool has_baked = obj.baked.size() == obj.mesh->CornerCount();
  mesh.items.resize(obj.mesh->items.size());
  baked.clear();
  for (size_t n = 0; n < mesh.items.size(); n++) {
    const s_I3D_Item& from = obj.mesh->items[n];
    s_I3D_Item& to = mesh.items[n];
    // Clearing keeps the memory from earlier calls. One set of coordinates is filled, hence the
    // single channel below.
    to.pos.clear();
    to.nrm.clear();
    to.uv[0].clear();
    to.idx.clear();
    to.mat = from.mat;
    to.nch = 1;
    c_Refiner refiner(lights, &to, &baked);
    const auto corner = [&](size_t i) { return CornerOf(from, i, world, has_baked ? &obj.baked[at] : nullptr); };
    for (size_t i = 0; i + 2 < from.idx.size(); i += 3) {
      const s_Corner a = corner(from.idx[i]), b = corner(from.idx[i + 1]), c = corner(from.idx[i + 2]);
      // Faces that REN_FaceVisible turns down are left out, so the result fits just the view it
      // was made for.
      if (REN_FaceVisible(a.world, b.world, c.world)) refiner.Triangle(a, b, c, 0);
    }
    if (to.pos.size() >= FULL) return {obj.mesh, &obj.baked};  // better coarse light than holes
    at += from.pos.size();
  }
  // The refiner has stored zeros for the missing light; an empty list keeps them from being taken
  // for black.
  if (!has_baked) baked.clear();
  return {&mesh, &baked};
}
