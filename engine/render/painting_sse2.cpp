// Builds the four-lane painter from the two files included below, and hands out a wider one where
// it is built in and the processor supports it.
#define LANES 4
#include "engine/render/painting_lanes.h"
#include "engine/render/smoothing_lanes.h"

const s_Painter PNT_SSE2 = {PaintTriangle, FindEdges, SmoothRows};

const s_Painter& PNT_BestForThisMachine() {
#ifdef PNT_WIDER
  static const s_Painter widest = {PNT_TRIANGLE_AVX512, PNT_AVX2.find_edges, PNT_AVX2.smooth};
  if (__builtin_cpu_supports("avx512vbmi2")) return widest;  // older ones with such instructions slow down for them
  return __builtin_cpu_supports("avx2") ? PNT_AVX2 : PNT_SSE2;
#else
  return PNT_SSE2;
#endif
}
