// The camera that a script sets for one frame after the other.
#pragma once

#include "base/math.h"
#include "base/types.h"
#include "game/core/spans.h"

struct I3D_CameraProp;

struct c_GAM_ScriptCamera {
  u32 frames = 0;  // how long others keep out of its way; 3 when it was set just now
  u32 active = 0;
  c_Vector3 position, forward, up;
  float fov = 0;
  // Set together with the camera, each taken once by its reader.
  u32 told_fpv = 0, told_hud = 0, told_player = 0, told_controls = 0;

  void SetFromMatrix(const c_Matrix&, float fov);
};
extern GM_OfLevel<c_GAM_ScriptCamera> GAM_script_camera;

bool GAM_TakeScriptCamera(I3D_CameraProp* out);  // true: it is active, and `out` shows what it sees
bool GAM_TakeScriptCameraFrame();                // true in each of the frames that it was set for

// True once after the script camera was set.
bool GAM_TakeFpvChangedFlag();
bool GAM_TakeHudChangedFlag();
bool GAM_TakeViewChangedFlag();  // network player
bool GAM_TakeControlsChangedFlag();
