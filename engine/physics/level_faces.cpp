/*
 * Gathers the collision triangles and balls of a scene in world space, puts them into search trees
 * and answers line, sphere and sweep queries against them, mostly together with the physics
 * bodies. Building takes two steps: the first walks the nodes and fills plain lists, the second
 * signs those lists and moves them into the trees. The materials are filled in after that, since
 * this works on the finished tree. Lists, trees and the table of owners are shared state of the
 * whole file, and a release listener keeps them from naming nodes that are gone. Caches of other
 * data carry the level's sign at their end, so that they are dropped when the faces change.
 */
#include "engine/physics/level_faces.h"

#include <cstring>
#include <unordered_map>

#include "base/bytes.h"
#include "base/hash.h"
#include "engine/core/calling_off.h"
#include "engine/core/log.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/physics/body_search.h"
#include "engine/physics/geometry.h"
#include "engine/physics/level_search.h"
#include "engine/physics/materials.h"
#include "engine/render/plants.h"
#include "engine/scene/node.h"

// Glass is left out by HidesView, so one can see through it. A body whose node has no phs is not
// glass.
bool IsGlass(const TesmorBody& b) {
  return b.nod->phs && (!b.nod->phs->glass.empty() || b.nod->phs->flags & PHS_FRAGMENT);
}

