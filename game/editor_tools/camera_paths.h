// Camera paths (".anm").
#pragma once

#include "base/math.h"

struct c_CAM_Anim {
  void Release();
  void Render();
  int NearestPathPoint(const c_Vector3& position, c_Vector3* out) const;
};
c_CAM_Anim* CAM_ANM_Load(const char* path);  // null = missing or damaged
