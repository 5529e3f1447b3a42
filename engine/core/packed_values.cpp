/*
 * Packs directions into signed bytes and back, and blends packed colours byte by byte.
 */
#include "engine/core/packed_values.h"

#include <algorithm>
#include <cmath>

// 0.5 gives 63.5, rounded to 64. The lowest result is -127, never -128, so both signs unpack
// alike.
static i8 PackUnit(float value) { return static_cast<i8>(std::lround(std::clamp(value, -1.0f, 1.0f) * 127)); }

void COM_NormalcVec3toChar3(const c_Vector3* normal, i8 out[3]) {
  out[0] = PackUnit(normal->x);
  out[1] = PackUnit(normal->y);
  out[2] = PackUnit(normal->z);
}

void COM_NormalChar3tocVec3(const i8 in[3], c_Vector3* normal) {
  *normal = c_Vector3(in[0] / 127.0f, in[1] / 127.0f, in[2] / 127.0f);
}

u32 COM_InterpolateARGB(u32 a, u32 b, float wa, float wb) {
  u32 out = 0;
  for (int shift = 0; shift < 32; shift += 8) {
    const float value = static_cast<float>(a >> shift & 0xFF) * wa + static_cast<float>(b >> shift & 0xFF) * wb;
    // The cast drops the fraction: 127.5 becomes 127.
    out |= static_cast<u32>(std::clamp(value, 0.0f, 255.0f)) << shift;
  }
  return out;
}