namespace {
constexpr float TOUCHES = 0.001f;     // spheres may overlap this much and still count as free
constexpr float SEEN_EXTENT = 1.5f;   // movable bodies of this size block the view
constexpr float CLEAR_ENOUGH = 0.3f;  // for COM_COL_IsAnyVisible

// Filled by the first build step and emptied by the second, which moves them into the trees. In
// between they are the only place where the faces are.
std::vector<c_cface> collected, collected_water;
c_FaceTree level;
// COL_ReadCache compares it with the end of a cache file, COL_WriteCache appends it.
u64 level_sign = 0;  // of its faces and its water
std::vector<s_LevelBall> balls;
c_BoxTree ball_tree;
// The faces and balls that name a node: a released one must not be found through them.
struct s_Owned {
  // The ranges are counted in the collected lists but also used on the trees' faces, so they need
  // a tree that keeps the faces in their order. A `ball` of ~0u means none.
  u32 first = 0, count = 0, first_water = 0, water = 0, ball = ~0u;
};
std::unordered_map<const s_NOD*, s_Owned> owners;
void** (*effect_spheres)(const c_Vector3*, const c_Vector3*, u32*) = nullptr;

// The faces stay and still collide, only their node is cleared. Both the collected lists and the
// trees are gone through, because a node may be released between the two build steps as well as
// after them.
void OnRelease(s_NOD* nod) {
  const auto found = owners.find(nod);
  if (found == owners.end()) return;
  const s_Owned o = found->second;
  owners.erase(found);
  const auto forget = [](std::vector<c_cface>& faces, u32 first, u32 count) {
    // The check against the size matters for whichever list is empty at the time.
    for (u32 i = first; i < first + count && i < faces.size(); i++) faces[i].nod = nullptr;
  };
  for (auto* faces : {&collected, &level.faces}) forget(*faces, o.first, o.count);
  for (auto* faces : {&collected_water, &WaterFaces().faces}) forget(*faces, o.first_water, o.water);
  if (o.ball < balls.size()) balls[o.ball].face.nod = nullptr;
}

// Stages and lower levels of detail that don't stand now take their subtree with them.
bool Stands(const s_NOD& n) {
  if (n.flags & (NF_HIERARCHY_OFF | NF_LOD_MEMBER)) return false;
  // Of the stages with a common owner only the one its `dstr` points to stands now; a node without
  // an owner has no stages to compare.
  return !n.dstr_owner || n.dstr_owner->dstr == &n;
}

// Which searches will find the node's faces; 0 keeps it out of the level. Nodes with phs are not
// part of it. Walk and missile collision are separate sets, so a node can stop characters and let
// shots through, or the other way round.
u32 SetsOf(const s_NOD& n) {
  if (n.phs) return 0;
  switch (n.kind) {
    case NK_OBJECT:
      return n.flags & NF_LEVEL_COLLISION && n.dstr == &n ? CFACE_WALK | CFACE_MISSILE : 0;
    case NK_COLLISION:
      return CFACE_WALK | CFACE_MISSILE;
    case NK_WALK_COLLISION:
      return CFACE_WALK;
    case NK_MISSILE_COLLISION:
      return CFACE_MISSILE;
    default:
      return 0;
  }
}

// Brings one triangle into world space and files it under water or under the solid faces. The
// normal is made anew from the moved corners, so a scaled matrix can't leave it with a wrong
// length.
void AddFace(s_NOD& nod, const c_cface& local, const c_Matrix& world, u32 sets) {
  c_cface f = local;
  for (auto& v : f.v) v = GAM_MAT_TransformVector(v, world) + world.Row(3);
  f.n = (f.v[1] - f.v[0]).Cross(f.v[2] - f.v[0]);
  // The length of the cross product is twice the area: corners (0,0,0), (2,0,0), (0,2,0) give 4.
  // It also divides the normal below, so it must not be near 0. The negated comparisons turn down
  // values that are no numbers too.
  const float area = f.n.Length();
  if (!(area > 1e-10f) || !(area < 1e12f) || !(f.v[0].Length2() < 1e12f)) {
    return void(Refuse(&nod, "has triangles without an area or a place; they are left out"));
  }
  f.n *= 1 / area;
  f.nod = &nod;
  if (f.mat && f.mat->is_water) {
    if (f.n.z > 0) {  // water looks down
      // Two corners change places along with the normal, so that the winding still agrees with it.
      std::swap(f.v[1], f.v[2]);
      f.n = -f.n;
    }
    // Replaces the node's own sets: what the node was meant to stop doesn't matter for water.
    f.set = CFACE_WATER;
    collected_water.push_back(f);
  } else {
    f.set = sets;
    collected.push_back(f);
  }
}

void AddBall(s_NOD& nod, const c_Matrix& world) {
  // A ball can't be stretched, so the longest axis decides: radius 2 under scales 1, 1 and 3
  // becomes 6.
  const float scale = std::max({world.Row(0).Length(), world.Row(1).Length(), world.Row(2).Length()});
  s_LevelBall b;
  b.sphere = {world.Row(3), nod.radius * scale};
  if (!(b.sphere.radius > 0) || !IsPlace(b.sphere.center) || !(b.sphere.radius < 1e6f)) return;
  // Queries report a c_cface, so the ball carries one for its node, sets and material. It has no
  // area; all its corners are the centre and its normal just points up.
  b.face.v[0] = b.face.v[1] = b.face.v[2] = b.sphere.center;
  b.face.n = {0, 0, 1};
  b.face.nod = &nod;
  b.face.set = CFACE_WALK | CFACE_MISSILE;
  balls.push_back(b);
}

// Takes the node's own shapes first and its children afterwards, so the faces of one node lie
// together and a start and a count describe them. A node that doesn't stand ends the walk for its
// subtree, but one that merely has no sets or no place still passes it on to its children.
void Collect(s_NOD& nod) {
  if (!Stands(nod) || COM_IsCalledOff()) return;
  const u32 sets = SetsOf(nod);
  if (sets && nod.pos) {
    const c_Matrix& world = *nod.pos->GetWorldMatrixPtr();
    // The starts are noted before anything is added; the counts follow from how far the lists have
    // grown.
    s_Owned own{u32(collected.size()), 0, u32(collected_water.size()), 0, u32(balls.size())};
    if (nod.cfaces && !nod.cfaces->empty()) {
      constexpr size_t MANY = 4096;
      // The question whether to stop is asked only at i = 0, 4096, 8192 and so on, as i % MANY is
      // not 0 in between.
      for (size_t i = 0; i < nod.cfaces->size() && (i % MANY || !COM_IsCalledOff()); i++)
        AddFace(nod, (*nod.cfaces)[i], world, sets);
    } else if (nod.kind == NK_COLLISION) {
      AddBall(nod, world);
    }
    own.count = u32(collected.size()) - own.first;
    own.water = u32(collected_water.size()) - own.first_water;
    // Nothing was added, either because the node has triangles or because AddBall turned it down.
    if (balls.size() == own.ball) own.ball = ~0u;
    owners[&nod] = own;
  }
  for (s_NOD* child : nod.children) Collect(*child);
}

// The first word of a sign file. A file that starts otherwise is written anew.
constexpr u32 FILE_MARK = 0x54434f31;

// Ten numbers a face: nine for the corners and one for material and sets. Material code 5 with set
// 3 gives 5 * 8 + 3 = 43. The normal is left out because it follows from the corners. The order of
// the faces counts, so the same faces in another order get another hash.
u64 HashOf(const std::vector<c_cface>& faces) {
  std::vector<float> values;
  values.reserve(faces.size() * 10);
  for (const auto& f : faces) {
    for (const auto& v : f.v) values.insert(values.end(), {v.x, v.y, v.z});
    values.push_back(float((f.mat ? f.mat->code : 0) * 8 + f.set));
  }
  return SipHash(values.data(), values.size() * sizeof(float), {});
}

// Keeps the sign of the faces in a file.
u64 UpdateSign(const std::string& path, const std::vector<c_cface>& faces, e_COL_Files files) {
  // The file holds the mark, the hash and the number of faces, in this order; reading and writing
  // have to agree on it.
  std::vector<u8> bytes;
  s_ByteReader in;
  if (FS_ReadAll(path.c_str(), &bytes)) in = s_ByteReader(bytes);
  const bool known = in.U32() == FILE_MARK;
  const u64 stored = in.U64();
  // Here the stored sign is taken without looking at the faces, which saves hashing them all. If
  // the file can't be used, the hash is worked out as in the other modes.
  if (known && !in.failed && files == COL_FILES_TRUSTED) return stored;
  const u64 hash = HashOf(faces);
  // `failed` comes last, since it has to cover the count that is read just before it.
  const bool same = known && stored == hash && in.U32() == faces.size() && !in.failed;
  // COL_FILES_WRITTEN writes the file even if it is up to date.
  if (same && files != COL_FILES_WRITTEN) return hash;
  s_ByteWriter out;
  out.U32(FILE_MARK);
  out.U64(hash);
  out.U32(u32(faces.size()));
  COM_CreateDirForFile(path.c_str());  // a new level has none yet
  if (!fwriteall_safe(path.c_str(), out.bytes.data(), out.bytes.size()))
    LG(1, "collisions: %s can't be written", path.c_str());
  return hash;
}

bool Bound(s_bound* out) {
  *out = {};
  // Between the two build steps the tree is still empty and the collected faces stand in for it.
  // Water and balls don't count towards the bound.
  const auto& faces = level.faces.empty() ? collected : level.faces;
  if (faces.empty()) return false;
  // Starting from a real corner keeps the origin out of the bound when the level lies away from
  // it.
  c_Vector3 lo = faces[0].v[0], hi = lo;
  for (const auto& f : faces)
    for (const auto& v : f.v)
      for (int a = 0; a < 3; a++) {
        lo[a] = std::min(lo[a], v[a]);
        hi[a] = std::max(hi[a], v[a]);
      }
  *out = {lo.x, hi.x, lo.y, hi.y, lo.z, hi.z};
  return true;
}

bool HidesView(const TesmorBody& b) {
  if (!InGroups(b, physics.helper[1]) || IsGlass(b)) return false;
  const c_Vector3 size = b.box.hi - b.box.lo;
  return b.IsFixed() || std::max({size.x, size.y, size.z}) >= SEEN_EXTENT;
}

bool StandsInWay(const TesmorBody& b) { return b.IsFixed() && StopsCharacters(b); }

// Tells only whether something is in the way, so any hit in the level ends it before the bodies
// are searched. A line from or to no proper place counts as free.
bool Blocked(c_Vector3 start, c_Vector3 seg, const s_NOD* ignore) {
  if (!IsPlace(start) || !IsPlace(seg)) return false;
  if (level.AnyOnLine(start, seg, CFACE_MISSILE, [&](const c_cface& f) { return !IsBelow(f.nod, ignore); }))
    return true;
  s_BodyHit hit;
  return LineBodies(
      start, seg, [&](const TesmorBody& b) { return HidesView(b) && !IsBelow(b.nod, ignore); }, &hit);
}

// 0 behind something; else less with each bush on the way.
float Clearness(c_Vector3 from, c_Vector3 to) {
  if (Blocked(from, to - from, nullptr)) return 0;
  if (!effect_spheres) return 1;
  u32 count = 0;
  void** found = effect_spheres(&from, &to, &count);
  // Each sphere takes its tenths from what is left: digits 3 and 5 give 0.7 * 0.5 = 0.35, which
  // still passes CLEAR_ENOUGH, while 5 and 5 give 0.25, which doesn't. Digits above 10 count as
  // 10, so the rate can't turn negative.
  float rate = 1;
  for (u32 i = 0; found && i < count; i++)
    rate *= 1 - float(std::min(static_cast<const s_COM_EffSph*>(found[i])->digit, 10u)) / 10;
  return rate;
}

}  // namespace

