// Barriers: fences, sills and walls that characters climb over with an animation.
#pragma once

#include "base/box.h"
#include "base/math.h"
#include "base/types.h"

struct s_NOD;

struct s_BARANIM_Point {
  u32 type = 0;                          // animation for crossing from this side
  c_Vector3 pos{0, 0, 0}, dir{0, 0, 0};  // a line pos .. pos + dir; both lines run the same way
};

struct c_BARANIM {
  u32 id = 0;  // the same on all machines
  s_NOD* nod = nullptr;
  s_BARANIM_Point point[2];
  c_Vector3 dir{0, 0, 0};  // unit, from point 1 to point 0
};

void COM_BARANIM_Tree_Create(s_NOD* root);
void COM_BARANIM_Tree_Release();
// The nearest line within the sphere that is crossed along `dir` (dot product above `tol`); `target` = nearest place on
// it.
c_BARANIM* COM_BARANIM_Get(const s_sphere*, int* point, c_Vector3* target, const c_Vector3* dir, float tol);
c_BARANIM* COM_BARANIM_Get(const s_sphere*, u32 id);
