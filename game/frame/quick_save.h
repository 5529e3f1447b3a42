// Keys that a frame reads before anything moves: quick save and load, menus, console, profiler.
#pragma once

#include "base/types.h"

struct s_GM_SaveTimer {  // runs from the request to the writing of a save
  float left = 0;        // seconds, 0 = idle
  int quick = 0;         // a quick save, not a mission's
};
extern s_GM_SaveTimer GM_save_timer;

void GAM_QuickSaveKeys(float dt);
void GAM_DebugKeys();
