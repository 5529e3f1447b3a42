/*
 * Keeps a body on the one path its door allows, a turn about a hinge or a slide along an axis,
 * told by a single number `value` from 0 (closed) to `open`. MakeDoor measures that path from the
 * body's pose at the time, which then counts as closed. PoseDoor turns the value into a pose and
 * DoorFromPose a pose back into the value. In a time step MoveDoor keeps only the part of the
 * body's motion that follows the path, moves the value on and poses the body again. The open state
 * is the value as a share of `open`.
 */
#include "engine/physics/doors.h"

#include <algorithm>

#include "base/numbers.h"
#include "engine/physics/world.h"
#include "engine/scene/node.h"

void MakeDoor(TesmorBody& b, s_Tesmor_door& door) {
  const c_Matrix& world = *b.nod->pos->GetWorldMatrixPtr();
  auto d = std::make_unique<s_DoorWay>();
  // Kept as it came in, since the fields of `door` are turned into world space below; running this
  // on them again would apply the matrix twice.
  d->original = door;
  d->slides = door.kind == DOOR_SLIDING;
  GAM_MAT_TransformPoint(&d->hinge, door.hinge, world);
  d->axis = GAM_MAT_TransformVector(door.axis, world);
  d->axis.Normalize();
  if (!IsFinite(d->hinge) || !IsFinite(d->axis) || d->axis.Length2() < 0.5f) return;
  // The door opens towards the farther end of its range.
  float end = d->slides ? door.travel : std::fabs(door.min) > std::fabs(door.max) ? door.min : door.max;
  if (!(std::fabs(end) < 100)) end = 0;
  // Flipping the axis makes the value run from 0 upwards: a range of -1.5 to 0.3 becomes 1.5 about
  // the reversed axis.
  if (end < 0) {
    end = -end;
    d->axis = -d->axis;
  }
  // Never 0, as the open state divides by it.
  d->open = std::max(end, 0.01f);
  d->friction = door.friction < 1e4f ? door.friction : 0;
  d->closed_pos = b.pos;
  d->closed_rot = b.rot;
  if (d->slides) {
    d->inertia = std::max(b.mass, 0.1f);
  } else {
    const c_Vector3 axis = b.axes.ToBody(d->axis), arm = b.pos - d->hinge;
    const float own = axis.x * axis.x * b.inertia.x + axis.y * axis.y * b.inertia.y + axis.z * axis.z * b.inertia.z;
    // Only the part of `arm` square to the axis resists the turn: mass 20 at 0.5 from the axis
    // adds 5.
    d->inertia = std::max(own + b.mass * (arm - d->axis * arm.Dot(d->axis)).Length2(), 0.01f);
  }
  // Callers read the set-up in world space from here on.
  door.hinge = d->hinge;
  door.axis = d->axis;
  door.leaf = GAM_MAT_TransformVector(door.leaf, world);
  door.leaf.z = 0;
  if (door.leaf.Length2() < 1e-6f) {
    door.leaf = b.pos - d->hinge;
    door.leaf.z = 0;
  }
  door.leaf.Normalize();
  b.door = std::move(d);
}

void PoseDoor(TesmorBody& b) {
  const s_DoorWay& d = *b.door;
  if (d.slides) return SetPose(b, d.closed_pos + d.axis * d.value, d.closed_rot);
  // Worked out from the closed pose each time, so rounding errors do not pile up over many steps.
  const s_Quat turn = TurnAbout(d.axis, d.value);
  s_Quat rot = turn * d.closed_rot;
  rot.Normalize();
  SetPose(b, d.hinge + s_Axes(turn).ToWorld(d.closed_pos - d.hinge), rot);
}

void DoorFromPose(TesmorBody& b, c_Vector3 pos, const s_Quat& rot) {
  s_DoorWay& d = *b.door;
  if (d.slides) {
    d.value = (pos - d.closed_pos).Dot(d.axis);
  } else {
    s_Quat turn = rot * d.closed_rot.Back();
    const float along = turn.x * d.axis.x + turn.y * d.axis.y + turn.z * d.axis.z;
    // A quaternion and its negative are the same turn; the one with w not below 0 gives the angle
    // of the shorter way round.
    d.value = 2 * AngleOf(turn.w < 0 ? -along : along, std::fabs(turn.w));
  }
  d.value = std::clamp(d.value, 0.0f, d.open);
  PoseDoor(b);
}

void MoveDoorWay(TesmorBody& b, c_Vector3 pos, const s_Quat& rot) {
  constexpr float NEARBY = 0.01f, ALIKE = 0.9999f;
  s_DoorWay& d = *b.door;
  // The old position and value are saved because DoorFromPose overwrites both when it puts the
  // body back on the old path.
  const c_Vector3 from = b.pos;
  const float value = d.value;
  s_Quat turn = rot * b.rot.Back();
  turn.Normalize();
  DoorFromPose(b, pos, rot);
  if (b.pos.Dist(pos) < NEARBY && Likeness(b.rot, rot) > ALIKE) return;  // it has only opened or shut
  const s_Axes axes(turn);
  // Hinge and closed pose move along as if fixed to the body, so the door stays as far open as it
  // was.
  const auto move = [&](const c_Vector3& point) { return pos + axes.ToWorld(point - from); };
  d.hinge = move(d.hinge);
  d.closed_pos = move(d.closed_pos);
  d.closed_rot = turn * d.closed_rot;
  d.closed_rot.Normalize();
  d.axis = axes.ToWorld(d.axis);
  d.value = value;
  d.moved = true;
  s_Tesmor_door& door = *b.nod->phs->door;
  door.hinge = d.hinge;
  door.axis = d.axis;
  door.leaf = axes.ToWorld(door.leaf);
  PoseDoor(b);
}

