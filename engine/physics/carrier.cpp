/*
 * Works out how bodies that are put from place to place take characters along. COL_FindCarrier
 * notes the body under the feet with its pose and the frame; COL_GetCarriedWay compares that pose
 * with the present one, and COL_OBJ_Follow slides the object by the difference. Following doesn't
 * renew the note, so COL_FindCarrier has to run again before the next step; a note older than two
 * frames no longer counts.
 */
#include "engine/physics/carrier.h"

#include <algorithm>

#include "engine/physics/body_search.h"
#include "engine/physics/sliding.h"

namespace {
constexpr double TOLD = 2, ARRIVING = 0.5;  // seconds since it moved: that a player may tell of it, or be seen there
constexpr u32 LATELY = 2;                   // frames
constexpr float FARTHEST_WAY = 5;  // metres in a frame: what goes farther is put elsewhere and leaves him behind

bool HasJustMoved(const TesmorBody& b) { return b.put && physics.frames - b.put <= LATELY; }
bool Carries(const TesmorBody& b) { return b.IsFixed() && !b.door && StopsCharacters(b); }
}  // namespace

void COL_FindCarrier(const s_sphere* feet, s_COL_Carrier* on) {
  const TesmorBody* const found = BodyBelow(*feet, Carries);
  *on = {};
  if (!found) return;
  // A serial instead of a pointer, because the body may be gone when it is looked up.
  on->body = found->serial;
  on->seen = physics.frames;
  on->pos = found->pos;
  found->rot.Store(on->rot);
}

bool COL_GetCarriedWay(const s_COL_Carrier* on, const c_Vector3* at, c_Vector3* way) {
  const TesmorBody* const b = on->body && physics.frames - on->seen <= LATELY ? BodyOfSerial(on->body) : nullptr;
  if (!b || !Carries(*b) || !HasJustMoved(*b)) return false;
  // Takes the point into the body's old frame and out of its new one. If the body turns by 90
  // degrees about z, a point 1 m along x from it ends 1 m along y: the way is (-1, 1, 0).
  const s_Axes before(s_Quat{on->rot[0], on->rot[1], on->rot[2], on->rot[3]});
  *way = b->pos + b->axes.ToWorld(before.ToBody(*at - on->pos)) - *at;
  return way->Length2() > 0 && way->Length2() < FARTHEST_WAY * FARTHEST_WAY;
}

bool COL_OBJ_Follow(s_COL_obj* o, const s_COL_Carrier* on, const s_COM_COL_sphdo* self) {
  c_Vector3 way;
  if (!IsPlace(o->pos) || !COL_GetCarriedWay(on, &o->pos, &way)) return false;
  // A time of 1 makes the way itself the velocity. The carrier is left out, or it could stop the
  // one it carries.
  o->pos = SlideSpheres(o->sph, o->count, o->pos, way, 1, COL_MASK_STATIC, self, nullptr, on->body).pos;
  return true;
}

bool COL_GetMovingFloor(const c_Vector3* at, float reach, float* height) {
  if (!physics.last_put || physics.time - physics.last_put_time > ARRIVING || !IsPlace(*at)) return false;
  const c_Vector3 from = *at + c_Vector3(0, 0, reach), down(0, 0, -2 * reach);
  s_BodyHit hit;
  BodiesOnLine(from, down, 0, [&](TesmorBody* b) {
    if (Carries(*b) && b->put && physics.time - b->put_time < ARRIVING) LineBody(*b, from, down, true, &hit);
  });
  *height = from.z + down.z * hit.t;
  // At height 10 with a reach of 1, t = 0.25 means 11 - 2 * 0.25 = 10.5. `height` is written
  // without a hit too, so it counts only together with true.
  return hit.body && hit.t > 0;
}

float COL_GetCarrierSpeed(const s_sphere* s) {
  float fastest = 0;
  if (physics.last_put && IsPlace(s->center))
    TouchBodies(*s, Carries, [&](const TesmorBody& b, c_Vector3, float) {
      if (b.put && physics.time - b.put_time < TOLD) fastest = std::max(fastest, b.put_speed);
      return false;
    });
  return fastest;
}

// Unlike Carries, this also counts doors and bodies that aren't fixed.
bool COL_OBJ_IsStruck(const s_COL_obj* o) {
  if (!physics.last_put || physics.frames - physics.last_put > LATELY) return false;
  for (u32 i = 0; i < o->count; i++) {
    bool struck = false;
    TouchBodies(
        {o->sph[i].center + o->pos, o->sph[i].radius},
        [](const TesmorBody& b) { return HasJustMoved(b) && StopsCharacters(b); },
        [&](const TesmorBody&, c_Vector3, float) { return struck = true; });
    if (struck) return true;
  }
  return false;
}
