// The view from behind a character, also of those that a spectator watches.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_GM_player;
struct I3D_CameraProp;
struct s_NOD;

extern bool GAM_camera_snap;  // the next frame jumps to its place instead of gliding there

struct s_GAM_3pvPlace {
  c_Vector3 camera, look;
  float rate = 5;  // of gliding, per second
  bool by_vehicle = false;
  s_NOD* vehicle = nullptr;  // does not hide its own camera
};
// `distance` behind the character, 0 = 2 m.
void GAM_Camera_3pv(c_GM_player* player, const c_Matrix& rotation, float distance, s_GAM_3pvPlace* out);
void GAM_Camera_SeeFallen(c_GM_player* player);  // turns the spectator to the side with the most room
void GAM_Camera_ThirdPerson(c_GM_player* player, float yaw, float pitch, float dt, I3D_CameraProp* camera);

// The id to watch next; step 0 keeps the present one while it exists. With `same_side` only players of `side`.
u32 GAM_Spectator_NextTarget(u32 current, i32 step, bool same_side, u32 side);

void GAM_Camera_UnderwaterSound(const void* water, float dt);  // null = not under water
float GAM_GetUnderwaterFade();                                 // 0 to 1, for sounds
