/*
 * Keeps the physics bodies of scene nodes: it makes and deletes them, sets and reports their
 * state, and moves the nodes to match. COM_Tesmor_DoTick cuts frame time into rounds of fixed
 * length, lets SimulateRound do the motion and shows nodes between the last two poses. A body is
 * owned by `physics.bodies`, which is sorted by serial, and is also reached through `by_node`, the
 * awake list and the box tree, so adding and deleting must keep all of them in step. SetPose
 * changes the body alone; ShowPose carries a pose over to the node.
 */
#include "engine/physics/bodies.h"

#include <algorithm>
#include <span>
#include <unordered_map>

#include "base/bytes.h"
#include "base/numbers.h"
#include "engine/core/log.h"
#include "engine/files/block_fields.h"
#include "engine/physics/world.h"
#include "engine/render/sectors.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"

s_PhysicsWorld physics;

namespace {
constexpr float FARTHEST = 1e6f;
constexpr float LIGHTEST = 0.001f, HEAVIEST = 1e7f;  // kg
constexpr int MOST_ROUNDS = 10;  // a longer frame loses time instead of making the next one longer still

// Points into `physics.bodies` without owning anything; COM_Tesmor_Add and COM_Tesmor_Del keep it
// current.
std::unordered_map<const s_NOD*, TesmorBody*> by_node;
// Where an impulse goes that hits a node without a body: `share` of it is passed to the body of
// `nod`.
struct s_Carrier {
  s_NOD* nod;
  float share;
};
std::unordered_map<const s_NOD*, s_Carrier> carriers;
// Holds serials instead of pointers, since a body may be deleted before the end of the tick.
std::vector<u32> settled;  // fell asleep since the nodes were last moved

void OnRelease(s_NOD* nod) {
  COM_Tesmor_Del(nod);
  ForgetVehicle(nod);  // the body of a wreck is its stage's
  if (nod->kind == NK_CONSTRAINT) ForgetConstraintsOf(nod);
  if (carriers.empty()) return;
  carriers.erase(nod);
  // The released node may also be the carrier of others, and those entries would keep a dead
  // pointer.
  std::erase_if(carriers, [nod](const auto& c) { return c.second.nod == nod; });
}

// Groups meet as the game's level start fills the table, so that a world without that start works the same.
void UsualGroups() {
  for (u32 i = 0; i < 32; i++)
    for (u32 j = 0; j < 32; j++) {
      // With bit 0x10, a group meets only groups that have bit 2; with bit 4, only those that have
      // 0x08 or 0x10. Two odd groups don't meet at all. So 16 meets 2 but not 1, and 4 meets 8 but
      // not 1.
      const auto barred = [](u32 a, u32 b) { return (a & 0x10 && !(b & 2)) || (a & 4 && !(b & 0x18)); };
      physics.meets[i][j] = !((i & j & 1) || barred(i, j) || barred(j, i));
    }
  for (u32& mask : physics.helper) mask = 0;
  // Each helper is a mask with one bit for each group: those with bit 2, those without bit 0x10,
  // and those that group 1 meets.
  for (u32 g = 0; g < 32; g++) {
    if (g & 2) physics.helper[0] |= 1u << g;
    if (!(g & 0x10)) physics.helper[1] |= 1u << g;
    if (physics.meets[1][g]) physics.helper[2] |= 1u << g;
  }
}

// Gives the place of the centre of mass, not the node's origin. False means no usable place, but
// the outputs may have been written by then, as the distance is tested last.
bool PoseOf(const s_NOD& nod, c_Vector3 com, c_Vector3* pos, s_Quat* rot, c_Vector3* scale) {
  if (!nod.pos) return false;
  const c_Matrix& m = *nod.pos->GetWorldMatrixPtr();
  if (!IsFinite(m)) return false;
  const s_Axes axes = AxesOf(m, scale);
  *pos = m.Row(3) + axes.ToWorld(Times(com, *scale));
  *rot = QuatOf(axes);
  return pos->Length2() < FARTHEST * FARTHEST;
}

// Chooses the node that ShowPose will move: the owner if it is the direct parent and has a pose,
// else the body's own node. Needs the body's pose to be set, because the owner's offset is
// measured from it.
s_MovedNode MovedNode(const TesmorBody& b, s_NOD* owner) {
  s_MovedNode moved{owner, {}, {}, {}};
  c_Vector3 origin;
  s_Quat rot;
  if (!owner || owner != b.nod->parent || !PoseOf(*owner, {}, &origin, &rot, &moved.scale))
    return {b.nod, b.scale, Times(b.com, b.scale), {}};
  moved.com = s_Axes(rot).ToBody(b.pos - origin);
  // The turn from body to owner. ShowPose multiplies the body's later rotation by it and gets the
  // owner's: b.rot * (b.rot.Back() * rot) is `rot` again.
  moved.turn = b.rot.Back() * rot;
  return moved;
}

// The angles of 1, 2, 3 about x, y, z that give these rows.
c_Vector3 AnglesOf(const c_Vector3 rows[3]) {
  // Rounding can push the value slightly past 1, where asin has no result.
  const float up = std::clamp(rows[0].z, -1.0f, 1.0f);
  // Looking straight up or down, the first and third angle turn about the same line, so the first
  // takes the whole turn and the third is 0.
  if (std::fabs(up) > 0.999999f) return {std::atan2(rows[2].y, rows[1].y), std::asin(up), 0};
  return {std::atan2(-rows[1].z, rows[2].z), std::asin(up), std::atan2(-rows[0].y, rows[0].x)};
}

// Keeps the direction: (30, 40, 0) with a limit of 25 becomes (15, 20, 0). A vector without a
// finite length becomes zero.
void Limit(c_Vector3& v, float most) {
  const float length = v.Length();
  if (!IsFinite(length)) v = {};
  if (length > most) v *= most / length;
}

void StopMotion(TesmorBody& b) {
  b.motion = {};
  if (b.door) b.door->speed = 0;
}

void SetMass(TesmorBody& b) {
  const s_Solid box = BoxOf(*b.design, b.scale);
  const c_Vector3 full = box.half * 2, c = box.center;
  const float m = b.mass;
  // The inertia of a solid box about its own centre, plus mass times squared distance for a box
  // centre that lies off the centre of mass. A box of 12 kg and 2 x 1 x 1 m, centred, gives (2, 5,
  // 5).
  b.inertia = c_Vector3(full.y * full.y + full.z * full.z, full.x * full.x + full.z * full.z,
                        full.x * full.x + full.y * full.y) *
                  (m / 12) +
              c_Vector3(c.y * c.y + c.z * c.z, c.x * c.x + c.z * c.z, c.x * c.x + c.y * c.y) * m;
  // Thin things spin about their length too fast for the step; they get a little more resistance.
  const float least = std::max(0.15f * std::max({b.inertia.x, b.inertia.y, b.inertia.z}), 1e-6f);
  // A centred rod of 12 kg and 2 x 0.1 x 0.1 m has about (0.02, 4.01, 4.01); the first is raised
  // to 0.15 * 4.01 = 0.6.
  for (int a = 0; a < 3; a++) b.inertia[a] = std::max(b.inertia[a], least);
  // A zero inverse keeps torque from turning bodies without mass and those that don't turn.
  b.inv_inertia = m > 0 && b.Turns() ? c_Vector3(1 / b.inertia.x, 1 / b.inertia.y, 1 / b.inertia.z) : c_Vector3();
}

// What an impulse changes on a body that is free to move.
s_Motion FreeResponse(const TesmorBody& b, c_Vector3 impulse, c_Vector3 torque) {
  if (!b.door) return {impulse * (1 / b.mass), b.Spin(torque)};
  const s_DoorWay& d = *b.door;
  // A sliding door takes just the part along its axis: an impulse of (6, 8, 0) on an x axis with
  // inertia 2 gives a speed of 3 along x.
  if (d.slides) return {d.axis * (d.axis.Dot(impulse) / d.inertia), {}};
  const c_Vector3 arm = b.pos - d.hinge;
  const float speed = d.axis.Dot(torque + arm.Cross(impulse)) / d.inertia;
  // A hinged door has one speed about its hinge; the velocity of its centre follows from that and
  // the arm, so the two can't drift apart.
  return {d.axis.Cross(arm) * speed, d.axis * speed};
}

bool SoundState(const s_Tesmor_obj_state& s) {
  // One sum tests four numbers: an infinite or undefined part makes the sum so too.
  const float turn = s.rot[0] + s.rot[1] + s.rot[2] + s.rot[3];
  return s.pos.Length2() <= FARTHEST * FARTHEST && IsFinite(turn) && IsPlace(s.lin_vel) && IsPlace(s.ang_vel) &&
         s.lin_mom.Length2() < 1e20f && s.ang_mom.Length2() < 1e20f;
}

// Notes how fast a body was put into its new place, for those who stand on it or in its way.
void NotePut(TesmorBody& b, float way) {
  constexpr float SHORTEST = 0.01f;  // seconds: more than one call in a frame
  b.put = physics.last_put = physics.frames;
  // A way of 0.5 m within 0.25 s is 2 m/s. A second call in the same frame has no time between and
  // is divided by 0.01 s instead of zero.
  b.put_speed = way / std::max(float(physics.time - b.put_time), SHORTEST);
  b.put_time = physics.last_put_time = physics.time;
}

void ShowBetweenRounds(TesmorBody& b) {
  // With a round of 0.04 s and 0.01 s waiting, the node is shown a quarter of the way from the old
  // pose to the present one.
  const float part = physics.waiting / TESMOR_ROUND;
  ShowPose(b, b.old_pos + (b.pos - b.old_pos) * part, Between(b.old_rot, b.rot, part));
}

// What lies on it goes along, and what lies on that. A client holds still what rests, and hears later that it moves.
void CarryLoad(TesmorBody& lift, c_Vector3 way) {
  constexpr float NEARBY = 0.05f, FAR_AWAY = 5;  // metres
  // A longer way is taken as a jump to another place, which leaves the load behind.
  if (way.Length2() > FAR_AWAY * FAR_AWAY) return;
  static std::vector<TesmorBody*> load;
  load = {&lift};
  // The list grows while it is walked, so each body found is searched for its own load in turn.
  // Hence the index, and the check for those already listed.
  for (size_t i = 0; i < load.size(); i++) {
    TesmorBody& below = *load[i];
    const s_TreeBox above{{below.box.lo.x, below.box.lo.y, below.box.hi.z - NEARBY},
                          below.box.hi + c_Vector3(0, 0, NEARBY)};
    // The searched slab reaches 0.05 above and below the top. With the top at 2.0, a body has to
    // have its underside above 1.9, so things that merely stand beside the lift aren't taken.
    physics.tree.Box(above, [&](TesmorBody* b) {
      if (b->mass > 0 && !(b->mode & TM_HELD) && !b->door && b->group != CHARACTER_GROUP && GroupsMeet(*b, below) &&
          Meets(b->box, above) && b->box.lo.z > above.lo.z - NEARBY &&
          std::find(load.begin(), load.end(), b) == load.end())
        load.push_back(b);
    });
    AddVehiclesOn(below, &load);
  }
  for (TesmorBody* b : std::span(load).subspan(1)) {
    // What stands on two parts of a ferry would go twice as far.
    if (b->carried == physics.frames && b->carrier != lift.serial) continue;
    b->carried = physics.frames;
    b->carrier = lift.serial;
    // The old pose of a resting body may be stale. It is set to the present one first, or showing
    // it between rounds would draw it somewhere else.
    if (!b->Simulated()) {
      b->old_pos = b->pos;
      b->old_rot = b->rot;
    }
    SetPose(*b, b->pos + way, b->rot);
    // The old pose moves as well, so the way of the lift is shown in full at once and not spread
    // over the round.
    b->old_pos += way;
    ShowBetweenRounds(*b);
  }
}

}  // namespace

