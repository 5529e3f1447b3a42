// The steps of one frame.
#pragma once

#include "base/types.h"

extern bool GAM_show_fps;

bool GAM_IsLevelLoading();  // nothing is drawn yet, or a saved game settles

void GAM_RegisterProfilerTree();
void GAM_LoadAhead();  // pictures, for what the next frames draw

void GAM_DebugKeys();  // those that count anywhere: menus, console, profiler
void GAM_FrameTime_Update();
void GAM_FrameTime_FpsMeter();
void GAM_Simulation_DoTick();
int GAM_PhysicsTickCallback(u32 event, void* data);  // in each round of the physics
void GAM_GameLogic_DoTick(float dt);
void GAM_Render_DoTick();

bool GAM_DoTick(bool active, int* unused);           // true drawn, false only simulated
bool GAM_DoTickMP(float* pause, float cpu_percent);  // a dedicated server's frame; false = end
