#include "engine/render/painting.h"

#ifdef PNT_WIDER
// What is included here stays without the wide instructions: other files may get their copy of it from this one.
#include <immintrin.h>

#pragma GCC push_options
#pragma GCC target("avx2")
#define LANES 8
#include "engine/render/painting_lanes.h"
#include "engine/render/smoothing_lanes.h"

const s_Painter PNT_AVX2 = {PaintTriangle, FindEdges, SmoothRows};
#pragma GCC pop_options
#endif
