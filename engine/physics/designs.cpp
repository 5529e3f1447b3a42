// Collision designs: their boxes and balls, and questions about a shape that is not (yet) in the world.
#include <algorithm>
#include <cfloat>

#include "base/numbers.h"
#include "engine/physics/body_search.h"
#include "engine/physics/level_search.h"
#include "engine/scene/node.h"

namespace {
constexpr float THINNEST = 0.01f;  // half size: thinner boxes would slip through each other
constexpr float MAY_OVERLAP = 0.01f;
constexpr u32 NONE = ~0u;
constexpr u32 MOST_PARTS = 16;  // of more, only the box around all is kept

// A design leaves out points that are no numbers or too far away.
bool IsPoint(c_Vector3 p, float r) { return p.Length2() < 1e8f && std::fabs(r) < 1e4f; }

// Which of its parts each vertex belongs to: vertices that share a face are one part. Returns the number of parts.
u32 FindParts(const s_collision_design& d, std::vector<u32>* part) {
  auto& top = *part;
  top.resize(d.vtx.size());
  // Each vertex points to another of its part, or to itself if it is the root. Joins hang the
  // higher root under the lower, so a root is the lowest vertex of its part.
  for (u32 i = 0; i < top.size(); i++) top[i] = i;
  const auto find = [&](u32 i) {
    while (top[i] != i) i = top[i] = top[top[i]];
    return i;
  };
  // `face` is a run of records: a count, then that many vertex indices. The minimum cuts short a
  // last record that claims more than is left.
  for (size_t i = 0; i < d.face.size();) {
    const size_t n = std::min(size_t(d.face[i]), d.face.size() - i - 1);
    for (size_t k = 2; k <= n; k++)
      if (std::max(d.face[i + 1], d.face[i + k]) < top.size()) {
        const u32 a = find(d.face[i + 1]), b = find(d.face[i + k]);
        top[std::max(a, b)] = std::min(a, b);
      }
    i += n + 1;
  }
  // Vertices without a face belong together.
  std::vector<bool> joined(top.size());
  for (u32 i = 0; i < top.size(); i++)
    if (top[i] != i) joined[i] = joined[find(i)] = true;
  u32 loose = NONE;
  for (u32 i = 0; i < top.size(); i++) {
    if (joined[i]) continue;
    loose = std::min(loose, i);
    top[i] = loose;
  }
  u32 parts = 0;
  // A root is numbered before the vertices that hang on it, because it comes first: roots 0, 0, 2,
  // 0, 2 become parts 0, 0, 1, 0, 1.
  std::vector<u32> number(top.size());
  for (u32 i = 0; i < top.size(); i++) {
    const u32 first = find(i);  // never above i
    number[i] = first == i ? parts++ : number[first];
  }
  top = number;
  return parts;
}

// A mirrored scale would turn a half size negative, hence the absolute value: lo 0, hi 2 and scale
// -3 give centre -3 and half size 3.
s_Solid BoxAround(c_Vector3 lo, c_Vector3 hi, c_Vector3 scale) {
  s_Solid box{Times((lo + hi) * 0.5f, scale), {}, Times((hi - lo) * 0.5f, scale), 0};
  for (int a = 0; a < 3; a++) box.half[a] = std::max(std::fabs(box.half[a]), THINNEST);
  return box;
}

// A box around each part and a ball for each sphere.
std::vector<s_Solid> ShapeOf(const s_collision_design& d, c_Vector3 scale) {
  std::vector<u32> part;
  const u32 parts = FindParts(d, &part);
  if (parts > MOST_PARTS) return {BoxOf(d, scale)};
  // The boxes start inside out, so the first point sets both ends. A part whose points were all
  // left out stays that way and is skipped below.
  std::vector<s_TreeBox> boxes(parts, {{FLT_MAX, FLT_MAX, FLT_MAX}, {-FLT_MAX, -FLT_MAX, -FLT_MAX}});
  for (size_t i = 0; i < part.size(); i++) {
    const c_Vector3 p = d.vtx[i].p;
    if (!IsPoint(p, 0)) continue;
    s_TreeBox& b = boxes[part[i]];
    for (int a = 0; a < 3; a++) {
      b.lo[a] = std::min(b.lo[a], p[a]);
      b.hi[a] = std::max(b.hi[a], p[a]);
    }
  }
  std::vector<s_Solid> shape;
  for (const auto& b : boxes)
    if (b.lo.x <= b.hi.x) shape.push_back(BoxAround(b.lo, b.hi, scale));
  // A ball cannot be stretched, so it grows by the largest scale: radius 0.5 at scale (1, 2, -3)
  // becomes 1.5.
  const float size = std::max({std::fabs(scale.x), std::fabs(scale.y), std::fabs(scale.z)});
  for (const auto& s : d.sph)
    if (IsPoint(s.c, s.r)) shape.push_back(s_Solid::Ball(Times(s.c, scale), std::max(s.r * size, THINNEST)));
  // A shape always has at least one solid, and COM_Tesmor_GetDoorsFloorProjection takes the first
  // without asking.
  if (shape.empty()) shape.push_back(BoxOf(d, scale));
  return shape;
}

struct s_Placed {  // a design at a node's matrix
  c_Vector3 pos;
  s_Axes axes;
  std::vector<s_Solid> shape;
};

s_Placed Place(const s_collision_design& d, const c_Matrix& node) {
  s_Placed p;
  c_Vector3 scale;
  p.axes = AxesOf(node, &scale);
  // The solids count from `com`, not from the node's origin, so `com` is scaled and turned before
  // they are placed around it.
  p.pos = node.Row(3) + p.axes.ToWorld(Times(d.com, scale));
  p.shape = ShapeOf(d, scale);
  for (auto& s : p.shape) {
    s.center = p.pos + p.axes.ToWorld(s.center);
    s.axes = p.axes;
  }
  return p;
}

bool Overlap(const s_Touches& t) {
  return std::any_of(t.touch, t.touch + t.count, [](const s_Touch& o) { return o.gap < -MAY_OVERLAP; });
}

bool Overlap(const s_Placed& p, const TesmorBody& b) {
  s_Touches touches;
  for (const auto& s : p.shape)
    for (u32 i = 0; i < b.shape.size(); i++) TouchSolids(s, b.Solid(i), 0, &touches);
  return Overlap(touches);
}

bool OverlapsLevel(const s_Placed& p) {
  for (const auto& s : p.shape) {
    std::vector<u32> faces;
    LevelFacesInBox(s.Bound(), &faces);
    s_Touches touches;
    c_FaceTouches found(s, 0, &touches);
    for (u32 f : faces) {
      found.Add(LevelFace(f));
      if (Overlap(touches)) return true;
      // Touches so far do not overlap, or the line above would have returned, so they can go. Each
      // face thus finds at least 32 of the 64 places free.
      if (touches.count > s_Touches::ROOM / 2) touches.count = 0;
    }
    TouchLevelBalls(s, 0, &touches);
    if (Overlap(touches)) return true;
  }
  return false;
}
}  // namespace

