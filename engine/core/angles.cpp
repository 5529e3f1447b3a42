/*
 * Brings angles into one turn and builds differences and blends on that.
 */
#include "engine/core/angles.h"

#include <cmath>

#include "base/math.h"

float COM_hlp_SetZero2Pi(float angle) {
  if (!std::isfinite(angle)) return 0;
  float rest = std::fmod(angle, TWO_PI);
  if (rest < 0) rest += TWO_PI;
  return rest < TWO_PI ? rest : 0;  // a tiny negative angle rounds up to a whole turn
}

float COM_hlp_GetAnglesDiff(float from, float to) {
  const float way = COM_hlp_SetZero2Pi(to - from);
  // More than half a turn forward is shorter backward: 3/2 pi becomes -1/2 pi.
  return way > PI ? way - TWO_PI : way;
}

float COM_InterpolateAngles(float a, float b, float t) {
  return COM_hlp_SetZero2Pi(a + COM_hlp_GetAnglesDiff(a, b) * t);
}
