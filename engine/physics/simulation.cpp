// One round of the simulation: who meets whom, four short steps, who may sleep, what is to be told.
#include <algorithm>
#include <cfloat>
#include <utility>

#include "base/numbers.h"
#include "engine/core/profiler.h"
#include "engine/physics/constraints.h"
#include "engine/physics/contacts.h"
#include "engine/physics/geometry.h"
#include "engine/physics/level_search.h"
#include "engine/physics/solver.h"
#include "engine/scene/node.h"

namespace {
constexpr int STEPS = 4, PASSES = 4, SETTLE_PASSES = 1;
constexpr int JOINT_PASSES = 30;  // long arms on small bodies need more
constexpr float STEP = TESMOR_ROUND / STEPS;
constexpr float BOUNCE = 0.1f, BOUNCE_SPEED = 1;
constexpr float STILL_SPEED = 0.05f, STILL_SPIN = 0.1f, STILL_TIME = 0.5f;
constexpr float STAY_WAY = 0.02f, STAY_TURN = 0.9998f, ROCKING_TIME = 1;  // some things would rock for ever
constexpr float CONTACT_EVENT = 1;                                        // kg m/s
constexpr float WEDGED_DEPTH = 0.1f;
constexpr u32 WEDGED_ROUNDS = 25;
constexpr float PANE_ENERGY = 4;  // joules that break a pane: a stone's that is thrown, or a crate's that leans on it

struct s_Point {
  c_Vector3 in_a, in_b;  // the place in each body's own frame; in the world for the level
  c_Vector3 normal;
  float gap;  // when it was found
  float impulse = 0, drag[2] = {0, 0};
  float approach = 0;
  u32 row = 0;
};

// Two bodies, or a body and the level, near enough to touch in this round.
struct s_Pair {
  TesmorBody *a, *b;
  s_Point point[s_Touches::MOST];
  u32 count = 0;
  bool fresh = true;  // not looked at yet in this round
  bool touched = false;
  bool both_move = false;  // neither sleeps nor is fixed
  c_Vector3 pos_a, pos_b;  // poses for which the points were found
  s_Quat rot_a, rot_b;
  c_Vector3 impulse, place;  // sum over the round, on a
  float speed = 0;           // greatest approach of the round
};

// Pairs of bodies in the order in which they were found, with an index by key.
struct s_Pairs {
  std::vector<s_Pair> all;
  std::vector<std::pair<u64, u32>> by_key;

