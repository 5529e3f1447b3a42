#include "game/ai/navigation/way_queries.h"

#include <algorithm>
#include <cfloat>

#include "engine/physics/character_move.h"
#include "engine/physics/geometry.h"
#include "engine/physics/level_faces.h"
#include "game/ai/navigation/array.h"
#include "game/characters/player.h"

static void ReleaseOwnBody(c_GM_player* mover, const c_Vector3& from, const c_Vector3& to) {
  if (!mover || !mover->blocker) return;
  mover->blocker->ReleaseIfNear(from);
  mover->blocker->ReleaseIfNear(to);
}

// The way to somebody far off the ground, in a river say, ends as near to him as one gets.
static bool PlaceEnds(c_GM_AiArray* array, const c_Vector3& from, const c_Vector3& to) {
  c_Vector3 end = to;
  return array && GM_AIGA_PlaceStart(array, from) &&
         (GM_AIGA_PlaceEnd(array, &end) || (array->GetNearestPoint(to, nullptr, &end) && array->SetEnd(end)));
}

static std::span<const c_Vector3> Search(c_GM_AiArray* array, float bound) {
  array->FindWay(bound);
  return array->GetWayPoints();
}

static float Length(std::span<const c_Vector3> points) {
  float length = 0;
  for (size_t i = 1; i < points.size(); i++) length += points[i].Dist(points[i - 1]);
  return length;
}

float GM_AIGA_GetUsualBound(const c_Vector3& from, const c_Vector3& to) {
  constexpr float ON_THE_LEVEL = 2.5f, FOR_HEIGHT = 4, ALWAYS = 30;  // metres for each metre between them, and more
  return from.DistXY(to) * ON_THE_LEVEL + std::fabs(from.z - to.z) * FOR_HEIGHT + ALWAYS;
}

bool GM_AIGA_GetWayLength(const c_Vector3& from, const c_Vector3& to, float limit, float* length, c_GM_player* mover,
                          bool allow_static) {
  ReleaseOwnBody(mover, from, to);
  std::span<const c_Vector3> way;
  if (PlaceEnds(AIGA_DynamicArray, from, to)) {
    way = Search(AIGA_DynamicArray, limit);
    if (way.empty() && !allow_static) return false;
  }
  if (way.empty() && PlaceEnds(AIGA_StaticArray, from, to)) way = Search(AIGA_StaticArray, limit);
  const float total = Length(way);
  if (way.empty() || !(total <= limit)) return false;
  if (length) *length = total;
  return true;
}

bool GM_AIGA_FindNearestReachable(const c_Vector3& from, const c_Vector3& spot, c_GM_player* mover, c_Vector3* out) {
  constexpr float ABOVE = 1.5f, BELOW = 8, MOST_STEPS = 1000;
  if (!AIGA_StaticArray) return false;
  const float length = std::max(spot.DistXY(from), 0.5f);
  const float step = std::max(length / MOST_STEPS, 0.5f);     // scripts put people miles away from the level
  for (float back = 0; back < length + step; back += step) {  // to where he stands: there may be nothing nearer
    const c_Vector3 at = back < length ? spot + (from - spot) * (back / length) : from;
    c_Vector3 ground;
    if (!AIGA_StaticArray->IntersectSegment(at + c_Vector3{0, 0, ABOVE}, at - c_Vector3{0, 0, BELOW}, &ground) ||
        !GM_AIGA_GetWayLength(from, ground, AIA_UNBOUNDED, nullptr, mover, true))
      continue;
    *out = ground;
    return true;
  }
  return false;
}

bool GM_AIGA_FindPlaceBeside(const c_Vector3& above, c_Vector3* out) {
  constexpr float HIGHEST = 4;
  c_Vector3 ground;
  return AIGA_StaticArray && AIGA_DynamicArray &&
         AIGA_StaticArray->IntersectSegment(above, above - c_Vector3{0, 0, HIGHEST}, &ground) &&
         AIGA_DynamicArray->GetNearestPoint(ground, nullptr, out);
}

// An end that lies off the ground by more is not moved onto it.
constexpr float NEARBY = 5;

// Where a way begins for somebody who stands off the ground: the nearest place at his height, or beside a vehicle.
static bool FindStart(c_GM_AiArray* array, const c_Vector3& from, c_Vector3* out) {
  c_Vector3 beside;
  const bool found = array->GetNearestPoint(from, nullptr, out, NEARBY);
  if (!GM_AIGA_FindPlaceBeside(from, &beside) || (found && out->Dist2(from) <= beside.Dist2(from))) return found;
  *out = beside;
  return true;
}

