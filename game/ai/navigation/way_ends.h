// Where a way begins and ends for somebody who stands off the ground that the AI walks on: beside it, on a hill through
// which a flat area leads, in a ditch below it, under a bridge. Who is on a tower, a roof or in a trench stays there.
#pragma once

#include "base/math.h"

class c_GM_AiArray;

// An end moves onto the ground when that is near and nothing stands between. An array that is null has none.
bool GM_AIGA_PlaceStart(c_GM_AiArray* array, const c_Vector3& from);
bool GM_AIGA_PlaceEnd(c_GM_AiArray* array, c_Vector3* to);
// Both; the way to somebody far off the ground, in a river or on a tower, ends as near to him as one gets.
bool GM_AIGA_PlaceEnds(c_GM_AiArray* array, const c_Vector3& from, const c_Vector3& to);
// Searches between the two. False: there is no way, or he doesn't get onto it from where he stands.
bool GM_AIGA_FindWay(c_GM_AiArray* array, const c_Vector3& from, float bound);
// The walkable place nearest to the ground below somebody on a vehicle, which cuts its own place out.
bool GM_AIGA_FindPlaceBeside(const c_Vector3& above, c_Vector3* out);
