// Blood marks are made near the camera only, and not too often.
#pragma once

struct c_Vector3;

bool GAM_BLOOD_CanAdd(const c_Vector3& position);  // true: a mark may be made now
