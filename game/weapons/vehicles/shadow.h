// The shadow below a vehicle, projected onto the ground.
#pragma once

#include <vector>

#include "base/math.h"
#include "engine/render/i3d_driver.h"

struct s_TEXPROJ;

class c_GM_veh_shadow {
 public:
  c_GM_veh_shadow(s_NOD* vehicle, float reach);
  ~c_GM_veh_shadow();
  c_GM_veh_shadow(const c_GM_veh_shadow&) = delete;
  c_GM_veh_shadow& operator=(const c_GM_veh_shadow&) = delete;
  void Draw(I3D_TEX texture, float alpha);

 private:
  void Project(const c_Vector3& pos, const c_Vector3& direction);

  s_NOD* root;
  // Height of the projector above the vehicle and also its maximum projection distance.
  float reach;
  // Far from a real place, and a direction that the level one in Draw can't match, so the first
  // shadow within sight is projected.
  c_Vector3 last_pos{0, 0, 10000}, last_direction{0, 0, -1};
  s_TEXPROJ* projector;
  std::vector<s_I3D_VtxWT> vertices;
  // One for each vertex, in the same order.
  std::vector<float> texel_alpha;
  float last_alpha = 1000;
};
