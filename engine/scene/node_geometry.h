// What is done with the geometry, placement and renderer objects of nodes: picking, hit faces, switches, static bounds.
#pragma once

#include "base/math.h"
#include "base/placement.h"
#include "base/types.h"

struct s_NOD;

// The placement takes position, angles and scale of the matrix.
void BES_POS_FillMoveFromMatrix(c_POS*, const c_Matrix*);
// The middle of the mesh's box in the world; without a mesh the node's origin.
void BES_compute_nod_center_point(s_NOD*, c_Vector3* out);

// True and the smallest t in 0..1 along `seg` when the line meets the node's hit faces, from either side.
bool BES_NOD_LineIntersectCfaces(s_NOD*, const c_Vector3* start, const c_Vector3* seg, float* t, c_Vector3* hit,
                                 c_Vector3* normal);
// Hit faces of nodes without mesh: a box of that size around the origin.
void BES_NOD_DUM_Fill_nod_cface(s_NOD*, float size);
void BES_NOD_LIG_Fill_nod_cface(s_NOD*);
void BES_NOD_LvlCamera_Fill_nod_cface(s_NOD*, float size);
void BES_NOD_Northstar_Fill_nod_cface(s_NOD*, float size);

// These change every renderer object below the node.
void BES_NOD_SetI3DobjFlags(s_NOD*, u32 flags);  // added to the present ones
void BES_NOD_SetObjsAlpha(s_NOD*, u32 alpha0to255);
void BES_UpdateSecList(s_NOD*);  // objects and lights are linked anew with the sectors that their boxes touch
void BES_Fill_FL_UNDERSECTOR(s_NOD*);

// World boxes of static subtrees, for culling; bracketed by game start and level release.
void BES_NOD_CreateStaticBounds(s_NOD* root);
void BES_NOD_ClearNoSenceStaticBounds(s_NOD* root);  // drops those that would not save anything
void BES_NOD_ClearAllStaticBounds(s_NOD* root);
