// Camera paths (".anm").
#pragma once

#include "base/math.h"
#include "base/types.h"

struct I3D_CameraProp;

struct s_CAM_AnmSample {
  c_Vector3 pos, dir, up;
  float fov = 0;
};

struct c_CAM_Anim {
  i32 startFrame = 0, endFrame = 100;
  float fps = 30;

  float GetLength() const;  // seconds
  void Render();
  int NearestPathPoint(const c_Vector3& position, c_Vector3* out) const;
};
int CAM_GetViewCamera(I3D_CameraProp* out);  // 1: the view follows the path that is being edited
c_CAM_Anim* CAM_ANM_Load(const char* path);  // null = missing or damaged
void CAM_ANM_Free(c_CAM_Anim*);
// 0 outside the animation: callers wrap the time into its length. `target` may be null.
int CAM_ANM_Eval(c_CAM_Anim*, float time, s_CAM_AnmSample* out, c_Vector3* target);