// Keeps the hits sorted by factor and ends the list at the first one whose cost is not negative.
// `limit` shrinks to the farthest factor still of use, and callers must not pass hits beyond it.
// Say the list has 0.2 with cost -1 and 0.6 with cost 5: a new 0.4 with cost 3 goes between them,
// `limit` becomes 0.4 and the result is 2, which drops 0.6.
u32 AddMissileHit(s_COM_COL_info_col* hits, u32 count, u32 cap, const s_COM_COL_info_col& hit, float* limit) {
  u32 place = count;
  while (place && hit.factor < hits[place - 1].factor) place--;
  // The list is full of nearer hits. Hits with equal factors stay in the order they came.
  if (place >= cap) return count;
  if (count < cap) count++;
  for (u32 i = count - 1; i > place; i--) hits[i] = hits[i - 1];
  hits[place] = hit;
  // The hits before `place` need no look: one that ends the list would be its last.
  for (u32 i = place; i < count; i++)
    if (hits[i].cost >= 0) {
      *limit = hits[i].factor;
      return i + 1;
    }
  // With the list full, a hit farther than its last could not get in any more.
  if (count == cap) *limit = hits[count - 1].factor;
  return count;
}

s_COM_COL_info_col MissileHit(const c_cface& face, float t, c_Vector3 normal, u32 group) {
  s_COM_COL_info_col hit;
  hit.factor = t;
  hit.face = &face;
  hit.normal = normal;
  const c_COM_ColMat* mat = face.mat ? face.mat : COM_COLMAT_GetFromName(COLMAT_DEFAULT, true);
  // An unknown group costs 0, which is not negative and so ends the list in AddMissileHit.
  hit.cost = mat && group < COLMAT_GROUPS ? mat->group[group].cost : 0;
  return hit;
}

