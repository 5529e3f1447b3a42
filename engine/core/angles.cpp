#include "engine/core/angles.h"

#include <cmath>
#include <numbers>

static constexpr float PI = std::numbers::pi_v<float>;
static constexpr float TURN = 2 * PI;

float COM_hlp_SetZero2Pi(float angle) {
  if (!std::isfinite(angle)) return 0;
  float rest = std::fmod(angle, TURN);
  if (rest < 0) rest += TURN;
  return rest < TURN ? rest : 0;  // a tiny negative angle rounds up to a whole turn
}

float COM_hlp_GetAnglesDiff(float from, float to) {
  const float way = COM_hlp_SetZero2Pi(to - from);
  return way > PI ? way - TURN : way;
}

float COM_InterpolateAngles(float a, float b, float t) {
  return COM_hlp_SetZero2Pi(a + COM_hlp_GetAnglesDiff(a, b) * t);
}