// Reads the stored box, so COM_Tesmor_RebuildCollisionDesignTree must have run since the points
// last changed.
s_Solid BoxOf(const s_collision_design& d, c_Vector3 scale) {
  return BoxAround({d.box.min_x, d.box.min_y, d.box.min_z}, {d.box.max_x, d.box.max_y, d.box.max_z}, scale);
}

void MakeShape(TesmorBody& b) {
  b.shape = ShapeOf(*b.design, b.scale);
  b.inner_radius = 1e9f;
  b.middle_reach = 0;
  for (const auto& s : b.shape) {
    // A radius of 0 marks a box. Half sizes 1, 0.2 and 0.5 beside a ball of radius 0.3 make
    // `inner_radius` 0.2.
    const float least = s.radius > 0 ? s.radius : std::min({s.half.x, s.half.y, s.half.z});
    b.inner_radius = std::min(b.inner_radius, least);
    b.middle_reach = std::max(b.middle_reach, s.center.Length());
  }
}

void COM_Tesmor_RebuildCollisionDesignTree(s_collision_design* d) {
  if (!d) return;
  d->tree.reset();
  c_Vector3 lo{1e30f, 1e30f, 1e30f}, hi = -lo;
  const auto add = [&](c_Vector3 p, float r) {
    if (!IsPoint(p, r)) return void(Refuse(nullptr, "has points without a place; they are left out"));
    for (int a = 0; a < 3; a++) {
      lo[a] = std::min(lo[a], p[a] - r);
      hi[a] = std::max(hi[a], p[a] + r);
    }
  };
  for (const auto& v : d->vtx) add(v.p, 0);
  for (const auto& s : d->sph) add(s.c, std::fabs(s.r));
  if (lo.x > hi.x) lo = hi = {};
  d->box = {lo.x, hi.x, lo.y, hi.y, lo.z, hi.z};
  // Bodies hold solids of their own made from the design, so those in the world are made anew and
  // posed again where they stand.
  for (auto& b : physics.bodies)
    if (b->design == d) {
      MakeShape(*b);
      SetPose(*b, b->pos, b->rot);
    }
}

