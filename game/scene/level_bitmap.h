// The map view: the level from above, as its picture is made.
#pragma once

#include "base/box.h"
#include "engine/render/i3d_driver.h"

struct s_GAM_LevelBitmap {
  bool shown = false;
  bool fog_switched = false;  // the fog was on and has to come back
  I3D_TEX overlay = 0;
  float north = 0;
  s_bound bounds;       // of the scene
  c_Vector3 pan;        // from their middle
  I3D_CameraProp view;  // that one comes back to
};
extern s_GAM_LevelBitmap GAM_level_bitmap;

float GAM_GetNorthAngle();  // radians in [0, 2 pi); 0 without a north marker