// Whether a bridge lies between the height of the point and the place, or over the last step to it.
static bool IsBridged(const c_Vector3& point, const c_Vector3& place) {
  constexpr float HEAD = 1, PLANK = 0.1f, PAST = 0.01f;
  const auto has_ceiling = [&](c_Vector3 at) {
    const c_cface* face;
    for (float t; at.z < place.z - PLANK; at.z += t * (place.z - PLANK - at.z) + PAST) {
      const c_Vector3 up{0, 0, place.z - PLANK - at.z};
      if (!COL_GetLineCollision(&at, &up, nullptr, &t, &face)) return false;
      if (face->n.z < 0) return true;  // else it leaves the ground of the bank
    }
    return false;
  };
  const c_Vector3 head{place.x, place.y, point.z + HEAD}, back{point.x - place.x, point.y - place.y, 0};
  return has_ceiling(head) || has_ceiling(head + back * (1 / std::max(back.Length(), 1.0f)));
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

// Only the level counts: the probe starts inside the character's own body, often also against what it stands at.
static bool CanReach(const s_sphere& body, const c_Vector3& target) {
  constexpr int MAX_STEPS = 8;
  constexpr float NEAR2 = 0.0009f, BESIDE2 = 0.01f;  // a rail or a step may keep it from the very point
  s_COL_obj* const probe = COL_OBJ_Create(body.radius);
  c_Vector3 at = body.center;
  for (int step = 0; step < MAX_STEPS && at.Dist2(target) >= NEAR2; step++) {
    const c_Vector3 before = at, rest = target - at;
    COL_OBJ_SetPos(probe, &at);
    COL_OBJ_SetDir(probe, &rest);
    COL_OBJ_DoTick(probe, 1, nullptr, nullptr, true);
    COL_OBJ_GetPos(probe, &at);
    if (at.Dist2(before) < NEAR2) break;
  }
  COL_OBJ_Release(probe);
  return at.Dist2(target) < BESIDE2;
}

static bool IsOneStepTo(const c_Vector3& place, const c_Vector3& from) {
  constexpr float PROBE_RADIUS = 0.3f;
  const c_Vector3 above = place + c_Vector3(0, 0, 0.6f);
  // Half sunk into the floor, the probe could come out on its lower side.
  const s_sphere probe{from + c_Vector3(0, 0, PROBE_RADIUS), PROBE_RADIUS};
  return from.Dist(above) < NEARBY && CanReach(probe, above);
}

bool GM_AIGA_PlaceStart(c_GM_AiArray* array, const c_Vector3& point) {
  c_Vector3 nearest;
  return array->SetStart(point) ||
         (FindStart(array, point, &nearest) && IsOneStepTo(nearest, point) && array->SetStart(nearest)) ||
         (FindAtOtherHeight(array, point, &nearest) && array->SetStart(nearest));
}

bool GM_AIGA_PlaceEnd(c_GM_AiArray* array, c_Vector3* point) {
  if (array->SetEnd(*point)) return true;
  c_Vector3 nearest;
  if (array->GetNearestPoint(*point, nullptr, &nearest, NEARBY) && IsOneStepTo(nearest, *point)) {
    if (!array->SetEnd(nearest)) return false;
    *point = nearest;
    return true;
  }
  if (!FindAtOtherHeight(array, *point, &nearest) || !array->SetEnd(nearest)) return false;
  *point = {nearest.x, nearest.y, point->z};
  return true;
}

bool GM_AIGA_FindWayPoints(const c_Vector3& from, const c_Vector3& to, c_Vector3* out, u32* count, u32 capacity,
                           c_GM_player* mover, bool allow_static, float limit) {
  constexpr float APART2 = 0.0001f;
  ReleaseOwnBody(mover, from, to);
  const bool is_limited = limit > 1;
  std::span<const c_Vector3> way;
  if (PlaceEnds(AIGA_DynamicArray, from, to))
    way = Search(AIGA_DynamicArray, is_limited ? limit : GM_AIGA_GetUsualBound(from, to));
  if (way.empty() && allow_static && PlaceEnds(AIGA_StaticArray, from, to))
    way = Search(AIGA_StaticArray, is_limited ? limit : AIA_UNBOUNDED);
  if (way.empty()) return false;

  *count = 0;
  for (const c_Vector3& point : way)
    if (*count < capacity && (!*count || point.Dist2(out[*count - 1]) > APART2)) out[(*count)++] = point;
  return true;
}

bool GM_AIGA_PointAlongWay(const c_Vector3* points, u32 count, float length, c_Vector3* out) {
  float before = 0;
  for (u32 i = 1; i < count; i++) {
    const c_Vector3 segment = points[i] - points[i - 1];
    const float step = segment.Length();
    if (step > 0 && before + step > length) {
      *out = points[i - 1] + segment * ((length - before) / step);
      return true;
    }
    before += step;
  }
  return false;
}

float GM_AIGA_RemainingWayLength(const c_Vector3& point, const c_Vector3* points, u32 count) {
  float best_dist2 = FLT_MAX, remaining = 0;
  for (u32 i = 1; i < count; i++) {
    const c_Vector3 segment = points[i] - points[i - 1];
    c_Vector3 nearest;
    const float t = CALC_NearestPointLineSegment(&point, &points[i - 1], &segment, &nearest);
    if (nearest.Dist2(point) < best_dist2) {
      best_dist2 = nearest.Dist2(point);
      remaining = nearest.Dist(point) + (1 - t) * segment.Length();
    } else {
      remaining += segment.Length();
    }
  }
  return remaining;
}
