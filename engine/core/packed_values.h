// Directions in three bytes and colours in four.
#pragma once
#include "base/math.h"
#include "base/types.h"

void COM_NormalcVec3toChar3(const c_Vector3* normal, i8 out[3]);
void COM_NormalChar3tocVec3(const i8 in[3], c_Vector3* normal);
u32 COM_InterpolateARGB(u32 a, u32 b, float wa, float wb);  // each byte a * wa + b * wb, clamped
