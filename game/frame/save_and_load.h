// Saves the running game and goes on with a saved one.
#pragma once

#include "base/types.h"

// file null: the next free "Saves\save%d.k3g"; words: two numbers for the header, or null. True = saved.
bool GAM_SAV_Save(const char* file, const u32 words[3]);
bool GAM_SAV_Load(const char* file);
bool GAM_SAV_LoadFresh(const char* file);  // after silencing what plays now
bool GAM_SAV_IsLoading();                  // the restored game is settling
