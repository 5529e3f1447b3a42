/*
 * Answers questions about ways by placing both ends on an array and then searching it, with the
 * other array as a fallback. The array keeps the ends and the result, so placing must precede
 * Search, and the span from Search holds only until that array is searched again.
 * GM_AIGA_PointAlongWay and GM_AIGA_RemainingWayLength need no array: they measure points the
 * caller holds.
 */
#include "game/ai/navigation/way_queries.h"

#include <algorithm>
#include <cfloat>

#include "engine/physics/geometry.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/way_ends.h"
#include "game/characters/player.h"

// Must run before the ends are placed: his own body could otherwise take away the ground under
// them.
static void ReleaseOwnBody(c_GM_player* mover, const c_Vector3& from, const c_Vector3& to) {
  if (!mover || !mover->blocker) return;
  mover->blocker->ReleaseIfNear(from);
  mover->blocker->ReleaseIfNear(to);
}

// Empty means there is no usable way; one that was found has at least its start and end, even
// within a single piece.
static std::span<const c_Vector3> Search(c_GM_AiArray* array, const c_Vector3& from, float bound) {
  return GM_AIGA_FindWay(array, from, bound) ? array->GetWayPoints() : std::span<const c_Vector3>();
}

static float Length(std::span<const c_Vector3> points) {
  float length = 0;
  for (size_t i = 1; i < points.size(); i++) length += points[i].Dist(points[i - 1]);
  return length;
}

float GM_AIGA_GetUsualBound(const c_Vector3& from, const c_Vector3& to) {
  // Ten metres apart with two metres of height between: 25 + 8 + 30 = 63.
  constexpr float ON_THE_LEVEL = 2.5f, FOR_HEIGHT = 4, ALWAYS = 30;  // metres for each metre between them, and more
  return from.DistXY(to) * ON_THE_LEVEL + std::fabs(from.z - to.z) * FOR_HEIGHT + ALWAYS;
}

bool GM_AIGA_GetWayLength(const c_Vector3& from, const c_Vector3& to, float limit, float* length, c_GM_player* mover,
                          bool allow_static) {
  // As a move does: who asks would set out, for a mounted gun say.
  const auto place_ends = [&](c_GM_AiArray* array) {
    c_Vector3 end = to;
    return GM_AIGA_PlaceStart(array, from) && GM_AIGA_PlaceEnd(array, &end);
  };
  ReleaseOwnBody(mover, from, to);
  std::span<const c_Vector3> way;
  // `allow_static` counts only once both ends fit the dynamic array; if one doesn't, the static
  // array is asked regardless.
  if (place_ends(AIGA_DynamicArray)) {
    way = Search(AIGA_DynamicArray, from, limit);
    if (way.empty() && !allow_static) return false;
  }
  if (way.empty() && place_ends(AIGA_StaticArray)) way = Search(AIGA_StaticArray, from, limit);
  const float total = Length(way);
  if (way.empty() || !(total <= limit)) return false;
  if (length) *length = total;
  return true;
}

bool GM_AIGA_FindNearestReachable(const c_Vector3& from, const c_Vector3& spot, c_GM_player* mover, c_Vector3* out) {
  constexpr float ABOVE = 1.5f, BELOW = 8, MOST_STEPS = 1000;
  if (!AIGA_StaticArray) return false;
  const float length = std::max(spot.DistXY(from), 0.5f);
  // For 10.2 m the steps are 0.5 m and the last, at 10.5, tries `from` itself; for 3000 m they
  // grow to 3 m.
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

bool GM_AIGA_FindWayPoints(const c_Vector3& from, const c_Vector3& to, c_Vector3* out, u32* count, u32 capacity,
                           c_GM_player* mover, bool allow_static, float limit) {
  constexpr float APART2 = 0.0001f;
  ReleaseOwnBody(mover, from, to);
  const bool is_limited = limit > 1;
  std::span<const c_Vector3> way;
  // Unlike GM_AIGA_GetWayLength this settles for the closest place, so success doesn't mean that
  // the way reaches `to`.
  if (GM_AIGA_PlaceEnds(AIGA_DynamicArray, from, to))
    way = Search(AIGA_DynamicArray, from, is_limited ? limit : GM_AIGA_GetUsualBound(from, to));
  if (way.empty() && allow_static && GM_AIGA_PlaceEnds(AIGA_StaticArray, from, to))
    way = Search(AIGA_StaticArray, from, is_limited ? limit : AIA_UNBOUNDED);
  if (way.empty()) return false;

  *count = 0;
  // A point within a centimetre of the last one kept is dropped.
  for (const c_Vector3& point : way)
    if (*count < capacity && (!*count || point.Dist2(out[*count - 1]) > APART2)) out[(*count)++] = point;
  return true;
}

// With points at 0, 3 and 7 m, a length of 5 lies (5 - 3) / 4 = half along the second segment; 7
// itself gives false.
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
    // A nearer segment starts the sum afresh, others add to it: on points at 0, 4 and 10, standing
    // 1 m beside 3 gives 1 + 1, then + 6 = 8.
    if (nearest.Dist2(point) < best_dist2) {
      best_dist2 = nearest.Dist2(point);
      remaining = nearest.Dist(point) + (1 - t) * segment.Length();
    } else {
      remaining += segment.Length();
    }
  }
  return remaining;
}
