#include "game/ai/navigation/way_ends.h"

#include <algorithm>

#include "engine/physics/character_move.h"
#include "engine/physics/level_faces.h"
#include "game/ai/navigation/array.h"

constexpr float NEARBY = 5;  // an end that lies off the ground by more is not moved onto it

bool GM_AIGA_FindPlaceBeside(const c_Vector3& above, c_Vector3* out) {
  constexpr float HIGHEST = 4;
  c_Vector3 ground;
  return AIGA_StaticArray && AIGA_DynamicArray &&
         AIGA_StaticArray->IntersectSegment(above, above - c_Vector3{0, 0, HIGHEST}, &ground) &&
         AIGA_DynamicArray->GetNearestPoint(ground, nullptr, out);
}

// ---- at his height ----

constexpr float PROBE_RADIUS = 0.3f;

// How far a body slides towards the target; `on_foot`: only as the ground leads. Nothing but the level counts: it
// starts inside the character's own body, often also against what he stands at.
static c_Vector3 Slide(c_Vector3 at, c_Vector3 target, bool on_foot) {
  constexpr int MAX_STEPS = 8;
  constexpr float NEAR2 = 0.0009f;
  s_COL_obj* const probe = COL_OBJ_Create(PROBE_RADIUS);
  for (int step = 0; step < MAX_STEPS && at.Dist2(target) >= NEAR2; step++) {
    if (on_foot) target.z = at.z;
    const c_Vector3 before = at, rest = target - at;
    COL_OBJ_SetPos(probe, &at);
    COL_OBJ_SetDir(probe, &rest);
    COL_OBJ_DoTick(probe, 1, nullptr, nullptr, true);
    COL_OBJ_GetPos(probe, &at);
    if (at.Dist2(before) < NEAR2) break;
  }
  COL_OBJ_Release(probe);
  return at;
}

static bool IsOneStepTo(const c_Vector3& place, const c_Vector3& from) {
  constexpr float BESIDE = 0.1f;  // a rail or a step may keep it from the very point
  const c_Vector3 above = place + c_Vector3(0, 0, 0.6f);
  // Half sunk into the floor, the probe could come out on its lower side.
  return from.Dist(above) < NEARBY && Slide(from + c_Vector3(0, 0, PROBE_RADIUS), above, false).Dist(above) < BESIDE;
}

// The nearest place, or that beside a vehicle on which he stands.
static bool FindNearest(c_GM_AiArray* array, const c_Vector3& from, c_Vector3* out) {
  c_Vector3 beside;
  const bool found = array->GetNearestPoint(from, nullptr, out, NEARBY);
  if (!GM_AIGA_FindPlaceBeside(from, &beside) || (found && out->Dist2(from) <= beside.Dist2(from))) return found;
  *out = beside;
  return true;
}

// ---- at another height ----

// Whether a bridge lies between the height of the point and the place, or over the last step to it.
static bool IsBridged(const c_Vector3& point, const c_Vector3& place) {
  constexpr float WAIST = 0.5f, PLANK = 0.1f, PAST = 0.01f;
  const auto has_ceiling = [&](c_Vector3 at) {
    const c_cface* face;
    for (float t; at.z < place.z - PLANK; at.z += t * (place.z - PLANK - at.z) + PAST) {
      const c_Vector3 up{0, 0, place.z - PLANK - at.z};
      if (!COL_GetLineCollision(&at, &up, nullptr, &t, &face)) return false;
      if (face->n.z < 0) return true;  // else it leaves the ground of the bank
    }
    return false;
  };
  const c_Vector3 waist{place.x, place.y, point.z + WAIST}, back{point.x - place.x, point.y - place.y, 0};
  return has_ceiling(waist) || has_ceiling(waist + back * (1 / std::max(back.Length(), 1.0f)));
}

// Whether the area leads through the ground on which somebody stands. Below a storey or a tower there is room.
static bool IsBuried(const c_Vector3& place, const c_Vector3& point) {
  constexpr float OFF_GROUND = 0.1f, ROOM = 1.3f;
  const c_Vector3 at = place + c_Vector3{0, 0, OFF_GROUND}, up{0, 0, point.z - place.z};
  const c_cface* face;
  float t;
  return COL_GetLineCollision(&at, &up, nullptr, &t, &face) && (face->n.z > 0 || t * up.z < ROOM);
}