TesmorBody* BodyOf(const s_NOD* nod) {
  if (!nod) return nullptr;
  const auto found = by_node.find(nod);
  return found == by_node.end() ? nullptr : found->second;
}

// Logs each reason once, whatever the node, and returns false so that callers can return it
// directly.
bool Refuse(const s_NOD* nod, const char* why) {
  static std::vector<std::string> told;
  if (std::find(told.begin(), told.end(), why) != told.end()) return false;
  told.push_back(why);
  LG(LOG_WARNING, "physics: %s %s; further ones are not listed", nod ? nod->dev_name : "a shape", why);
  return false;
}

// The binary search relies on serials that rise and on new bodies being appended. Null means that
// the body is gone.
TesmorBody* BodyOfSerial(u32 serial) {
  auto& all = physics.bodies;
  const auto found =
      std::lower_bound(all.begin(), all.end(), serial, [](const auto& b, u32 s) { return b->serial < s; });
  return found != all.end() && (*found)->serial == serial ? found->get() : nullptr;
}

// A node counts as below itself; a null `top` has nothing below it.
bool IsBelow(const s_NOD* nod, const s_NOD* top) {
  if (!top) return false;
  while (nod && nod != top) nod = nod->parent;
  return nod != nullptr;
}

// Updates place, axes, bounding box and tree leaf together. It leaves `old_pos` and the node
// alone, so callers that make a body jump also set the old pose. The body needs at least one
// shape.
void SetPose(TesmorBody& b, c_Vector3 pos, const s_Quat& rot) {
  b.pos = pos;
  b.rot = rot;
  b.axes = s_Axes(rot);
  s_TreeBox box = b.Solid(0).Bound();
  for (u32 i = 1; i < b.shape.size(); i++) {
    const s_TreeBox more = b.Solid(i).Bound();
    for (int a = 0; a < 3; a++) {
      box.lo[a] = std::min(box.lo[a], more.lo[a]);
      box.hi[a] = std::max(box.hi[a], more.hi[a]);
    }
  }
  b.box = box;
  // A new body has no leaf yet, and a box that isn't finite is kept out of the tree.
  if (b.leaf != c_BodyTree::NONE && IsFinite(box.lo) && IsFinite(box.hi)) physics.tree.Move(b.leaf, box);
}

