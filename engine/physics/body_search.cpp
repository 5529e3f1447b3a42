/*
 * Answers questions about where bodies are: what a line hits, what a sphere touches, which points
 * of a body an explosion reaches. A shot collects the bodies on its line, LineBody tests each
 * against triangles or solids, and AddShot sorts the hits into one shared list, which Filter then
 * cuts. That list can be read until the next shot clears it. The enumerations work alike: First
 * copies the whole result into a shared list and Next walks along it.
 */
#include "engine/physics/body_search.h"

#include <cfloat>

#include "base/numbers.h"
#include "engine/physics/materials.h"
#include "engine/scene/node.h"

// Built at first use and kept in the design, so bodies with the same design search the same tree.
// Its faces therefore carry neither a body's scale nor its node.
struct s_ShootTree {
  c_FaceTree faces;
  bool in_node_space = false;  // else relative to the centre of mass
};

namespace {
constexpr u32 MOST_SHOTS = 64;
constexpr u32 MOST_MARKED_FACES = 256;

struct s_Shot {
  s_BodyHit hit;
  const s_COM_ColMat_MissileGroup* groups;
};
// Sorted by t, nearest first. The entries hold plain pointers to bodies, so ForgetShots has to run
// before a body goes away.
std::vector<s_Shot> shots;

// The polygons of a design as triangles.
template <class Found>
void ForEachTriangle(const s_collision_design& d, Found&& found) {
  // The face list is flat: a corner count, then that many vertex indices. 4, 0, 1, 2, 3 gives the
  // triangles 0 1 2 and 0 2 3.
  for (size_t i = 0; i < d.face.size();) {
    const size_t n = d.face[i++];
    // A count that runs past the end of the list ends the walk.
    if (n > d.face.size() - i) return;
    for (size_t k = 2; k < n; k++) {
      const u16 corners[3] = {d.face[i], d.face[i + k - 1], d.face[i + k]};
      if (std::max({corners[0], corners[1], corners[2]}) < d.vtx.size()) found(corners);
    }
    i += n;
  }
}

// Shootable faces win; only a design without them is searched by its collision polygons, whose
// vertices are relative to the centre of mass.
const s_ShootTree& ShootTree(s_collision_design& d) {
  if (d.tree) return *d.tree;
  auto tree = std::make_shared<s_ShootTree>();
  std::vector<c_cface> faces;
  tree->in_node_space = !d.shoot.empty();
  const auto add = [&](c_cface f) {
    f.n = (f.v[1] - f.v[0]).Cross(f.v[2] - f.v[0]);
    f.n.Normalize();
    f.set = 0;
    // A triangle without area has no unit normal: it comes out as zero or not finite, and is
    // dropped here.
    if (IsFinite(f.n) && f.n.Length2() > 0.5f) faces.push_back(f);
  };
  for (const auto& f : d.shoot) add(f);
  if (d.shoot.empty())
    ForEachTriangle(d, [&](const u16* c) {
      c_cface f;
      for (int i = 0; i < 3; i++) f.v[i] = d.vtx[c[i]].p;
      add(f);
    });
  tree->faces.Build(std::move(faces));
  d.tree = tree;
  return *d.tree;
}

void AddShot(TesmorBody& b, c_Vector3 start, c_Vector3 seg, bool by_shape) {
  s_Shot shot;
  if (!LineBody(b, start, seg, by_shape, &shot.hit)) return;
  shot.groups = shot.hit.mat->group;
  // Equal distances are ordered by serial, so the result doesn't depend on the order in which the
  // search finds the bodies.
  const auto place = std::upper_bound(shots.begin(), shots.end(), shot, [](const s_Shot& l, const s_Shot& r) {
    return l.hit.t != r.hit.t ? l.hit.t < r.hit.t : l.hit.body->serial < r.hit.body->serial;
  });
  // With a full list, a hit that would go last is dropped; a nearer one goes in and pushes out the
  // farthest.
  if (place == shots.end() && shots.size() >= MOST_SHOTS) return;
  shots.insert(place, shot);
  if (shots.size() > MOST_SHOTS) shots.pop_back();
}

// Runs only when all hits are in, because it needs them from near to far. If the filter returns
// true for the second of five, two remain and the loop ends.
u32 Filter(t_TesmorFilter filter) {
  for (size_t i = 0; filter && i < shots.size(); i++)
    if (filter(shots[i].hit.body->nod, shots[i].hit.t, shots[i].groups)) shots.resize(i + 1);
  return u32(shots.size());
}
}  // namespace

