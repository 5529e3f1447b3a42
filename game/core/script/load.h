// Loads compiled scripts and gives them the game's functions.
#pragma once

#include <string>

#include "engine/script/script.h"

void GAM_SCR_UseRows(const s_SCR_Row* rows, u32 count);  // what scripts of the game may call, for the whole run
void GAM_SCR_BindApi(u32 script);                        // it may call all of that

// name: path without extension; description: what error reports call it, may be null. 0 = not loaded.
u32 GAM_SCR_Load(const char* name, const char* description);
u32 GAM_SCR_LoadIfThere(const char* name, const char* description);  // for what may have none: says nothing then

// The path of one named as people name them: the level's own script, else the one of that name for all levels.
std::string GAM_SCR_FindOfLevel(std::string name);
