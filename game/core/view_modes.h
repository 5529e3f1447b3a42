// How the game is viewed, and who is told when the view jumps.
#pragma once

#include "base/types.h"

class c_SNDEXT_SectorPtr;
struct I3D_CameraProp;

enum e_GAM_ViewMode : i32 {
  GAM_VIEW_FREE = 0,
  GAM_VIEW_FIXED = 1,
  GAM_VIEW_THIRD_PERSON = 2,
  GAM_VIEW_FIRST_PERSON = 3,
  GAM_VIEW_SPECTATOR = 4,
  GAM_VIEW_NONE = 5,  // the free camera takes over
};

class c_GAM_options {
 public:
  i32 SetViewMode(i32 mode);  // 2 when it changed, else the mode
  i32 GetViewMode() const { return view_mode; }
  i32 ToggleFlag() { return free_camera_collides = !free_camera_collides; }
  i32 GetFlag() const { return free_camera_collides; }
  void SetValue(i32 value) { player_view = value; }
  i32 GetValue() const { return player_view; }

  void UpdateListener(const I3D_CameraProp& camera);
  void Reset();  // at a level's release
  void ReleaseWalker();

  i32 view_mode = GAM_VIEW_FREE;
  i32 free_camera_collides = 0;
  i32 player_view = 0;           // 0: first person shows the free camera
  float spectator_pitch = 0.3f;  // 0.1 to 1.5
  float spectator_yaw = 0;       // added to the watched character's heading
  float spectator_hold = 0;      // seconds until a dead player may watch others
  u32 spectator_target = 0;      // player id
  u32 own_player = 0;            // player id of the local player while he has a character
  u32 teleport_frames = 0;       // frames in which the sectors are told that the camera jumped
  bool pause = false;            // game time stands still
  bool first_person = false;     // this frame shows a character's own eyes
  float hands_offset = 0;        // height of the first-person hands near a water surface
  u32 listener_teleport_frames = 0;
  c_SNDEXT_SectorPtr* listener = nullptr;
};
extern c_GAM_options GAM_options;

void GAM_Camera_Teleported();
