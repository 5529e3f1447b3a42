// What is made of the scene tree when a game starts, and undone when it ends: static bounds, collision trees, spheres
// that dim the view, physics constraints.
#pragma once

#include <vector>

#include "base/math.h"
#include "base/types.h"
#include "engine/physics/level_faces.h"

struct s_COM_EffSph;
struct s_NOD;

void GAM_PREP_OptimizeHierarchy();
void GAM_PREP_BuildCollisionTree1();
void GAM_PREP_BuildCollisionTree2(e_COL_Files files);
void GAM_PREP_InitEffectSpheres();
void GAM_PREP_CollectEffectSpheres(s_NOD*, std::vector<s_COM_EffSph>* out);
void GAM_PREP_AddConstraints(s_NOD*);
void GAM_PREP_ClearMarks(s_NOD*);
void GAM_PREP_Release();

// Lists the spheres of level and vegetation on the segment; the list holds until the next call.
void** GAM_GetEffectSpheres(const c_Vector3* from, const c_Vector3* to, u32* count);
s_NOD* GAM_NOD_FindPhysicsObject(s_NOD*);  // the first below that has a body