void DoorFromMotion(TesmorBody& b) {
  s_DoorWay& d = *b.door;
  d.speed = d.slides ? b.motion.lin.Dot(d.axis) : b.motion.ang.Dot(d.axis);
  b.motion =
      d.slides ? s_Motion{d.axis * d.speed, {}} : s_Motion{d.axis.Cross(b.pos - d.hinge) * d.speed, d.axis * d.speed};
}

void MoveDoor(TesmorBody& b, float dt) {
  s_DoorWay& d = *b.door;
  DoorFromMotion(b);
  const float loss = std::max(d.friction, 0.0f) * dt;
  // Friction may stop the door but not push it back: loss 0.5 turns speed -0.8 into -0.3 and 0.3
  // into 0.
  d.speed = std::fabs(d.speed) <= loss ? 0 : d.speed - std::copysign(loss, d.speed);
  d.speed *= 1 - 0.2f * dt;
  d.value += d.speed * dt;
  if (d.value <= 0 || d.value >= d.open) {
    d.value = std::clamp(d.value, 0.0f, d.open);
    d.speed = 0;
  }
  const s_Motion motion{d.slides ? d.axis * d.speed : c_Vector3(), d.slides ? c_Vector3() : d.axis * d.speed};
  PoseDoor(b);
  b.motion = motion;
  // Needs the new b.pos, so it comes after PoseDoor.
  if (!d.slides) b.motion.lin = d.axis.Cross(b.pos - d.hinge) * d.speed;
}

namespace {
TesmorBody* DoorOf(s_NOD* nod) {
  TesmorBody* b = BodyOf(nod);
  return b && b->door ? b : nullptr;
}

void SetValue(TesmorBody& b, float value) {
  b.door->value = value;
  b.door->speed = 0;
  b.motion = {};
  PoseDoor(b);
  b.old_pos = b.pos;
  b.old_rot = b.rot;
  ShowPose(b, b.pos, b.rot);
}
}  // namespace

float COM_Tesmor_GetDoorsOpenState(s_NOD* nod) {
  const TesmorBody* b = DoorOf(nod);
  if (!b) return 0;
  const s_DoorWay& d = *b->door;
  return d.value >= d.open ? 1 : d.value / d.open;
}

bool COM_Tesmor_SetDoorsOpenState(s_NOD* nod, float amount) {
  TesmorBody* b = DoorOf(nod);
  if (!b || !IsFinite(amount)) return false;
  SetValue(*b, std::clamp(amount, 0.0f, 1.0f) * b->door->open);
  return true;
}

bool COM_Tesmor_MakeDoorsClosed(s_NOD* nod) { return COM_Tesmor_SetDoorsOpenState(nod, 0); }

bool COM_Tesmor_IsDoorMoved(s_NOD* nod) {
  const TesmorBody* b = DoorOf(nod);
  return b && b->door->moved;
}

bool COM_Tesmor_GetDoorsOpenningDirection(s_NOD* nod, c_Vector3* dir) {
  const TesmorBody* b = DoorOf(nod);
  if (!b) return false;
  const s_DoorWay& d = *b->door;
  *dir = d.slides ? d.axis : d.axis.Cross(b->pos - d.hinge);
  dir->z = 0;
  dir->Normalize();
  return true;
}

bool COM_Tesmor_GetDoorsFloorProjection(s_NOD* nod, c_Vector3* out, u32 n, float margin) {
  const TesmorBody* b = DoorOf(nod);
  if (!b || n < 4) return false;
  const s_Solid leaf = b->Solid(0);
  // The two axes of the leaf that lie flattest span its floor area.
  int up = 0;
  for (int a = 1; a < 3; a++)
    if (std::fabs(leaf.axes[a].z) > std::fabs(leaf.axes[up].z)) up = a;
  const int a = (up + 1) % 3, c = (up + 2) % 3;
  c_Vector3 u = leaf.axes[a], v = leaf.axes[c];
  // Flattened and made unit length before the sizes come in, so a tilted leaf still counts with
  // its full half size.
  u.z = v.z = 0;
  u.Normalize();
  v.Normalize();
  u *= leaf.half[a] + margin;
  v *= leaf.half[c] + margin;
  const c_Vector3 middle{leaf.center.x, leaf.center.y, b->box.lo.z};
  out[0] = middle - u - v;
  out[1] = middle + u - v;
  out[2] = middle + u + v;
  out[3] = middle - u + v;
  return true;
}

bool COM_Tesmor_Constraint_ChangeHingeFrictor(s_NOD* nod, s_NOD* other, float friction) {
  // Written this way round, the test refuses NaN along with negative values.
  if (!(friction >= 0)) return false;
  if (other) return SetHingeFriction(nod, other, friction);
  TesmorBody* b = DoorOf(nod);
  if (b) b->door->friction = friction;
  return b != nullptr;
}
