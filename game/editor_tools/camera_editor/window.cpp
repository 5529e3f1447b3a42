// The camera editor's main window and its work of each frame.
#include <algorithm>

#include "base/numbers.h"
#include "engine/desktop/controls.h"
#include "engine/files/registry.h"
#include "engine/input/input.h"
#include "engine/render/i3d_driver.h"
#include "game/core/frame_time.h"
#include "game/core/host_menu.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/panel/panel.h"
#include "game/editor/selection/journal.h"
#include "game/editor_tools/camera_editor/editor.h"
#include "game/editor_tools/tool_windows.h"
#include "game/menus/options/applied.h"

// Shared by the editor's window, pages and dialogs. A non-null window means that the editor is
// open; Close puts everything back to the defaults.
s_CAM_EditorState CAM_editor;

namespace {

constexpr int TEMPLATE = 166;
constexpr u32 WINDOW_SLOT = 6;

enum : int {
  ID_NEW = 1036,
  ID_DELETE = 1037,
  ID_FIRST = 1039,
  ID_LAST = 1040,
  ID_PREVIOUS = 1041,
  ID_NEXT = 1042,
  ID_PLAY = 1043,
  ID_SAVE = 1044,
  ID_LOAD = 1045,
  ID_ANIMATE = 1049,
  ID_NAME = 1052,
  ID_BY_KEYS = 1060,
  ID_MODE_KEYS = 1069,
  ID_MODE_TARGET = 1070,
  ID_SETTINGS = 1175,
  ID_TABS = 1327,
};

// In the order of the CAM_PAGE_ constants, since entry i becomes CAM_editor.pages[i].
constexpr struct {
  const char* title;
  int templ;
} PAGES[CAM_PAGES] = {{"Keys", 199}, {"Edit", 201}, {"Tools", 202}};

constexpr struct {
  const char* value;
  std::string s_CAM_EditorState::*folder;
} FOLDERS[] = {{"AnimPath", &s_CAM_EditorState::anim_folder}, {"BesPath", &s_CAM_EditorState::object_folder}};

std::string RegistryKey() { return GAM_REG_GetKeyPath("CamEditor"); }

void ReadFolders() {
  s_REGKEY* const key = REG_Open(RegistryKey().c_str(), false);
  if (!key) return;
  for (const auto& [value, folder] : FOLDERS) {
    char text[260] = {};
    // One byte is held back, so the zero-filled text still ends in a zero when the stored value
    // has none. The size is set anew for each value because REG_Get takes it by pointer.
    u32 size = sizeof text - 1;
    if (REG_Get(key, value, text, &size, nullptr)) CAM_editor.*folder = text;
  }
  REG_Close(key);
}

void StoreFolders() {
  s_REGKEY* const key = REG_Open(RegistryKey().c_str(), true);
  for (const auto& [value, folder] : FOLDERS) {
    const std::string& text = CAM_editor.*folder;
    // The size counts the closing zero, as the registry expects for text.
    REG_Set(key, value, REG_TEXT, text.c_str(), static_cast<u32>(text.size() + 1));
  }
  REG_Close(key);
}

void ShowPage(int page) {
  // A tab control without a selection gives -1.
  if (page < 0 || page >= CAM_PAGES) return;
  CAM_editor.page = page;
  for (int i = 0; i < CAM_PAGES; i++) ShowWindow(CAM_editor.pages[i], i == page ? SW_SHOW : SW_HIDE);
}

void Open(s_WND* dlg) {
  CAM_editor.window = dlg;
  ED_RestoreWindowPlace(dlg, WINDOW_SLOT);
  CheckRadioButton(dlg, ID_MODE_KEYS, ID_MODE_TARGET, ID_MODE_KEYS);
  CheckDlgButton(dlg, ID_ANIMATE, 1);
  s_WND* const tabs = GetDlgItem(dlg, ID_TABS);
  for (int i = 0; i < CAM_PAGES; i++) {
    TAB_Insert(tabs, i, PAGES[i].title);
    CAM_editor.pages[i] = ED_CreateTabPage(tabs, PAGES[i].templ, CAM_PageDlgProc);
  }
  ShowPage(CAM_PAGE_KEYS);
  // The sliders sit on a page, so this must wait until the pages are created.
  CAM_InitEaseSliders();
  ReadFolders();
  CAM_ShowLines();
  SetFocus(GetDlgItem(dlg, ID_NAME));
}

// False in a test game, where keys and mouse are the player's.
// Whatever has changed a path: it is work on the scene.
void TellChanges() {
  if (CAM_IsAtWork() && !CAM_KnowsChanges()) ED_scene.MarkChanged();
}

// The paths stay with the scene.
void Close(s_WND* dlg) {
  TellChanges();
  ED_StoreWindowPlace(dlg, WINDOW_SLOT);
  // The folders are part of CAM_editor and must be stored before it is reset below. That reset
  // also clears the window handle, which ends the work in GAM_CAM_DoTick.
  StoreFolders();
  for (s_CAM_Line& line : CAM_lines) line.object.reset();
  CAM_editor = {};
}

void Navigate(int button) {
  c_CAM_Anim* const anim = CAM_GetCurrentAnim();
  if (!anim) return;
  const bool by_keys = IsDlgButtonChecked(CAM_editor.window, ID_BY_KEYS);
  const i32 frame = std::clamp(anim->current.frame, CAM_FIRST_FRAME, CAM_LAST_FRAME);
  // With the keys box ticked, the search starts at the target frame. Previous and Next therefore
  // start one frame away, or they could find the key they stand on.
  const auto go = [&](i32 to, e_CAM_Search search) {
    CAM_GoTo(anim, by_keys ? anim->FindPosKey(to, nullptr, search) : to);
  };
  if (button == ID_FIRST) return go(anim->start_frame, CAM_BACKWARDS);
  if (button == ID_LAST) return go(anim->end_frame, CAM_FORWARDS);
  if (button == ID_PREVIOUS && (by_keys || frame > anim->start_frame)) return go(frame - 1, CAM_BACKWARDS);
  if (button != ID_NEXT) return;
  if (by_keys || frame < anim->end_frame) return go(frame + 1, CAM_FORWARDS);
  CAM_GoTo(anim, anim->start_frame);
  if (!anim->loop) CAM_SetPlaying(!CAM_editor.playing);
}

bool Command(s_WND* dlg, int id, u32 code) {
  switch (id) {
    case IDOK:
      if (GetFocus() != GetDlgItem(dlg, ID_NAME)) return false;
      [[fallthrough]];
    case ID_NEW:
      CAM_NewAnim(ED_GetItemText(dlg, ID_NAME),
                  IsDlgButtonChecked(dlg, ID_MODE_TARGET) ? CAM_MODE_TARGET : CAM_MODE_KEYS);
      return true;
    case ID_DELETE:
      CAM_DeleteAnim();
      return true;
    case CAM_ID_ADD_KEY:
      CAM_AddKeyAtFrame();
      return true;
    case ID_FIRST:
    case ID_LAST:
    case ID_PREVIOUS:
    case ID_NEXT:
      Navigate(id);
      return true;
    case ID_PLAY:
      CAM_SetPlaying(!CAM_editor.playing);
      return true;
    case ID_SAVE:
      if (CAM_GetCurrentAnim()) CAM_ANM_Save(dlg, LST_Caret(GetDlgItem(dlg, CAM_ID_LIST)));
      return true;
    case ID_LOAD:
      CAM_LoadAnim();
      return true;
    case ID_ANIMATE:
      CAM_editor.animate = IsDlgButtonChecked(dlg, id);
      return true;
    case CAM_ID_LIST:
      if (code == LBN_SELCHANGE) CAM_SelectForEditing(CAM_SET_CAMERA);
      // The first click of a double click has already selected the line by then.
      if (code == LBN_DBLCLK) CAM_RenameCurrent();
      return true;
    case ID_SETTINGS:
      CAM_EditSettings();
      return true;
    default:
      return false;
  }
}

int MoveDraggedKeys(const s_FRAMEBAR_DRAGS& drags) {
  c_CAM_Anim* const anim = CAM_GetCurrentAnim();
  if (!anim) return 0;
  std::vector<s_CAM_KeyMove> moves;
  for (const s_FRAMEBAR_DRAG* drag : std::span(drags.item, drags.count)) moves.push_back({drag->from, drag->to});
  // All moves go in one call, since a drag may put one key on the frame another is leaving: 10 to
  // 20 and 20 to 30.
  const int result = anim->MoveKeys(moves);
  // The frame is set again because the path under it may have changed.
  CAM_SetFrameOfSelected(CAM_GetFrame());
  return result;
}

iptr CAM_DlgProc(s_WND* dlg, u32 message, uptr w, iptr l) {
  switch (message) {
    case WM_INITDIALOG:
      Open(dlg);
      return 0;
    case WM_CLOSE:
      // The window does not destroy itself: the main window gets the command, and the clean-up
      // waits for WM_DESTROY.
      SendMessage(I3D_driver->MainWindow(), WM_COMMAND, HOST_CAMERA_EDITOR, 0);
      return 1;
    case WM_DESTROY:
      Close(dlg);
      return 1;
    case WM_NOTIFY:
      if (reinterpret_cast<const s_NOTIFY*>(l)->code != TCN_SELCHANGE) return 0;
      ShowPage(TAB_Sel(GetDlgItem(dlg, ID_TABS)));
      return 1;
    case WM_COMMAND:
      return Command(dlg, LoWord(w), HiWord(w));
    case FBN_MOVED:
      CAM_SetFrameOfSelected(static_cast<i32>(w));
      return 1;
    case FBN_DELETEKEY:
      CAM_RemoveKey(static_cast<i32>(w));
      return 1;
    case FBN_HASANIMATION:
      return CAM_GetCurrentAnim() != nullptr;
    case FBN_MARKSDRAGGED:
      return MoveDraggedKeys(*reinterpret_cast<const s_FRAMEBAR_DRAGS*>(w));
    default:
      return 0;
  }
}

// ---- each frame ----

void Play(float dt) {
  const std::vector<s_CAM_Line*> selected = CAM_GetSelectedLines();
  float length = 0;
  for (const s_CAM_Line* line : selected) {
    c_CAM_Anim& anim = *line->anim;
    // play_time counts from the start frame: with start 30 at 30 fps, 0.5 s of play is time 1.5,
    // or frame 45.
    anim.SetTime(CAM_editor.play_time + anim.start_frame / anim.fps);
    length = std::max(length, anim.GetLength());
    if (selected.size() > 1) continue;
    CAM_TellFrameBar(FBM_SETPOS, anim.current.frame, 0);
    // A single line plays its own range: 30 to 90 at 30 fps lasts 2 s. Several lines run until the
    // longest GetLength.
    length = static_cast<float>(anim.end_frame - anim.start_frame) / anim.fps;
  }
  CAM_editor.play_time += dt;
  // Starts over and drops the overshoot. With no line selected the length is 0, so the time does
  // not build up.
  if (length < CAM_editor.play_time) CAM_editor.play_time = 0;
}

s_CAM_TickInput TickInput(bool is_current) {
  const s_CAM_EditorState& editor = CAM_editor;
  // The values go in by position, so their order must be that of the fields in s_CAM_TickInput.
  s_CAM_TickInput input{editor.show_paths, editor.show_keys, is_current, editor.animate, !editor.view_through};
  // Other lines get no mouse input, so a drag edits the current path alone.
  if (!is_current) return input;
  const s_INP_MouseState& mouse = *INP_GetMouseState();
  input.button = mouse.hold && CAM_editor.held_in_view;
  input.dx = mouse.dx;
  input.dy = mouse.dy;
  if (INP_GetKey(KEY_LSHIFT) || INP_GetKey(KEY_RSHIFT)) input.modifiers |= CAM_SHIFT;
  if (INP_GetKey(KEY_LCTRL) || INP_GetKey(KEY_RCTRL)) input.modifiers |= CAM_CTRL;
  input.edit_mode = editor.edit_mode;
  return input;
}

void PickAndAddKeys() {
  if (INP_GetMouseState()->click) {
    // Remembered until the next click: a drag that began on a panel and wandered into the view
    // must not count as a press there.
    CAM_editor.held_in_view = ED_IsCursorInView();
    if (CAM_editor.held_in_view) CAM_Pick();
  }
  // A space typed into the name is text and must not add a key.
  const bool names_one = GetFocus() == GetDlgItem(CAM_editor.window, ID_NAME);
  if (CAM_editor.space_adds_key && !names_one && INP_GetKeyJustPressed(KEY_SPACE)) CAM_AddKeyAtFrame();
}

void CountFramesByDistance() {
  I3D_CameraProp view;
  I3D_driver->GetCamera(&view);
  for (const s_CAM_Line& line : CAM_lines) {
    const c_CAM_Anim& anim = *line.anim;
    // Whole steps of distance count as frames: from ref_frame 10, a camera 7.5 away at 2 per frame
    // gives floor(3.75) = 3 and so frame 13.
    const float frame = anim.ref_frame + std::floor(Ratio(view.pos.Dist(anim.current.pos), anim.dist_per_frame, 0));
    if (frame != CAM_GetFrame() && frame >= CAM_FIRST_FRAME && frame <= CAM_TellFrameBar(FBM_GETEND))
      CAM_TellFrameBar(FBM_SETPOS, static_cast<i32>(frame), 1);
  }
}

}  // namespace

