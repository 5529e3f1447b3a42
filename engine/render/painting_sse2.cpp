#define LANES 4
#include "engine/render/painting_lanes.h"

void PNT_TriangleSse2(const s_Canvas& canvas, s_TileDepth* depth, const s_Area& area, const s_RasterState& state,
                      const s_RasterVtx& a, const s_RasterVtx& b, const s_RasterVtx& c) {
  PaintTriangle(canvas, depth, area, state, a, b, c);
}

t_PaintTriangle PNT_BestForThisMachine() {
  return __builtin_cpu_supports("avx2") ? PNT_TriangleAvx2 : PNT_TriangleSse2;
}