void ShowPose(TesmorBody& b, c_Vector3 pos, const s_Quat& rot) {
  const s_MovedNode& moved = b.moved;
  c_POS* place = moved.nod->pos;
  if (!place || place->flags & POS_FLAG_FROZEN) return;
  const s_Axes axes(rot * moved.turn);
  c_Vector3 origin = pos - axes.ToWorld(moved.com);
  // A rotation can't hold a mirror image, so a mirrored node is recognised by its negative z scale
  // and gets its z axis turned round.
  c_Vector3 rows[3] = {axes.x, axes.y, moved.scale.z < 0 ? -axes.z : axes.z};
  // Nodes with a matrix of their own get the whole pose including scale; the others get position
  // and angles relative to the parent and keep their scale.
  if (place->local_matrix) {
    c_Matrix world, inverse;
    GAM_MAT_FromAxes(rows[0] * moved.scale.x, rows[1] * moved.scale.y, rows[2] * std::fabs(moved.scale.z), &world);
    world.SetRow(3, origin);
    if (place->parent) world.MulAssign(*GAM_MAT_Inverse(*place->parent->GetWorldMatrixPtr(), &inverse));
    *place->local_matrix = world;
    place->flags |= POS_FLAG_DIRTY;
  } else {
    if (place->parent) {
      const c_Matrix& parent = *place->parent->GetWorldMatrixPtr();
      c_Vector3 scale;
      const s_Axes frame = AxesOf(parent, &scale);
      origin = Over(frame.ToBody(origin - parent.Row(3)), scale);
      for (auto& row : rows) row = frame.ToBody(row);
    }
    const c_Vector3 local = place->transform->scale;
    // Angles can't express a mirrored axis either. The sign stays in the node's scale, so the row
    // is reversed before the angles are taken.
    for (int a = 0; a < 3; a++)
      if (local[a] < 0) rows[a] = -rows[a];
    place->SetPos(origin);
    place->SetRot(AnglesOf(rows));
  }
  if (b.walker) SPO_WALKER_Teleport(b.walker, &pos);
  // Sectors are large: linking anew after each hand's breadth is enough, and when the body comes to rest.
  if (pos.Dist2(b.linked_pos) > (b.asleep ? 0.0f : 0.04f)) {
    b.linked_pos = pos;
    BES_UpdateSecList(moved.nod);
  }
}