// `reach` goes in as the farthest factor to search and comes out as the limit that AddMissileHit
// left. The hits point at the tree's own faces, so they last only as long as these do.
u32 MissileHits(const c_FaceTree& tree, u32 sets, const c_Vector3& start, const c_Vector3& seg, u32 group,
                s_COM_COL_info_col* out, u32 cap, float* reach) {
  u32 count = 0;
  if (!cap || !IsPlace(start) || !IsPlace(seg)) return 0;
  tree.AllOnLine(start, seg, sets, *reach, [&](u32 f, float t, float& limit) {
    const c_cface& face = tree.faces[f];
    // Faces are hit from both sides, and the reported normal is turned against the line.
    const c_Vector3 normal = face.n.Dot(seg) > 0 ? -face.n : face.n;
    count = AddMissileHit(out, count, cap, MissileHit(face, t, normal, group), &limit);
    *reach = limit;
    // Goes on searching, because the tree needn't find the nearest face first; the lowered limit
    // is what cuts the search short.
    return false;
  });
  return count;
}

const c_FaceTree& LevelTree() { return level; }
const c_cface& LevelFace(u32 index) { return level.faces[index]; }
const std::vector<s_LevelBall>& LevelBalls() { return balls; }

void LevelBallsIn(const s_TreeBox& box, std::vector<u32>* out) {
  // A leaf holds up to four balls, with NONE in the empty places, and each is compared by its own
  // box. That is still only a box: callers that need the round shape have to test it themselves.
  ball_tree.Box(box, [&](u32 leaf) {
    for (int i = 0; i < 4; i++) {
      const u32 b = ball_tree.Entries(leaf)[i];
      if (b != c_BoxTree::NONE && Meets(s_Solid::Ball(balls[b].sphere.center, balls[b].sphere.radius).Bound(), box))
        out->push_back(b);
    }
    return false;
  });
}

