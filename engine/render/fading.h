// Colours of what fades away.
#pragma once

#include "base/types.h"

// The colour with that share of its opacity.
inline u32 I3D_Faded(u32 argb, float share) {
  return (argb & 0xFFFFFF) | static_cast<u32>(static_cast<float>(argb >> 24) * share) << 24;
}
