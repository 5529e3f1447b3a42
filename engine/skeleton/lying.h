// How fallen bodies lie: limp, each in its own way.
#pragma once

#include "engine/skeleton/animation_keys.h"

struct s_SKE_Lying {
  s_SKE_Pose pose;
  float roll = 0;   // radians to its side, from flat on back or face
  float aside = 0;  // radians between its head and where it was pushed
  u64 on_body = 0;  // joints that the body itself carries, such as a hand on the belly; others sink to the ground
};
constexpr u32 SKE_LYING_WAYS = 1 << 15;
s_SKE_Lying SKE_Lie(bool on_face, u32 way);
u32 SKE_GetLyingKind(u32 way);  // ways of one kind are much alike
