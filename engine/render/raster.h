// The picture: a colour and a depth buffer that all cores paint together, tile by tile. What is to be painted is
// collected first; each tile then takes its shapes in the order of drawing, so that the picture never depends on who
// painted which tile.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "engine/render/painting.h"
#include "engine/render/shapes.h"
#include "engine/render/workers.h"

class c_Raster {
 public:
  c_Raster(u32 w, u32 h, const s_Painter& = PNT_BestForThisMachine());
  void Resize(u32 w, u32 h);  // a new size begins black

  void SetViewport(u32 x, u32 y, u32 w, u32 h);
  void SetView(const c_Vector3& pos, const c_Vector3& dir, const c_Vector3& up, float fov, float near_z, float far_z);
  void Clear(u32 x, u32 y, u32 w, u32 h, bool with_colour, u32 argb, bool with_depth);

  c_Shapes& Shapes();  // for what the caller draws next, with the present view
  // Shapes made by all cores at once, from the `longest` list on; they lie in the order of their numbers.
  void MakeShapes(u32 lists, u32 longest, const std::function<void(u32 list, c_Shapes&)>& make);

  void Start();              // paints what was collected, while the caller goes on
  void Finish();             // waits until everything is painted
  void SmoothEdges();        // of all that was collected until now
  const u32* Scene() const;  // what SmoothEdges found at its last call, in rows as long as the picture's; null: nothing
  // Paints what was collected and remembers what stands in front, for Hides.
  void NoteFront();
  bool Hides(const c_Vector3& centre, float radius) const;  // the whole ball lies behind it, or beside the picture
  u32 Cores() { return workers.Count(); }
  void Rest() { workers.Rest(); }                                 // until the next picture, which takes a while
  void ForRows(const std::function<void(u32 first, u32 last)>&);  // by all cores
  void ForEach(u32 count, const std::function<void(u32)>& f) { workers.ForEach(count, f); }

  u32 Triangles() const;  // since the last Clear
  u32* Row(u32 y) { return canvas.colour + size_t{y} * canvas.pitch; }
  const u32* Row(u32 y) const { return canvas.colour + size_t{y} * canvas.pitch; }

  u32 width = 0, height = 0;
  s_RasterView view;

 private:
  struct alignas(32) s_Group {
    u32 pixel[MAX_LANES] = {};
  };
  c_Shapes& NewList();
  void Paint(bool all);  // what was collected; `all`: nothing more will stand behind it
  void PaintTile(u32 tile, bool all);
  void CopyTile(s_Tile*, bool to_tile);

  std::vector<s_Group> colour, depth, smoothed;  // colours have room at both ends, for smoothing
  std::vector<u8> edges_below, edges_right;
  struct s_Fringes {
    std::vector<s_Fringe> room;
    size_t count = 0;
  };
  std::vector<s_Fringes> fringes;  // of each tile
  bool has_fringes = false;        // that wait for what may stand behind them
  std::vector<float> front;        // depth of the farthest pixel in each block, as NoteFront saw it
  struct {
    u32* colour;
    float* depth;
    u32 pitch = 0;  // pixels, a multiple of MAX_LANES
  } canvas;
  u32 tile_columns = 0, tile_rows = 0;
  const s_Painter& painter;
  std::vector<std::unique_ptr<c_Shapes>> collected, painted;  // lists are kept and filled again
  u32 ncollected = 0, npainted = 0;
  bool list_open = false;  // the last one collected can still grow
  u32 triangles = 0;       // of lists that were handed to the painters
  c_Workers workers;       // last: it ends before what it works on
};
