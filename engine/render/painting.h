// Painting one triangle into one tile, several pixels at a time, and smoothing what was painted.
#pragma once

#include "engine/render/shapes.h"
#include "engine/render/smoothing.h"

constexpr u32 MAX_LANES = 8;  // the most that are smoothed at a time: whole groups are read and written

// A pixel that the edge of a leaf covers in part: it is mixed in when all that may stand behind it is painted.
struct s_Fringe {
  u32 place;  // in the tile
  float depth;
  u32 argb;
  u32 below = 0;  // the one painted before it at the same place
};

constexpr u32 BLOCK = 8;  // pixels, each way
struct s_Tile {           // a part of the picture, small enough to stay close to the processor until it is done
  alignas(64) u32 colour[TILE * TILE];  // 0xFFRRGGBB
  float depth[TILE * TILE];             // 1 / distance, 0 = endlessly far
  s_Area area;
  u32 Place(i32 x, i32 y) const { return static_cast<u32>(y - area.top) * TILE + static_cast<u32>(x - area.left); }
  // What stands farthest in each block: what lies behind it needs no look at the pixels.
  u64 changed = ~u64{0};  // bits of the blocks to be looked through again, row by row
  float farthest[TILE / BLOCK * TILE / BLOCK];
  s_Fringe* next_fringe = nullptr;  // with room for all pixels of a triangle that has holes
};

// `area` lies inside the tile and the state's clip.
using t_PaintTriangle = void (*)(s_Tile*, const s_Area& area, const s_RasterState&, const s_RasterVtx& a,
                                 const s_RasterVtx& b, const s_RasterVtx& c);

// What a kind of processor does; all give the same picture.
struct s_Painter {
  t_PaintTriangle triangle;
  void (*find_edges)(const s_Smoothing&, u32 first_row, u32 last_row);  // of the whole picture, before it is smoothed
  void (*smooth)(const s_Smoothing&, u32 first_row, u32 last_row);
};
extern const s_Painter PNT_SSE2;
#if defined(__x86_64__) && !defined(__clang__)  // which can't give some functions of a file other instructions
#define PNT_WIDER
extern const s_Painter PNT_AVX2;
extern const t_PaintTriangle PNT_TRIANGLE_AVX512;
#endif
const s_Painter& PNT_BestForThisMachine();
