// Numbers, vectors, boxes and areas, the camera, and what a line hits.
#pragma once

#include "game/core/script/sc_records.h"

// A random whole number from 0 to 32767.
int SC_rand();
// A random number between -range and range.
float SC_frnd(float range);
// The square root.
float SC_sqrt(float x);
// What is left of x after taking y away as often as it goes.
float SC_fmod(float x, float y);
// x without its sign.
float SC_absr(float x);
// The sine of an angle in radians.
float SC_sin(float x);
// The cosine of an angle in radians.
float SC_cos(float x);
// The angle, in radians, whose tangent is y / x.
float SC_atan2(float y, float x);

// The distance from a point to the line between a and b.
float SC_GetLineDist(const c_Vector3* point, const c_Vector3* a, const c_Vector3* b);
// The distance from a point to the line between a and b on the map, without heights.
float SC_GetLineDistXY(const c_Vector3* point, const c_Vector3* a, const c_Vector3* b);
// The square of the distance between the lines a1 to a2 and b1 to b2.
float SC_GetLineSegLineSegDist2(const c_Vector3* a1, const c_Vector3* a2, const c_Vector3* b1, const c_Vector3* b2);
// 1 when the two places are nearer than that on the map.
int SC_IsNear2D(const c_Vector3* a, const c_Vector3* b, float distance);
// 1 when the two places are nearer than that.
int SC_IsNear3D(const c_Vector3* a, const c_Vector3* b, float distance);
// The distance between two places.
float SC_2VectorsDist(const c_Vector3* a, const c_Vector3* b);
// The length of a vector.
float SC_VectorLen(const c_Vector3* vector);
// The square of a vector's length, which is quicker.
float SC_VectorLen2(const c_Vector3* vector);
// Makes a vector's length 1.
void SC_VectorNormalize(c_Vector3* vector);
// Turns a vector by the four numbers of a quaternion.
void SC_Math_RotateVector(const c_Vector3* vector, const float* quaternion, c_Vector3* out);
// Makes the four numbers of a quaternion of three angles in radians.
void SC_Math_EulerToQuaternion(const c_Vector3* angles, float* quaternion);

// 1 when the point is in the box.
int SC_BoxOriented_ColPoint(const c_BoxOriented* box, const c_Vector3* point);
// 1 when the line goes through the box.
int SC_BoxOriented_ColLine(const c_BoxOriented* box, const c_Vector3* from, const c_Vector3* to);
// 1 when the sphere touches the box.
int SC_BoxOriented_ColSphere(const c_BoxOriented* box, const s_sphere* sphere);
// 1 when the point is in one of the area's spheres or boxes.
int SC_Area_IsPointInside(const s_SC_Area* area, const c_Vector3* point);

// Tells where the picture is seen from.
void SC_GetCameraPos(c_Vector3* out);
// 1 when the sphere is inside the picture.
int SC_SphereIsVisible(const s_sphere* sphere);
// Tells how far the camera sees.
float SC_GetVisibility();
// Tells what share of the usual angle the camera shows: 0.15 through binoculars.
float SC_GetPCZoom();
// Finds what a line hits first. `flags`: 1 not the level, 2 not water, 4 not bodies. 1: `hit` is 1 the level, 2 water,
// 3 a body. It goes through people.
int SC_TestCollisions(s_SC_TestCollisions* test);
