// Tells the sound system where each playing sound is and how loud.
#pragma once

#include "engine/sound/sounds.h"

bool GAM_SNDS_Callback(u32 query, void* source, uintptr_t kind, s_SNDS_CBOut* out);
