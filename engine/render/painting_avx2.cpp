// What is included here stays without the wide instructions: other files may get their copy of it from this one.
#include <immintrin.h>

#include "engine/render/painting.h"

#pragma GCC push_options
#pragma GCC target("avx2")
#define LANES 8
#include "engine/render/painting_lanes.h"

void PNT_TriangleAvx2(const s_Canvas& canvas, s_TileDepth* depth, const s_Area& area, const s_RasterState& state,
                      const s_RasterVtx& a, const s_RasterVtx& b, const s_RasterVtx& c) {
  PaintTriangle(canvas, depth, area, state, a, b, c);
}
#pragma GCC pop_options
