// Camera paths (".anm").
#pragma once

#include "base/math.h"

struct I3D_CameraProp;

struct c_CAM_Anim {
  void Render();
  int NearestPathPoint(const c_Vector3& position, c_Vector3* out) const;
};
int CAM_GetViewCamera(I3D_CameraProp* out);  // 1: the view follows the path that is being edited
c_CAM_Anim* CAM_ANM_Load(const char* path);  // null = missing or damaged
void CAM_ANM_Free(c_CAM_Anim*);
