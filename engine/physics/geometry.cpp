/*
 * Answers how lines, rays, segments, planes and spheres lie to each other, and cuts textured
 * triangles to the unit square. The functions are stateless and build on one another: the segment
 * tests clamp what the endless line gives, and the distance of two segments falls back on point
 * against segment. Many comparisons are written as a negated success, so that a value that is no
 * number ends as a miss. Results go out through pointers, most of which may be null.
 */
#include "engine/physics/geometry.h"

#include <algorithm>
#include <cfloat>

bool CALC_InterLineCface(const c_Vector3* start, const c_Vector3* seg, const c_cface* face, float* t) {
  const c_Vector3 e1 = face->v[1] - face->v[0], e2 = face->v[2] - face->v[0], from = *start - face->v[0];
  const c_Vector3 a = seg->Cross(e2), b = from.Cross(e1);
  // Solves start + seg * at = v[0] + e1 * u + e2 * v. The sign of `area` tells the side the line
  // comes from; dividing by it cancels the sign, so both sides hit. It is 0 when the segment runs
  // along the plane, has no length, or the triangle is flat.
  const float area = e1.Dot(a);
  if (area == 0) return false;
  const float u = from.Dot(a) / area, v = seg->Dot(b) / area, at = e2.Dot(b) / area;
  // The same tolerance as the search trees: what they find is found here too.
  if (!(u >= -1e-5f && v >= -1e-5f && u + v <= 1.00001f && at >= 0 && at <= 1)) return false;
  if (t) *t = at;
  return true;
}

bool CALC_InterLineGlobe(const c_Vector3* a, const c_Vector3* b, const s_sphere* s) {
  c_Vector3 nearest;
  const c_Vector3 seg = *b - *a;
  CALC_NearestPointLineSegment(&s->center, a, &seg, &nearest);
  return nearest.Dist2(s->center) <= s->radius * s->radius;
}

bool CALC_InterLineGlobeOpt(const c_Vector3* start, const c_Vector3* dir, float len, const s_sphere* s, float* t) {
  float dist;
  // The ray is endless, so a sphere beyond `len` is turned down here. `t` is written on a hit only
  // and is a distance, not a share of the length.
  if (!CALC_InterLineSphere(start, dir, s, &dist) || !(dist <= len)) return false;
  if (t) *t = dist;
  return true;
}

bool CALC_InterLineSphere(const c_Vector3* start, const c_Vector3* dir, const s_sphere* s, float* dist) {
  const c_Vector3 to = s->center - *start;
  // `ahead` is how far along the ray the centre lies, `root` the squared half chord. With radius 2
  // and the centre 10 straight ahead, root is 4 and the distance 10 - 2 = 8. This holds for a unit
  // direction only. A start inside counts as a hit at 0, even when the centre lies behind.
  const float ahead = to.Dot(*dir), outside = to.Length2() - s->radius * s->radius;
  const float root = s->radius * s->radius - (to - *dir * ahead).Length2();
  if (!(outside <= 0) && !(ahead >= 0 && root >= 0)) return false;
  if (dist) *dist = outside <= 0 ? 0 : ahead - std::sqrt(root);
  return true;
}

float CALC_DistPointPlane(const c_Vector3* p, const c_cface* face) { return face->n.Dot(*p - face->v[0]); }

float CALC_NearestPointLineSegment(const c_Vector3* p, const c_Vector3* a, const c_Vector3* seg, c_Vector3* out) {
  const float t = std::clamp(CALC_NearestPointLine(p, a, seg, nullptr), 0.0f, 1.0f);
  if (out) *out = *a + *seg * t;
  return t;
}

float CALC_NearestPointLine(const c_Vector3* p, const c_Vector3* a, const c_Vector3* dir, c_Vector3* out) {
  const float length2 = dir->Length2();
  // `dir` needs no unit length: t is measured in lengths of `dir`, so 1 is its end. Without a
  // length t stays 0 and the nearest point is `a`.
  const float t = length2 > 0 ? (*p - *a).Dot(*dir) / length2 : 0;
  if (out) *out = *a + *dir * t;
  return t;
}

bool CALC_NearestLineLine(const c_Vector3* a0, const c_Vector3* a1, const c_Vector3* b0, const c_Vector3* b1, float* ta,
                          float* tb) {
  const c_Vector3 a = *a1 - *a0, b = *b1 - *b0, from = *a0 - *b0;
  const float aa = a.Length2(), bb = b.Length2(), ab = a.Dot(b);
  // This is aa * bb times the squared sine of the angle between the lines. Comparing it with aa *
  // bb makes the limit independent of the lengths. A line of length 0 gives 0 > 0 and so counts as
  // parallel.
  const float area = aa * bb - ab * ab;
  if (!(area > 1e-7f * aa * bb)) return false;
  const float fa = from.Dot(a), fb = from.Dot(b);
  if (ta) *ta = (ab * fb - bb * fa) / area;
  if (tb) *tb = (aa * fb - ab * fa) / area;
  return true;
}