// Resets the counters of stillness and puts the body on the awake list, once. Falling asleep
// doesn't take it off here, so whoever walks the list has to ask Simulated().
void Wake(TesmorBody& b) {
  b.asleep = b.gnawed = false;
  b.still = b.stay = 0;
  b.wedged = 0;
  if (b.IsFixed() || b.in_awake) return;
  b.in_awake = true;
  physics.awake.push_back(&b);
}

void PutToSleep(TesmorBody& b) {
  StopMotion(b);
  // Noted only on the change to sleep, so that the end of the tick shows the final pose once.
  if (!b.asleep && !b.IsFixed()) settled.push_back(b.serial);
  b.asleep = true;
}

void TellRest(TesmorBody& b) {
  const bool rests = !b.Simulated();
  if (rests == b.told_rest) return;
  // Stored before the callback, so that a change made from inside it is compared with the new
  // state.
  b.told_rest = rests;
  if (b.events & TE_REST && b.callback) b.callback(rests ? TESMOR_SLEPT : TESMOR_WOKE, b.nod);
}

// Wakes sleepers within 0.05 of the body's present box, which would otherwise stay hanging where
// their support was. It must run before the body is moved or removed.
void WakeTouching(const TesmorBody& gone) {
  const c_Vector3 near{0.05f, 0.05f, 0.05f};
  std::vector<TesmorBody*> found;
  physics.tree.Box({gone.box.lo - near, gone.box.hi + near}, [&](TesmorBody* b) {
    const s_TreeBox box{gone.box.lo - near, gone.box.hi + near};
    if (b != &gone && b->asleep && !b->IsFixed() && b->group != CHARACTER_GROUP && GroupsMeet(*b, gone) &&
        Meets(b->box, box))
      found.push_back(b);
  });
  for (TesmorBody* b : found) Wake(*b);
}

// Changes the motion without waking the body; that is up to the caller. Bodies without mass and
// static ones take nothing.
void GiveImpulse(TesmorBody& b, c_Vector3 impulse, c_Vector3 point) {
  if (b.mass <= 0 || b.is_static) return;
  // Sleepers and held bodies take it as well: it acts once they are free.
  const s_Motion change = FreeResponse(b, impulse, (point - b.pos).Cross(impulse));
  b.motion.lin += change.lin;
  b.motion.ang += change.ang;
  Limit(b.motion.lin, SPEED_LIMIT);
  Limit(b.motion.ang, SPIN_LIMIT);
}

// Unlike GiveImpulse, it changes nothing and answers zero for a body that isn't being simulated.
s_Motion Response(const TesmorBody& b, c_Vector3 impulse, c_Vector3 torque) {
  return b.Simulated() ? FreeResponse(b, impulse, torque) : s_Motion();
}

void COM_Tesmor_Init(void* sound_player, t_TesmorCb round_callback) {
  // A static initialiser runs once, so a second start of the world doesn't register the listener
  // again.
  static const bool listening = (BES_AddReleaseListener(OnRelease), true);
  (void)listening;
  COM_Tesmor_Release();
  physics.exists = true;
  physics.sound_player = sound_player;
  physics.round_callback = round_callback;
  physics.space = {{-FARTHEST, -FARTHEST, -FARTHEST}, {FARTHEST, FARTHEST, FARTHEST}};
  UsualGroups();
}

void COM_Tesmor_Release() {
  while (!physics.bodies.empty()) COM_Tesmor_Del(physics.bodies.back()->nod);
  ForgetAllConstraints();
  ForgetAllVehicles();
  ForgetContacts();
  ForgetShots(nullptr);
  carriers.clear();
  settled.clear();
  // Comes last, as the deletions above still use the tree and the lists. It also clears `exists`,
  // by which a running tick notices the release.
  physics = {};
}

void COM_Tesmor_SetSimulationSpaceBound(const s_bound* b) {
  if (b) physics.space = {{b->min_x, b->min_y, b->min_z}, {b->max_x, b->max_y, b->max_z}};
}

void COM_Tesmor_SetCollisionGroupsTableItem(u32 i, u32 j, bool collide) {
  // Sets one direction; the entry for (j, i) stays as it is.
  if (i < 32 && j < 32) physics.meets[i][j] = collide;
}

void COM_ProTesmor_SetGroupHelperValue(u32 index, u32 mask) {
  if (index < 3) physics.helper[index] = mask;
}