bool CAM_IsAtWork() { return GAM_state == GAM_STATE_EDITOR && !GAM_IsGameMode(); }

void CAM_SetPlaying(bool on) {
  CAM_editor.playing = on;
  SetDlgItemText(CAM_editor.window, ID_PLAY, on ? "| |" : ">");
  // With one line selected, play goes on from the time it had; several lines start together at 0.
  if (on && CAM_GetSelectedLines().size() != 1) CAM_editor.play_time = 0;
}

void GAM_CAM_Init() {
  // DestroyWindow runs WM_DESTROY, and with it Close, before it returns, so the old window cannot
  // wipe the state that Open is about to fill.
  GAM_CAM_Release();
  ShowWindow(CreateDialogParam(I3D_driver->Instance(), TEMPLATE, I3D_driver->MainWindow(), CAM_DlgProc, 0), SW_SHOW);
}

void GAM_CAM_Release() {
  if (CAM_editor.window) DestroyWindow(CAM_editor.window);
}

// The parent of the focused control: for a control on a page this is the page and not the main
// window. Null while the editor is closed.
s_WND* CAM_GetHwnd() { return CAM_editor.window ? GetParent(GetFocus()) : nullptr; }

// The order counts: Play sets the time before the ticks use it, and PickAndAddKeys sets
// held_in_view before TickInput reads it. TellChanges comes last, so that it also covers what the
// ticks changed.
void GAM_CAM_DoTick(float dt) {
  if (!CAM_editor.window || !CAM_IsAtWork()) return;
  if (CAM_editor.playing) Play(dt);
  PickAndAddKeys();
  int number = 0;
  for (const s_CAM_Line& line : CAM_lines) {
    const s_CAM_TickInput input = TickInput(&line == CAM_GetCurrentLine());
    CAM_ANM_EditorTick(*line.anim, input, number++);
    // Enter in one field takes all of them: old texts would put a dragged key back.
    if (input.edit_mode && input.button && (input.dx || input.dy)) CAM_RefreshKeyFields();
  }
  if (CAM_editor.follow) CountFramesByDistance();
  TellChanges();
}

bool CAM_GetViewCamera(I3D_CameraProp* out) {
  const c_CAM_Anim* const anim = CAM_editor.view_through && CAM_IsAtWork() ? CAM_GetCurrentAnim() : nullptr;
  if (!anim) return false;
  // The driver's camera comes first, so fields that the path does not set keep their values. When
  // there is no path to look through, out is not touched.
  I3D_driver->GetCamera(out);
  out->pos = anim->current.pos;
  out->dir = anim->current.dir;
  out->up = anim->current.up;
  out->fov = anim->current.fov;
  return true;
}
