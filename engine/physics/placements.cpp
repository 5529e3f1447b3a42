// Placements relative to each other, for what rides on or hangs from something.
#include "engine/physics/world.h"

namespace {
// Normalizes, so that a scale in the stored numbers can't creep into the products below.
s_Quat QuatOf(const float r[4]) {
  s_Quat q{r[0], r[1], r[2], r[3]};
  q.Normalize();
  return q;
}

s_Tesmor_Placement PlacementOf(const TesmorBody& b) {
  s_Tesmor_Placement p{b.pos, {}};
  b.rot.Store(p.rot);
  return p;
}
}  // namespace

// Takes the offset into the axes of `a`: with `a` unturned at (10, 0, 0) and `b` at (10, 2, 0) it
// is (0, 2, 0). The position is worked out before anything is written, so `rel` may be `a` or `b`.
void COM_Tesmor_GetRelativePlacement(const s_Tesmor_Placement* a, const s_Tesmor_Placement* b,
                                     s_Tesmor_Placement* rel) {
  const s_Quat frame = QuatOf(a->rot);
  const c_Vector3 pos = s_Axes(frame).ToBody(b->pos - a->pos);
  (frame.Back() * QuatOf(b->rot)).Store(rel->rot);
  rel->pos = pos;
}

// Undoes COM_Tesmor_GetRelativePlacement: the same `a` and `rel` give `b` again.
void COM_Tesmor_SetRelativePlacement(const s_Tesmor_Placement* a, s_Tesmor_Placement* b,
                                     const s_Tesmor_Placement* rel) {
  const s_Quat frame = QuatOf(a->rot);
  const c_Vector3 pos = a->pos + s_Axes(frame).ToWorld(rel->pos);
  (frame * QuatOf(rel->rot)).Store(b->rot);
  b->pos = pos;
}

void COM_Tesmor_GetRelativePlacement(s_NOD* a, s_NOD* b, s_Tesmor_Placement* rel) {
  const TesmorBody *ba = BodyOf(a), *bb = BodyOf(b);
  *rel = {};
  // Without both bodies `rel` stays at its default values.
  if (!ba || !bb) return;
  const s_Tesmor_Placement pa = PlacementOf(*ba), pb = PlacementOf(*bb);
  COM_Tesmor_GetRelativePlacement(&pa, &pb, rel);
}

void COM_Tesmor_SetRelativePlacement(s_NOD* a, s_NOD* b, const s_Tesmor_Placement* rel) {
  const TesmorBody* ba = BodyOf(a);
  s_Tesmor_obj_state state;
  // The whole state is read first, so that only position and rotation change and the rest goes
  // back as it was.
  if (!ba || !COM_Tesmor_GetState(b, &state)) return;
  const s_Tesmor_Placement pa = PlacementOf(*ba);
  s_Tesmor_Placement pb;
  COM_Tesmor_SetRelativePlacement(&pa, &pb, rel);
  state.pos = pb.pos;
  for (int i = 0; i < 4; i++) state.rot[i] = pb.rot[i];
  COM_Tesmor_SetState(b, &state, true);
}

// `t` isn't clamped here. From x = 2 to x = 6, 0.25 gives 3.
void COM_Tesmor_InterpolatePlacements(const s_Tesmor_Placement* a, const s_Tesmor_Placement* b, float t,
                                      s_Tesmor_Placement* out) {
  const c_Vector3 pos = a->pos + (b->pos - a->pos) * t;
  Between(QuatOf(a->rot), QuatOf(b->rot), t).Store(out->rot);
  out->pos = pos;
}

void COM_Tesmor_EulerXYZAnglesToQuaternion(float x, float y, float z, float out[4]) {
  // Goes by way of a matrix; the global QuatOf below takes axes, unlike the local one for four
  // floats.
  c_Matrix m;
  GAM_MAT_FromEuler(&m, x, y, z);
  ::QuatOf(AxesOf(m, nullptr)).Store(out);
}

// Turns only; no position is added.
void COM_Tesmor_RotateVector(const c_Vector3* v, const float rot[4], c_Vector3* out) {
  *out = s_Axes(QuatOf(rot)).ToWorld(*v);
}
