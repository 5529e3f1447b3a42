// Picking, moving and turning cameras and their targets in the 3D view.
#include <cfloat>

#include "engine/core/messages.h"
#include "engine/desktop/choosers.h"
#include "engine/desktop/loop.h"
#include "engine/physics/geometry.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/spanned_width.h"
#include "game/characters/camera/camera.h"
#include "game/core/module.h"
#include "game/editor/view/orbit.h"
#include "game/editor_tools/camera_editor/editor.h"

namespace {

// What one unit of the mouse does at speed 1.
constexpr float MOVE_METRES = 0.001f, TURN_RADIANS = 0.0001f;
constexpr float TURN_ALL_RADIANS = 0.01f;  // at any speed
// These fit what is drawn: the camera's shape reaches one unit ahead of its tip, and the target's
// ball has a radius of 0.1.
constexpr float CAMERA_PICK_RADIUS = 1, TARGET_PICK_RADIUS = 0.1f;
constexpr float LOOK_DISTANCE = 2;

c_Vector3 Unit(c_Vector3 v) {
  v.Normalize();
  return v;
}

// Turns mouse movement into a world offset along the view's right and up. Shift keeps only x, Ctrl
// only y and both together only z; with neither, x and y change and the height stays.
c_Vector3 DragOffset(const s_CAM_TickInput& input) {
  I3D_CameraProp view;
  I3D_driver->GetCamera(&view);
  // Screen y grows downwards, hence the minus. At speed 100 one unit of the mouse is 0.1, so a dx
  // of 5 moves by 0.5.
  const float scale = CAM_editor.mouse_speed * MOVE_METRES, right = input.dx * scale, up = -input.dy * scale;
  const c_Vector3 offset = Unit(view.dir.Cross(view.up)) * right + view.up * up;
  if (input.modifiers == (CAM_SHIFT | CAM_CTRL)) return {0, 0, up};
  return {input.modifiers & CAM_CTRL ? 0 : offset.x, input.modifiers & CAM_SHIFT ? 0 : offset.y, 0};
}

// Moves the key of the edited set at exactly this frame, and returns false if there is none.
bool MoveKeyBy(c_CAM_Anim& anim, i32 frame, const c_Vector3& offset) {
  if (anim.edit_set == CAM_SET_CAMERA) {
    s_CAM_PosKey key;
    if (anim.GetPosKey(frame, &key) != CAM_DONE) return false;
    key.pos += offset;
    anim.SetPosKey(frame, key);
    return true;
  }
  s_CAM_TargetKey target;
  if (anim.GetTargetKey(frame, &target) != CAM_DONE) return false;
  target.pos += offset;
  anim.SetTargetKey(frame, target);
  return true;
}

// The key of the current frame and those of the selected marks.
void DragKeys(c_CAM_Anim& anim, const c_Vector3& offset) {
  const i32 frame = anim.current.frame;
  // The result is ignored because the current frame may well lie between keys. A selected mark
  // stands for a key, so a missing one is reported below.
  MoveKeyBy(anim, frame, offset);
  for (const i32 mark : CAM_GetSelectedMarks())
    if (mark != frame && !MoveKeyBy(anim, mark, offset)) MessageBox(CAM_editor.window, "e?", "", MB_OK);
  s_CAM_PosKey key;
  // Whichever of the two was dragged, the camera's key at this frame has to face the target again.
  // This relies on MouseMove having moved current_target already.
  if (anim.mode != CAM_MODE_TARGET || anim.GetPosKey(frame, &key) != CAM_DONE) return;
  key.LookAt(anim.current_target.pos);
  anim.SetPosKey(frame, key);
}

void Turn(s_CAM_PosKey* key, const c_Vector3& axis, float angle) {
  // Both vectors turn by the same angle about the same axis and so keep their angle to each other.
  // Unit stops rounding from changing their length over many ticks.
  key->dir = Unit(ED_TurnedAbout(axis, angle, key->dir));
  key->up = Unit(ED_TurnedAbout(axis, angle, key->up));
}

// Shift turns left and right, Ctrl up and down, neither rolls.
void TurnByMouse(s_CAM_PosKey* key, u32 modifiers, float angle) {
  if (modifiers & CAM_SHIFT) Turn(key, Unit(key->up), angle);
  if (!modifiers) Turn(key, Unit(key->dir), -angle);
  // With both keys held, this axis comes from the direction that Shift has just turned.
  if (modifiers & CAM_CTRL) Turn(key, Unit(key->dir.Cross(key->up)), angle);
}

c_Vector3 CursorDirection(const I3D_CameraProp& view) {
  POINT cursor;
  GetCursorPos(&cursor);
  ScreenToClient(I3D_driver->MainWindow(), &cursor);
  // tan(fov / 2) is half the view's width at distance 1, so this is the width of one pixel there.
  // With a fov of 90 degrees over 800 pixels it is 1 / 400; a cursor 200 pixels right of the
  // middle gives 0.5.
  const float scale = std::tan(view.fov / 2) / (I3D_SpannedWidth(GAM_screen_width, GAM_screen_height) / 2);
  const float right = (cursor.x - GAM_screen_width / 2) * scale;
  const float down = (cursor.y - GAM_screen_height / 2) * scale;
  return Unit(view.dir.Cross(view.up) * right + view.dir - view.up * down);
}

void MouseMove(c_CAM_Anim& anim, const s_CAM_TickInput& input) {
  if (!input.button) return;
  const bool of_camera = anim.edit_set == CAM_SET_CAMERA;
  c_Vector3& moved = of_camera ? anim.current.pos : anim.current_target.pos;
  // Keys are stored relative to the base, so moving the base carries the whole track along without
  // touching a key.
  c_Vector3& base = of_camera ? anim.base.pos : anim.target_base.pos;
  const c_Vector3 offset = DragOffset(input);
  // The current placement moves in both modes, so the view shows the drag at once, even between
  // keys.
  moved += offset;
  if (input.animate)
    DragKeys(anim, offset);
  else
    base += offset;
  if (anim.mode == CAM_MODE_TARGET) anim.current.LookAt(anim.current_target.pos);
}

void MouseRotate(c_CAM_Anim& anim, const s_CAM_TickInput& input) {
  if (anim.edit_set != CAM_SET_CAMERA || !input.button || !input.animate) return;
  const float angle = input.dx * CAM_editor.mouse_speed * TURN_RADIANS;
  // The target fixes the direction, so only the roll about it is left to the mouse.
  const u32 modifiers = anim.mode == CAM_MODE_TARGET ? 0 : input.modifiers;
  TurnByMouse(&anim.current, modifiers, angle);
  anim.current.ease = 1;
  s_CAM_PosKey key;
  // Between keys only the current placement turns; a key added afterwards from the current
  // placement takes it over.
  if (anim.GetPosKey(anim.current.frame, &key) != CAM_DONE) return;
  TurnByMouse(&key, modifiers, angle);
  anim.SetPosKey(key.frame, key);
}

void MouseRotateAll(c_CAM_Anim& anim, const s_CAM_TickInput& input) {
  if (anim.edit_set != CAM_SET_CAMERA || !input.button) return;
  constexpr c_Vector3 UP{0, 0, 1};
  const float angle = -input.dx * TURN_ALL_RADIANS;
  // Taken once before the loop, since each turned key would otherwise shift the centre for the
  // rest.
  const c_Vector3 centre = anim.GetKeysCenter();
  for (u32 i = 0; i < anim.pos_keys.size(); i++) {
    s_CAM_PosKey key = anim.Absolute(anim.pos_keys[i]);
    key.pos = ED_TurnedAbout(UP, angle, key.pos - centre) + centre;
    Turn(&key, UP, angle);
    anim.SetPosKey(key.frame, key);
    const c_Vector3 tangent = anim.GetPathTangent(i, CAM_SET_CAMERA);
    // A tangent is a direction, so it turns without the centre. Left alone, it would bend the path
    // the old way at the turned keys.
    anim.SetPathTangent(i, ED_TurnedAbout(UP, angle, tangent), CAM_SET_CAMERA);
  }
}

}  // namespace

