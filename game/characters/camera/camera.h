// The camera of each frame: the player's eyes, a view from behind, a flight, a script's.
#pragma once

#include "base/math.h"
#include "base/types.h"
#include "engine/render/i3d_driver.h"
#include "game/core/spans.h"

struct s_GAM_FreeCamera {
  c_Vector3 position;
  float yaw = 0, pitch = 0;
  float speed = 8;      // metres per second
  float lock_time = 0;  // seconds without input
};
extern s_GAM_FreeCamera GAM_free_camera;
extern I3D_CameraProp GAM_last_camera;
extern bool GAM_script_camera_used;  // this frame's view came from the script camera
extern bool GAM_cursor_free;         // the free camera leaves the cursor alone

struct s_GAM_SceneVisibility {  // factors that scripts set
  float far_clip = 1, fog_start = 1, fog_end = 1;
};
extern GM_OfLevel<s_GAM_SceneVisibility, GM_SavedIn<SAV_VISIBILITY>> GAM_scene_visibility;

// How the editor looks at its scene. Each answers whether it has set the camera of this frame.
struct s_GAM_EditorView {
  bool (*orbit)(I3D_CameraProp*) = nullptr;
  bool (*follow_path)(I3D_CameraProp*) = nullptr;
};
extern s_GAM_EditorView GAM_editor_view;

void GAM_Camera_Update(float dt);
// A picture is painted before the game takes over what the mouse did. Between these two the player looks where this
// frame is about to turn him, so that the view answers a frame earlier.
void GAM_Camera_TurnAhead();
void GAM_Camera_TurnBack();
void GAM_FreeCam_LookAlong(const c_Vector3& dir);  // yaw and pitch of that direction

enum e_GAM_FreeCamStep : u32 { FREECAM_FORWARD, FREECAM_BACK, FREECAM_LEFT, FREECAM_RIGHT, FREECAM_UP, FREECAM_DOWN };
void GAM_FreeCam_Step(u32 direction, c_Vector3* way);  // adds the way of this frame
void GAM_FreeCam_DoTick();
void GAM_LevelBitmapCam_Update(I3D_CameraProp* camera, float dt);

void GAM_CUR_Capture(bool hide);
void GAM_CUR_Release();
