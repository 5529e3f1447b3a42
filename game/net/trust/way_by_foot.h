// How far somebody on foot had to go between two places that his client has told, past the walls of the level.
#pragma once

#include "base/math.h"

constexpr float GNT_LOW_HEIGHT = 0.5f;  // metres above his feet: within his body however he stands or lies

float GNT_GetEffort(const c_Vector3& from, const c_Vector3& to);  // metres; falling costs none
// The same around corners; -1: there is no way. `height`: of the point of his body that is followed, at `from` and then
// at `to`. As it never leaps through anything, nobody gets below the ground and past a wall there.
float GNT_FindWayByFoot(const c_Vector3& from, const c_Vector3& to, float* height);