void CAM_EditByMouse(c_CAM_Anim& anim, const s_CAM_TickInput& input) {
  // The mode is compared as a whole, so at most one of the three runs in a tick.
  if (input.edit_mode == CAM_EDIT_MOVE) MouseMove(anim, input);
  if (input.edit_mode == CAM_EDIT_ROTATE) MouseRotate(anim, input);
  if (input.edit_mode == CAM_EDIT_ROTATE_ALL) MouseRotateAll(anim, input);
}

bool CAM_Pick() {
  I3D_CameraProp view;
  I3D_driver->GetCamera(&view);
  const c_Vector3 direction = CursorDirection(view);
  float nearest = FLT_MAX;
  int picked = -1;
  e_CAM_KeySet picked_set = CAM_SET_CAMERA;
  const auto test = [&](int line, e_CAM_KeySet set, const s_sphere& sphere) {
    float distance;
    // The distance is compared only after a hit, as it has no value of its own before.
    if (CALC_InterLineSphere(&view.pos, &direction, &sphere, &distance) && distance < nearest) {
      nearest = distance;
      picked = line;
      picked_set = set;
    }
  };
  for (int line = 0; line < std::ssize(CAM_lines); line++)
    test(line, CAM_SET_CAMERA, {CAM_lines[line].anim->current.pos, CAMERA_PICK_RADIUS});
  nearest = FLT_MAX;  // targets go first: a new one lies on the edge of its camera's large ball
  // A hit here replaces the camera found above even if it is farther away: a camera at 5 loses to
  // a target at 8. Without a hit, the camera stays picked.
  for (int line = 0; line < std::ssize(CAM_lines); line++)
    if (const c_CAM_Anim& anim = *CAM_lines[line].anim; anim.mode == CAM_MODE_TARGET)
      test(line, CAM_SET_TARGET, {anim.current_target.pos, TARGET_PICK_RADIUS});
  if (picked < 0) return false;
  OSI_Set(picked_set == CAM_SET_CAMERA ? "Camera: %s" : "Target: %s", CAM_lines[picked].anim->name);
  CAM_SelectLine(picked, picked_set);
  return true;
}

void CAM_LookAtCamera(const c_CAM_Anim& anim) {
  // Taken before the free camera moves, as both its direction and its new position depend on it.
  // From the origin, a camera at (10, 0, 0) is viewed from (8, 0, 0).
  const c_Vector3 way = anim.current.pos - GAM_free_camera.position;
  GAM_FreeCam_LookAlong(way);
  GAM_free_camera.position = anim.current.pos - Unit(way) * LOOK_DISTANCE;
}