  void Clear() {
    all.clear();
    by_key.clear();
  }
  const s_Pair* Find(u64 key) const {
    const auto at = std::lower_bound(by_key.begin(), by_key.end(), std::pair<u64, u32>(key, 0));
    return at != by_key.end() && at->first == key ? &all[at->second] : nullptr;
  }
  template <class Visit>
  void ForEach(Visit&& visit) {
    for (const auto& k : by_key) visit(all[k.second]);
  }
};
s_Pairs pairs, old_pairs;
c_Solver solver;

struct s_Strike {
  u32 pane, by;
  bool fragment;
};
std::vector<s_Strike> strikes;  // of this round, on glass

struct s_NearFaces {
  u32 serial, first, count;
};
std::vector<u32> faces;  // level faces near the awake bodies, one run after the other
std::vector<s_NearFaces> near_faces;

// Both serials, the lower one first; the level has 0.
u64 Key(const TesmorBody& a, const TesmorBody* b) {
  const u32 sa = a.serial, sb = b ? b->serial : 0;
  return u64(std::min(sa, sb)) << 32 | std::max(sa, sb);
}

c_Vector3 Size(const s_TreeBox& b) { return b.hi - b.lo; }

// Where the body can be during the round.
s_TreeBox Sweep(const TesmorBody& b) {
  s_TreeBox box = b.box;
  const c_Vector3 way = b.motion.lin * TESMOR_ROUND;
  const float turn = std::min(b.motion.ang.Length() * TESMOR_ROUND, 1.0f) * Size(box).Length() * 0.5f;
  const float margin = 0.03f + turn + GRAVITY * TESMOR_ROUND * TESMOR_ROUND;
  for (int a = 0; a < 3; a++) {
    box.lo[a] += std::min(way[a], 0.0f) - margin;
    box.hi[a] += std::max(way[a], 0.0f) + margin;
  }
  return box;
}

void AddPair(TesmorBody& a, TesmorBody* b) {
  const u64 key = Key(a, b);
  pairs.by_key.push_back({key, u32(pairs.all.size())});
  s_Pair& p = pairs.all.emplace_back();
  p.a = &a;
  p.b = b;
  const s_Pair* old = old_pairs.Find(key);
  if (!old || old->a != p.a) return;
  p.count = old->count;
  p.both_move = old->both_move;
  std::copy(old->point, old->point + old->count, p.point);
}

bool HasLevelBalls(const s_TreeBox& box) {
  static std::vector<u32> found;
  found.clear();
  LevelBallsIn(box, &found);
  return !found.empty();
}

void GetSceneFaces(const s_TreeBox& box) {
  const c_PROF3_Scope measured(PROF_PHYSICS_SCENE_FACES);
  LevelFacesInBox(box, &faces);
}

void FindNeighbours(TesmorBody& body) {
  const s_TreeBox box = Sweep(body);
  if (!body.door) {
    near_faces.push_back({body.serial, u32(faces.size()), 0});
    GetSceneFaces(box);
    near_faces.back().count = u32(faces.size()) - near_faces.back().first;
    if (near_faces.back().count || HasLevelBalls(box)) AddPair(body, nullptr);
  }
  physics.tree.Box(box, [&](TesmorBody* other) {
    if (other == &body || !GroupsMeet(body, *other) || AreJoined(body, *other)) return;
    // Two that both move are found from both sides: the one that was listed first makes the pair.
    if (other->in_awake && other->Simulated() && other->island < body.island) return;
    if (body.door && other->IsFixed()) return;
    // The lower serial is always `a`, unless it can't move.
    if (other->serial < body.serial && !other->IsFixed())
      AddPair(*other, &body);
    else
      AddPair(body, other);
  });
}

// Wakers and woken in the order of their insertion: nothing may depend on who was found first.
void SortByBody() {
  const auto by_serial = [](const auto& a, const auto& b) { return a.serial < b.serial; };
  std::sort(near_faces.begin(), near_faces.end(), by_serial);
  std::sort(physics.awake.begin(), physics.awake.end(), [&](auto* a, auto* b) { return by_serial(*a, *b); });
  std::sort(pairs.by_key.begin(), pairs.by_key.end());
}

bool Moved(c_Vector3 from, c_Vector3 to, const s_Quat& before, const s_Quat& now) {
  return from.Dist2(to) > 1e-4f || Likeness(before, now) < 0.99999f;
}

// What is jammed between two sleepers presses harder and harder. Once they wake, that would hurl them away.
void ForgetPressure(s_Pair& p) {
  const bool both_moved = std::exchange(p.both_move, p.a->Simulated() && p.b && p.b->Simulated());
  if (both_moved || !p.both_move) return;
  for (s_Point& q : p.point) q.impulse = q.drag[0] = q.drag[1] = 0;
}

s_NearFaces NearFaces(const TesmorBody& b) {
  const auto run = std::lower_bound(near_faces.begin(), near_faces.end(), b.serial,
                                    [](const s_NearFaces& n, u32 serial) { return n.serial < serial; });
  return run != near_faces.end() && run->serial == b.serial ? *run : s_NearFaces{};
}

void FindTouches(const s_Pair& p, float reach, s_Touches* touches) {
  const c_PROF3_Scope measured(PROF_PHYSICS_COLLISIONS);
  for (u32 i = 0; i < p.a->shape.size(); i++) {
    const s_Solid solid = p.a->Solid(i);
    if (p.b) {
      for (u32 j = 0; j < p.b->shape.size(); j++) TouchSolids(solid, p.b->Solid(j), reach, touches);
      continue;
    }
    const s_NearFaces run = NearFaces(*p.a);
    c_FaceTouches found(solid, reach, touches);
    for (u32 f = 0; f < run.count; f++) found.Add(LevelFace(faces[run.first + f]));
    found.Finish();
    TouchLevelBalls(solid, reach, touches);
  }
}

void UpdateTouches(s_Pair& p) {
  TesmorBody &a = *p.a, *b = p.b;
  if (!p.fresh && !Moved(p.pos_a, a.pos, p.rot_a, a.rot) && (!b || !Moved(p.pos_b, b->pos, p.rot_b, b->rot))) return;
  p.fresh = false;
  p.pos_a = a.pos;
  p.rot_a = a.rot;
  if (b) {
    p.pos_b = b->pos;
    p.rot_b = b->rot;
  }
  const float speed =
      (a.motion.lin - (b ? b->motion.lin : c_Vector3())).Length() + a.motion.ang.Length() * Size(a.box).x;
  static s_Touches touches;  // large: kept between calls
  touches.count = 0;
  FindTouches(p, 0.02f + std::min(speed * STEP * 1.5f, 0.5f), &touches);
  const float size = Size(a.box).Length();
  touches.Thin(b ? 4 : s_Touches::MOST, size);

  s_Point old[s_Touches::MOST];
  const u32 old_count = p.count;
  std::copy(p.point, p.point + p.count, old);
  p.count = touches.count;
  const float same_place = std::min(0.05f, size * 0.05f);
  for (u32 i = 0; i < p.count; i++) {
    const s_Touch& t = touches.touch[i];
    s_Point& q = p.point[i];
    q = {};
    q.in_a = a.axes.ToBody(t.at + t.normal * t.gap - a.pos);
    q.in_b = b ? b->axes.ToBody(t.at - b->pos) : t.at;
    q.normal = t.normal;
    q.gap = t.gap;
    for (u32 k = 0; k < old_count; k++) {
      if (old[k].in_a.Dist2(q.in_a) > same_place * same_place || old[k].normal.Dot(q.normal) < 0.9f) continue;
      q.impulse = old[k].impulse;
      q.drag[0] = old[k].drag[0];
      q.drag[1] = old[k].drag[1];
      old[k].normal = {};  // taken
      break;
    }
  }
}

void Tangents(c_Vector3 n, c_Vector3 out[2]) {
  out[0] = std::fabs(n.z) < 0.7f ? n.Cross({0, 0, 1}) : n.Cross({1, 0, 0});
  out[0].Normalize();
  out[1] = n.Cross(out[0]);
}

// To make room at once for a sleeper near its hinge a leaf would whirl, and hurl people away.
void TurnSlowly(const TesmorBody& leaf, const TesmorBody& sleeper, c_Vector3 at, c_Vector3 normal, s_Row* r) {
  constexpr float MOST = 0.2f;  // radians of overlap that count
  if (!leaf.door || leaf.door->slides || sleeper.Simulated()) return;
  const float lever = std::fabs(leaf.door->axis.Dot((at - leaf.door->hinge).Cross(normal)));
  r->gap = std::max(r->gap, -MOST * lever);
  r->impulse = 0;  // the last one had another lever
}

void AddRows(s_Pair& p) {
  TesmorBody &a = *p.a, *b = p.b;
  const float friction = std::max(MaterialOf(a).friction, b ? MaterialOf(*b).friction : 0);
  for (u32 i = 0; i < p.count; i++) {
    s_Point& q = p.point[i];
    const c_Vector3 ra = a.axes.ToWorld(q.in_a), rb = b ? b->axes.ToWorld(q.in_b) : c_Vector3();
    const c_Vector3 on_b = b ? b->pos + rb : q.in_b;
    q.row = solver.AddPoint(a, b, ra, rb, q.normal, q.impulse);
    s_Row& r = solver[q.row];
    r.gap = q.normal.Dot(a.pos + ra - on_b);
    r.soft = true;
    q.approach = q.normal.Dot(a.VelocityAt(ra) - (b ? b->VelocityAt(rb) : c_Vector3()));
    if (q.approach < -BOUNCE_SPEED) r.bounce = -q.approach * BOUNCE;
    a.deepest = std::min(a.deepest, r.gap);
    if (b) {
      b->deepest = std::min(b->deepest, r.gap);
      TurnSlowly(a, *b, on_b, q.normal, &r);
      TurnSlowly(*b, a, on_b, q.normal, &r);
    }
    c_Vector3 across[2];
    Tangents(q.normal, across);
    for (int k = 0; k < 2; k++) {
      s_Row& f = solver[solver.AddPoint(a, b, ra, rb, across[k], q.drag[k])];
      f.hi = friction;
      f.normal_row = i32(q.row);
    }
  }
}

// Glass breaks under what is fast or heavy, and lets it through.
bool GivesWay(s_Pair& p) {
  if (!p.b) return false;
  TesmorBody &pane = IsHeldGlass(*p.a) ? *p.a : *p.b, &by = &pane == p.a ? *p.b : *p.a;
  if (!IsHeldGlass(pane) || by.IsFixed()) return false;
  for (u32 i = 0; i < p.count && !pane.gives_way; i++) {
    const s_Point& q = p.point[i];
    const c_Vector3 at = p.a->axes.ToWorld(q.in_a);
    const float speed = std::fabs(q.normal.Dot(by.VelocityAt(p.a->pos + at - by.pos)));
    if (q.gap > speed * STEP || by.mass * speed * speed / 2 < PANE_ENERGY) continue;
    pane.gives_way = p.touched = true;
    p.speed = speed;
    p.impulse = q.normal * (PANE_ENERGY / speed);
    p.place = p.a->pos + at;
    strikes.push_back({pane.serial, by.serial, !!(pane.nod->phs->flags & PHS_FRAGMENT)});
  }
  if (pane.gives_way) p.count = 0;
  return pane.gives_way;
}

void KeepImpulses(s_Pair& p) {
  for (u32 i = 0; i < p.count; i++) {
    s_Point& q = p.point[i];
    const s_Row &r = solver[q.row], &f = solver[q.row + 1], &g = solver[q.row + 2];
    q.impulse = r.impulse;
    q.drag[0] = f.impulse;
    q.drag[1] = g.impulse;
    if (r.impulse <= 0) continue;
    p.touched = true;
    c_Vector3 across[2];
    Tangents(q.normal, across);
    p.impulse += q.normal * r.impulse + across[0] * f.impulse + across[1] * g.impulse;
    if (-q.approach > p.speed || p.speed == 0) {
      p.speed = std::max(-q.approach, 1e-6f);
      p.place = p.a->pos + p.a->axes.ToWorld(q.in_a);
    }
  }
}

void Accelerate(TesmorBody& b) {
  s_Motion push = Response(b, b.force * STEP, b.torque * STEP);
  b.motion.lin += push.lin;
  b.motion.ang += push.ang;
  if (b.mode & TM_GRAVITY && !b.door) b.motion.lin.z -= GRAVITY * STEP;
  b.motion.lin *= 1 - 0.02f * STEP;
  // Balls need more resistance, or they would roll for ever.
  const bool rolls = b.deepest < 0.01f && b.shape[0].radius > 0;
  b.motion.ang *= 1 - (rolls ? 2.0f : 0.1f) * STEP;
  const float speed = b.motion.lin.Length(), spin = b.motion.ang.Length();
  if (speed > SPEED_LIMIT) b.motion.lin *= SPEED_LIMIT / speed;
  if (spin > SPIN_LIMIT) b.motion.ang *= SPIN_LIMIT / spin;
}

// A fast body is stopped where its inner ball would pass through something that stands.
c_Vector3 SafeWay(const TesmorBody& b, c_Vector3 way) {
  if (way.Length() < b.inner_radius) return way;
  s_SweepHit hit;
  SweepLevel({b.pos, b.inner_radius * 0.8f}, b.inner_radius * 0.4f, way, &hit);
  BodiesOnLine(b.pos, way, b.inner_radius, [&](TesmorBody* other) {
    if (other == &b || !other->IsFixed() || other->gives_way || !GroupsMeet(b, *other)) return;
    for (u32 i = 0; i < other->shape.size(); i++)
      other->Solid(i).Sweep(b.pos, b.inner_radius * 0.8f, b.inner_radius * 0.4f, way, &hit);
  });
  return hit.t >= 0 && hit.t < 1 ? way * hit.t : way;
}

// Contacts push a body out on the side where its middle is; so that must never get to the other side of a face.
bool PassesLevel(const TesmorBody& b, c_Vector3 pos, const s_Quat& rot) {
  const s_NearFaces run = NearFaces(b);
  if (!run.count) return false;
  const s_Axes axes(rot);
  for (const auto& s : b.shape) {
    const c_Vector3 from = b.pos + b.axes.ToWorld(s.center), way = pos + axes.ToWorld(s.center) - from;
    for (u32 i = 0; i < run.count; i++) {
      const c_cface& f = LevelFace(faces[run.first + i]);
      const float before = CALC_DistPointPlane(&from, &f), after = before + f.n.Dot(way);
      if ((before < 0) != (after < 0) && CALC_InterLineCface(&from, &way, &f, nullptr)) return true;
    }
  }
  return false;
}

void Travel(TesmorBody& b) {
  if (b.door) return MoveDoor(b, STEP);
  const c_Vector3 way = SafeWay(b, b.motion.lin * STEP);
  const s_Quat rot = Spun(b.rot, b.motion.ang, STEP);
  // Far enough from the next face: no need to look.
  const float turn = b.motion.ang.Length() * STEP * b.middle_reach, room = b.inner_radius + std::min(b.deepest, 0.0f);
  if (way.Length() + turn > 0.9f * room && PassesLevel(b, b.pos + way, rot)) return;
  SetPose(b, b.pos + way, rot);
}

// Whether the moving one of a pair reaches the other in this round, or moves away below it. What lies still beside a
// sleeper lets it sleep; else two neighbours would wake each other for ever.
bool Strikes(const s_Pair& p, const TesmorBody& mover) {
  constexpr float RESTS = 0.02f, UPWARDS = 0.5f;   // metres; z of the normal
  constexpr float GAINS = GRAVITY * TESMOR_ROUND;  // m/s in the round; a sleeper it reaches stops it like a wall
  const float speed = mover.motion.lin.Length() + mover.motion.ang.Length();
  if (speed < STILL_SPEED) return false;
  s_Touches touches;
  FindTouches(p, std::max((speed + GAINS) * TESMOR_ROUND, RESTS), &touches);
  return std::any_of(touches.touch, touches.touch + touches.count, [&](const s_Touch& t) {
    const c_Vector3 towards = &mover == p.a ? -t.normal : t.normal;
    if (towards.z > UPWARDS && t.gap <= RESTS) return true;
    const float approach = towards.Dot(mover.motion.lin) + mover.motion.ang.Length() * Size(mover.box).x * 0.5f;
    return t.gap <= (std::max(approach, 0.0f) + (approach > STILL_SPEED ? GAINS : 0)) * TESMOR_ROUND;
  });
}

void WakeJoined(const TesmorBody& body);

// A sleeper takes part in this round after all, and brings its own neighbours in.
void BringIn(TesmorBody& sleeper) {
  Wake(sleeper);
  sleeper.old_pos = sleeper.pos;
  sleeper.old_rot = sleeper.rot;
  sleeper.came = 0;
  sleeper.island = u32(physics.awake.size());
  FindNeighbours(sleeper);
  WakeJoined(sleeper);
}

// A sleeping link would hold a chain like a nail. Wedged ones are left alone, or the chain would never rest.
void WakeJoined(const TesmorBody& body) {
  for (TesmorBody* other : JoinedWith(body))
    if (other->asleep && !other->IsFixed() && !other->gnawed) BringIn(*other);
}

void WakeStruck() {
  for (size_t i = 0; i < pairs.all.size(); i++) {
    for (TesmorBody* other : {pairs.all[i].a, pairs.all[i].b}) {
      if (!other || !other->asleep || other->IsFixed()) continue;
      if (Strikes(pairs.all[i], other == pairs.all[i].a ? *pairs.all[i].b : *pairs.all[i].a)) BringIn(*other);
    }
  }
}

void Step() {
  for (TesmorBody* b : physics.awake) {
    Accelerate(*b);
    b->deepest = 1;
  }
  DriveVehicles(STEP);
  solver.Clear();
  pairs.ForEach([](s_Pair& p) {
    UpdateTouches(p);
    if (!GivesWay(p)) AddRows(p);
  });
  const int passes = AddConstraintRows(solver, STEP) ? JOINT_PASSES : PASSES;
  solver.Schedule();
  solver.StartWarm();
  solver.Prepare(STEP, true);
  for (int i = 0; i < passes; i++) solver.Pass();
  solver.Store();
  for (TesmorBody* b : physics.awake) Travel(*b);
  solver.Prepare(STEP, false);
  for (int i = 0; i < SETTLE_PASSES; i++) solver.Pass();
  solver.Bounce();
  solver.Store();
  pairs.ForEach(KeepImpulses);
  KeepConstraintImpulses(solver);
}

// A body that has lost its place goes back to the last one, before it spoils others.
void CatchBroken(TesmorBody& b) {
  const float sum = b.pos.Length2() + b.motion.lin.Length2() + b.motion.ang.Length2();
  if (IsFinite(sum) && IsFinite(b.rot.w + b.rot.x + b.rot.y + b.rot.z)) return;
  Refuse(b.nod, "lost its place and was put back to sleep");
  b.motion = {};
  b.force = b.torque = {};
  SetPose(b, b.old_pos, b.old_rot);
  PutToSleep(b);
}

TesmorBody& Top(TesmorBody& b) {
  TesmorBody* top = &b;
  while (physics.awake[top->island] != top) top = physics.awake[top->island];
  b.island = top->island;
  return *top;
}

void Join(TesmorBody* a, TesmorBody* b) {
  if (!a || !b || !a->in_awake || !b->in_awake || !a->Simulated() || !b->Simulated()) return;
  TesmorBody &ta = Top(*a), &tb = Top(*b);
  if (ta.island < tb.island)
    tb.island = ta.island;
  else
    ta.island = tb.island;
}

// Bodies that touch or are joined fall asleep together or not at all.
void FindSleepers() {
  auto& awake = physics.awake;
  for (u32 i = 0; i < awake.size(); i++) awake[i]->island = i;
  pairs.ForEach([](const s_Pair& p) {
    if (p.touched) Join(p.a, p.b);
  });
  ForEachConstraint(Join);
  for (TesmorBody* b : awake) {
    const bool still = b->motion.lin.Length() < STILL_SPEED && b->motion.ang.Length() < STILL_SPIN;
    b->still = still ? b->still + TESMOR_ROUND : 0;
    b->stay += TESMOR_ROUND;
    if (b->stay_pos.Dist2(b->pos) > STAY_WAY * STAY_WAY || Likeness(b->stay_rot, b->rot) < STAY_TURN) {
      b->stay = 0;
      b->stay_pos = b->pos;
      b->stay_rot = b->rot;
    }
    b->wedged = b->deepest < -WEDGED_DEPTH ? b->wedged + 1 : 0;
  }
  std::vector<float> least(awake.size(), FLT_MAX);
  for (TesmorBody* b : awake)
    if (b->Simulated()) {
      float& rest = least[Top(*b).island];
      rest = std::min(rest, b->may_sleep ? std::max(b->still, b->stay - ROCKING_TIME) : 0);
    }
  std::vector<TesmorBody*> tired;
  for (TesmorBody* b : awake) {
    if (!b->Simulated()) continue;
    const bool wedged = b->wedged >= WEDGED_ROUNDS;
    if (wedged || least[Top(*b).island] >= STILL_TIME) tired.push_back(b);
    b->gnawed = wedged;
  }
  for (TesmorBody* b : tired) PutToSleep(*b);
}

struct s_News {
  u32 kind, serial;
};

// What callbacks are told is collected by serial first: each of them may delete any body.
struct s_Report {
  u32 serial;
  s_Tesmor_contact contact;
  float greatest = 0;
  std::vector<u32> others;
};
void ReportContact(std::vector<s_Report>& reports, const TesmorBody* body, const TesmorBody* other, c_Vector3 impulse,
                   c_Vector3 place) {
  if (!body || !(body->events & TE_CONTACT) || !body->callback) return;
  // A character standing on the ground is no contact.
  if (!other && body->group == CHARACTER_GROUP) return;
  auto r = std::find_if(reports.begin(), reports.end(), [&](const s_Report& o) { return o.serial == body->serial; });
  if (r == reports.end()) r = reports.insert(r, {body->serial, {}, 0, {}});
  r->contact.impulse += impulse;
  const float strength = impulse.Length();
  if (strength > r->greatest) {
    r->greatest = strength;
    r->contact.point = place;
  }
  if (other) r->others.push_back(other->serial);
}

void TellContacts(std::vector<s_Report>& reports) {
  std::sort(reports.begin(), reports.end(), [](const s_Report& a, const s_Report& b) { return a.serial < b.serial; });
  for (auto& r : reports) {
    const TesmorBody* body = BodyOfSerial(r.serial);
    if (!body || !body->callback) continue;
    r.contact.nod = body->nod;
    r.contact.strength = r.contact.impulse.Length();
    body->callback(TESMOR_CONTACT, &r.contact);
    if (!r.contact.handler || !BodyOfSerial(r.serial)) continue;
    std::vector<s_NOD*> nodes{r.contact.nod};
    for (u32 serial : r.others)
      if (const TesmorBody* other = BodyOfSerial(serial)) nodes.push_back(other->nod);
    r.contact.handler(u32(nodes.size()), nodes.data());
  }
}

void BreakGlass() {
  for (const auto& s : std::exchange(strikes, {})) {
    TesmorBody *pane = BodyOfSerial(s.pane), *by = BodyOfSerial(s.by);
    if (pane) pane->gives_way = false;  // who follows the level breaks it before long, or it holds the next one
    if (!pane || !by) continue;
    if (s.fragment) {
      BES_Hook(nullptr, UD_HIT_FRAGMENT, pane->nod);
      continue;
    }
    BES_Hook(pane->nod, UD_HIT_PANE, nullptr);
    if (BodyOfSerial(s.pane) && BodyOfSerial(s.by)) BES_Hook(pane->nod, UD_HIT_FRAGMENT, by->nod);
  }
}

void Tell(const std::vector<u32>& simulated) {
  std::vector<u32> lost;
  for (u32 serial : simulated) {
    TesmorBody* b = BodyOfSerial(serial);
    if (!b) continue;
    const s_TreeBox here{b->pos, b->pos};
    if (!Meets(here, physics.space)) {
      lost.push_back(serial);
      PutToSleep(*b);
    }
  }
  for (u32 serial : simulated)
    if (TesmorBody* b = BodyOfSerial(serial)) TellRest(*b);
  for (u32 serial : lost)
    if (TesmorBody* b = BodyOfSerial(serial); b && b->callback) b->callback(TESMOR_OUT_OF_SPACE, b->nod);
}
}  // namespace

