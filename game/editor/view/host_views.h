// Views that the host's editor menus switch.
#pragma once

extern bool GAM_camera_editor_open;

void GAM_CameraAnimation();
void GAM_SetUserCamera(int index);
void GAM_SwitchToLevelBitmap(bool overlay);  // the map view, on and off
void GAM_SwitchToAnimEditor();
void GAM_ResetCamera();
void ED_TakeSceneView();  // once after it was opened: the camera stands where it was saved
