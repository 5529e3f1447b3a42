// The view turns around a point of the scene while Alt and the second button are held.
#pragma once

struct I3D_CameraProp;

bool ED_OrbitView(I3D_CameraProp* out);  // false = it does not
