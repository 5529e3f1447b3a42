// Keys that a frame reads before anything moves: quick save and load, menus, console, profiler.
#pragma once

#include "base/types.h"

void GAM_QuickSaveKeys(float dt);
u32 GAM_WhyNoQuickSave();  // a text; 0: it can be saved
void GAM_QuickSave();      // in a moment
void GAM_DebugKeys();
