// What scripts of the game may use: its functions and its records.
#pragma once

#include "engine/script/script.h"

const s_SCR_Row* GAM_SCR_GetRows(u32* count);
// Makes both known to the script compiler.
void GAM_SCR_DeclareApi();
void GAM_SCR_BindApi(u32 script);  // it may call all of them
