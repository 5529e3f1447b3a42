// Keys that a frame reads before anything moves: quick save and load, menus, console, profiler.
#pragma once

void GAM_QuickSaveKeys(float dt);
int GAM_CanQuickSave();
void GAM_QuickSave();  // in a moment
void GAM_DebugKeys();
