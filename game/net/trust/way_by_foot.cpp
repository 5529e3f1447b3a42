#include "game/net/trust/way_by_foot.h"

#include <algorithm>

#include "engine/physics/level_search.h"

// Only what never moves counts: doors, vehicles and lifts are elsewhere on his machine by now.
static bool IsFree(const c_Vector3& from, const c_Vector3& to) {
  constexpr float RADIUS = 0.05f;  // his middle never comes that near to a wall
  s_SweepHit hit;
  SweepLevel({from, RADIUS}, 0, to - from, &hit);
  return hit.t >= 1 || hit.t < 0;  // who is stuck may get out
}

float GNT_GetEffort(const c_Vector3& from, const c_Vector3& to) {
  const c_Vector3 way = to - from;
  return c_Vector3(way.x, way.y, std::max(way.z, 0.0f)).Length();
}

// States get lost, and between the others he may have run around a corner, jumped onto something or fallen off it.
float GNT_FindWayByFoot(const c_Vector3& from, const c_Vector3& to, float* height) {
  constexpr float CHEST = 1.2f;
  if (from.Dist2(to) == 0) return 0;
  const c_Vector3 up(0, 0, 1), start = from + up * *height;
  for (const float end : {CHEST, GNT_LOW_HEIGHT})
    if (IsFree(start, to + up * end)) {
      *height = end;
      return GNT_GetEffort(from, to);
    }

  c_Vector3 aside(to.y - from.y, from.x - to.x, 0);
  aside.Normalize();
  const c_Vector3 middle = (from + to) * 0.5f;
  const c_Vector3 corners[] = {{to.x, to.y, from.z},  {from.x, from.y, to.z}, middle + up * 0.5f, middle + up,
                               middle + aside * 0.4f, middle - aside * 0.4f,  middle + aside,     middle - aside,
                               middle + aside * 2,    middle - aside * 2};
  for (const c_Vector3& corner : corners)
    for (const float end : {CHEST, GNT_LOW_HEIGHT})
      if (IsFree(start, corner + up * end) && IsFree(corner + up * end, to + up * end)) {
        *height = end;
        return GNT_GetEffort(from, corner) + GNT_GetEffort(corner, to);
      }
  return -1;
}
