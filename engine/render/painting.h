// Painting one triangle into one tile, several pixels at a time, and smoothing what was painted.
#pragma once

#include "engine/render/shapes.h"
#include "engine/render/smoothing.h"

struct s_Canvas {
  u32* colour;    // 0xFFRRGGBB
  float* depth;   // 1 / distance, 0 = endlessly far
  u32 pitch = 0;  // pixels, a multiple of MAX_LANES
};
constexpr u32 MAX_LANES = 8;  // the most that are painted at a time: whole groups are read and written

// A pixel that the edge of a leaf covers in part: it is mixed in when all that may stand behind it is painted.
struct s_Fringe {
  u32 place;  // in the canvas
  float depth;
  u32 argb;
};

constexpr u32 BLOCK = 8;  // pixels, each way
struct s_Tile {
  s_Area area;
  // What stands farthest in each block: what lies behind it needs no look at the pixels.
  u64 changed = ~u64{0};  // bits of the blocks to be looked through again, row by row
  float farthest[TILE / BLOCK * TILE / BLOCK];
  s_Fringe* next_fringe = nullptr;  // with room for all pixels of a triangle that has holes
};

// `area` lies inside the tile and the state's clip.
using t_PaintTriangle = void (*)(const s_Canvas&, s_Tile*, const s_Area& area, const s_RasterState&,
                                 const s_RasterVtx& a, const s_RasterVtx& b, const s_RasterVtx& c);

// What a kind of processor does; all give the same picture.
struct s_Painter {
  t_PaintTriangle triangle;
  void (*find_edges)(const s_Smoothing&, u32 first_row, u32 last_row);  // of the whole picture, before it is smoothed
  void (*smooth)(const s_Smoothing&, u32 first_row, u32 last_row);
};
extern const s_Painter PNT_SSE2, PNT_AVX2;
const s_Painter& PNT_BestForThisMachine();
