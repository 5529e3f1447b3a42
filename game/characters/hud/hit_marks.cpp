/*
 * Hits become marks with an angle and a lifetime, which grow fainter as their time runs out. Add
 * stores them, Tick counts them down and drops the spent ones, and Render turns each into two
 * triangles and draws them all in a single call.
 */
#include "game/characters/hud/hit_marks.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "game/characters/hud/quads.h"

void c_GM_hud_hitmarks::Add(const c_Vector3& dir, float damage, float heading) {
  // A hit that finds the list full is dropped; older marks are not replaced.
  if (marks.size() >= MARKS) return;
  // Damage up to 20 gives 0, 80 gives 0.5 and 140 or more gives 1, so a mark lasts 0.2 to 1.2
  // seconds at strength 0.5 to 1.
  const float heavy = std::clamp((damage - 20) / 120, 0.0f, 1.0f);
  const float length = heavy + 0.2f;
  marks.push_back({std::atan2(-dir.x, -dir.y) - heading, length, length, (heavy + 1) / 2});
}

void c_GM_hud_hitmarks::Tick(float dt) {
  std::erase_if(marks, [&](s_Mark& mark) { return (mark.time -= dt) <= 0; });
}

void c_GM_hud_hitmarks::Render(I3D_TEX texture, float opacity) const {
  if (marks.empty()) return;
  float x, y, width, height;
  I3D_driver->Viewport(&x, &y, &width, &height);
  const float across = std::min(width, height * 4 / 3);  // wider pictures do not stretch the marks
  std::vector<s_I3D_VtxS> vertices;
  for (const s_Mark& mark : marks) {
    const u32 argb = GAM_HUD_Colour(HUD_WHITE, mark.strength * Ratio(mark.time, mark.length, 0) * opacity * 255);
    const float c = std::cos(PI - mark.angle), s = std::sin(PI - mark.angle);
    const auto corner = [&](float u, float v) {
      const float cx = (u - 0.5f) * 0.25f, cy = v * 0.25f;
      const float turned_x = cx * c + cy * s, turned_y = cy * c - cx * s;
      vertices.push_back({turned_x * across + width / 2 + x, turned_y * width + height / 2 + y, 0, 1, argb, u, v});
    };
    corner(0, 0);
    corner(1, 0);
    corner(0, 1);
    corner(1, 0);
    corner(1, 1);
    corner(0, 1);
  }
  I3D_driver->Switch(true);
  I3D_driver->Draw(vertices.data(), static_cast<u32>(vertices.size() / 3), I3D_FMT_SCREEN_TEX, I3D_TRIS, texture,
                   I3D_MODE_PLAIN);
}
