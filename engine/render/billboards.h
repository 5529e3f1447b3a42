// Camera-facing squares, gathered and drawn in few calls.
#pragma once

#include <vector>

#include "engine/render/i3d_driver.h"

class c_Billboards {
 public:
  c_Billboards();  // for the present camera
  void Add(const c_Vector3& pos, float size, float turn, u32 argb, I3D_TEX, u32 mode);
  // Fades towards a ground of that height instead of being cut off by it.
  void AddAbove(float ground, const c_Vector3& pos, float size, float turn, u32 argb, I3D_TEX, u32 mode);
  void Draw();  // what was added last is drawn last

 private:
  void Use(I3D_TEX, u32 mode);

  c_Vector3 right, up;
  std::vector<s_I3D_VtxWT> vertices;
  I3D_TEX texture = 0;
  u32 mode = I3D_MODE_PLAIN;
};
