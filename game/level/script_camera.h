// The camera that a script sets for one frame after the other.
#pragma once

#include "base/math.h"
#include "base/types.h"

struct c_GAM_ScriptCamera {
  u32 frames = 0;  // how long others keep out of its way; 3 when it was set just now
  u32 active = 0;
  c_Vector3 position, forward, up;
  float fov = 0;
  // Set together with the camera, each taken once by its reader.
  u32 told_fpv = 0, told_hud = 0, told_player = 0, told_controls = 0;

  void SetFromMatrix(const c_Matrix&, float fov);
};
extern c_GAM_ScriptCamera GAM_script_camera;
