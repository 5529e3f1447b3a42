// Numbers, vectors, boxes and areas, the camera, and what a line hits.
#pragma once

#include "game/core/script/sc_records.h"

int SC_rand();
float SC_frnd(float range);  // evenly between -range and range
float SC_sqrt(float x);
float SC_fmod(float x, float y);
float SC_absr(float x);
float SC_sin(float x);
float SC_cos(float x);
float SC_atan2(float y, float x);

// From a point to the part between a and b.
float SC_GetLineDist(const c_Vector3* point, const c_Vector3* a, const c_Vector3* b);
float SC_GetLineDistXY(const c_Vector3* point, const c_Vector3* a, const c_Vector3* b);
float SC_GetLineSegLineSegDist2(const c_Vector3* a1, const c_Vector3* a2, const c_Vector3* b1, const c_Vector3* b2);
int SC_IsNear2D(const c_Vector3* a, const c_Vector3* b, float distance);
int SC_IsNear3D(const c_Vector3* a, const c_Vector3* b, float distance);
float SC_2VectorsDist(const c_Vector3* a, const c_Vector3* b);
float SC_VectorLen(const c_Vector3* vector);
float SC_VectorLen2(const c_Vector3* vector);
void SC_VectorNormalize(c_Vector3* vector);
void SC_Math_RotateVector(const c_Vector3* vector, const float* quaternion, c_Vector3* out);
void SC_Math_EulerToQuaternion(const c_Vector3* angles, float* quaternion);

int SC_BoxOriented_ColPoint(const c_BoxOriented* box, const c_Vector3* point);
int SC_BoxOriented_ColLine(const c_BoxOriented* box, const c_Vector3* from, const c_Vector3* to);
int SC_BoxOriented_ColSphere(const c_BoxOriented* box, const s_sphere* sphere);
int SC_Area_IsPointInside(const s_SC_Area* area, const c_Vector3* point);

void SC_GetCameraPos(c_Vector3* out);
int SC_SphereIsVisible(const s_sphere* sphere);
float SC_GetVisibility();  // how far the camera sees
float SC_GetPCZoom();
int SC_TestCollisions(s_SC_TestCollisions* test);
