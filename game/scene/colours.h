// Colours of the scene as vectors, and as numbers with red or blue in the lowest byte.
#pragma once

#include "base/math.h"
#include "base/types.h"

inline u32 ED_SwapRedBlue(u32 colour) { return (colour & 0xFF) << 16 | (colour & 0xFF00) | (colour >> 16 & 0xFF); }
i32 ED_ColourPartToInt(float part);  // 0..1 as 0..255
u32 ED_ColourToBGR(const c_Vector3&);
c_Vector3 ED_ColourFromBGR(u32);
