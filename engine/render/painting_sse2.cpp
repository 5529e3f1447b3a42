#define LANES 4
#include "engine/render/painting_lanes.h"
#include "engine/render/smoothing_lanes.h"

const s_Painter PNT_SSE2 = {PaintTriangle, FindEdges, SmoothRows};

const s_Painter& PNT_BestForThisMachine() { return __builtin_cpu_supports("avx2") ? PNT_AVX2 : PNT_SSE2; }
