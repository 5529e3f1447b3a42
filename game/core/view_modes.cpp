/*
 * Keeps the view's state and passes on camera jumps: COM_SPO_CameraTeleported is called at once,
 * while two frame counters carry the jump into later frames. UpdateListener counts down the one
 * for sound.
 */
#include "game/core/view_modes.h"

#include <algorithm>

#include "engine/render/i3d_driver.h"
#include "engine/render/sectors.h"
#include "engine/sound/players.h"
#include "engine/sound/sectors.h"

c_GAM_options GAM_options;

void GAM_Camera_Teleported() {
  COM_SPO_CameraTeleported();
  GAM_options.listener_teleport_frames = 2;
  // The larger count stays, so a jump right after a change of mode does not cut its 4 frames to 2.
  GAM_options.teleport_frames = std::max(GAM_options.teleport_frames, 2u);
}

i32 c_GAM_options::SetViewMode(i32 mode) {
  if (mode == view_mode) return mode;
  COM_SPO_CameraTeleported();
  listener_teleport_frames = 2;
  teleport_frames = 4;
  view_mode = mode;
  return 2;
}

void c_GAM_options::Reset() {
  // Has to come before the assignment below, which would overwrite the pointer while the walker is
  // still held.
  ReleaseWalker();
  const i32 collides = free_camera_collides;  // chosen once for all levels
  *this = {};
  free_camera_collides = collides;
  COM_SPO_CameraTeleported();
  listener_teleport_frames = 2;
  teleport_frames = 4;
}

void c_GAM_options::UpdateListener(const I3D_CameraProp& camera) {
  if (!listener) {
    // A new walker starts at the camera, so this call uses up no teleport frame.
    listener = SNDEXT_CreateSectorPtrWalker(&camera.pos);
  } else if (listener_teleport_frames > 0) {
    listener_teleport_frames--;
    listener->Teleport(camera.pos);
  } else {
    listener->Move(camera.pos);
  }
  COM_SndExt_SetPlayersListener(&camera.pos, &camera.dir, &camera.up, listener);
}

void c_GAM_options::ReleaseWalker() {
  if (listener) listener->Release();
  listener = nullptr;
}
