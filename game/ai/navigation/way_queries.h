// Is there a way, how long is it, where does it go: asked of the dynamic array first, then of the static one.
// Ends that lie off the ground are moved onto it (way_ends.h). The body of `mover` (may be null) is not in its own way.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_GM_player;

// True when a move gets there on a way no longer than the limit; `length` may be null.
bool GM_AIGA_GetWayLength(const c_Vector3& from, const c_Vector3& to, float limit, float* length, c_GM_player* mover,
                          bool allow_static);
// The last place on the straight line to the spot to which there is a way. The spot may lie in a river, or up a bank.
bool GM_AIGA_FindNearestReachable(const c_Vector3& from, const c_Vector3& spot, c_GM_player* mover, c_Vector3* out);
// A way longer than the capacity is cut off. A limit up to 1 means: as far as makes sense.
bool GM_AIGA_FindWayPoints(const c_Vector3& from, const c_Vector3& to, c_Vector3* out, u32* count, u32 capacity,
                           c_GM_player* mover, bool allow_static, float limit);
// False: the way is not so long.
bool GM_AIGA_PointAlongWay(const c_Vector3* points, u32 count, float length, c_Vector3* out);
float GM_AIGA_RemainingWayLength(const c_Vector3& point, const c_Vector3* points, u32 count);
// The longest detour around movable things that is still worth walking.
float GM_AIGA_GetUsualBound(const c_Vector3& from, const c_Vector3& to);
