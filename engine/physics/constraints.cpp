/*
 * Holds the joints and turns them into solver rows each step. AddConstraintRows measures how far a
 * joint has strayed from the pose it was inserted in, adds rows for what it holds or limits and
 * notes their numbers in the joint. KeepConstraintImpulses follows those numbers after solving, so
 * it needs the same solver with its rows still in place; the impulses it stores are handed to the
 * next step's rows. Joints name bodies by serial and look them up at each use, so no body pointer
 * is kept.
 */
#include "engine/physics/constraints.h"

#include <algorithm>
#include <cfloat>

#include "engine/scene/node.h"

namespace {
constexpr float STRONGEST = 1e9f;  // N s
constexpr int SLOTS = 9;           // 0-2 place, 3-5 turn, 6 and 7 the hinge's ends, 8 its friction

struct s_Joint {
  s_NOD* nod;
  u32 a, b;  // serials; b 0 = the world
  u32 type;
  c_Vector3 in_a, in_b;      // the pivot in each frame
  c_Vector3 axis_a, axis_b;  // the hinge's axis in each frame
  c_Vector3 side_a, side_b;  // at right angles to it, equal at the start
  s_Quat start;              // a as seen from b at the start
  float min, max, friction;
  float impulse[SLOTS] = {};
  i32 row[SLOTS];
};
std::vector<s_Joint> joints;  // in order of insertion

struct s_Frame {  // where the second side is; the world stands still at its origin
  c_Vector3 pos;
  s_Axes axes;
  s_Quat rot;
};

s_Frame FrameOf(const TesmorBody* b) { return b ? s_Frame{b->pos, b->axes, b->rot} : s_Frame{}; }

void AddEqual(c_Solver& solver, s_Joint& j, int slot, u32 row, float error) {
  j.row[slot] = i32(row);
  s_Row& r = solver[row];
  r.equal = true;
  r.gap = error;
  r.lo = -STRONGEST;
  r.hi = STRONGEST;
}

// The limit is a torque times the step: friction 50 at dt 0.02 allows an impulse of 1 either way.
// Zero, negative or NaN friction adds no row.
void AddFriction(c_Solver& solver, s_Joint& j, int slot, TesmorBody& a, TesmorBody* b, c_Vector3 axis, float dt) {
  if (!(j.friction > 0)) return;
  const u32 row = solver.AddTurn(a, b, axis, j.impulse[slot]);
  solver[row].hi = j.friction * dt;
  solver[row].lo = -j.friction * dt;
  j.row[slot] = i32(row);
}

void AddHingeRows(c_Solver& solver, s_Joint& j, TesmorBody& a, TesmorBody* b, const s_Frame& frame, float dt) {
  const c_Vector3 axis = a.axes.ToWorld(j.axis_a), axis_b = frame.axes.ToWorld(j.axis_b);
  // At right angles to the axis and as long as the sine of the tilt, so two rows catch all of it:
  // with the hinge along z, a tilt of 0.1 about x gives about (0.1, 0, 0).
  const c_Vector3 error = axis_b.Cross(axis);
  const c_Vector3 side = a.axes.ToWorld(j.side_a), other = axis.Cross(side);
  AddEqual(solver, j, 3, solver.AddTurn(a, b, side, j.impulse[3]), side.Dot(error));
  AddEqual(solver, j, 4, solver.AddTurn(a, b, other, j.impulse[4]), other.Dot(error));
  if (j.min < j.max) {
    const c_Vector3 side_b = frame.axes.ToWorld(j.side_b);
    const float angle = AngleOf(axis.Dot(side_b.Cross(side)), side_b.Dot(side));
    const float gaps[2] = {angle - j.min, j.max - angle};
    for (int i = 0; i < 2; i++) {
      // With ends at -1 and 1 and an angle of 0.7 the gaps are 1.7 and 0.3, so only the upper end
      // gets a row. A negative gap, past the end, still gets one.
      if (gaps[i] > 0.5f) continue;
      // The upper end turns about -axis, so that in both rows a positive turn widens the gap.
      const u32 row = solver.AddTurn(a, b, i ? -axis : axis, j.impulse[6 + i]);
      solver[row].gap = gaps[i];
      j.row[6 + i] = i32(row);
    }
  }
  AddFriction(solver, j, 8, a, b, axis, dt);
}

void AddFixedRows(c_Solver& solver, s_Joint& j, TesmorBody& a, TesmorBody* b, const s_Frame& frame) {
  s_Quat off = a.rot * (frame.rot * j.start).Back();
  // A quaternion and its negative are the same turn; the sign picks the shorter way. Twice the
  // vector part is close to the angle: 0.1 about z gives 2 * sin 0.05 = 0.09996.
  const float side = off.w < 0 ? -2.0f : 2.0f;
  const c_Vector3 error = c_Vector3(off.x, off.y, off.z) * side;
  const c_Vector3 axes[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  for (int i = 0; i < 3; i++) AddEqual(solver, j, 3 + i, solver.AddTurn(a, b, axes[i], j.impulse[3 + i]), error[i]);
}
}  // namespace

bool AddConstraintRows(c_Solver& solver, float dt) {
  const c_Vector3 axes[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  const u32 before = solver.Size();
  for (auto& j : joints) {
    // Done before the skip below, so that a joint left out this step keeps no row number of an
    // earlier one.
    std::fill(j.row, j.row + SLOTS, -1);
    TesmorBody *a = BodyOfSerial(j.a), *b = BodyOfSerial(j.b);
    if (!a || (j.b && !b) || !(a->Simulated() || (b && b->Simulated()))) continue;
    const s_Frame frame = FrameOf(b);
    const c_Vector3 ra = a->axes.ToWorld(j.in_a), rb = frame.axes.ToWorld(j.in_b);
    const c_Vector3 error = a->pos + ra - frame.pos - rb;
    for (int i = 0; i < 3; i++) AddEqual(solver, j, i, solver.AddPoint(*a, b, ra, rb, axes[i], j.impulse[i]), error[i]);
    for (int i = 0; i < 3 && j.type == CONSTRAINT_BALL; i++) AddFriction(solver, j, 3 + i, *a, b, axes[i], dt);
    if (j.type == CONSTRAINT_HINGE) AddHingeRows(solver, j, *a, b, frame, dt);
    if (j.type == CONSTRAINT_FIXED) AddFixedRows(solver, j, *a, b, frame);
  }
  return solver.Size() > before;
}

// A slot without a row falls back to 0, so a hinge that comes back to its end doesn't start with
// an old push.
void KeepConstraintImpulses(c_Solver& solver) {
  for (auto& j : joints)
    for (int i = 0; i < SLOTS; i++) j.impulse[i] = j.row[i] < 0 ? 0 : solver[u32(j.row[i])].impulse;
}

void ForEachConstraint(void (*joined)(TesmorBody*, TesmorBody*)) {
  for (auto& j : joints) joined(BodyOfSerial(j.a), BodyOfSerial(j.b));
}

bool AreJoined(const TesmorBody& a, const TesmorBody& b) {
  return std::any_of(joints.begin(), joints.end(), [&](const s_Joint& j) {
    return (j.a == a.serial && j.b == b.serial) || (j.a == b.serial && j.b == a.serial);
  });
}

std::vector<TesmorBody*> JoinedWith(const TesmorBody& body) {
  std::vector<TesmorBody*> others;
  for (const s_Joint& j : joints)
    if (j.a == body.serial || j.b == body.serial)
      if (TesmorBody* other = BodyOfSerial(j.a == body.serial ? j.b : j.a)) others.push_back(other);
  return others;
}

// Bodies that they held wake, else these would go on hanging in the air.
void ForgetConstraintsOf(s_NOD* nod) {
  const TesmorBody* body = BodyOf(nod);
  std::erase_if(joints, [&](const s_Joint& j) {
    // nod may be the constraint's own node or a body's; a body's joints are found only while
    // BodyOf still knows it.
    if (j.nod != nod && !(body && (j.a == body->serial || j.b == body->serial))) return false;
    // Wake runs while the list is being filtered, so it must not add or remove joints.
    for (u32 serial : {j.a, j.b})
      if (TesmorBody* freed = BodyOfSerial(serial)) Wake(*freed);
    return true;
  });
}

void ForgetAllConstraints() { joints.clear(); }

// Takes the two in either order and changes all joints between them; the new limit counts from the
// next AddConstraintRows.
bool SetHingeFriction(s_NOD* a, s_NOD* b, float friction) {
  const TesmorBody *ba = BodyOf(a), *bb = BodyOf(b);
  bool changed = false;
  for (auto& j : joints)
    if (ba && bb && ((j.a == ba->serial && j.b == bb->serial) || (j.a == bb->serial && j.b == ba->serial))) {
      j.friction = std::min(friction, STRONGEST);
      changed = true;
    }
  return changed;
}

bool COM_Tesmor_AddConstraint(s_NOD* nod) {
  if (!nod || nod->kind != NK_CONSTRAINT || !nod->data || !nod->pos || COM_Tesmor_IsConstraintInserted(nod))
    return false;
  const auto& c = *static_cast<const s_BES_Constraint*>(nod->data);
  TesmorBody *a = BodyOf(c.a), *b = BodyOf(c.b);
  // The world can only stand in b, so a lone body given second moves to a.
  if (!a && b && !c.a) std::swap(a, b);
  if (!a || a == b || (c.a && c.b && !b)) return Refuse(nod, "is a constraint that joins nothing");
  const c_Matrix& world = *nod->pos->GetWorldMatrixPtr();
  c_Vector3 pivot, axis = GAM_MAT_TransformVector(c.axis.Length2() > 0 ? c.axis : c_Vector3(0, 0, 1), world);
  GAM_MAT_TransformPoint(&pivot, c.pivot, world);
  axis.Normalize();
  if (!IsPlace(pivot) || !(axis.Length2() > 0.5f)) return Refuse(nod, "is a constraint without a place");
  // Crosses with a direction that can't be near parallel: the axis (0, 0, 1) takes x and gives (0,
  // 1, 0).
  c_Vector3 side = axis.Cross(std::fabs(axis.z) < 0.7f ? c_Vector3(0, 0, 1) : c_Vector3(1, 0, 0));
  side.Normalize();

  const s_Frame frame = FrameOf(b);
  s_Joint j{};
  j.nod = nod;
  j.a = a->serial;
  j.b = b ? b->serial : 0;
  j.type = c.type;
  // Both frames store the same pivot, axis and side, so the pose at this moment is the one without
  // error.
  j.in_a = a->axes.ToBody(pivot - a->pos);
  j.in_b = frame.axes.ToBody(pivot - frame.pos);
  j.axis_a = a->axes.ToBody(axis);
  j.axis_b = frame.axes.ToBody(axis);
  j.side_a = a->axes.ToBody(side);
  j.side_b = frame.axes.ToBody(side);
  j.start = frame.rot.Back() * a->rot;
  j.min = c.min;
  j.max = c.max;
  j.friction = c.friction < STRONGEST ? c.friction : 0;
  joints.push_back(j);
  return true;
}

bool COM_Tesmor_IsConstraintInserted(s_NOD* nod) {
  return nod && std::any_of(joints.begin(), joints.end(), [&](const s_Joint& j) { return j.nod == nod; });
}

bool COM_Tesmor_DelConstraint(s_NOD* nod) {
  if (!nod) return false;
  const size_t before = joints.size();
  ForgetConstraintsOf(nod);
  return joints.size() < before;
}

bool COM_Tesmor_EnumAllHingeGroupObjectsByOneOfThem(s_NOD* nod, s_NOD** out, u32* count) {
  // count brings the room in out and takes back how many were written; what doesn't fit is dropped
  // and the answer stays true.
  const u32 room = *count;
  *count = 0;
  const TesmorBody* body = BodyOf(nod);
  if (!body) return false;
  std::vector<u32> group{body->serial};
  for (size_t i = 0; i < group.size(); i++)
    for (const auto& j : joints) {
      // Links to the world don't count, else all that hangs on it would become one group.
      if (!j.b || (j.a != group[i] && j.b != group[i])) continue;
      const u32 other = j.a == group[i] ? j.b : j.a;
      if (std::find(group.begin(), group.end(), other) == group.end()) group.push_back(other);
    }
  if (group.size() < 2) return false;
  std::sort(group.begin(), group.end());
  for (u32 serial : group)
    if (const TesmorBody* b = BodyOfSerial(serial); b && *count < room) out[(*count)++] = b->nod;
  return true;
}

bool COM_Tesmor_GetObjectHingeGroupPausing(s_NOD* nod, u32* postponed, u32* forced) {
  if (postponed) *postponed = 0;
  if (forced) *forced = 0;
  // No room, so the null out is never written to.
  u32 none = 0;
  return COM_Tesmor_EnumAllHingeGroupObjectsByOneOfThem(nod, nullptr, &none);
}
