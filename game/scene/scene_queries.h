// Questions about the whole scene.
#pragma once

#include <cfloat>

#include "base/box.h"
#include "base/types.h"

struct s_NOD;

constexpr s_bound ED_NO_BOX{FLT_MAX, -FLT_MAX, FLT_MAX, -FLT_MAX, FLT_MAX, -FLT_MAX};
void ED_BOX_Grow(s_bound*, c_Vector3 point);

// Of the models; without any, each minimum lies above its maximum.
void ED_ENT_GetSceneBBox(s_bound*, bool with_sky = true);
s_NOD* ED_ENT_FindNextOfKind(u32 start, u32 kind);  // node kind; from that entity on; null = none
// The corners in the world: round the lower face from the lowest corner, first along x, then the upper face likewise.
void ED_ENT_GetBoxCorners(const s_bound*, s_NOD*, c_Vector3 out[8]);
bool ED_NOD_GetOwnBox(const s_NOD*, s_bound* out);  // of its mesh, else of its hit faces; false = it has none
