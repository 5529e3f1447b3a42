// The camera that a script sets for one frame after the other.
#pragma once

#include "base/math.h"
#include "base/types.h"
#include "game/core/spans.h"

struct I3D_CameraProp;

struct c_GAM_ScriptCamera {
  u32 frames = 0;  // how long others keep out of its way; 3 when it was set just now
  bool active = false;
  c_Vector3 position, forward, up;
  float fov = 0;
  // Set together with the camera; each reader clears its own.
  bool new_to_fpv = false, new_to_hud = false, new_to_players = false, new_to_controls = false;

  void SetFromMatrix(const c_Matrix&, float fov);
};
extern GM_OfLevel<c_GAM_ScriptCamera, GM_NotSaved<"set anew for each frame">> GAM_script_camera;

bool GAM_TakeScriptCamera(I3D_CameraProp* out);  // true: it is active, and `out` shows what it sees
bool GAM_TakeScriptCameraFrame();                // true in each of the frames that it was set for

// True once after the script camera was set.
bool GAM_TakeFpvChangedFlag();
bool GAM_TakeHudChangedFlag();
bool GAM_TakeViewChangedFlag();  // for the network's players
bool GAM_TakeControlsChangedFlag();