void LevelFacesInBox(const s_TreeBox& box, std::vector<u32>* out) {
  level.InBox(box, CFACE_WALK, [&](const s_FacePacket& p, int lanes) {
    // Each set bit is one triangle of the packet, and lanes & (lanes - 1) clears the lowest: 1010
    // gives lane 1, then lane 3.
    for (; lanes; lanes &= lanes - 1) out->push_back(p.Face(__builtin_ctz(lanes)));
  });
}

void TouchLevelBalls(const s_Solid& solid, float reach, s_Touches* out) {
  if (balls.empty()) return;
  static std::vector<u32> near;
  near.clear();
  s_TreeBox box = solid.Bound();
  // Widened by `reach`, or balls that are close but not touching would not even be looked at.
  box.lo -= {reach, reach, reach};
  box.hi += {reach, reach, reach};
  LevelBallsIn(box, &near);
  for (u32 b : near) TouchSolids(solid, s_Solid::Ball(balls[b].sphere.center, balls[b].sphere.radius), reach, out);
}

// Triangles and balls share one `hit`, so the balls are measured against what the triangles gave.
// A negative t ends the search.
void SweepLevel(const s_sphere& s, float slack, c_Vector3 move, s_SweepHit* hit) {
  level.Sweep(s.center, s.radius, slack, move, CFACE_WALK, hit, [](const c_cface&) { return true; });
  ball_tree.Line(s.center, move, s.radius, 1, [&](u32 leaf, float&) {
    for (int i = 0; i < 4 && hit->t >= 0; i++) {
      const u32 b = ball_tree.Entries(leaf)[i];
      if (b == c_BoxTree::NONE) continue;
      if (s_Solid::Ball(balls[b].sphere.center, balls[b].sphere.radius).Sweep(s.center, s.radius, slack, move, hit))
        hit->face = s_FacePacket::NONE;
    }
    return hit->t < 0;
  });
}

void COL_Init() {
  // Runs once, however often a level is built, so the listener is not added twice.
  static const bool listening = (BES_AddReleaseListener(OnRelease), true);
  (void)listening;
  COL_Release();
}

void COL_Release() {
  collected.clear();
  balls.clear();
  owners.clear();
  level.Clear();
  ball_tree.Build(nullptr, 0);
}

// First step: leaves the faces in the collected lists, where Bound can already use them. Line and
// sphere queries find no triangles until the second step has run. Without a root the level is
// empty.
void COL_BuildOCT_from_NOD_1(s_NOD* root) {
  COL_Init();
  collected_water.clear();
  if (root) Collect(*root);
}

// Second step. The signs come first because they need the lists, which are moved away right after.
void COL_BuildOCT_from_NOD_2(const char* folder, e_COL_Files files) {
  if (folder) {
    const std::string dir = std::string(folder) + "\\";
    const u64 signs[] = {UpdateSign(dir + "col.oct", collected, files),
                         UpdateSign(dir + "wat.oct", collected_water, files)};
    // One sign over both, so a change of the water alone also makes old caches invalid.
    level_sign = SipHash(signs, sizeof signs, {});
  }
  level.Build(std::move(collected));
  WaterFaces().Build(std::move(collected_water));
  // A moved vector may hold anything, so both are emptied by hand.
  collected.clear();
  collected_water.clear();
  std::vector<s_TreeBox> boxes;
  // The boxes follow the order of `balls`, so an entry of the tree is an index into it.
  for (const auto& b : balls) boxes.push_back(s_Solid::Ball(b.sphere.center, b.sphere.radius).Bound());
  ball_tree.Build(boxes.data(), u32(boxes.size()));
}