const c_COM_ColMat& MaterialOf(const TesmorBody& b) {
  static const c_COM_ColMat none;
  if (b.nod->phs && b.nod->phs->mat) return *b.nod->phs->mat;
  const c_COM_ColMat* usual = COM_COLMAT_GetFromName(COLMAT_DEFAULT, true);
  return usual ? *usual : none;
}

bool LineBody(TesmorBody& b, c_Vector3 start, c_Vector3 seg, bool by_shape, s_BodyHit* hit) {
  const s_ShootTree& tree = ShootTree(*b.design);
  // Bodies without usable faces, such as those made of spheres alone, are tested by their solids
  // even if by_shape is false.
  if (by_shape || tree.faces.faces.empty()) {
    bool found = false;
    for (u32 i = 0; i < b.shape.size(); i++) {
      if (!b.Solid(i).Line(start, seg, &hit->t, &hit->normal)) continue;
      hit->body = &b;
      hit->face = nullptr;
      hit->mat = &MaterialOf(b);
      found = true;
    }
    return found;
  }
  // The line is brought into the unscaled space of the faces instead of the faces into the world.
  // Start and segment go through the same mapping, so t needs no converting back.
  c_Vector3 local = Over(b.axes.ToBody(start - b.pos), b.scale);
  const c_Vector3 local_seg = Over(b.axes.ToBody(seg), b.scale);
  // com is in unscaled units too, so it is added after the division by the scale.
  if (tree.in_node_space) local += b.com;
  const u32 face = tree.faces.FirstOnLine(local, local_seg, 3, &hit->t, [](const c_cface&) { return true; });
  if (face == s_FacePacket::NONE) return false;
  const c_cface& f = tree.faces.faces[face];
  hit->body = &b;
  hit->face = &f;
  hit->mat = f.mat ? f.mat : &MaterialOf(b);
  // A normal is divided by the scale where points are multiplied: with scale 2, 1, 1 the direction
  // 1, 1, 0 becomes 0.5, 1, 0 and stays upright on the stretched face.
  hit->normal = b.axes.ToWorld(Over(f.n, b.scale));
  hit->normal.Normalize();
  if (hit->normal.Dot(seg) > 0) hit->normal = -hit->normal;
  return true;
}

// The result is one static face that the next call overwrites. For a hit on a solid there is no
// triangle, so all three corners are the point `at`.
const c_cface* WorldFace(const s_BodyHit& hit, c_Vector3 at) {
  static c_cface face;
  const TesmorBody& b = *hit.body;
  for (int i = 0; i < 3; i++) {
    if (!hit.face) {
      face.v[i] = at;
      continue;
    }
    const c_Vector3 local = b.design->tree->in_node_space ? hit.face->v[i] - b.com : hit.face->v[i];
    face.v[i] = b.pos + b.axes.ToWorld(Times(local, b.scale));
  }
  face.n = hit.normal;
  face.mat = const_cast<c_COM_ColMat*>(hit.mat);
  face.nod = b.nod;
  face.set = CFACE_MISSILE;
  return &face;
}

u32 COM_Tesmor_Fire(const c_Vector3* start, const c_Vector3* seg, const s_NOD* ignore, t_TesmorFilter filter,
                    u32 mode) {
  shots.clear();
  if (!IsPlace(*start) || !IsPlace(*seg)) return 0;
  BodiesOnLine(*start, *seg, 0, [&](TesmorBody* b) {
    const bool sync = b->nod->phs && b->nod->phs->flags & PHS_SYNC;
    if (!InGroups(*b, physics.helper[1]) || !(mode & (sync ? FIRE_SYNC : FIRE_OTHERS)) || IsBelow(b->nod, ignore))
      return;
    AddShot(*b, *start, *seg, mode & FIRE_SHAPE);
  });
  return Filter(filter);
}

// Tests neither groups nor sync flags: the caller has already chosen the body.
u32 COM_Tesmor_FireToObject(s_NOD* nod, const c_Vector3* start, const c_Vector3* seg, t_TesmorFilter filter) {
  shots.clear();
  TesmorBody* b = BodyOf(nod);
  if (b && IsPlace(*start) && IsPlace(*seg)) AddShot(*b, *start, *seg, false);
  return Filter(filter);
}

u32 COM_Tesmor_GetNumShots() { return u32(shots.size()); }

bool COM_Tesmor_GetShot(u32 i, c_Vector3* normal, float* factor, const s_COM_ColMat_MissileGroup** groups,
                        s_NOD** nod) {
  if (i >= shots.size()) return false;
  const s_Shot& s = shots[i];
  if (normal) *normal = s.hit.normal;
  if (factor) *factor = s.hit.t;
  if (groups) *groups = s.groups;
  if (nod) *nod = s.hit.body->nod;
  return true;
}