void COM_Tesmor_DoTick(float dt) {
  static bool running = false;
  // A callback may call this again, and the inner call must do nothing. `!(dt > 0)` also turns
  // away a dt that is no number.
  if (running || !physics.exists || !(dt > 0) || !IsFinite(dt)) return;
  running = true;
  physics.frames++;
  physics.time += dt;
  // At 0.04 s a round, a frame of 1 s is cut to 0.4 s: ten rounds are run and the rest is lost.
  physics.waiting = std::min(physics.waiting + dt, TESMOR_ROUND * MOST_ROUNDS);
  constexpr float NOTHING = 1e-6f;  // ten frames of 0.004 are one round, and nothing of them is left over
  while (physics.exists && physics.waiting > TESMOR_ROUND - NOTHING) {
    physics.waiting -= TESMOR_ROUND;
    // The tolerance can let a round start slightly early and leave a tiny negative rest, which
    // would show bodies before their old pose.
    if (physics.waiting < NOTHING) physics.waiting = 0;
    float length = TESMOR_ROUND;
    if (physics.round_callback) {
      // Who drives and pushes bodies sees them where they are, not where the last picture showed them.
      for (TesmorBody* b : physics.awake)
        if (b->Simulated()) ShowPose(*b, b->pos, b->rot);
      physics.round_callback(TESMOR_ROUND_BEGINS, &length);
    }
    // The callback may have released the world.
    if (physics.exists) SimulateRound();
  }
  running = false;
  for (TesmorBody* b : physics.awake)
    if (b->Simulated()) ShowBetweenRounds(*b);
  // Sleepers are no longer shown between rounds, so without this their nodes would stop short of
  // the place where the bodies came to rest.
  const std::vector<u32> resting = std::move(settled);
  settled.clear();
  for (u32 serial : resting)
    if (TesmorBody* b = BodyOfSerial(serial); b && !b->Simulated()) ShowPose(*b, b->pos, b->rot);
}

void COM_Tesmor_ShowNow() {
  for (TesmorBody* b : physics.awake) {
    if (!b->Simulated()) continue;
    // Drops the blend between rounds, so that showing bodies again before the next round leaves
    // them here.
    b->old_pos = b->pos;
    b->old_rot = b->rot;
    ShowPose(*b, b->pos, b->rot);
  }
}

u32 COM_Tesmor_GetNumSimulated() { return COM_Tesmor_GetSimulatedList(nullptr, 0); }

// Counts all simulated bodies even when `cap` is smaller, so a caller can ask with null and 0
// first and then make room.
u32 COM_Tesmor_GetSimulatedList(s_NOD** out, u32 cap) {
  u32 count = 0;
  for (const TesmorBody* b : physics.awake) {
    if (!b->Simulated()) continue;
    if (count < cap) out[count] = b->nod;
    count++;
  }
  return count;
}

u32 COM_Tesmor_GetNumGnaweds() {
  return u32(std::count_if(physics.bodies.begin(), physics.bodies.end(), [](const auto& b) { return b->gnawed; }));
}

bool COM_Tesmor_IsGnawed(s_NOD* nod) {
  const TesmorBody* b = BodyOf(nod);
  return b && b->gnawed;
}

bool COM_Tesmor_Add(const s_Tesmor_insert* in) {
  s_NOD* nod = in->nod;
  // A node has one body at most and needs a collision design.
  if (!physics.exists || !nod || !nod->phs || !nod->phs->design || BodyOf(nod)) return false;
  s_BES_PHS_init& phs = *nod->phs;
  auto body = std::make_unique<TesmorBody>();
  TesmorBody& b = *body;
  b.nod = nod;
  b.com = phs.com;
  b.design = phs.design;
  // Mass 0 stands for a body that nothing moves, and missing, negative or non-finite masses become
  // that. Others are kept in range: 0.0005 becomes 0.001.
  b.mass = phs.mass > 0 && IsFinite(phs.mass) ? std::clamp(phs.mass, LIGHTEST, HEAVIEST) : 0;
  c_Vector3 pos;
  s_Quat rot;
  if (!IsFinite(phs.com) || !PoseOf(*nod, phs.com, &pos, &rot, &b.scale)) {
    return Refuse(nod, "has no place to be put at");
  }
  // From here on nothing fails, so the reference taken needs no undoing; COM_Tesmor_Del hands the
  // design back.
  b.design->refs++;
  b.design->com = phs.com;
  b.serial = physics.next_serial++;
  b.group = in->col_group & 31;
  b.events = in->event_flags;
  b.mode = in->mode;
  b.callback = in->cb;
  b.sound_id = in->sound_id;
  if (!phs.glass.empty()) b.mode |= TM_HELD;
  // The order matters: the pose needs the shapes for its box, MovedNode needs the pose, and the
  // tree needs the box.
  MakeShape(b);
  SetMass(b);
  SetPose(b, pos, rot);
  b.old_pos = pos;
  b.old_rot = rot;
  b.linked_pos = pos;
  b.moved = MovedNode(b, in->owner);
  b.leaf = physics.tree.Insert(b.box, &b);
  by_node[nod] = &b;
  phs.body = &b;
  // The object stays where it is on the heap, so `b` and the pointers already stored remain valid.
  physics.bodies.push_back(std::move(body));
  if (b.mode & TM_DOOR && phs.door) MakeDoor(b, *phs.door);
  Wake(b);
  return true;
}

