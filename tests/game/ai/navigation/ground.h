// Small grounds for the tests of the navigation.
#pragma once

#include <gtest/gtest.h>

#include "game/ai/navigation/array.h"
#include "game/ai/navigation/outline.h"

using outline::t_Ring;

// Lays small grounds and measures them. Rings go through Build, which must add them between
// BeginAdding and the array's own Build, before WayLength or Area can ask about them. WayLength
// answers NO_WAY both for an end off the ground and for a way not found.
inline t_Ring Rect(float x0, float y0, float x1, float y1, float z = 0) {
  return {{x0, y0, z}, {x1, y0, z}, {x1, y1, z}, {x0, y1, z}};
}

inline void Build(c_GM_AiArray* array, const std::vector<t_Ring>& rings) {
  array->BeginAdding();
  for (const t_Ring& ring : rings) array->AddPolygon(ring, 0);
  array->Build();
}

constexpr float NO_WAY = -1;

inline float WayLength(c_GM_AiArray& array, c_Vector3 from, c_Vector3 to, float bound = AIA_UNBOUNDED) {
  if (!array.SetStart(from) || !array.SetEnd(to)) return NO_WAY;
  array.FindWay(bound);
  float length = array.GetWayCount() ? 0 : NO_WAY;
  for (u32 i = 0; i < array.GetWayCount(); i++)
    for (u32 k = 1; k < array.GetWayPointCount(i); k++)
      length += array.GetWayPoint(i, k).Dist(array.GetWayPoint(i, k - 1));
  return length;
}

inline float Area(c_GM_AiArray& array) {
  double area = 0;
  for (u32 i = 0; i < array.GetPolygonCount(); i++) {
    const t_Ring& ring = array.GetPolygon(i)->vertices;
    // Turn gives twice a triangle's area, so a fan from corner 0 sums up the ring.
    for (size_t k = 2; k < ring.size(); k++) area += outline::Turn(ring[0], ring[k - 1], ring[k]) / 2;
  }
  return static_cast<float>(area);
}
