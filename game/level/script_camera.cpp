#include "game/level/script_camera.h"

c_GAM_ScriptCamera GAM_script_camera;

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