bool COM_Tesmor_Del(s_NOD* nod) {
  TesmorBody* b = BodyOf(nod);
  if (!b) return false;
  // Done while the body still has its box and its place in the tree.
  if (b->group != CHARACTER_GROUP) WakeTouching(*b);
  ForgetConstraintsOf(nod);
  ForgetVehicle(nod);
  ForgetShots(nod);
  if (b->walker) SPO_WALKER_Release(b->walker);
  if (nod->phs) {
    // Gives the node back the door description it had before, so that a body made later starts
    // from the same one.
    if (b->door && nod->phs->door) *nod->phs->door = b->door->original;
    nod->phs->body = nullptr;
  }
  // The list, the tree and the map have to let go before the last erase, which destroys the body.
  std::erase(physics.awake, b);
  physics.tree.Remove(b->leaf);
  by_node.erase(nod);
  COM_Tesmor_DeleteColDesign(b->design);
  const auto at = std::lower_bound(physics.bodies.begin(), physics.bodies.end(), b->serial,
                                   [](const auto& o, u32 serial) { return o->serial < serial; });
  physics.bodies.erase(at);
  return true;
}

bool COM_Tesmor_GetState(s_NOD* nod, s_Tesmor_obj_state* out) {
  const TesmorBody* b = BodyOf(nod);
  if (!b) return false;
  *out = {};
  out->pos = b->pos;
  b->rot.Store(out->rot);
  out->lin_vel = b->motion.lin;
  out->ang_vel = b->motion.ang;
  out->flags = b->mode;
  out->mass = b->mass;
  out->col_group = b->group;
  COM_Tesmor_ComputeLinearMomentum(nod, &out->lin_vel, &out->lin_mom);
  COM_Tesmor_ComputeAngularMomentum(nod, &out->ang_vel, &out->ang_mom);
  // A second copy of the momentum: COM_Tesmor_SetState compares the two to see whether the caller
  // changed it.
  out->lin_mom_read = out->lin_mom;
  out->ang_mom_read = out->ang_mom;
  // Turns the inertia from body axes to world axes: for each axis, its inertia times the product
  // of the axis's components i and k.
  for (int i = 0; i < 3; i++)
    for (int k = 0; k < 3; k++)
      for (int a = 0; a < 3; a++) out->inertia[i * 3 + k] += b->axes[a][i] * b->axes[a][k] * b->inertia[a];
  return true;
}

bool COM_Tesmor_SetState(s_NOD* nod, const s_Tesmor_obj_state* s, bool move_node) {
  TesmorBody* b = BodyOf(nod);
  if (!b) return false;
  if (!SoundState(*s)) return Refuse(nod, "was given a state without a place or a speed");
  s_Quat rot{s->rot[0], s->rot[1], s->rot[2], s->rot[3]};
  rot.Normalize();
  const float way = b->pos.Dist(s->pos);
  if (b->group != CHARACTER_GROUP) {
    // A lift creeping 1 mm a frame would stay under the limit of 0.01 for good, and its load would
    // sleep on in the air; hence the finer limit for fixed bodies.
    const bool fixed = b->IsFixed();  // and slowly moved, frame by frame
    if (way > (fixed ? 1e-4f : 0.01f)) WakeTouching(*b);
    if (fixed && (way > 1e-4f || Likeness(b->rot, rot) < 0.999999f)) {
      NotePut(*b, way);
      // Before the pose changes, because the load is looked for at the old place.
      CarryLoad(*b, s->pos - b->pos);
    }
  }
  b->mode = s->flags;
  // A door can't be put just anywhere: DoorFromPose gets the wanted pose in place of SetPose.
  if (b->door)
    DoorFromPose(*b, s->pos, rot);
  else
    SetPose(*b, s->pos, rot);
  // No blend across the jump.
  b->old_pos = b->pos;
  b->old_rot = b->rot;
  // Momentum wins over velocity if mode 2 asks for it or if it differs from what was read. A
  // caller who changes just the velocities of a state he read gets those.
  const bool by_momentum = s->mode == 2 || s->lin_mom != s->lin_mom_read || s->ang_mom != s->ang_mom_read;
  if (b->mass <= 0 || b->is_static)
    StopMotion(*b);
  else if (by_momentum)
    b->motion = {s->lin_mom * (1 / b->mass), b->Spin(s->ang_mom)};
  else
    b->motion = {s->lin_vel, s->ang_vel};
  Limit(b->motion.lin, SPEED_LIMIT);
  Limit(b->motion.ang, SPIN_LIMIT);
  if (b->door) DoorFromMotion(*b);
  Wake(*b);
  if (move_node) ShowPose(*b, b->pos, b->rot);
  TellRest(*b);
  return true;
}

bool COM_Tesmor_ConvertNodPosIntoPQ(s_NOD* nod, c_Vector3* pos, float rot[4], const s_BES_PHS_init* phs) {
  s_Quat q;
  c_Vector3 scale;
  if (!nod || !PoseOf(*nod, phs ? phs->com : c_Vector3(), pos, &q, &scale)) return false;
  q.Store(rot);
  return true;
}

bool COM_Tesmor_FollowNode(s_NOD* nod, bool move_node) {
  s_Tesmor_obj_state state;
  // Starts from the full state, so speeds and flags are kept and only the pose comes from the
  // node.
  if (!COM_Tesmor_GetState(nod, &state) || !COM_Tesmor_ConvertNodPosIntoPQ(nod, &state.pos, state.rot, nod->phs))
    return false;
  TesmorBody* b = BodyOf(nod);
  // The way of the door moves first, or SetState would fit the new pose to the old way.
  if (b->door) MoveDoorWay(*b, state.pos, {state.rot[0], state.rot[1], state.rot[2], state.rot[3]});
  return COM_Tesmor_SetState(nod, &state, move_node);
}

void COM_Tesmor_MoveNode(s_NOD* nod) {
  if (TesmorBody* b = BodyOf(nod)) ShowPose(*b, b->pos, b->rot);
}

