/*
 * Holds the view that a script sets and hands it to its readers. Setting it raises one flag for
 * each of four readers and starts a count of three frames; each reader then clears its own flag,
 * and taking a frame lowers the count.
 */
#include "game/level/script_camera.h"

#include <utility>

#include "engine/render/i3d_driver.h"

GM_OfLevel<c_GAM_ScriptCamera, GM_NotSaved<"set anew for each frame">> GAM_script_camera;

void c_GAM_ScriptCamera::SetFromMatrix(const c_Matrix& matrix, float new_fov) {
  frames = 3;
  active = true;
  new_to_fpv = true;
  new_to_hud = true;
  new_to_players = true;
  new_to_controls = true;
  const auto direction = [&](const c_Vector3& unit) {
    c_Vector3 d = GAM_MAT_TransformVector(unit, matrix);
    d.Normalize();
    return d;
  };
  position = matrix.Row(3);
  // The camera looks along the negative z axis of its matrix.
  forward = direction({0, 0, -1});
  up = direction({0, 1, 0});
  fov = new_fov;
}

bool GAM_TakeScriptCamera(I3D_CameraProp* out) {
  const c_GAM_ScriptCamera& camera = GAM_script_camera;
  if (!camera.active) return false;
  // Fills the other fields from the driver before the script's values replace four of them.
  I3D_driver->GetCamera(out);
  out->pos = camera.position;
  out->dir = camera.forward;
  out->up = camera.up;
  out->fov = camera.fov;
  return true;
}

bool GAM_TakeScriptCameraFrame() {
  // The count is unsigned, so it must not be lowered at 0. `active` stays as it is when the count
  // runs out.
  if (!GAM_script_camera.frames) return false;
  GAM_script_camera.frames--;
  return true;
}

bool GAM_TakeFpvChangedFlag() { return std::exchange(GAM_script_camera.new_to_fpv, false); }
bool GAM_TakeHudChangedFlag() { return std::exchange(GAM_script_camera.new_to_hud, false); }
bool GAM_TakeViewChangedFlag() { return std::exchange(GAM_script_camera.new_to_players, false); }
bool GAM_TakeControlsChangedFlag() { return std::exchange(GAM_script_camera.new_to_controls, false); }
