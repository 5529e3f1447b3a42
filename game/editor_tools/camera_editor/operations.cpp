// The camera editor's list of animations and the keys at the current frame.
#include <algorithm>

#include "base/bytes.h"
#include "engine/desktop/choosers.h"
#include "engine/desktop/controls.h"
#include "engine/render/i3d_driver.h"
#include "game/editor_tools/camera_editor/editor.h"

namespace {

// Keeps the list of animations, its list box and the frame bar in step. Row i of the list box
// stands for CAM_lines[i], so every insertion or removal has to be made in both. The caret row is
// the current animation; CAM_SelectForEditing rebuilds the frame bar from it and has to follow
// each change of the caret. Adding or removing a key changes the animation and the bar's mark
// together, and CAM_KnowsChanges tells whether the lines differ from those last recorded.
s_WND* List() { return GetDlgItem(CAM_editor.window, CAM_ID_LIST); }

s_CAM_PosKey ViewPlacement() {
  I3D_CameraProp view;
  I3D_driver->GetCamera(&view);
  return {0, view.pos, view.dir, view.up, view.fov};
}

void ShowCurrent() {
  // Without a current line this fails, and the bar is emptied and given the range of a new
  // animation.
  if (CAM_SelectForEditing(CAM_SET_CAMERA) == CAM_DONE) return;
  CAM_TellFrameBar(FBM_CLEAR, 0, c_CAM_Anim().end_frame);
  CAM_RefreshKeyFields();
}

i32 AddCameraKey(c_CAM_Anim& anim, i32 frame, bool from_view) {
  // Keys are added relative to the animation's base. The frame and ease that come with the
  // placement are replaced below.
  s_CAM_PosKey key = anim.Relative(from_view ? ViewPlacement() : anim.current);
  key.frame = frame;
  key.ease = 1;
  const i32 index = anim.AddPosKey(key, nullptr);
  // A negative index means that no key was added, and then the reference frame stays.
  if (index >= 0) anim.ref_frame = frame;
  return index;
}

}  // namespace

s_CAM_Line* CAM_GetCurrentLine() {
  // A negative caret becomes a huge number and fails the range test, giving null. The pointer
  // reaches into CAM_lines, so it shouldn't be kept while lines are added or erased.
  const size_t caret = LST_Caret(List());
  return caret < CAM_lines.size() ? &CAM_lines[caret] : nullptr;
}

c_CAM_Anim* CAM_GetCurrentAnim() {
  const s_CAM_Line* const line = CAM_GetCurrentLine();
  return line ? line->anim.get() : nullptr;
}

std::vector<s_CAM_Line*> CAM_GetSelectedLines() {
  std::vector<s_CAM_Line*> selected;
  for (size_t i = 0; i < CAM_lines.size(); i++)
    if (LST_IsMarked(List(), static_cast<int>(i))) selected.push_back(&CAM_lines[i]);
  return selected;
}

iptr CAM_TellFrameBar(u32 message, i32 w, i32 l) {
  return SendMessage(GetDlgItem(CAM_editor.window, CAM_ID_FRAME_BAR), message, w, l);
}

i32 CAM_GetFrame() { return static_cast<i32>(CAM_TellFrameBar(FBM_GETPOS)); }

std::vector<i32> CAM_GetSelectedMarks() {
  // The first call passes no buffer and only asks for the count; the second fills a buffer of that
  // size.
  std::vector<i32> frames(CAM_TellFrameBar(FBM_GETSELMARKS));
  SendMessage(GetDlgItem(CAM_editor.window, CAM_ID_FRAME_BAR), FBM_GETSELMARKS, reinterpret_cast<uptr>(frames.data()),
              frames.size());
  return frames;
}

void CAM_AppendAnim(std::unique_ptr<c_CAM_Anim> anim) {
  // The name and address have to be read before the next statement moves the pointer away. The
  // animation itself doesn't move, so the address stays right.
  const int added = LST_Add(List(), anim->name.c_str(), reinterpret_cast<iptr>(anim.get()));
  CAM_lines.push_back({std::move(anim)});
  // Unmarks every earlier row, so that only the new line plays and changes frame.
  for (int line = 0; line <= added; line++) LST_Mark(List(), line, line == added);
  LST_SetCaret(List(), added);
  CAM_SelectForEditing(CAM_SET_CAMERA);
}

void CAM_ShowLines() {
  if (!CAM_editor.window) return;
  // After a change from five lines to three, a caret of 4 becomes 2. With no lines the inner max
  // keeps the upper bound at 0, as clamp needs bounds in order, and the loop below never uses the
  // index.
  const int caret = std::clamp(LST_Caret(List()), 0, std::max(0, static_cast<int>(CAM_lines.size()) - 1));
  LST_Clear(List());
  for (const s_CAM_Line& line : CAM_lines)
    LST_Mark(List(), LST_Add(List(), line.anim->name.c_str()), &line == &CAM_lines[caret]);
  LST_SetCaret(List(), caret);
  // Called for its side effect: the lines as shown now become the known state, so the next call
  // won't report them as a change.
  CAM_KnowsChanges();
  ShowCurrent();
}

bool CAM_KnowsChanges() {
  s_ByteWriter now;
  CAM_WriteLines(&now);
  const bool knew = now.bytes == CAM_editor.known_paths;
  // The new state is stored either way, so a change is reported once and a second call returns
  // true.
  CAM_editor.known_paths = std::move(now.bytes);
  return knew;
}

