// Camera animations in the editor's view: paths, keys, the camera, its target and what rides on it.
#include <algorithm>

#include "base/placement.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/scene_draw.h"
#include "game/editor/frame_calls.h"
#include "game/editor/view/grid.h"
#include "game/editor_tools/camera_editor/editor.h"

namespace {

// Draws animations as line strips with balls for keys and marks, and adds the camera's outline,
// its target and a sight line. CAM_ANM_EditorTick lets the mouse change the animation first and
// then draws between BeginOverlay and EndOverlay. DrawTrack samples each path frame by frame in
// world coordinates, so the world matrix has to be unset by then; the camera's shape sets its own
// matrix and clears it again. CAM_RenderPreviewObjects works apart from this and renders models at
// the current placement of the selected animations.
struct s_Colours {
  u32 key, path, figure;
};
constexpr s_Colours EDITED{0x88FFFFFF, 0xEEEE3333, 0x88FF8888}, OTHER{0x88AAAAAA, 0xEE3333EE, 0x888888EE};
// The top byte is the opacity, so a figure colour of 0x88FF8888 becomes 0xFFFF8888 once OPAQUE is
// or-ed in.
constexpr u32 SIGHT_LINE = 0xDDFFFFFF, OPAQUE = 0xFF000000;
constexpr float KEY_RADIUS = 0.1f, MARK_RADIUS = 0.04f, AXIS_LENGTH = 0.5f;
constexpr u32 KEY_DETAIL = 4, TARGET_DETAIL = 8;

void DrawSphere(const c_Vector3& centre, float radius, u32 detail, u32 colour) {
  const s_sphere sphere{centre, radius};
  COM_RenderSphere(&sphere, detail, nullptr, colour);
}

// `primitives` counts shapes, not points, and has to fit the type: n points make n - 1 lines of a
// strip but n / 2 separate lines.
void Draw(u32 type, size_t primitives, const std::vector<c_Vector3>& points, u32 colour) {
  std::vector<s_I3D_VtxW> vertices;
  vertices.reserve(points.size());
  for (const c_Vector3& point : points) vertices.push_back({point, colour});
  I3D_driver->Draw(vertices.data(), static_cast<u32>(primitives), I3D_FMT_WORLD, type, 0, I3D_MODE_PLAIN);
}

// `point_at` answers for a frame between two absolute keys.
template <class t_Key, class t_PointAt>
void DrawTrack(const c_CAM_Anim& anim, const std::vector<t_Key>& keys, const s_CAM_TickInput& input,
               const s_Colours& colours, const std::vector<i32>& marks, t_PointAt point_at) {
  std::vector<c_Vector3> strip;
  for (size_t i = 0; i < keys.size(); i++) {
    // Stored keys are relative to the animation's base, so they are made absolute before anything
    // is compared or drawn.
    const t_Key key = anim.Absolute(keys[i]);
    if (input.draw_keys && key.frame >= anim.start_frame && key.frame <= anim.end_frame)
      DrawSphere(key.pos, KEY_RADIUS, KEY_DETAIL, colours.key);
    if (!input.draw_paths) continue;
    if (i + 1 == keys.size()) {
      strip.push_back(key.pos);
      break;
    }
    const t_Key next = anim.Absolute(keys[i + 1]);
    // The next key's frame is left out because the next round begins with it. Keys at 0, 10 and
    // 20, all in range, give frames 0 to 9, 10 to 19 and then the last key: 21 points, 20 lines.
    for (i32 frame = std::max(key.frame, anim.start_frame); frame < next.frame && frame <= anim.end_frame; frame++) {
      strip.push_back(point_at(key, next, frame));
      if (std::ranges::count(marks, frame)) DrawSphere(strip.back(), MARK_RADIUS, KEY_DETAIL, colours.key);
    }
  }
  if (strip.size() > 1) Draw(I3D_LINESTRIP, strip.size() - 1, strip, colours.path);
}

void CAM_DrawCameraShape(float size, const s_CAM_PosKey& key, u32 colour) {
  c_Matrix world;
  key.GetMatrix(&world, true);
  I3D_driver->SetWorld(&world);
  I3D_driver->Switch(true);
  // The pyramid has its tip at the camera and opens along the local Y axis. With size 1 and a fov
  // of 1.57, h is tan(0.39), about 0.41.
  const float h = size * std::tan(key.fov / 4);
  const c_Vector3 apex, a{-h, size, -h}, b{h, size, -h}, c{h, size, h}, d{-h, size, h};
  // The first base corner comes again at the end, as a fan needs it to close the fourth side.
  Draw(I3D_FAN, 4, {apex, d, c, b, a, d}, colour);
  Draw(I3D_TRIS, 2, {a, c, b, a, d, c}, colour);
  Draw(I3D_LINES, 8, {apex, a, apex, b, apex, c, apex, d, a, b, b, c, c, d, d, a}, colour | OPAQUE);
  for (int axis = 0; axis < 3; axis++) {
    c_Vector3 tip;
    tip[axis] = AXIS_LENGTH;
    Draw(I3D_LINES, 1, {apex, tip}, ED_AXIS_COLOURS[axis]);
  }
  I3D_driver->SetWorld(nullptr);
}

}  // namespace

