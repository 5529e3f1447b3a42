// Making entities and changing where they stand.
#pragma once

#include "base/types.h"

// A new entity of that kind (e_ED_CreateEnt), ahead of the camera and selected; its index, 0 = it could not be made.
u32 ED_CreateEntity(u32 kind, u32 index, u32 extra);
void ED_ENT_PlaceAheadOfCamera(u32 index);
