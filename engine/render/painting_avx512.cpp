#include "engine/render/painting.h"

#ifdef PNT_WIDER
// What is included here stays without the wide instructions: other files may get their copy of it from this one.
#include <immintrin.h>

#pragma GCC push_options
#pragma GCC target("avx512bw,avx512dq,avx512vl")
// The compiler's own headers use values that nobody has set, where it doesn't matter.
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"
#pragma GCC diagnostic ignored "-Wuninitialized"
#define LANES 16
#include "engine/render/painting_lanes.h"

const t_PaintTriangle PNT_TRIANGLE_AVX512 = PaintTriangle;
#pragma GCC pop_options
#endif
