// What a body takes when something stops or throws it.
#pragma once

#include "base/math.h"

float GM_GetImpactDamage(const c_Vector3& change);  // velocity before minus velocity after; 1: the full health