float COM_Tesmor_ComputeCollisionDesignControlSum(const s_collision_design* d) {
  if (!d) return 0;
  // Each number counts with a weight of its own, so that swapped ones show. Kept small, so that the float is exact
  // enough.
  double sum = 0;
  u32 place = 0;
  // Weights run 1, 1.037, 1.074 and so on, starting over after 97 numbers. With them 1, 2 adds up
  // to 3.074 but 2, 1 to 3.037.
  const auto add = [&](float v) { sum += double(v) * (1 + place++ % 97 * 0.037); };
  for (const auto& v : d->vtx) {
    add(v.p.x);
    add(v.p.y);
    add(v.p.z);
  }
  for (const auto& s : d->sph) {
    add(s.c.x);
    add(s.c.y);
    add(s.c.z);
    add(s.r);
  }
  return float(std::fmod(sum, 1000.0));
}

s_collision_design* COM_Tesmor_CreatePlayerColDesign(const s_sphere* spheres, u32 count, u32 material) {
  auto* d = new s_collision_design;
  for (u32 i = 0; i < count; i++)
    d->sph.push_back({spheres[i].center, spheres[i].radius, {float(material & 0xffff), 0}});
  COM_Tesmor_RebuildCollisionDesignTree(d);
  return d;
}

void COM_Tesmor_DeleteColDesign(s_collision_design* d) {
  if (d && --d->refs <= 0) delete d;
}

bool COM_Tesmor_TestObjectColliding(const s_collision_design* d, const c_Matrix* node, u32 mask, s_NOD* const* only,
                                    u32 n) {
  if (!d || !node || !IsFinite(*node) || !IsPlace(node->Row(3))) return false;
  const s_Placed placed = Place(*d, *node);
  // With a list, only its bodies count and the level is not asked; nodes without a body are passed
  // over.
  if (only) {
    for (u32 i = 0; i < n; i++)
      if (const TesmorBody* b = BodyOf(only[i]); b && InGroups(*b, mask) && Overlap(placed, *b)) return true;
    return false;
  }
  if (OverlapsLevel(placed)) return true;
  bool found = false;
  for (const auto& s : placed.shape)
    physics.tree.Box(s.Bound(),
                     [&](const TesmorBody* b) { found = found || (InGroups(*b, mask) && Overlap(placed, *b)); });
  return found;
}

