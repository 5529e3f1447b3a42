// Places given as spheres and oriented boxes.
#pragma once

#include <vector>

#include "base/box.h"

struct s_GM_area {
  std::vector<s_sphere> spheres;
  std::vector<c_BoxOriented> boxes;

  int IsInside(const c_Vector3& point) const;
  void Save() const;  // into the current save block
  void Load(const u8* data, u32* position);
};
