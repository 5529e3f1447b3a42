// Wedges around the screen's centre that point to where hits came from.
#pragma once

#include <vector>

#include "base/math.h"
#include "base/types.h"
#include "engine/render/i3d_driver.h"

class c_GM_hud_hitmarks {
 public:
  static constexpr u32 MARKS = 16;
  struct s_Mark {
    float angle = 0;  // against the view's heading
    float time = 0, length = 0;
    float strength = 0;
  };
  std::vector<s_Mark> marks;

  void Add(const c_Vector3& dir, float damage, float heading);  // the way that the hit took
  void Tick(float dt);
  void Render(I3D_TEX texture, float opacity) const;
};
