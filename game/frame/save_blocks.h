// The blocks of saved games, in the order in which they are written and restored.
#pragma once

#include <cstdio>

#include "base/types.h"

int GAM_SAV_WriteBlocks(FILE*);  // 1 = all written
bool GAM_SAV_IsKnownBlock(u32 id);
// `position` stands behind the block's head; 0 = nobody knows the block.
int GAM_SAV_ReadBlock(u32 id, const u8* data, u32* position, u32 end);
