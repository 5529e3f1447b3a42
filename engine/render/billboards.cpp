/*
 * Gathers squares that face the camera as world-space triangles and hands them to the driver in
 * batches. Add and AddAbove both go through Use, which draws the waiting batch as soon as texture
 * or mode changes, so squares keep the order in which they were added. The caller must finish with
 * Draw, or the last batch is never shown.
 */
#include "engine/render/billboards.h"

#include <algorithm>
#include <cmath>

#include "engine/render/fading.h"
#include "engine/render/scene_draw.h"

c_Billboards::c_Billboards() {
  const I3D_CameraProp& camera = *REN_Get_REN_camera();
  right = camera.dir.Cross(camera.up);
  right.Normalize();
  up = right.Cross(camera.dir);
  up.Normalize();
}

void c_Billboards::Use(I3D_TEX t, u32 how) {
  if (t != texture || how != mode) Draw();
  texture = t;
  mode = how;
}

void c_Billboards::Add(const c_Vector3& pos, float size, float turn, u32 argb, I3D_TEX t, u32 how) {
  Use(t, how);
  const float c = std::cos(turn) * size * 0.5f, s = std::sin(turn) * size * 0.5f;
  const c_Vector3 a = right * c + up * s, b = up * c - right * s;
  const s_I3D_VtxWT corner[4] = {
      {pos - a + b, argb, 0, 0}, {pos + a + b, argb, 1, 0}, {pos + a - b, argb, 1, 1}, {pos - a - b, argb, 0, 1}};
  for (int i : {0, 1, 2, 0, 2, 3}) vertices.push_back(corner[i]);
}

void c_Billboards::AddAbove(float ground, const c_Vector3& pos, float size, float turn, u32 argb, I3D_TEX t, u32 how) {
  // Half the diagonal of a square is about 0.71 of its size, so above 0.75 no turn can reach the
  // ground and two triangles are enough.
  if (pos.z - size * 0.75f > ground) return Add(pos, size, turn, argb, t, how);
  Use(t, how);
  constexpr u32 CELLS = 4;
  constexpr float SOFT = 0.3f;  // of its size
  const float c = std::cos(turn) * size, s = std::sin(turn) * size;
  // Here b points down, as v grows downwards, and both axes have full length because the grid runs
  // from -0.5 to 0.5.
  const c_Vector3 a = right * c + up * s, b = right * s - up * c;
  s_I3D_VtxWT grid[CELLS + 1][CELLS + 1];
  for (u32 y = 0; y <= CELLS; y++)
    for (u32 x = 0; x <= CELLS; x++) {
      const float u = static_cast<float>(x) / CELLS, v = static_cast<float>(y) / CELLS;
      const c_Vector3 at = pos + a * (u - 0.5f) + b * (v - 0.5f);
      // With size 1, a corner 0.15 above the ground keeps half its alpha; at or below the ground
      // it keeps none.
      const float share = std::clamp((at.z - ground) / (size * SOFT), 0.0f, 1.0f);
      grid[y][x] = {at, I3D_Faded(argb, share), u, v};
    }
  for (u32 y = 0; y < CELLS; y++)
    for (u32 x = 0; x < CELLS; x++) {
      const s_I3D_VtxWT* const corner[4] = {&grid[y][x], &grid[y][x + 1], &grid[y + 1][x + 1], &grid[y + 1][x]};
      if (std::ranges::all_of(corner, [](const s_I3D_VtxWT* k) { return !(k->argb >> 24); })) continue;
      for (int i : {0, 1, 2, 0, 2, 3}) vertices.push_back(*corner[i]);
    }
}

void c_Billboards::Draw() {
  if (I3D_driver && !vertices.empty())
    I3D_driver->Draw(vertices.data(), static_cast<u32>(vertices.size() / 3), I3D_FMT_WORLD_TEX, I3D_TRIS, texture,
                     mode);
  vertices.clear();
}
