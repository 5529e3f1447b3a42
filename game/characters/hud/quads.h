// Textured rectangles on the screen, collected by a HUD element and drawn together.
#pragma once

#include "base/numbers.h"
#include "base/types.h"
#include "engine/render/i3d_driver.h"

// The size of the screen.
inline float GetWidth() { return static_cast<float>(I3D_driver->ScreenWidth()); }
inline float GetHeight() { return static_cast<float>(I3D_driver->ScreenHeight()); }

struct s_HUD_Rect {
  float x0 = 0, y0 = 0, x1 = 0, y1 = 0;
};

// Draws what it holds when it is full, when it goes out of scope and on demand.
class c_HUD_Quads {
 public:
  enum e_Look { FILTERED, PLAIN };
  // Texture coordinates are given in texels: `width` and `height` are those of the texture, 1 for coordinates 0 to 1.
  c_HUD_Quads(I3D_TEX texture, float width, float height, e_Look look = FILTERED)
      : texture(texture), scale_u(Ratio(1, width, 0)), scale_v(Ratio(1, height, 0)), look(look) {}
  ~c_HUD_Quads() { Flush(); }
  c_HUD_Quads(const c_HUD_Quads&) = delete;
  c_HUD_Quads& operator=(const c_HUD_Quads&) = delete;

  void Add(const s_HUD_Rect& place, const s_HUD_Rect& texels, u32 argb);
  // Adds a rectangle that is turned about a point: the rows (cos, -sin) and (sin, cos) of `angle` as seen from it.
  void AddTurned(const s_HUD_Rect& place, const s_HUD_Rect& texels, u32 argb, float x, float y, float angle);
  void Flush();

 private:
  static constexpr u32 VERTICES = 150;
  I3D_TEX texture;
  float scale_u, scale_v;
  e_Look look;
  u32 count = 0;
  s_I3D_VtxS vertices[VERTICES];
};

constexpr u32 HUD_WHITE = 0xFFFFFF;

// `alpha` 0 to 255 and beyond; its whole part, limited.
u32 GAM_HUD_Colour(u32 rgb, float alpha);
void GAM_HUD_DrawBlack(float alpha);  // 0 to 1, over the whole screen