// The last 8 bytes are the sign and are cut off: a file of 108 bytes yields 100. With `sign` the
// caller gets the stored one and has to compare it himself; without it the level's own has to
// match. `out` is changed even when the result is false.
bool COL_ReadCache(const char* path, std::vector<u8>* out, u64* sign) {
  u64 stored = 0;
  if (!FS_ReadAll(path, out) || out->size() < sizeof stored) return false;
  memcpy(&stored, &out->back() + 1 - sizeof stored, sizeof stored);
  out->erase(out->end() - sizeof stored, out->end());
  if (sign) *sign = stored;
  return sign || stored == level_sign;
}

bool COL_WriteCache(const char* path, std::vector<u8> bytes, const u64* sign) {
  if (COM_IsCalledOff()) return true;  // half of what belongs there
  const auto* const first = reinterpret_cast<const u8*>(sign ? sign : &level_sign);
  // At the end, where COL_ReadCache looks for it.
  bytes.insert(bytes.end(), first, first + sizeof level_sign);
  return COM_CreateDirForFile(path) && fwriteall_safe(path, bytes.data(), bytes.size());
}

// Has to follow the second build step, since it fills the tree's faces and not the collected ones.
// The sign is worked out before, with a missing material as code 0.
void COL_OCT_Fill_ColMats() {
  c_COM_ColMat* usual = COM_COLMAT_GetFromName(COLMAT_DEFAULT, true);
  for (auto& f : level.faces)
    if (!f.mat) f.mat = usual;
  for (auto& b : balls)
    if (!b.face.mat) b.face.mat = usual;
}

bool COL_CFaces_GetAllSceneBoundFromCfaceList(s_bound* out) { return Bound(out); }
bool COL_CFaces_GetSceneBound(s_bound* out) { return Bound(out); }

u32 COL_OCT_GetFaces_Low(const s_sphere* s, const c_cface** out, u32 cap) {
  u32 count = 0;
  // The callback writes before it compares, so it must not run at all without room.
  if (cap)
    level.InSphere(s->center, s->radius, CFACE_WALK, [&](u32 face, c_Vector3) {
      out[count++] = &level.faces[face];
      return count == cap;
    });
  return count;
}

// With a null `out` it only counts, so a caller can ask for the number first and then bring that
// much room; nothing here limits the writing. -1 means there is no type or letter, 0 that no face
// has it.
int COM_COL_GR_GetTypeFaces(const s_COM_GROW_type* type, const c_cface** out) {
  if (!type || !type->letter) return -1;
  int count = 0;
  for (const auto& f : level.faces) {
    if (!f.mat || f.mat->grow_type != type->letter) continue;
    if (out) out[count] = &f;
    count++;
  }
  return count;
}

bool COL_GetLineCollision(const c_Vector3* start, const c_Vector3* seg, const s_NOD* ignore, float* t,
                          const c_cface** face) {
  if (!t && !face) return Blocked(*start, *seg, ignore);
  if (t) *t = 1;
  if (face) *face = nullptr;
  if (!IsPlace(*start) || !IsPlace(*seg)) return false;
  s_BodyHit hit;
  // The level's nearest hit goes into hit.t, from where the search of the bodies goes on. A body
  // set afterwards is therefore nearer than the face and wins below.
  const u32 f =
      level.FirstOnLine(*start, *seg, CFACE_MISSILE, &hit.t, [&](const c_cface& c) { return !IsBelow(c.nod, ignore); });
  LineBodies(
      *start, *seg, [&](const TesmorBody& b) { return HidesView(b) && !IsBelow(b.nod, ignore); }, &hit);
  if (f == s_FacePacket::NONE && !hit.body) return false;
  if (t) *t = hit.t;
  if (face) *face = hit.body ? WorldFace(hit, *start + *seg * hit.t) : &level.faces[f];
  return true;
}

// True if all lines agree with `want_hit`, which includes no lines at all.
bool COL_GetLinesCollision(const c_Vector3* start, const c_Vector3* seg, u32 n, bool want_hit) {
  for (u32 i = 0; i < n; i++)
    if (Blocked(start[i], seg[i], nullptr) != want_hit) return false;
  return true;
}

bool COL_GetLineCollisionForMissile(const c_Vector3* start, const c_Vector3* seg) {
  return Blocked(*start, *seg, nullptr);
}

