// The view turns around a point of the scene while Alt and the second button are held.
#pragma once

#include "base/math.h"

struct I3D_CameraProp;

bool ED_OrbitView(I3D_CameraProp* out);                              // false = it does not
c_Vector3 ED_TurnedAbout(c_Vector3 axis, float angle, c_Vector3 v);  // the axis has length 1
