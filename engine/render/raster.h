// The pixel routines: triangles, lines and glyphs into a colour and a depth buffer.
#pragma once

#include <vector>

#include "base/math.h"
#include "base/types.h"

struct s_TexLevel {  // sides are powers of two; each row repeats its first pixel at its end
  u32 w = 0, h = 0;
  std::vector<u32> pix;
};

enum class e_Blend : u8 { none, alpha, add };

struct s_RasterState {
  const s_TexLevel* level = nullptr;  // null = untextured
  u32 nlevel = 0;
  bool ztest = true, zwrite = true, cull = false;
  bool cutout = false;  // pixels below half alpha are holes
  bool filtered = true;
  bool once = false;  // the texture does not repeat: nothing is drawn beyond its edges
  e_Blend blend = e_Blend::none;
  float pull = 1;  // above 1: tested as if that much nearer, for what lies on a face
  u32 fog_argb = 0;
  float fog_start = 0, fog_scale = 0;  // scale 0 = no fog
};

// A corner on the screen; everything but x and y is divided by the depth.
struct s_RasterVtx {
  float x = 0, y = 0;
  float iw = 1, uw = 0, vw = 0;
  float bgra[4] = {};  // 128 = once the texture's brightness
};

// A corner in view space: right, up, depth.
struct s_ViewVtx {
  c_Vector3 p;
  float u = 0, v = 0;
  float bgra[4] = {};
  u32 outside = 0;  // bits of the planes it lies beyond
  s_RasterVtx on_screen;
};

class c_Raster {
 public:
  c_Raster(u32 w, u32 h);

  void SetViewport(u32 x, u32 y, u32 w, u32 h);
  void SetView(const c_Vector3& pos, const c_Vector3& dir, const c_Vector3& up, float fov, float near_z, float far_z);
  void Clear(u32 x, u32 y, u32 w, u32 h, bool with_colour, u32 argb, bool with_depth);

  c_Vector3 ToView(const c_Vector3& world) const;
  void Project(s_ViewVtx*) const;  // fills `outside` and, when nothing is cut off, `on_screen`
  void Triangle(const s_ViewVtx& a, const s_ViewVtx& b, const s_ViewVtx& c, const s_RasterState&);
  void Line(const s_ViewVtx& a, const s_ViewVtx& b, const s_RasterState&);
  void ScreenTriangle(const s_RasterVtx& a, const s_RasterVtx& b, const s_RasterVtx& c, const s_RasterState&);
  void ScreenLine(const s_RasterVtx& a, const s_RasterVtx& b, const s_RasterState&);
  void Glyph(i32 x, i32 y, u32 w, u32 h, const u8* coverage, u32 argb);

  u32 width = 0, height = 0;
  std::vector<u32> colour;   // 0xFFRRGGBB
  std::vector<float> depth;  // 1 / distance, 0 = endlessly far
  u32 triangles = 0;         // drawn since the last Clear

  c_Matrix view;  // world to right, up, depth
  float near_z = 1, far_z = 100;
  float centre_x = 0, centre_y = 0, focal = 1;  // pixels

 private:
  struct s_Gradients;
  template <bool kTextured, e_Blend kBlend>
  void Span(const s_Gradients&, const s_RasterState&, i32 x, i32 y, i32 n);
  void Clipped(const s_ViewVtx& a, const s_ViewVtx& b, const s_ViewVtx& c, const s_RasterState&);

  i32 clip_left = 0, clip_top = 0, clip_right = 0, clip_bottom = 0;
};
