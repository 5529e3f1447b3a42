/*
 * Keeps the water faces in one tree and answers box, line and missile queries on it. WaterFaces
 * hands the tree out so that others can fill it, while WAT_Init and WAT_Release both empty it.
 * Face pointers given out point into the tree's own list, so they hold only while that stays
 * unchanged.
 */
#include "engine/physics/water.h"

#include "engine/physics/level_search.h"

namespace {
c_FaceTree water;

// The list is static to reuse its memory, so calls must not overlap. Pairs sort by lowest corner,
// then face index, which keeps the order repeatable. The cap applies after sorting, so the highest
// faces are the ones dropped.
u32 FacesInBox(const s_TreeBox& box, const c_cface** out, u32 cap) {
  static std::vector<std::pair<float, u32>> found;  // lowest corner, face
  found.clear();
  water.InBox(box, 3, [&](const s_FacePacket& p, int lanes) {
    for (; lanes; lanes &= lanes - 1) {
      const u32 f = p.Face(__builtin_ctz(lanes));
      const auto& v = water.faces[f].v;
      found.push_back({std::min({v[0].z, v[1].z, v[2].z}), f});
    }
  });
  std::sort(found.begin(), found.end());
  const u32 count = std::min(cap, u32(found.size()));
  for (u32 i = 0; i < count; i++) out[i] = &water.faces[found[i].second];
  return count;
}
}  // namespace

c_FaceTree& WaterFaces() { return water; }

void WAT_Init() { water.Clear(); }
void WAT_Release() { water.Clear(); }

u32 WAT_OCT_GetFaces(const s_sphere* s, const c_cface** out, u32 cap) {
  const c_Vector3 r{s->radius, s->radius, s->radius};
  return FacesInBox({s->center - r, s->center + r}, out, cap);
}

u32 WAT_OCT_GetFacesLine(const c_Vector3* start, const c_Vector3* seg, const c_cface** out, u32 cap) {
  s_TreeBox box;
  // A line may run backwards: start 5 with seg -3 gives lo 2 and hi 5.
  for (int a = 0; a < 3; a++) {
    const float from = (*start)[a], to = from + (*seg)[a];
    box.lo[a] = std::min(from, to);
    box.hi[a] = std::max(from, to);
  }
  return FacesInBox(box, out, cap);
}

bool WAT_GetLineFirstCollision(const c_Vector3* start, const c_Vector3* seg, float* t, const c_cface** face) {
  float at = 1;
  u32 f = s_FacePacket::NONE;
  if (IsPlace(*start) && IsPlace(*seg))
    f = water.FirstOnLine(*start, *seg, 3, &at, [](const c_cface&) { return true; });
  if (t) *t = at;
  if (face) *face = f == s_FacePacket::NONE ? nullptr : &water.faces[f];
  return f != s_FacePacket::NONE;
}

u32 WAT_GetMissileCollisions(const c_Vector3* start, const c_Vector3* seg, s_COM_COL_info_col* out, u32 cap, float* cut,
                             u32 group) {
  // Without a cut, the limit is 1, the end of the segment.
  float reach = cut ? *cut : 1;
  const u32 count = MissileHits(water, 3, *start, *seg, group, out, cap, &reach);
  if (cut) *cut = reach;
  return count;
}
