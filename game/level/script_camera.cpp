#include "game/level/script_camera.h"

#include <utility>

#include "engine/render/i3d_driver.h"

GM_OfLevel<c_GAM_ScriptCamera> GAM_script_camera;

void c_GAM_ScriptCamera::SetFromMatrix(const c_Matrix& matrix, float new_fov) {
  frames = 3;
  active = told_fpv = told_hud = told_player = told_controls = 1;
  const auto direction = [&](const c_Vector3& unit) {
    c_Vector3 d = GAM_MAT_TransformVector(unit, matrix);
    d.Normalize();
    return d;
  };
  position = matrix.Row(3);
  forward = direction({0, 0, -1});
  up = direction({0, 1, 0});
  fov = new_fov;
}

bool GAM_TakeScriptCamera(I3D_CameraProp* out) {
  const c_GAM_ScriptCamera& camera = GAM_script_camera;
  if (!camera.active) return false;
  I3D_driver->GetCamera(out);
  out->pos = camera.position;
  out->dir = camera.forward;
  out->up = camera.up;
  out->fov = camera.fov;
  return true;
}

bool GAM_TakeScriptCameraFrame() {
  if (!GAM_script_camera.frames) return false;
  GAM_script_camera.frames--;
  return true;
}

static bool Take(u32* flag) { return std::exchange(*flag, 0) != 0; }

bool GAM_TakeFpvChangedFlag() { return Take(&GAM_script_camera.told_fpv); }
bool GAM_TakeHudChangedFlag() { return Take(&GAM_script_camera.told_hud); }
bool GAM_TakeViewChangedFlag() { return Take(&GAM_script_camera.told_player); }
bool GAM_TakeControlsChangedFlag() { return Take(&GAM_script_camera.told_controls); }
