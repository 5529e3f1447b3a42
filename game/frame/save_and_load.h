// Saves the running game and goes on with a saved one.
#pragma once

#include "base/types.h"

// file null: the next free "Saves\save%d.k3g"; words: two numbers for the header, or null. 1 = saved.
int GAM_SAV_Save(const char* file, const u32 words[3]);
int GAM_SAV_Load(const char* file);
int GAM_SAV_LoadFresh(const char* file);  // after silencing what plays now
int GAM_SAV_IsLoading();                  // the restored game is settling
