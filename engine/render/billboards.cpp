#include "engine/render/billboards.h"

#include <cmath>

#include "engine/render/scene_draw.h"

c_Billboards::c_Billboards() {
  const I3D_CameraProp& camera = *REN_Get_REN_camera();
  right = camera.dir.Cross(camera.up);
  right.Normalize();
  up = right.Cross(camera.dir);
  up.Normalize();
}

void c_Billboards::Add(const c_Vector3& pos, float size, float turn, u32 argb, I3D_TEX t, u32 how) {
  if (t != texture || how != mode) Draw();
  texture = t, mode = how;
  const float c = std::cos(turn) * size * 0.5f, s = std::sin(turn) * size * 0.5f;
  const c_Vector3 a = right * c + up * s, b = up * c - right * s;
  const s_I3D_VtxWT corner[4] = {
      {pos - a + b, argb, 0, 0}, {pos + a + b, argb, 1, 0}, {pos + a - b, argb, 1, 1}, {pos - a - b, argb, 0, 1}};
  for (int i : {0, 1, 2, 0, 2, 3}) vertices.push_back(corner[i]);
}

void c_Billboards::Draw() {
  if (I3D_driver && !vertices.empty())
    I3D_driver->Draw(vertices.data(), static_cast<u32>(vertices.size() / 3), I3D_FMT_WORLD_TEX, I3D_TRIS, texture, mode,
                     1, 1);
  vertices.clear();
}
