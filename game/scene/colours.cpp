/*
 * Turns colour vectors into packed numbers, x in the lowest byte, and back.
 */
#include "game/scene/colours.h"

#include <algorithm>

#include "base/numbers.h"

i32 ED_ColourPartToInt(float part) {
  // The cast truncates: 127.9999 would give 127 without the slack and gives 128 with it.
  constexpr float SLACK = 0.001f;  // what was typed comes back as it was typed
  return IsFinite(part) ? static_cast<i32>(std::clamp(part * 255 + SLACK, -1e9f, 1e9f)) : 0;
}

u32 ED_ColourToBGR(const c_Vector3& colour) {
  const auto part = [](float value) { return static_cast<u32>(std::clamp(ED_ColourPartToInt(value), 0, 255)); };
  return part(colour.x) | part(colour.y) << 8 | part(colour.z) << 16;
}

c_Vector3 ED_ColourFromBGR(u32 bgr) {
  const auto part = [bgr](int shift) { return static_cast<float>(bgr >> shift & 0xFF) / 255; };
  return {part(0), part(8), part(16)};
}