void CAM_ANM_EditorTick(c_CAM_Anim& anim, const s_CAM_TickInput& input, int line) {
  // Copied before the mouse's edit, so the shape stands where the camera was before this tick,
  // while paths and sight line show the edited state.
  const s_CAM_PosKey shown = anim.current;
  CAM_EditByMouse(anim, input);

  const bool edits_camera = input.is_current && anim.edit_set == CAM_SET_CAMERA;
  const s_Colours& camera = edits_camera ? EDITED : OTHER;
  const s_Colours& target = input.is_current && !edits_camera ? EDITED : OTHER;
  I3D_driver->BeginOverlay();
  I3D_driver->SetWorld(nullptr);
  // The marks belong to the frame bar of the listed current animation, so one drawn with line -1
  // gets none.
  DrawTrack(anim, anim.pos_keys, input, camera, edits_camera && line >= 0 ? CAM_GetSelectedMarks() : std::vector<i32>(),
            [&](const auto&, const auto&, i32 frame) { return anim.GetPosAtFrame(frame).pos; });
  if (anim.mode == CAM_MODE_TARGET) {
    DrawTrack(anim, anim.target_keys, input, target, {},
              [&](const auto& a, const auto& b, i32 frame) { return anim.InterpolateTarget(a, b, frame).pos; });
    DrawSphere(anim.current_target.pos, KEY_RADIUS, TARGET_DETAIL, target.figure);
    Draw(I3D_LINES, 1, {anim.current.pos, anim.current_target.pos}, SIGHT_LINE);
  }
  I3D_CameraProp view;
  I3D_driver->GetCamera(&view);
  // The camera's shape would cover all else when seen from inside, as right after a path was begun.
  const bool is_inside = view.pos.Dist(shown.pos) < 1;
  // A negative line has to be ruled out before it is used as an index. A line that shows its
  // object gets no camera shape.
  if (input.draw_shape && !is_inside && (line < 0 || !CAM_lines[line].ShowsObject()))
    CAM_DrawCameraShape(1, shown, camera.figure);
  I3D_driver->EndOverlay();
}

// The other inputs keep their defaults: without a button or an edit mode, the call changes no key.
void CAM_ANM_Render(c_CAM_Anim& anim) { CAM_ANM_EditorTick(anim, {.draw_paths = true, .is_current = true}, -1); }

void CAM_RenderPreviewObjects() {
  if (!CAM_IsAtWork()) return;
  for (const s_CAM_Line* line : CAM_GetSelectedLines()) {
    if (!line->ShowsObject()) continue;
    c_POS& place = *line->object->pos;
    place.GetWorldMatrixPtr();  // up to date from here on, so what is put in its place stays
    line->anim->current.GetMatrix(&place.world_matrix, true);
    place.InvalidateChildren();
    BES_RenderNOD(line->object.get(), HIDE_HELPERS);
  }
}