// Null forgets all shots. Otherwise the bodies in the list must still exist, since their nodes are
// read here.
void ForgetShots(const s_NOD* nod) {
  std::erase_if(shots, [&](const s_Shot& s) { return !nod || s.hit.body->nod == nod; });
}

bool COM_Tesmor_GetObjectWorldSpaceBBox(s_NOD* nod, s_bound* out) {
  const TesmorBody* b = BodyOf(nod);
  if (!b) return false;
  *out = {b->box.lo.x, b->box.hi.x, b->box.lo.y, b->box.hi.y, b->box.lo.z, b->box.hi.z};
  return true;
}

void COM_Tesmor_GetBboxSize(const s_collision_design* d, c_Vector3* size) {
  *size = d ? c_Vector3(d->box.max_x - d->box.min_x, d->box.max_y - d->box.min_y, d->box.max_z - d->box.min_z)
            : c_Vector3();
}

u32 COM_Tesmor_EnumerateObjectsInSphere(const s_sphere* s, s_NOD** out, u32 cap) {
  static std::vector<const TesmorBody*> found;
  found.clear();
  const c_Vector3 r{s->radius, s->radius, s->radius};
  physics.tree.Box({s->center - r, s->center + r}, [&](const TesmorBody* b) {
    // Squared distance from the centre to the world box, not to the shape. An axis adds nothing
    // while the centre lies between the box's sides; with sides at 0 and 1 and the centre at 3 it
    // adds 4.
    float dist2 = 0;
    for (int a = 0; a < 3; a++) {
      const float d = std::max({b->box.lo[a] - s->center[a], s->center[a] - b->box.hi[a], 0.0f});
      dist2 += d * d;
    }
    if (InGroups(*b, physics.helper[1]) && dist2 <= s->radius * s->radius) found.push_back(b);
  });
  // Sorted before the cut, so a small cap keeps the lowest serials whatever the order of the tree.
  // The count returned is what was written, not what was found.
  std::sort(found.begin(), found.end(), [](const TesmorBody* a, const TesmorBody* b) { return a->serial < b->serial; });
  const u32 count = std::min(cap, u32(found.size()));
  for (u32 i = 0; i < count; i++) out[i] = found[i]->nod;
  return count;
}

bool COM_Tesmor_IsSynchroObjectColliding(const s_sphere* s) {
  bool found = false;
  TouchBodies(
      *s, [](const TesmorBody& b) { return b.mass > 0 && b.nod->phs && b.nod->phs->flags & PHS_SYNC; },
      [&](const TesmorBody&, c_Vector3, float) { return found = true; });
  return found;
}

bool COM_Tesmor_IsObjectColliding(s_NOD* nod, const s_sphere* s) {
  const TesmorBody* const b = BodyOf(nod);
  c_Vector3 normal;
  for (u32 i = 0; b && i < b->shape.size(); i++)
    if (b->Solid(i).Distance(s->center, &normal) < s->radius) return true;
  return false;
}

// Enumerations, one cursor each.
namespace {
// Filled completely by First, so bodies may move or go between two calls of Next.
std::vector<c_Vector3> triangles;  // three corners each
size_t next_triangle;
std::vector<s_sphere> spheres;
size_t next_sphere;
std::vector<c_cface> marked;
size_t next_marked;
}  // namespace

bool COM_Tesmor_EnumObjectFacesFirst(s_NOD* nod, c_Vector3 tri[3]) {
  triangles.clear();
  next_triangle = 0;
  if (const TesmorBody* b = BodyOf(nod))
    ForEachTriangle(*b->design, [&](const u16* c) {
      for (int i = 0; i < 3; i++)
        triangles.push_back(b->pos + b->axes.ToWorld(Times(b->design->vtx[c[i]].p, b->scale)));
    });
  return COM_Tesmor_EnumObjectFacesNext(tri);
}

bool COM_Tesmor_EnumObjectFacesNext(c_Vector3 tri[3]) {
  if (next_triangle >= triangles.size()) return false;
  std::copy_n(triangles.begin() + i64(next_triangle), 3, tri);
  next_triangle += 3;
  return true;
}

bool COM_Tesmor_EnumObjectSpheresFirst(s_NOD* nod, s_sphere* out) {
  spheres.clear();
  next_sphere = 0;
  if (const TesmorBody* b = BodyOf(nod))
    for (const auto& s : b->design->sph)
      spheres.push_back({b->pos + b->axes.ToWorld(Times(s.c, b->scale)), s.r * std::fabs(b->scale.x)});
  return COM_Tesmor_EnumObjectSpheresNext(out);
}

