// The small questions that all behaviours ask: chance, directions, free lines; and what characters say.
#pragma once

#include <cfloat>
#include <cmath>

#include "base/math.h"
#include "base/random.h"
#include "engine/physics/level_faces.h"

// Inline helpers with which behaviours roll dice, turn vectors into angles and test whether the
// level leaves a line open. They hold no state, yet the random ones advance the shared generators
// with each call. The enumeration gives speech its group numbers.
inline float AI_About(float value, float spread) { return value + GAM_FRandSym(spread); }
inline float AI_Between(float low, float high) { return low + GAM_FRand() * (high - low); }
inline u32 AI_Pick(u32 count) { return static_cast<u32>(crt_rand()) % count; }
inline bool AI_OneIn(u32 n) { return AI_Pick(n) == 1; }

inline float AI_Square(float x) { return x * x; }
// Zero points along +y and the angle grows towards +x: (1, 0, 0) gives PI / 2. To go back, x is
// the sine and y the cosine.
inline float AI_Heading(const c_Vector3& v) { return std::atan2(v.x, v.y); }
inline float AI_Pitch(const c_Vector3& v) { return -std::atan2(v.z, std::hypot(v.x, v.y)); }
inline c_Vector3 AI_Unit(c_Vector3 v) {
  v.Normalize();
  return v;
}
inline c_Vector3 AI_Flat(const c_Vector3& v) { return {v.x, v.y, 0}; }
inline c_Vector3 AI_Raised(const c_Vector3& point, float height) { return {point.x, point.y, point.z + height}; }

inline bool AI_IsLineFree(const c_Vector3& from, const c_Vector3& to, const s_NOD* ignored = nullptr) {
  // The collision test takes a start and an offset, not two end points.
  const c_Vector3 way = to - from;
  return !COL_GetLineCollision(&from, &way, ignored, nullptr, nullptr);
}

enum e_GM_pl_ai_speech : u32 {  // groups of generated speech
  AI_SAY_TASK_DONE = 8,
  AI_SAY_STEP_DONE = 9,
  AI_SAY_CHATTER = 30,
  AI_SAY_ALL_CLEAR = 34,
  AI_SAY_FIRING = 35,
  AI_SAY_BATTLE_CALL = 36,
  AI_SAY_PINNED_DOWN = 37,
  AI_SAY_NEED_MEDIC = 41,
  AI_SAY_MAN_DOWN = 42,
  AI_SAY_AMMO_COMING = 43,
  AI_SAY_MEDIC_COMING = 44,
  AI_SAY_AMMO_GIVEN = 45,
  AI_SAY_HEALED = 46,
  AI_SAY_OUTNUMBERED = 47,
  AI_SAY_BODY_SEARCHED = 48,
  AI_SAY_BODY_SHOT = 49,
  AI_SAY_FIRST_ENEMY = 63,
  AI_SAY_ANOTHER_ENEMY = 67,
};
