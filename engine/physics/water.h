// Water surfaces. A body of water is a surface with a depth; face normals point down, into the water.
#pragma once

#include "engine/physics/level_faces.h"

enum e_WAT_Value : u32 { WAT_FOG_START = 0, WAT_FOG_END = 1, WAT_DEPTH = 4 };  // places in a material's `water`

void WAT_Init();
void WAT_Release();

// Both give the faces whose box meets the sphere's or the line's box, lowest first.
u32 WAT_OCT_GetFaces(const s_sphere*, const c_cface** out, u32 cap);
u32 WAT_OCT_GetFacesLine(const c_Vector3* start, const c_Vector3* seg, const c_cface** out, u32 cap);
bool WAT_GetLineFirstCollision(const c_Vector3* start, const c_Vector3* seg, float* t, const c_cface** face);
// `cut` in and out: hits beyond it are dropped.
u32 WAT_GetMissileCollisions(const c_Vector3* start, const c_Vector3* seg, s_COM_COL_info_col*, u32 cap, float* cut,
                             u32 group);