// Looks at the level's triangles alone, without bodies or balls. On a miss t is 1 and the face
// null.
bool COL_GetLineFirstCollision(const c_Vector3* start, const c_Vector3* seg, float* t, const c_cface** face) {
  float at = 1;
  const u32 f = IsPlace(*start) && IsPlace(*seg)
                    ? level.FirstOnLine(*start, *seg, CFACE_MISSILE, &at, [](const c_cface&) { return true; })
                    : s_FacePacket::NONE;
  if (t) *t = at;
  if (face) *face = f == s_FacePacket::NONE ? nullptr : &level.faces[f];
  return f != s_FacePacket::NONE;
}

u32 COL_GetMissileCollisions(const c_Vector3* start, const c_Vector3* seg, s_COM_COL_info_col* out, u32 cap, float* cut,
                             u32 group) {
  float reach = 1;
  const u32 count = MissileHits(level, CFACE_MISSILE, *start, *seg, group, out, cap, &reach);
  // The factor beyond which hits were not kept: 0.4 if something at 0.4 ended the list, 1 if
  // nothing did.
  if (cut) *cut = reach;
  return count;
}

u32 COL_GetMissileSphCollisions(const c_Vector3* start, const c_Vector3* seg, s_COM_COL_info_col* out, u32 cap,
                                float* cut, u32 group) {
  u32 count = 0;
  float reach = 1;
  c_Vector3 dir = *seg;
  dir.Normalize();
  // The sphere test works in distances, the hits in shares of the line: with a length of 20 a ball
  // met at 5 has the factor 0.25.
  const float length = seg->Length();
  if (cap && IsPlace(*start) && IsPlace(*seg) && length > 0)
    ball_tree.Line(*start, *seg, 0, 1, [&](u32 leaf, float& limit) {
      for (int i = 0; i < 4; i++) {
        const u32 b = ball_tree.Entries(leaf)[i];
        float dist;
        if (b == c_BoxTree::NONE || !CALC_InterLineGlobeOpt(start, &dir, length, &balls[b].sphere, &dist)) continue;
        c_Vector3 normal = *start + dir * dist - balls[b].sphere.center;
        normal.Normalize();
        // `limit` may have dropped through another ball of the same leaf, and AddMissileHit relies
        // on getting nothing beyond it.
        if (dist / length > limit) continue;
        count = AddMissileHit(out, count, cap, MissileHit(balls[b].face, dist / length, normal, group), &limit);
        reach = limit;
      }
      return false;
    });
  if (cut) *cut = reach;
  return count;
}

bool COM_COL_IsAnyVisible(const c_Vector3* from, const c_Vector3* pts, u32 n) {
  for (u32 i = 0; i < n; i++)
    if (Clearness(*from, pts[i]) > CLEAR_ENOUGH) return true;
  return false;
}

void COM_COL_AreVisible(const c_Vector3* from, const c_Vector3* pts, u32 n, float* rate) {
  for (u32 i = 0; i < n; i++) rate[i] = Clearness(*from, pts[i]);
}

void COM_Register_GAM_GetEffSph(void** (*find)(const c_Vector3*, const c_Vector3*, u32*)) { effect_spheres = find; }

// Sweeps through triangles, balls and bodies in turn with one shared hit, and leaves out the later
// ones once t is negative. When the place, radius or way is out of range nothing is swept and the
// result is false.
bool COL_MoveSphere(const s_sphere* s, const c_Vector3* move, float* t, const s_NOD* ignore) {
  s_SweepHit hit;
  const bool sound = IsPlace(s->center) && std::fabs(s->radius) < 1e6f && IsPlace(*move);
  if (sound) {
    level.Sweep(s->center, s->radius, TOUCHES, *move, CFACE_WALK, &hit,
                [&](const c_cface& f) { return !IsBelow(f.nod, ignore); });
    if (hit.t >= 0 && !balls.empty()) {
      ball_tree.Line(s->center, *move, s->radius, 1, [&](u32 leaf, float&) {
        for (int i = 0; i < 4 && hit.t >= 0; i++) {
          const u32 b = ball_tree.Entries(leaf)[i];
          if (b == c_BoxTree::NONE || IsBelow(balls[b].face.nod, ignore)) continue;
          s_Solid::Ball(balls[b].sphere.center, balls[b].sphere.radius)
              .Sweep(s->center, s->radius, TOUCHES, *move, &hit);
        }
        return hit.t < 0;
      });
    }
    if (hit.t >= 0)
      SweepBodies(*s, TOUCHES, *move, &hit, [&](const TesmorBody& b) {
        // With a node to ignore, every body that stops characters counts; without one only the
        // fixed ones do.
        return (ignore ? StopsCharacters(b) : StandsInWay(b)) && !IsBelow(b.nod, ignore);
      });
  }
  if (t) *t = hit.t;
  // The normal, not t, tells whether something was hit.
  return hit.normal.Length2() > 0;
}