bool COM_Tesmor_GoSleep(s_NOD* nod) {
  TesmorBody* b = BodyOf(nod);
  if (!b) return false;
  // Asked before the body is put to sleep: if it was moving, its node stands between two rounds
  // and has to be brought to the final pose.
  const bool moved = b->Simulated();
  PutToSleep(*b);
  if (moved) ShowPose(*b, b->pos, b->rot);
  TellRest(*b);
  return true;
}

bool COM_Tesmor_WakeUp(s_NOD* nod) {
  TesmorBody* b = BodyOf(nod);
  if (!b) return false;
  Wake(*b);
  TellRest(*b);
  return true;
}

bool COM_Tesmor_IsSleeping(s_NOD* nod) {
  const TesmorBody* b = BodyOf(nod);
  return b && !b->Simulated();
}

void COM_Tesmor_EnableSleeping(s_NOD* nod, bool on) {
  if (TesmorBody* b = BodyOf(nod)) b->may_sleep = on;
}

void COM_Tesmor_SetCarrier(s_NOD* nod, s_NOD* carrier, float share) {
  if (!nod) return;
  if (carrier && IsFinite(share))
    carriers[nod] = {carrier, share};
  else
    carriers.erase(nod);
}

bool COM_Tesmor_MakeItStatic(s_NOD* nod) {
  TesmorBody* b = BodyOf(nod);
  if (!b) return false;
  const bool moved = b->Simulated();
  StopMotion(*b);
  b->is_static = true;
  if (moved) ShowPose(*b, b->pos, b->rot);
  TellRest(*b);
  return true;
}

bool COM_Tesmor_MakeItDynamic(s_NOD* nod) {
  TesmorBody* b = BodyOf(nod);
  if (!b) return false;
  b->is_static = false;
  Wake(*b);
  TellRest(*b);
  return true;
}

bool COM_Tesmor_ApplyExternalImpulse(s_NOD* nod, const c_Vector3* impulse, const c_Vector3* point) {
  if (!nod) return false;
  if (!IsFinite(*impulse) || !IsPlace(*point)) return Refuse(nod, "was given an impulse that is no number");
  TesmorBody* b = BodyOf(nod);
  if (!b) {
    // A node without a body passes the impulse on to its carrier, at the carrier's centre, so that
    // it pushes without spinning. With a share of 0.25, an impulse of 8 arrives as 2. The inner
    // call finds a body and goes no further.
    const auto carrier = carriers.find(nod);
    TesmorBody* carried = carrier == carriers.end() ? nullptr : BodyOf(carrier->second.nod);
    if (!carried) return false;
    const c_Vector3 part = *impulse * carrier->second.share;
    return COM_Tesmor_ApplyExternalImpulse(carried->nod, &part, &carried->pos);
  }
  // Nothing real is stronger than what stops at the speed limit; beyond that, sums would overflow.
  c_Vector3 push =
      *impulse *
      (1 / std::max(1.0f, std::max({std::fabs(impulse->x), std::fabs(impulse->y), std::fabs(impulse->z)}) / 1e9f));
  // The largest component is now at most 1e9, with the direction kept: (4e9, 2e9, 0) has become
  // (1e9, 5e8, 0).
  GiveImpulse(*b, push, *point);
  if (b->mass > 0 && !b->is_static) Wake(*b);
  TellRest(*b);
  return true;
}

void COM_Tesmor_SetExternalForce(s_NOD* nod, const c_Vector3* force, const c_Vector3* point) {
  TesmorBody* b = BodyOf(nod);
  if (!b) return;
  // Written as negated comparisons so that values that are no number are refused too.
  if (!(force->Length2() < 1e16f) || !(point->Length2() < FARTHEST * FARTHEST))
    return void(Refuse(nod, "was given a force that is no number or beyond measure"));
  // The same force set again every frame doesn't wake the body, so it can fall asleep under a
  // steady load.
  const bool changed = b->force.Dist2(*force) > 1e-6f;
  b->force = *force;
  b->torque = (*point - b->pos).Cross(*force);
  if (!changed) return;
  Wake(*b);
  TellRest(*b);
}

void COM_Tesmor_ComputeLinearMomentum(s_NOD* nod, const c_Vector3* velocity, c_Vector3* out) {
  const TesmorBody* b = BodyOf(nod);
  *out = b ? *velocity * b->mass : c_Vector3();
}

void COM_Tesmor_ComputeAngularMomentum(s_NOD* nod, const c_Vector3* spin, c_Vector3* out) {
  // The inertia is stored along the body's own axes, so the spin is turned into them, multiplied
  // and turned back.
  const TesmorBody* b = BodyOf(nod);
  *out = b && b->mass > 0 ? b->axes.ToWorld(Times(b->axes.ToBody(*spin), b->inertia)) : c_Vector3();
}

bool COM_Tesmor_ChangeColGroup(s_NOD* nod, u32 group) {
  TesmorBody* b = BodyOf(nod);
  if (!b || group > 31) return false;
  b->group = group;
  return true;
}

bool COM_Tesmor_GetObjectEventFlags(s_NOD* nod, u32* out) {
  const TesmorBody* b = BodyOf(nod);
  if (!b) return false;
  *out = b->events;
  return true;
}

bool COM_Tesmor_SetObjectEventFlags(s_NOD* nod, u32 flags) {
  TesmorBody* b = BodyOf(nod);
  if (!b) return false;
  b->events = flags;
  return true;
}

