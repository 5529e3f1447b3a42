// The steps of one frame.
#pragma once

extern int GAM_show_fps;

int GAM_IsLevelLoading();  // nothing is drawn yet, or a saved game settles

void GAM_RegisterProfilerTree();
void GAM_LoadAhead();  // pictures, for what the next frames draw

void GAM_FrameTime_Update();
void GAM_FrameTime_FpsMeter();
void GAM_Simulation_DoTick();
void GAM_GameLogic_DoTick(float dt);
void GAM_Render_DoTick();