// Where no area lies at somebody's height, the nearest above or below: a flat one may lead over a ditch and through a
// hill, and who has fallen off a bridge stands below them all.
static bool FindAtOtherHeight(c_GM_AiArray* array, const c_Vector3& point, c_Vector3* out) {
  constexpr float HEIGHTS[] = {1.5f, -1.5f, 3, -3}, TURN = TWO_PI / 8;
  const auto is_near = [&](c_GM_AiArray* ground, float height) {
    return ground->GetNearestPoint(point + c_Vector3{0, 0, height}, nullptr, out, NEARBY) &&
           out->DistXY(point) < NEARBY;
  };
  if (!AIGA_StaticArray || is_near(AIGA_StaticArray, 0)) return false;
  const auto height = std::ranges::find_if(HEIGHTS, [&](float h) { return is_near(array, h); });
  if (height == std::end(HEIGHTS)) return false;
  if (out->z < point.z) return IsBuried(*out, point);
  if (!IsBridged(point, *out)) return true;

  // Who has fallen off it gets out beside it.
  float nearest = 2 * NEARBY;
  for (int turns = 0; turns < 8; turns++) {
    const float heading = static_cast<float>(turns) * TURN;
    const c_Vector3 beside = point + c_Vector3{std::sin(heading) * NEARBY, std::cos(heading) * NEARBY, *height};
    c_Vector3 place;
    if (!array->GetNearestPoint(beside, nullptr, &place, NEARBY) || place.DistXY(point) >= nearest ||
        IsBridged(point, place))
      continue;
    nearest = place.DistXY(point);
    *out = place;
  }
  return true;
}

// ---- both ----

bool GM_AIGA_PlaceStart(c_GM_AiArray* array, const c_Vector3& from) {
  c_Vector3 nearest;
  if (!array) return false;
  return array->SetStart(from) ||
         (FindNearest(array, from, &nearest) && IsOneStepTo(nearest, from) && array->SetStart(nearest)) ||
         (FindAtOtherHeight(array, from, &nearest) && array->SetStart(nearest));
}

bool GM_AIGA_PlaceEnd(c_GM_AiArray* array, c_Vector3* to) {
  c_Vector3 nearest;
  if (!array) return false;
  if (array->SetEnd(*to)) return true;
  const bool at_his_height = array->GetNearestPoint(*to, nullptr, &nearest, NEARBY) && IsOneStepTo(nearest, *to);
  if (!(at_his_height || FindAtOtherHeight(array, *to, &nearest)) || !array->SetEnd(nearest)) return false;
  *to = {nearest.x, nearest.y, at_his_height ? nearest.z : to->z};
  return true;
}

// At his height or below him: each search sees only what lies within a metre of its point's height.
static bool FindClosest(c_GM_AiArray* array, const c_Vector3& to, c_Vector3* out) {
  constexpr float FAR = 20, STEP = 2;
  float nearest = FAR;
  for (float below = 0; below < nearest; below += STEP) {
    c_Vector3 place;
    if (!array->GetNearestPoint(to - c_Vector3{0, 0, below}, nullptr, &place, nearest) || place.Dist(to) >= nearest)
      continue;
    nearest = place.Dist(to);
    *out = place;
  }
  return nearest < FAR || array->GetNearestPoint(to, nullptr, out);
}

bool GM_AIGA_PlaceEnds(c_GM_AiArray* array, const c_Vector3& from, const c_Vector3& to) {
  c_Vector3 end = to;
  return GM_AIGA_PlaceStart(array, from) &&
         (GM_AIGA_PlaceEnd(array, &end) || (FindClosest(array, to, &end) && array->SetEnd(end)));
}

// Who stands below or above the area walks beside its way at first: up the side of a ditch, not through that of a
// trench.
static bool GetsOnto(std::span<const c_Vector3> way, const c_Vector3& from) {
  constexpr float OTHER_HEIGHT = 1, ABOVE_STEPS = 0.45f, BESIDE = 0.5f;
  if (std::fabs(way[0].z - from.z) < OTHER_HEIGHT) return true;
  const c_Vector3& first = way[0].DistXY(from) > BESIDE ? way[0] : way[1];
  const c_Vector3 leg = (first - from) * std::min(1.0f, NEARBY / std::max(first.DistXY(from), BESIDE));
  const c_Vector3 foot = from + c_Vector3(0, 0, ABOVE_STEPS);
  return Slide(foot, foot + leg, true).DistXY(from + leg) < BESIDE;
}

bool GM_AIGA_FindWay(c_GM_AiArray* array, const c_Vector3& from, float bound) {
  array->FindWay(bound);
  return array->GetWayCount() && GetsOnto(array->GetWayPoints(), from);
}