// Drops a ball with the smallest half size of the box as its radius, then stands the object on the
// spot it hits. `out` is written only on success.
bool COM_Tesmor_PlaceObjectToGround(s_NOD* nod, float reach, float max_slope, float yaw, c_Matrix* out) {
  if (!nod || !nod->pos || !nod->phs || !nod->phs->design || !IsFinite(yaw)) return false;
  const c_Matrix& now = *nod->pos->GetWorldMatrixPtr();
  if (!IsFinite(now) || !IsPlace(now.Row(3)) || !(reach < 1e6f)) return false;
  c_Vector3 scale;
  AxesOf(now, &scale);
  const s_collision_design& d = *nod->phs->design;
  const c_Vector3 com = Times(nod->phs->com, scale);
  const s_Solid box = BoxOf(d, scale);
  const s_sphere ball{now.Row(3) + com, std::max(std::min({box.half.x, box.half.y, box.half.z}), 0.02f)};
  const c_Vector3 down{0, 0, -std::max(reach, 0.0f)};
  s_SweepHit hit;
  SweepLevel(ball, ball.radius, down, &hit);
  SweepBodies(ball, ball.radius, down, &hit,
              [&](const TesmorBody& b) { return b.nod != nod && b.IsFixed() && InGroups(b, physics.helper[1]); });
  // Without a hit the normal is still zero. A `max_slope` of 0.5 asks for a normal.z of about
  // 0.878 or more.
  if (hit.normal.Length2() < 0.5f || hit.normal.z < std::cos(max_slope)) return false;
  // An overlap at the start has a negative t and counts as no way at all. From height 5 with
  // radius 0.5 and reach 10, level ground at 0 gives t 0.45.
  const c_Vector3 ground = ball.center + down * std::max(hit.t, 0.0f) - hit.normal * ball.radius;
  const c_Vector3 up = hit.normal;
  c_Vector3 right = c_Vector3(std::sin(yaw), std::cos(yaw), 0).Cross(up);
  right.Normalize();
  const s_Axes axes{right, up.Cross(right), up};
  GAM_MAT_FromAxes(axes.x * scale.x, axes.y * scale.y, axes.z * scale.z, out);
  const float bottom = box.center.z - box.half.z;
  // With a bottom of -0.8 the `com` point goes 0.8 above the ground along the normal; taking off
  // the turned `com` leads back to the node's origin.
  out->SetRow(3, ground - up * bottom - axes.ToWorld(com));
  return true;
}

void COM_Tesmor_CountTrajectory(const c_Vector3* start, const c_Vector3* velocity, float p1, float p2, float step,
                                u32* count, c_Vector3* out, float p3) {
  // `count` brings the room in `out` and takes back the number of points written, 0 on bad input.
  const u32 room = *count;
  *count = 0;
  if (!(step > 0) || !IsFinite(step) || !IsPlace(*start) || !IsPlace(*velocity)) return;
  // The cap keeps the factor 1 - drag * step from going below 0, which would turn the flight
  // around.
  const float gravity = p1 > 0 ? p1 : GRAVITY, drag = p2 > 0 ? std::min(p2, 1 / step) : 0;
  c_Vector3 pos = *start, v = *velocity;
  for (u32 i = 0; i < room; i++) {
    out[(*count)++] = pos;
    // A time limit also switches off the collision test below. Limit 1 and step 0.25 give five
    // points if there is room.
    if (p3 > 0 && float(i) * step >= p3) return;
    // The half-gravity term keeps the points on the true parabola when there is no drag: from rest
    // with gravity 10 and step 0.1 it falls 0.05, then 0.15.
    const c_Vector3 way = v * step - c_Vector3(0, 0, gravity * step * step * 0.5f);
    float t;
    if (!(p3 > 0) && COL_GetLineFirstCollision(&pos, &way, &t, nullptr)) {
      if (*count < room) out[(*count)++] = pos + way * t;
      return;
    }
    pos += way;
    v.z -= gravity * step;
    v *= 1 - drag * step;
  }
}
