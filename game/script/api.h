// What scripts of the game may use: its functions and its records.
#pragma once

#include "base/types.h"

struct s_SCR_Row;

const s_SCR_Row* GAM_SCR_GetRows(u32* count);
// Makes both known to the script compiler, and the functions to the scripts that are loaded.
void GAM_SCR_DeclareApi();
