// Smooths the stairs along the edges of a picture: beside each step of one pixel, the pixels take from the colour
// across the edge as much as a straight edge would cover of them.
#pragma once

#include "base/types.h"

constexpr u32 EDGE_REACH = 8;    // how many pixels an edge is followed, each way
constexpr u32 EDGE_MARGIN = 32;  // columns without edges on both sides; above and below there are EDGE_REACH + 1 rows

struct s_Smoothing {
  const u32* from;  // 0xFFRRGGBB, with room for MAX_LANES more before and EDGE_MARGIN behind
  u32* to;
  u32 pitch, width, height;
  // Of each pixel, all bits or none: whether an edge runs below it, and whether one runs to its right.
  u8 *below, *right;
  size_t edge_pitch;  // at least the next multiple of EDGE_MARGIN above the width, and the margins
};
