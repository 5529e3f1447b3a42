// What is to be painted, on the screen and sorted into its tiles: triangles, lines, letters.
#pragma once

#include <span>
#include <vector>

#include "base/math.h"
#include "base/types.h"

constexpr u32 TILE = 64;       // pixels, each way
constexpr u32 TEX_LEVELS = 8;  // of a picture and its ever smaller copies

// One picture in all its sizes. Sides are powers of two; each row repeats its first pixel at its end, and the first row
// follows the last one once more.
struct s_TexLevels {
  u32 w = 0, h = 0, count = 0;
  u32 start[TEX_LEVELS] = {};  // of each size in `pix`
  std::vector<u32> pix;
};

enum class e_Blend : u8 { none, alpha, add };

struct s_Area {  // pixels; right and bottom lie outside
  i32 left = 0, top = 0, right = 0, bottom = 0;
  bool operator==(const s_Area&) const = default;
};

struct s_RasterState {
  const s_TexLevels* picture = nullptr;  // null = untextured
  bool sizes = true;                     // far things show the smaller copies
  bool ztest = true, zwrite = true, cull = false;
  bool cutout = false;    // the texture has holes, with soft edges ...
  bool no_edges = false;  // ... that are left out
  bool filtered = true;
  bool repeats = true;  // if not, the texture's edges take no colours from the opposite ones
  bool once = false;    // nothing is drawn beyond the texture's edges
  e_Blend blend = e_Blend::none;
  float pull = 1;  // above 1: tested as if that much nearer, for what lies on a face
  u32 fog_argb = 0;
  float fog_start = 0, fog_scale = 0;  // scale 0 = no fog
  s_Area clip;
};

// A corner on the screen; everything but x and y is divided by the depth.
struct s_RasterVtx {
  float x = 0, y = 0;
  float iw = 1, uw = 0, vw = 0;
  float bgra[4] = {};  // 128 = once the texture's brightness
  float spare = 0;     // the painter reads eight values at once
};

// A corner in view space: right, up, depth.
struct s_ViewVtx {
  c_Vector3 p;
  float u = 0, v = 0;
  float bgra[4] = {};
  u32 outside = 0;  // bits of the planes it lies beyond
};

struct s_RasterView {
  c_Matrix matrix;  // world to right, up, depth
  float near_z = 1, far_z = 100;
  float centre_x = 0, centre_y = 0, focal = 1;  // pixels
  s_Area clip;

  c_Vector3 ToView(const c_Vector3& world) const { return GAM_MAT_TransformVector(world, matrix) + matrix.Row(3); }
  void Project(s_ViewVtx*, s_RasterVtx* on_screen) const;  // fills `outside` and, when nothing is cut off, `on_screen`
};

struct s_Shape {
  enum e_Kind : u32 { triangle, line, letter, clear };
  u32 kind : 2, state : 30;
  u32 corner[3];
};
struct s_Letter {
  i32 x, y;
  u32 w, h;
  const u8* coverage;
  u32 argb;
};
struct s_ClearArea {
  s_Area area;
  u32 argb;
  bool colour, depth;
};

// The shapes of one thread, in the order of drawing.
class c_Shapes {
 public:
  void Begin(const s_RasterView&, u32 screen_width, u32 screen_height);
  void Use(const s_RasterState&);  // for all that follows

  u32 Add(const s_RasterVtx& v) {
    corners.push_back(v);
    return static_cast<u32>(corners.size() - 1);
  }
  u32 Add(std::span<s_ViewVtx> v);  // projects them; answers the first one's place
  // Corners `first` + a, b and c were added already, one for each of `v`.
  void Triangle(const s_ViewVtx* v, u32 first, u32 a, u32 b, u32 c);
  void ScreenTriangle(u32 a, u32 b, u32 c);
  void Line(const s_ViewVtx& a, const s_ViewVtx& b);
  void ScreenLine(const s_RasterVtx& a, const s_RasterVtx& b);
  void Letter(const s_Letter&);
  void Clear(const s_ClearArea&);
  void SortIntoTiles();

  s_RasterView view;
  std::vector<s_ViewVtx> scratch;  // for whoever fills this
  std::vector<s_RasterState> states;
  std::vector<s_RasterVtx> corners;
  std::vector<s_Letter> letters;
  std::vector<s_ClearArea> clears;
  std::vector<s_Shape> shapes;
  std::vector<u32> tile_start, tile_shape;  // the shapes of tile n: from tile_start[n] to tile_start[n + 1]
  u32 triangles = 0;

 private:
  struct s_Tiles {
    u8 left, top, right, bottom;  // both ends inside
  };
  void Clipped(const s_ViewVtx& a, const s_ViewVtx& b, const s_ViewVtx& c);
  struct s_Box {
    float left, top, right, bottom;
  };
  void Put(s_Shape::e_Kind, const s_Area& clip, const s_Box&, u32 a, u32 b = 0, u32 c = 0);

  s_Area screen;
  u32 columns = 0, rows = 0;  // of tiles
  bool sorted = false;
  std::vector<s_Tiles> places;  // of each shape
};
