// The camera editor's dialogs for an animation's settings and its name.
#include <algorithm>

#include "base/format.h"
#include "engine/desktop/controls.h"
#include "game/core/dialog.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor_tools/camera_editor/editor.h"

namespace {

// Success is 0, so a result has to be compared with CONFIRMED and not used as a truth value.
enum : iptr { CONFIRMED = 0, CANCELLED = 1 };
enum : int {
  ID_NEW_NAME = 1004,
  ID_LOOP = 1049,
  ID_OPTION_1 = 1053,
  ID_OPTION_2 = 1054,
  ID_MOUSE_SPEED = 1092,
  ID_FPS = 1123,
  ID_DISTANCE = 1129,
  ID_OK = 1179,
  ID_CANCEL = 1180,
};

// ShowSettings and TakeSettings both walk this table, so a new switch needs just an entry here.
constexpr struct {
  int id;
  bool s_CAM_EditorState::*value;
} SWITCHES[] = {{1050, &s_CAM_EditorState::keep_option},
                {1059, &s_CAM_EditorState::space_adds_key},
                {1060, &s_CAM_EditorState::show_keys},
                {1061, &s_CAM_EditorState::show_paths},
                {1062, &s_CAM_EditorState::option8}};

enum e_Number : int { START, END, COUNT, NUMBERS };
constexpr struct { int field, spin; } CONTROLS[NUMBERS] = {{1052, 1003}, {1122, 1006}, {1124, 1007}};

// Three numbers of which any two give the third.
struct s_Frames {
  i32 start = 0, end = 0;