bool COM_Tesmor_EnumObjectSpheresNext(s_sphere* out) {
  if (next_sphere >= spheres.size()) return false;
  *out = spheres[next_sphere++];
  return true;
}

const c_cface* COM_Tesmor_EnumObjectShootFacesLocalSpaceFirst(s_NOD* nod, const s_sphere* local) {
  marked.clear();
  next_marked = 0;
  const TesmorBody* b = BodyOf(nod);
  if (!b) return nullptr;
  const s_ShootTree& tree = ShootTree(*b->design);
  // The sphere comes in node space. Where the faces are relative to the centre of mass, the sphere
  // is shifted by com on the way in and the copied corners are shifted back on the way out.
  const c_Vector3 offset = tree.in_node_space ? c_Vector3() : b->com;
  tree.faces.InSphere(local->center - offset, local->radius, 3, [&](u32 i, c_Vector3) {
    marked.push_back(tree.faces.faces[i]);
    for (auto& v : marked.back().v) v += offset;
    marked.back().nod = nod;
    if (!marked.back().mat) marked.back().mat = const_cast<c_COM_ColMat*>(&MaterialOf(*b));
    return marked.size() >= MOST_MARKED_FACES;
  });
  return COM_Tesmor_EnumObjectShootFacesLocalSpaceNext();
}

// The pointer holds until the next First, which refills the list.
const c_cface* COM_Tesmor_EnumObjectShootFacesLocalSpaceNext() {
  return next_marked < marked.size() ? &marked[next_marked++] : nullptr;
}

// Lays a grid of points through the body's box and returns those inside the sphere. weight is the
// share of the grid that was reached, from 0 to 1.
u32 COM_Tesmor_ComputeNodExplosionPoints(s_NOD* nod, const s_sphere* s, float spacing, float half, u32 cap,
                                         c_Vector3* out, float* weight) {
  const TesmorBody* b = BodyOf(nod);
  if (weight) *weight = 0;
  if (!b || !cap || !(spacing > 0) || !(s->radius > 0) || !IsPlace(s->center)) return 0;
  const s_bound& box = b->design->box;
  const c_Vector3 lo = Times({box.min_x, box.min_y, box.min_z}, b->scale);
  const c_Vector3 size = Times({box.max_x, box.max_y, box.max_z}, b->scale) - lo;
  int n[3];
  c_Vector3 step, first;
  for (int a = 0; a < 3; a++) {
    // The points fill the box around its middle, `spacing` apart, or wider where there would be too many.
    const float length = std::fabs(size[a]);
    // Gives 1 to 32 points per axis. Length 2, half 0.2 and spacing 0.5 give 4 points, at 0.25,
    // 0.75, 1.25 and 1.75 from lo; length 64 with spacing 1 stops at 32 points, 2 apart.
    n[a] = 1 + int(std::clamp((length - std::max(half, 0.0f)) / spacing, 0.0f, 31.0f));
    // Under a mirrored scale the size is negative, and the step must run the same way.
    step[a] = std::copysign(std::max(spacing, length / float(n[a])), size[a]);
    first[a] = lo[a] + (size[a] - step[a] * float(n[a] - 1)) * 0.5f;
  }
  u32 inside = 0, count = 0;
  for (int x = 0; x < n[0]; x++)
    for (int y = 0; y < n[1]; y++)
      for (int z = 0; z < n[2]; z++) {
        const c_Vector3 local = first + c_Vector3(step.x * float(x), step.y * float(y), step.z * float(z));
        const c_Vector3 p = b->pos + b->axes.ToWorld(local);
        if (p.Dist2(s->center) > s->radius * s->radius) continue;
        // Counted beyond cap as well, so a small buffer doesn't lower the weight.
        inside++;
        if (count < cap) out[count++] = p;
      }
  const float all = float(n[0] * n[1] * n[2]);
  // A small body or a sphere that only grazes the box may miss the grid, so the point of the box
  // nearest to the centre stands in. If even that is out of reach, the weight stays 0.
  if (inside <= 1) {
    const c_Vector3 from = b->axes.ToBody(s->center - b->pos);
    c_Vector3 nearest;
    for (int a = 0; a < 3; a++)
      nearest[a] = std::clamp(from[a], std::min(lo[a], lo[a] + size[a]), std::max(lo[a], lo[a] + size[a]));
    if (nearest.Dist2(from) > s->radius * s->radius) return 0;
    out[0] = b->pos + b->axes.ToWorld(nearest);
    count = 1;
  }
  if (weight) *weight = std::max(float(inside), 1.0f) / all;
  return count;
}
