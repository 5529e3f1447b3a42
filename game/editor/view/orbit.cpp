/*
 * Swings the camera around a fixed centre while Alt and the second mouse button are held. The
 * first frame of a drag chooses the centre, and later frames turn position, direction and up about
 * it by the mouse movement. The result goes both to the caller's camera and to the free camera.
 */
#include "game/editor/view/orbit.h"

#include <cmath>

#include "engine/core/messages.h"
#include "engine/input/input.h"
#include "engine/render/i3d_driver.h"
#include "game/characters/camera/camera.h"
#include "game/core/module.h"
#include "game/editor/selection/selection_properties.h"
#include "game/scene/level_bitmap.h"

// Rodrigues' rotation: the part of v along the axis stays and the rest turns. About (0, 0, 1) by a
// quarter turn, (1, 0, 0) becomes (0, 1, 0).
c_Vector3 ED_TurnedAbout(c_Vector3 axis, float angle, c_Vector3 v) {
  const float c = std::cos(angle), s = std::sin(angle);
  return v * c + axis.Cross(v) * s + axis * (axis.Dot(v) * (1 - c));
}

bool ED_OrbitView(I3D_CameraProp* out) {
  constexpr float TURN = 0.01f;  // radians for a pixel
  // Static, because the centre chosen at the start must hold for the whole drag.
  static c_Vector3 centre;
  const s_INP_MouseState* mouse = INP_GetMouseState();
  if (!mouse->hold2 || !INP_GetKey(KEY_LALT) || GAM_level_bitmap.shown) {
    if (!mouse->hold) GAM_CUR_Release();
    return false;
  }
  I3D_CameraProp& camera = *out;
  I3D_driver->GetCamera(&camera);
  if (mouse->click2 || INP_GetKeyJustPressed(KEY_LALT)) {
    GAM_CUR_Capture(true);
    // With nothing under the middle of the screen, the centre lies 50 units ahead.
    if (!ED_selection.PickScreenPoint(GAM_screen_width / 2, GAM_screen_height / 2, &centre, nullptr, 0))
      centre = camera.pos + camera.dir * 50;
  }
  OSI_Set("ORBIT - (%.2f, %.2f, %.2f)", centre.x, centre.y, centre.z);

  const c_Vector3 right = camera.dir.Cross(camera.up);
  const float lift = static_cast<float>(mouse->dy) * TURN, turn = static_cast<float>(mouse->dx) * TURN;
  // Lifts about the camera's right first, then turns about the world's z axis, which keeps the
  // horizon level.
  const auto rotate = [&](c_Vector3 v) { return ED_TurnedAbout({0, 0, 1}, turn, ED_TurnedAbout(right, lift, v)); };
  camera.pos = centre + rotate(camera.pos - centre);
  camera.dir = rotate(camera.dir);
  camera.up = rotate(camera.up);
  camera.dir.Normalize();
  camera.up.Normalize();
  // Without this the free camera would keep its old place and direction when the drag ends.
  GAM_free_camera.position = camera.pos;
  GAM_FreeCam_LookAlong(camera.dir);
  return true;
}
