// Doors: bodies that can only turn about their hinge or slide along their axis. Amount 0 = closed, 1 = open.
#pragma once

#include "engine/physics/shapes.h"

float COM_Tesmor_GetDoorsOpenState(s_NOD*);
bool COM_Tesmor_SetDoorsOpenState(s_NOD*, float amount);
bool COM_Tesmor_MakeDoorsClosed(s_NOD*);  // exact closed pose, no motion
bool COM_Tesmor_IsDoorMoved(s_NOD*);      // from where it was built in
// Unit and horizontal: where the handle moves as the door opens.
bool COM_Tesmor_GetDoorsOpenningDirection(s_NOD*, c_Vector3* dir);
// Corners of the leaf's floor area, widened by `margin`, at its lowest z.
bool COM_Tesmor_GetDoorsFloorProjection(s_NOD*, c_Vector3* out, u32 n, float margin);
// Without `other` the door's own hinge.
bool COM_Tesmor_Constraint_ChangeHingeFrictor(s_NOD*, s_NOD* other, float friction);
