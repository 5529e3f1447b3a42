// The blocks of saved games, in the order in which they are written and restored.
#pragma once

#include <cstdio>

#include "base/types.h"

struct s_SAV_Reader;

bool GAM_SAV_WriteBlocks(FILE*);  // true = all written
void GAM_SAV_BeginGameAnew();     // its values with blocks of their own: an older save may lack some
bool GAM_SAV_IsKnownBlock(u32 id);
bool GAM_SAV_ReadBlock(u32 id, const s_SAV_Reader& in);  // without its head; false = nobody knows the block