u32 COM_Tesmor_GetFreeSoundID() { return physics.next_sound++; }

c_SPO_Walker* COM_Tesmor_GetObjectSPOWalker(s_NOD* nod) {
  TesmorBody* b = BodyOf(nod);
  if (!b) return nullptr;
  // Made at the first request and kept by the body: ShowPose moves it along, COM_Tesmor_Del
  // releases it.
  if (!b->walker) {
    b->walker = SPO_WALKER_Create();
    if (b->walker) SPO_WALKER_Teleport(b->walker, &b->pos);
  }
  return b->walker;
}

// The record begins with its own length, which is not part of it, and the number of its form.
namespace {
constexpr u32 NAMELESS = 1, WITH_NAMES = 2, LONGEST_STATE = 4096;

struct s_SavedState {
  c_Vector3 pos;
  s_Quat rot;
  s_Motion motion;
  u32 mode = 0, group = 0;
  u8 asleep = 0, is_static = 0;
  float door = 0;
  c_Vector3 force, torque;
};

s_SavedState GetState(const TesmorBody& b) {
  return {b.pos,   b.rot,   b.motion, b.mode, b.group, b.asleep, b.is_static, b.door ? b.door->value : 0,
          b.force, b.torque};
}

void Layout(const auto& io, auto& s) {
  // Reading and writing share this list. A field added here also has to be thought of in GetState
  // and in COM_Tesmor_LoadObjectState.
  io(NAMED(s.pos, s.rot.w, s.rot.x, s.rot.y, s.rot.z, s.motion.lin, s.motion.ang, s.mode, s.group));
  io(NAMED(s.asleep, s.is_static, s.door, s.force, s.torque));
}

bool Read(s_ByteReader in, s_SavedState* s) {
  // The older form has no names in it, so they are supplied from here, in the order in which its
  // fields lie.
  static const c_SAV_NamelessFields HELD(
      "state: pos rot.w rot.x rot.y rot.z motion.lin motion.ang mode group asleep is_static door force torque");
  const u32 form = in.U32();
  s_ByteReader fields(in.data + in.position, in.Left());
  s_SAV_Nameless nameless{&HELD, "state", {}, 0};
  const s_SAV_Reader io{fields, form == NAMELESS ? &nameless : nullptr};
  io.CheckFields();
  Layout(io, *s);
  return !fields.failed && (form == NAMELESS || form == WITH_NAMES);
}
}  // namespace

u32 COM_Tesmor_SaveObjectState(s_NOD* nod, void* buf, u32 cap) {
  const TesmorBody* b = BodyOf(nod);
  if (!b) return 0;
  const s_SavedState s = GetState(*b);
  s_ByteWriter out;
  // Room for the length, which is known only once everything has been written and is then copied
  // over these bytes.
  out.U32(0);
  out.U32(WITH_NAMES);
  Layout(s_SAV_Writer{out}, s);
  const u32 length = u32(out.bytes.size());
  // Too small a buffer gets nothing at all, not a part.
  if (length > cap) return 0;
  memcpy(out.bytes.data(), &length, sizeof length);
  memcpy(buf, out.bytes.data(), length);
  return length;
}

bool COM_Tesmor_LoadObjectState(s_NOD* nod, const void* data, u32* used) {
  u32 length;
  memcpy(&length, data, sizeof length);
  const bool sound = length >= sizeof length && length <= LONGEST_STATE;
  // Set even if the node has no body, so that the caller can step over the record. 0 means that
  // the length itself makes no sense.
  if (used) *used = sound ? length : 0;
  TesmorBody* b = BodyOf(nod);
  if (!b || !sound) return false;
  s_ByteReader in(data, length);
  in.Skip(sizeof length);
  s_SavedState s = GetState(*b);
  const bool whole = Read(in, &s);
  const float sum =
      s.pos.Length2() + s.motion.lin.Length2() + s.motion.ang.Length2() + s.force.Length2() + s.torque.Length2();
  // All tests come before the body is touched, so a bad record leaves it as it was. The sum
  // catches a value that isn't finite in any of the five vectors.
  if (!whole || !IsFinite(sum) || s.pos.Length2() > FARTHEST * FARTHEST)
    return Refuse(nod, "can't read its saved state");
  s.rot.Normalize();
  b->mode = s.mode;
  b->group = s.group & 31;
  b->is_static = s.is_static != 0;
  b->force = s.force;
  b->torque = s.torque;
  if (b->door) {
    // For a door the saved opening counts, kept between closed and fully open, and the pose is
    // worked out from it.
    b->door->value = std::clamp(s.door, 0.0f, b->door->open);
    PoseDoor(*b);
  } else {
    SetPose(*b, s.pos, s.rot);
  }
  b->old_pos = b->pos;
  b->old_rot = b->rot;
  b->motion = s.motion;
  Limit(b->motion.lin, SPEED_LIMIT);
  Limit(b->motion.ang, SPIN_LIMIT);
  if (b->door) DoorFromMotion(*b);
  // After the motion is set, since going to sleep clears it.
  if (s.asleep)
    PutToSleep(*b);
  else
    Wake(*b);
  // Set directly, so that loading doesn't report a change of rest to the callback.
  b->told_rest = !b->Simulated();
  ShowPose(*b, b->pos, b->rot);
  return true;
}