float CALC_LineSegLineSegDist2(const c_Vector3* a0, const c_Vector3* a1, const c_Vector3* b0, const c_Vector3* b1) {
  float ta, tb, best = FLT_MAX;
  const c_Vector3 a = *a1 - *a0, b = *b1 - *b0;
  if (CALC_NearestLineLine(a0, a1, b0, b1, &ta, &tb) && ta >= 0 && ta <= 1 && tb >= 0 && tb <= 1)
    best = (*a0 + a * ta).Dist2(*b0 + b * tb);
  // Else the shortest way starts at one of the four ends. So it may between lines so parallel that rounding moves `ta`.
  const auto try_end = [&](const c_Vector3* end, const c_Vector3* start, const c_Vector3* seg) {
    c_Vector3 nearest;
    CALC_NearestPointLineSegment(end, start, seg, &nearest);
    best = std::min(best, nearest.Dist2(*end));
  };
  try_end(a0, b0, &b);
  try_end(a1, b0, &b);
  try_end(b0, a0, &a);
  try_end(b1, a0, &a);
  return best;
}

namespace {
u32 MixColour(u32 a, u32 b, float t) {
  u32 mixed = 0;
  for (int shift = 0; shift < 32; shift += 8) {
    const float from = float(a >> shift & 255), to = float(b >> shift & 255);
    // Adding 0.5 rounds to the nearest step: from 10 to 13 at t = 0.5 gives 11.5 + 0.5 = 12. `t`
    // has to stay in 0..1, or a channel could spill into its neighbour.
    mixed |= u32(from + (to - from) * t + 0.5f) << shift;
  }
  return mixed;
}

s_VtxUV Between(const s_VtxUV& a, const s_VtxUV& b, float t) {
  return {a.pos + (b.pos - a.pos) * t, MixColour(a.colour, b.colour, t), a.u + (b.u - a.u) * t, a.v + (b.v - a.v) * t};
}
}  // namespace

u32 CALC_CLIP_UV2D(const s_VtxUV tri[3], s_VtxUV* out, u32 cap) {
  constexpr int MOST = 7;  // each of the four borders adds at most one corner
  s_VtxUV poly[MOST + 1], cut[MOST + 1];
  int count = 3;
  for (int i = 0; i < 3; i++) {
    if (!std::isfinite(tri[i].u) || !std::isfinite(tri[i].v)) return 0;
    poly[i] = tri[i];
  }
  const auto inside = [](const s_VtxUV& p, int border) {
    return border == 0 ? p.u : border == 1 ? 1 - p.u : border == 2 ? p.v : 1 - p.v;
  };
  for (int border = 0; border < 4 && count; border++) {
    int kept = 0;
    for (int i = 0; i < count; i++) {
      const s_VtxUV &a = poly[i], &b = poly[(i + 1) % count];
      const float da = inside(a, border), db = inside(b, border);
      if (da >= 0 && kept < MOST) cut[kept++] = a;
      // The signs differ, so the divisor can't be 0. An edge from u = 0.5 to 1.5 has da = 0.5 and
      // db = -0.5 at the border u = 1, which gives t = 0.5 and a new corner at u = 1.
      if ((da >= 0) != (db >= 0) && kept < MOST) cut[kept++] = Between(a, b, da / (da - db));
    }
    std::copy(cut, cut + kept, poly);
    count = kept;
  }
  u32 triangles = 0;
  // The cut polygon stays convex, so a fan from corner 0 fills it: 7 corners give 5 triangles.
  // `out` needs room for three corners per triangle of `cap`.
  for (int i = 2; i < count && triangles < cap; i++, triangles++) {
    out[triangles * 3] = poly[0];
    out[triangles * 3 + 1] = poly[i - 1];
    out[triangles * 3 + 2] = poly[i];
  }
  return triangles;
}

float COM_COL_RayFace(const c_Vector3* origin, const c_Vector3* dir, const c_Vector3 corners[3], const c_Vector3* n,
                      c_Vector3* hit) {
  const float slope = dir->Dot(*n);
  if (slope == 0) return FLT_MAX;
  const float dist = (corners[0] - *origin).Dot(*n) / slope;
  if (!(dist >= 0 && dist < FLT_MAX)) return FLT_MAX;
  const c_Vector3 p = *origin + *dir * dist;
  bool left = false, right = false;  // of the edges, seen along the normal
  for (int i = 0; i < 3; i++) {
    const c_Vector3 edge = corners[(i + 1) % 3] - corners[i];
    // With a unit normal `side` is the edge's length times the distance from it, so the tolerance
    // is 1e-5 of the edge's length. The point is outside only if it lies left of one edge and
    // right of another, which makes the winding of the corners irrelevant.
    const float side = edge.Cross(p - corners[i]).Dot(*n), tolerance = 1e-5f * edge.Length2();
    left |= side > tolerance;
    right |= side < -tolerance;
  }
  if (left && right) return FLT_MAX;
  if (hit) *hit = p;
  return dist;
}
