// How deep a place lies in water.
#pragma once

#include "base/math.h"

float GM_GetWaterDepth(const c_Vector3& at);  // as the water's own depth counts; below 0: not in water
