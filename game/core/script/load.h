// Loads compiled scripts and gives them the game's functions.
#pragma once

#include "base/types.h"

// name: path without extension; description: what error reports call it, may be null. 0 = not loaded.
u32 GAM_SCR_Load(const char* name, const char* description);
