// The camera that scripts and cutscenes set, as its readers take it.
#pragma once

struct I3D_CameraProp;

int GAM_TakeScriptCamera(I3D_CameraProp* out);  // 1: it is active, and `out` shows what it sees
int GAM_TakeScriptCameraFrame();                // 1 in each of the frames that it was set for

// 1 once after the script camera was set.
int GAM_TakeFpvChangedFlag();
int GAM_TakeHudChangedFlag();
int GAM_TakeViewChangedFlag();  // network player
int GAM_TakeControlsChangedFlag();
