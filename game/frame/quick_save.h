// Keys that a frame reads before anything moves: quick save and load, menus, console, profiler.
#pragma once

void GAM_QuickSaveKeys(float dt);
void GAM_DebugKeys();