void ForgetContacts() {
  pairs.Clear();
  old_pairs.Clear();
}

s_NOD* COM_Tesmor_GetSupport(s_NOD* nod) {
  const TesmorBody* const body = BodyOf(nod);
  if (!body) return nullptr;
  u32 support = 0;
  float most = 0;
  for (const auto& [key, index] : old_pairs.by_key) {
    const u32 first = u32(key >> 32), second = u32(key);
    if (first != body->serial && second != body->serial) continue;
    const s_Pair& pair = old_pairs.all[index];
    const float upwards = pair.a == body ? pair.impulse.z : -pair.impulse.z;
    if (upwards <= most) continue;
    most = upwards;
    support = first == body->serial ? second : first;
  }
  const TesmorBody* const found = BodyOfSerial(support);
  return found ? found->nod : nullptr;
}

float COM_Tesmor_GetSpeedBefore(s_NOD* nod) {
  const TesmorBody* const body = BodyOf(nod);
  if (!body) return 0;
  return body->Simulated() ? body->came : body->motion.lin.Length();
}

void SimulateRound() {
  TickContactSounds(TESMOR_ROUND);
  auto& awake = physics.awake;
  std::erase_if(awake, [](TesmorBody* b) {
    b->in_awake = b->Simulated();
    return !b->in_awake;
  });
  if (awake.empty()) return old_pairs.Clear();
  std::sort(awake.begin(), awake.end(), [](const TesmorBody* a, const TesmorBody* b) { return a->serial < b->serial; });
  pairs.Clear();
  faces.clear();
  near_faces.clear();
  for (u32 i = 0; i < awake.size(); i++) {
    awake[i]->island = i;
    awake[i]->old_pos = awake[i]->pos;
    awake[i]->old_rot = awake[i]->rot;
    awake[i]->came = awake[i]->motion.lin.Length();
  }
  const size_t moving = awake.size();
  for (size_t i = 0; i < moving; i++) FindNeighbours(*awake[i]);
  for (size_t i = 0; i < moving; i++) WakeJoined(*awake[i]);
  WakeStruck();
  SortByBody();
  pairs.ForEach(ForgetPressure);
  for (int i = 0; i < STEPS; i++) Step();
  for (TesmorBody* b : awake) CatchBroken(*b);
  FindSleepers();

  std::vector<u32> simulated;
  for (TesmorBody* b : awake) simulated.push_back(b->serial);
  std::sort(simulated.begin(), simulated.end());
  std::vector<s_Report> reports;
  pairs.ForEach([&](const s_Pair& p) {
    if (!p.touched) return;
    if (p.speed > 1) PlayContactSound(*p.a, p.place, p.speed, p.impulse.Length());
    if (p.impulse.Length() < CONTACT_EVENT) return;
    ReportContact(reports, p.a, p.b, p.impulse, p.place);
    ReportContact(reports, p.b, p.a, -p.impulse, p.place);
  });
  std::swap(old_pairs, pairs);
  TellContacts(reports);
  BreakGlass();
  Tell(simulated);
}