  i32 Get(int number) const { return number == START ? start : number == END ? end : end - start + 1; }
  i32 Lowest(int number) const { return number == START ? CAM_FIRST_FRAME : number == END ? start : 1; }
  // The count may grow until the end reaches its limit: with start 10 it is CAM_LAST_FRAME - 9,
  // which puts the end on CAM_LAST_FRAME.
  i32 Highest(int number) const {
    return number == START ? end : number == END ? CAM_LAST_FRAME : CAM_LAST_FRAME - std::max(start - 1, 0);
  }
  // Drops a value out of range, which keeps start <= end. A new start leaves the end alone and so
  // changes the count; a new count moves the end: start 10 and count 5 give end 14.
  void Set(int number, i32 value) {
    if (value < Lowest(number) || value > Highest(number)) return;
    if (number == START)
      start = value;
    else
      end = number == COUNT ? start + value - 1 : value;
  }
} frames;

// The numbers limit one another, so a change of one redraws the ranges, positions and texts of all
// three.
void ShowFrames(s_WND* dlg) {
  for (int number = 0; number < NUMBERS; number++) {
    s_WND* const spin = GetDlgItem(dlg, CONTROLS[number].spin);
    RNG_SetRange(spin, frames.Lowest(number), frames.Highest(number));
    RNG_SetPos(spin, frames.Get(number));
    SetDlgItemText(dlg, CONTROLS[number].field, FMT_Text("%d", frames.Get(number)).c_str());
  }
}

// Takes the frames that were typed in. The start comes a second time: it may only fit once the end has moved.
void TakeTypedFrames(s_WND* dlg) {
  // Only fields that differ from this copy count as typed. From 0 to 9, a typed start of 5 leaves
  // the old count of 10 in its field; applied again, it would move the end to 14. The count comes
  // last, so it wins over a typed end.
  const s_Frames shown = frames;
  for (const int number : {START, END, START, COUNT}) {
    i32 value;
    if (FMT_ReadInt(ED_GetItemText(dlg, CONTROLS[number].field).c_str(), &value) && value != shown.Get(number))
      frames.Set(number, value);
  }
  ShowFrames(dlg);
}

// The notification arrives before the spin has moved, so the new value is its position plus the
// step. The clamp stops it at the limit, where Set would drop it.
void Spin(s_WND* dlg, const s_NOTIFY& step) {
  for (int number = 0; number < NUMBERS; number++)
    if (GetDlgCtrlID(step.from) == CONTROLS[number].spin)
      frames.Set(number, std::clamp(step.pos + step.delta, frames.Lowest(number), frames.Highest(number)));
  ShowFrames(dlg);
}

void ShowSettings(s_WND* dlg, const c_CAM_Anim& anim) {
  frames = {anim.start_frame, anim.end_frame};
  ShowFrames(dlg);
  CAM_SetFloatField(dlg, ID_FPS, anim.fps);
  CAM_SetFloatField(dlg, ID_DISTANCE, anim.dist_per_frame);
  CheckDlgButton(dlg, ID_LOOP, anim.loop != 0);
  CheckRadioButton(dlg, ID_OPTION_1, ID_OPTION_2, anim.option == 2 ? ID_OPTION_2 : ID_OPTION_1);
  for (const auto& [id, value] : SWITCHES) CheckDlgButton(dlg, id, CAM_editor.*value);
  RNG_SetRange(GetDlgItem(dlg, ID_MOUSE_SPEED), 1, 1000);
  RNG_SetPos(GetDlgItem(dlg, ID_MOUSE_SPEED), static_cast<int>(CAM_editor.mouse_speed));
}

void TakeSettings(s_WND* dlg, c_CAM_Anim& anim) {
  // Texts that were not confirmed with Enter are taken now; frames then holds the checked result.
  TakeTypedFrames(dlg);
  anim.start_frame = frames.start;
  anim.end_frame = frames.end;
  anim.SetFps(CAM_GetFloatField(dlg, ID_FPS).value_or(0));
  // Zero or unreadable text keeps the old distance, which CountFramesByDistance divides by.
  if (const float distance = CAM_GetFloatField(dlg, ID_DISTANCE).value_or(0)) anim.dist_per_frame = distance;
  anim.loop = IsDlgButtonChecked(dlg, ID_LOOP);
  anim.option = IsDlgButtonChecked(dlg, ID_OPTION_2) ? 2 : 1;
  for (const auto& [id, value] : SWITCHES) CAM_editor.*value = IsDlgButtonChecked(dlg, id);
  CAM_editor.mouse_speed = static_cast<float>(RNG_Pos(GetDlgItem(dlg, ID_MOUSE_SPEED)));
}

iptr CAM_SettingsDlgProc(s_WND* dlg, u32 message, uptr w, iptr l) {
  if (message == WM_INITDIALOG) {
    // CAM_EditSettings opens the dialog only with a current animation, so the pointer is not
    // tested.
    ShowSettings(dlg, *CAM_GetCurrentAnim());
    return 1;
  }
  const auto* const note = reinterpret_cast<const s_NOTIFY*>(l);
  if (message == WM_NOTIFY && note->code == UDN_DELTAPOS) {
    Spin(dlg, *note);
    return 1;
  }
  if (message != WM_COMMAND) return 0;
  switch (LoWord(w)) {
    case IDOK:
      // Enter only checks the frames and leaves the dialog open; ID_OK is what stores and closes.
      TakeTypedFrames(dlg);
      return 1;
    case ID_OK:
      TakeSettings(dlg, *CAM_GetCurrentAnim());
      EndDialog(dlg, CONFIRMED);
      return 1;
    case IDCANCEL:
    case ID_CANCEL:
      EndDialog(dlg, CANCELLED);
      return 1;
    default:
      return 0;
  }
}

iptr CAM_NameDlgProc(s_WND* dlg, u32 message, uptr w, iptr l) {
  auto* const name = GAM_DialogState<std::string>(dlg, message, l);
  if (message == WM_INITDIALOG) {
    SetDlgItemText(dlg, ID_NEW_NAME, name->c_str());
    EDIT_Select(GetDlgItem(dlg, ID_NEW_NAME), 0, -1);
    SetFocus(GetDlgItem(dlg, ID_NEW_NAME));
    // Zero tells the dialog manager to leave the focus where it was just set.
    return 0;
  }
  if (message != WM_COMMAND || (w != IDOK && w != IDCANCEL)) return 0;
  if (w == IDOK) *name = ED_GetItemText(dlg, ID_NEW_NAME);
  EndDialog(dlg, w == IDOK ? CONFIRMED : CANCELLED);
  return 1;
}

}  // namespace

void CAM_EditSettings() {
  c_CAM_Anim* const anim = CAM_GetCurrentAnim();
  if (!anim || ED_RunDialog("#168", CAM_SettingsDlgProc, nullptr, CAM_editor.window) != CONFIRMED) return;
  CAM_TellFrameBar(FBM_SETRANGE, anim->start_frame, anim->end_frame);
  // The frame may lie outside the new range: at frame 80, a new end of 50 brings it to 50. The
  // clamp needs start <= end, which s_Frames keeps.
  CAM_GoTo(anim, std::clamp(anim->current.frame, anim->start_frame, anim->end_frame));
  if (CAM_GetSelectedLines().size() == 1) CAM_editor.play_time = 0;
}

void CAM_RenameCurrent() {
  c_CAM_Anim* const anim = CAM_GetCurrentAnim();
  if (!anim) return;
  std::string name = anim->name;
  if (ED_RunDialog("#198", CAM_NameDlgProc, &name, CAM_editor.window) != CONFIRMED || name.empty()) return;
  anim->SetName(name);
  s_WND* const list = GetDlgItem(CAM_editor.window, CAM_ID_LIST);
  const int line = LST_Caret(list);
  // The line is replaced to change its text, so its animation pointer, mark and caret have to be
  // set again.
  LST_Delete(list, line);
  LST_Insert(list, line, name.c_str(), reinterpret_cast<iptr>(anim));
  LST_Mark(list, line, true);
  LST_SetCaret(list, line);
}
