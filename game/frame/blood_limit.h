// Keeps the number of blood marks within what the video options allow.
#pragma once

#include "base/math.h"

extern float GAM_blood_cooldown;  // seconds; the network game counts it down
int GAM_BLOOD_CanAdd(const c_Vector3* position);
