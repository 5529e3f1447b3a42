/*
 * Turns rectangles into pairs of screen triangles and gathers them in a fixed array, so that many
 * share one draw call. Add fills the array, AddTurned rotates what Add has just written, and Flush
 * hands everything to the driver and empties it. Drawing may thus happen later than the call that
 * adds.
 */
#include "game/characters/hud/quads.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr u32 CORNERS[6] = {0, 1, 2, 1, 3, 2};  // upper left, upper right, lower left, lower right
}

void c_HUD_Quads::Add(const s_HUD_Rect& place, const s_HUD_Rect& texels, u32 argb) {
  // Flushing before the write keeps a rectangle's six vertices together, which AddTurned relies on
  // when it steps back from the end.
  if (count + 6 > VERTICES) Flush();
  for (const u32 corner : CORNERS) {
    const int right = corner & 1, low = corner & 2;
    vertices[count++] = {right ? place.x1 : place.x0,
                         low ? place.y1 : place.y0,
                         0,
                         1,
                         argb,
                         (right ? texels.x1 : texels.x0) * scale_u,
                         (low ? texels.y1 : texels.y0) * scale_v};
  }
}

void c_HUD_Quads::AddTurned(const s_HUD_Rect& place, const s_HUD_Rect& texels, u32 argb, float x, float y,
                            float angle) {
  Add(place, texels, argb);
  const float c = std::cos(angle), s = std::sin(angle);
  for (s_I3D_VtxS* v = &vertices[count - 6]; v != &vertices[count]; v++) {
    const float dx = v->x - x, dy = v->y - y;
    // With a quarter turn, a point 10 to the right lands 10 above the centre, as y grows
    // downwards.
    v->x = x + dx * c + dy * s;
    v->y = y - dx * s + dy * c;
  }
}

void c_HUD_Quads::Flush() {
  if (!count) return;
  I3D_driver->Switch(look == FILTERED);
  I3D_driver->Draw(vertices, count / 3, I3D_FMT_SCREEN_TEX, I3D_TRIS, texture, I3D_MODE_PLAIN);
  count = 0;
}

u32 GAM_HUD_Colour(u32 rgb, float alpha) {
  return (rgb & 0xFFFFFF) | static_cast<u32>(std::clamp(alpha, 0.0f, 255.0f)) << 24;
}

void GAM_HUD_DrawBlack(float alpha) {
  const float width = GetWidth(), height = GetHeight();
  // The temporary is destroyed at the end of this statement, and that draws it.
  c_HUD_Quads(0, 1, 1).Add({-1, -1, width + 1, height + 1}, {}, GAM_HUD_Colour(0, alpha * 255));
}