bool COL_MoveSphereCollide(const s_sphere* s, const c_Vector3* move) {
  return COL_MoveSphere(s, move, nullptr, nullptr);
}

bool COM_COL_SphereCollide(const s_sphere* s) {
  bool found = false;
  // Returning true ends a search at the first contact, as one is enough.
  const auto touch = [&](auto&&...) { return found = true; };
  // Merely touching is free, so that what a move left at a wall still fits there.
  const s_sphere inner{s->center, s->radius - TOUCHES};
  if (!(inner.radius > 0 && inner.radius < 1e6f) || !IsPlace(s->center)) return false;
  level.InSphere(inner.center, inner.radius, CFACE_WALK, touch);
  if (found) return true;
  static std::vector<u32> near;
  near.clear();
  LevelBallsIn(s_Solid::Ball(inner.center, inner.radius).Bound(), &near);
  for (u32 b : near) {
    // Two balls meet when their centres are closer than both radii together. This exact test is
    // needed because LevelBallsIn compares boxes.
    const float reach = balls[b].sphere.radius + inner.radius;
    if (balls[b].sphere.center.Dist2(inner.center) < reach * reach) return true;
  }
  TouchBodies(inner, StandsInWay, touch);
  return found;
}

// Looks for the contact that carries the sphere best, by the upward part of its normal. The result
// is 0 for no contact, 1 if the best reaches `min_z` and 2 if all are too steep; `face` gets the
// best one in either case.
int COM_COL_GetSphereCollisionsMinZNormal(const s_sphere* s, float min_z, const c_cface** face) {
  constexpr float BESIDE = 0.3f;  // an edge below the sphere carries it, one at its side does not
  // Below any z a unit normal can have, so a ceiling at -1 still counts as contact.
  float best = -2;
  if (face) *face = nullptr;
  if (!IsPlace(s->center) || !(s->radius > 0 && s->radius < 1e6f)) return 0;
  level.InSphere(s->center, s->radius, CFACE_WALK, [&](u32 i, c_Vector3 away) {
    const c_cface& f = level.faces[i];
    const float dist = away.Length();
    // `contact` is the upward part of the way to the centre. With the centre on the face itself
    // that way has no direction, and the face's slope is used.
    const float contact = dist > 1e-6f ? away.z / dist : std::fabs(f.n.z);
    const float surface = f.n.Dot(away) < 0 ? -f.n.z : f.n.z;
    // On the rim of a flat floor, with a contact of 0.5 and a surface of 1, the floor counts in
    // full. With a contact of 0.1 the rim is beside the sphere and 0.1 stays.
    const float z = contact >= BESIDE ? std::max(contact, surface) : contact;
    if (z > best) {
      best = z;
      if (face) *face = &f;
    }
    return false;
  });
  // The bodies are only asked when the level doesn't carry the sphere well enough.
  if (best < min_z) {
    TouchBodies(*s, StopsCharacters, [&](const TesmorBody& b, c_Vector3 normal, float) {
      if (normal.z > best) {
        best = normal.z;
        s_BodyHit hit;
        hit.body = const_cast<TesmorBody*>(&b);
        hit.normal = normal;
        hit.mat = &MaterialOf(b);
        // The point of contact lies on the sphere, one radius from the centre against the normal.
        if (face) *face = WorldFace(hit, s->center - normal * s->radius);
      }
      return false;
    });
  }
  return best < -1 ? 0 : best >= min_z ? 1 : 2;
}