void CAM_RestoreLines(s_ByteReader& in) {
  std::vector<i32> frames;
  // Frames are noted before the lines are replaced and given back by position. Lines beyond the
  // former count keep the frame they were read with.
  for (const s_CAM_Line& line : CAM_lines) frames.push_back(line.anim->current.frame);
  CAM_ReadLines(in);
  for (size_t i = 0; i < std::min(frames.size(), CAM_lines.size()); i++) CAM_lines[i].anim->SetFrame(frames[i]);
  CAM_ShowLines();
}

e_CAM_Result CAM_NewAnim(const std::string& name, e_CAM_AnimMode mode) {
  if (name.empty()) return CAM_REFUSED;
  auto anim = std::make_unique<c_CAM_Anim>();
  anim->Init(name, ViewPlacement(), mode);
  anim->eases_target = true;
  CAM_AppendAnim(std::move(anim));
  return CAM_DONE;
}

e_CAM_Result CAM_DeleteAnim() {
  if (!CAM_GetCurrentAnim()) return CAM_REFUSED;
  // Read before the row is deleted, since the caret moves then and the same index is needed for
  // CAM_lines.
  const int line = LST_Caret(List());
  LST_Delete(List(), line);
  CAM_lines.erase(CAM_lines.begin() + line);
  ShowCurrent();  // the caret went to a neighbour
  return CAM_DONE;
}

e_CAM_Result CAM_SelectForEditing(e_CAM_KeySet set) {
  const s_CAM_Line* const line = CAM_GetCurrentLine();
  if (!line) return CAM_NO_ANIMATION;
  c_CAM_Anim& anim = *line->anim;
  // An animation without a target has only its camera to edit, whatever was asked for.
  anim.edit_set = anim.mode == CAM_MODE_TARGET ? set : CAM_SET_CAMERA;
  CAM_TellFrameBar(FBM_CLEAR, anim.start_frame, anim.end_frame);
  CAM_TellFrameBar(FBM_SETPOS, anim.current.frame, 1);
  for (u32 i = 0; i < anim.GetKeyCount(anim.edit_set); i++)
    CAM_TellFrameBar(FBM_ADDMARK, anim.GetKeyFrame(i, anim.edit_set));
  CheckDlgButton(CAM_editor.pages[CAM_PAGE_TOOLS], CAM_ID_HIDE_OBJECT, line->hide_object);
  return CAM_DONE;
}

e_CAM_Result CAM_SelectLine(int line, e_CAM_KeySet set) {
  if (static_cast<size_t>(line) >= CAM_lines.size()) return CAM_DONE;
  // Nothing would change, so the frame bar isn't cleared and filled again.
  if (line == LST_Caret(List()) && CAM_lines[line].anim->edit_set == set) return CAM_DONE;
  LST_SetCaret(List(), line);
  return CAM_SelectForEditing(set);
}

void CAM_GoTo(c_CAM_Anim* anim, i32 frame) {
  if (frame == CAM_NOT_FOUND) return;
  anim->SetFrame(frame);
  CAM_TellFrameBar(FBM_SETPOS, frame, 1);
}

void CAM_SetFrameOfSelected(i32 frame) {
  const std::vector<s_CAM_Line*> selected = CAM_GetSelectedLines();
  for (const s_CAM_Line* line : selected) {
    c_CAM_Anim& anim = *line->anim;
    anim.current.frame = frame;
    anim.SetFrame(frame);
    // The play time is a single value, so it follows only a lone selection. Frame 75 with a start
    // of 25 and 25 frames a second gives 2 seconds.
    if (selected.size() == 1) CAM_editor.play_time = static_cast<float>(frame - anim.start_frame) / anim.fps;
  }
  CAM_RefreshKeyFields();
}

i32 CAM_AddKeyAtFrame(bool from_view) {
  if (!CAM_editor.animate) {
    MessageBox(CAM_editor.window, "Only in Animate mode", "Info", MB_OK);
    return CAM_REFUSED;
  }
  c_CAM_Anim* const anim = CAM_GetCurrentAnim();
  if (!anim) return CAM_NO_ANIMATION;
  const i32 frame = CAM_GetFrame();
  if (from_view) CAM_RemoveKey(frame);  // the new one takes its place
  // Target keys are stored relative to the target's base: a target at (5, 0, 0) with its base at
  // (2, 0, 0) is kept as (3, 0, 0). From the view, the target goes to where the viewer stands.
  const c_Vector3 target = from_view ? ViewPlacement().pos : anim->current_target.pos;
  const i32 index = anim->edit_set == CAM_SET_CAMERA
                        ? AddCameraKey(*anim, frame, from_view || CAM_editor.follow)
                        : anim->AddTargetKey({frame, target - anim->target_base.pos}, nullptr);
  // A mark is added only along with a key, since marks are later taken for frames that have one.
  if (index >= 0) CAM_TellFrameBar(FBM_ADDMARK, frame);
  // The key came from the view and not from the current placement, which therefore has to be
  // worked out again.
  if (from_view) anim->SetFrame(frame);
  CAM_RefreshKeyFields();
  return index;
}

void CAM_RemoveKey(i32 frame) {
  c_CAM_Anim* const anim = CAM_GetCurrentAnim();
  if (!anim) return;
  anim->RemoveKeyAtFrame(frame, anim->edit_set);
  CAM_TellFrameBar(FBM_REMOVEMARK, frame);
  CAM_RefreshKeyFields();
}
