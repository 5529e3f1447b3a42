/*
 * Switches the editor between its mouse modes and keeps the cursor, toolbar, panel page and status
 * texts in step with them. Ordinary changes go through Enter, which ends the mouse's current work
 * and then sets everything up from the mode's row in a table. Waiting bypasses it, so that the
 * interrupted mode can resume untouched. A colour pick is a mode with a memory of its targets and
 * of the mode to return to. ED_MODE_BeginFrame ends the waiting and drops a pick once the
 * selection has changed.
 */
#include "game/editor/view/modes.h"

#include <algorithm>
#include <utility>

#include "base/format.h"
#include "engine/core/messages.h"
#include "engine/desktop/loop.h"
#include "engine/input/input.h"
#include "engine/render/i3d_driver.h"
#include "game/characters/camera/camera.h"
#include "game/editor/panel/panel.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/toolbar.h"
#include "game/editor_tools/ai_array_commands.h"
#include "game/frame/cursor.h"

s_ED_ModeState ED_mode;
s_ED_Ruler ED_ruler;

namespace {

constexpr int IDC_ARROW = 32512, IDC_WAIT = 32514;
constexpr u32 NO_BUTTON = 0;
enum e_StatusPart : u32 { STATUS_MODE, STATUS_SELECTION, STATUS_PROGRESS };

struct s_Mode {
  const char *name, *cursor, *status;
  u32 button;  // of the toolbar
  u32 page = TAB_NONE;
};
// The index is the value of e_ED_Mode, so a new mode needs its row at the same position.
constexpr s_Mode MODES[] = {
    {"Select", "select", "Select", TOOL_SELECT},
    {"Move", "move", "Move", TOOL_MOVE},
    {"Rotate", "rotate", "Rotate", TOOL_ROTATE},
    {"Scale", "scale", "Scale", TOOL_SCALE},
    {"SetParent", "link", "Set parent", TOOL_LINK},
    {"Placeator", "placeator", "Placeator", TOOL_PLACEATOR, TAB_PLACE},
    {"Duplicate", "copy", "Duplicate", TOOL_DUPLICATE},
    {"Ruler", "ruler", "Ruler", TOOL_RULER, TAB_HELP},
    {"SelectSector", "associate", "Select sector", TOOL_ASSOCIATE},
    {"Pipeta", "pipeta", "Pipeta", NO_BUTTON},
    {"Align", "align", "Align", TOOL_ALIGN},
    {"Snap", "move_snap", "Snap", TOOL_MOVE},
    {"AI modifier", "select", "AI modifier", TOOL_MOVE},
};
// Stands in for modes without a row, MODE_WAIT among them. Its null cursor makes ChooseCursor keep
// the one in use.
constexpr s_Mode UNKNOWN = {"UNKNOWN", nullptr, "Unknown!!!", NO_BUTTON};

const s_Mode& Current() {
  return ED_mode.mode >= 0 && ED_mode.mode < std::ssize(MODES) ? MODES[ED_mode.mode] : UNKNOWN;
}

// StartPick fills in one kind of target and leaves the others null, so ED_PICK_Finish can try all
// three and write only what is there.
struct s_ED_PickState {
  bool runs = false;
  u32* word = nullptr;  // one of these three kinds of targets
  u8* bytes[3] = {};
  float* floats[3] = {};
  s_ED_PickControls controls{};
  i32 mode_before = MODE_SELECT;
  u32 selection = 0;  // its serial: the targets lie in what is selected
};
s_ED_PickState pick;
// Kept apart from the pick's own memory, because a long operation can also interrupt a running
// pick.
i32 mode_before_wait = MODE_SELECT;

// SendMessage returns only after the window has handled the text, so callers may pass the
// characters of a temporary string.
void SetStatus(e_StatusPart part, const char* text) {
  if (ED_mode.status && I3D_driver && I3D_driver->HasEditorWindow())
    SendMessage(ED_mode.status, SB_SETTEXT, part, reinterpret_cast<iptr>(text));
}

void PressButtons() {
  const u32 button = Current().button;
  if (button != NO_BUTTON) ED_TB_CheckButton(button, true);
  // Snap shares the Move button and needs its own pressed as well.
  if (ED_mode.mode == MODE_SNAP) ED_TB_CheckButton(TOOL_SNAP, true);
  if (ED_mode.mode == MODE_AI_MODIFIER) ED_TB_CheckButton(button, false);  // which leaves none of its group down
}

// When nice cursors are off or the file can't be loaded, the system's arrow takes over.
void ChooseCursor() {
  if (!Current().cursor) return;
  DestroyCursor(ED_mode.cursor);
  const std::string file = FMT_Text("dev\\editor\\%s.cur", Current().cursor);
  ED_mode.cursor = ED_mode.nice_cursors ? LoadCursorFile(file.c_str()) : nullptr;
  if (!ED_mode.cursor) ED_mode.cursor = LoadCursor(IDC_ARROW);
}

// A locked mode makes this return without a sign, so a caller that depends on the change must look
// at ED_mode.mode afterwards, as StartPick does.
void Enter(i32 mode, bool press, bool with_page) {
  if (ED_mode.align_lock) return;
  // The drag is closed while the old mode is still set.
  ED_MOUSE_EndDrag();
  GAM_ED_AIARRAY_Manager(AIA_COMMAND_FINISH, nullptr, nullptr);
  // Move and Snap are one request, and the snap switch decides: with it on, asking for mode 1
  // gives 11; with it off, asking for 11 gives 1.
  if (mode == MODE_MOVE || mode == MODE_SNAP) mode = ED_mode.snap ? MODE_SNAP : MODE_MOVE;
  // Any other mode ends a pick without writing its targets.
  if (mode != MODE_PIPETA) pick.runs = false;
  ED_mode.mode = mode;
  // Each change of mode clears the ruler, but the panel is refreshed only if there was a
  // measurement to remove.
  if (std::exchange(ED_ruler, {}).measured) ED_WIN_FollowScene();
  ED_selection.marked = {};
  OSI_Set("Mode: %s", Current().name);
  if (with_page && Current().page != TAB_NONE) ED_WIN_ShowPage(Current().page);
  if (press) PressButtons();
  ED_TB_UpdateAxisButtons();
  ChooseCursor();
  ED_GetModeName();
  if (ED_mode.cursor) GAM_ShowEditorCursor(true);
}

// The new pick is stored only after the mode has changed. A lock on the mode gives -1 too, just
// like a pick that is already running.
int StartPick(s_ED_PickState wanted, bool has_targets) {
  if (pick.runs) return -1;
  if (!has_targets) return -2;
  // If the pipette is already on without a pick, going back to it would make no sense, so Select
  // follows.
  wanted.mode_before = ED_mode.mode == MODE_PIPETA ? MODE_SELECT : ED_mode.mode;
  wanted.selection = ED_selection_serial;
  ED_ChangeMode(MODE_PIPETA, false);
  wanted.runs = ED_mode.mode == MODE_PIPETA;
  pick = wanted;
  return pick.runs ? 0 : -1;
}

// The name of the one entry or the number of several, with the stages they draw; empty for none.
std::string DescribeSelection() {
  const size_t count = ED_selection.entries.size();
  if (!count) return "";
  u32 first = 0, second = 0;
  ED_selection.ComSel_SumStageCounts(&first, &second);
  // Three entries whose sums are 4 and 2 read "3 [4/2]"; a single entry shows its name instead of
  // the number.
  return FMT_Text("%s [%d/%d]", count == 1 ? ED_selection.GetFirstName() : std::to_string(count), first, second);
}

}  // namespace

// ---- modes ----

void ED_ChangeMode(u32 mode, bool press) { Enter(static_cast<i32>(mode), press, true); }

void ED_SHOWHIDE_NiceCursors(u32) {
  ED_mode.nice_cursors = !ED_mode.nice_cursors;
  // Entering the same mode again reloads the cursor. It also ends a drag and clears the ruler, as
  // any change of mode does.
  ED_ChangeMode(static_cast<u32>(ED_mode.mode), false);
}

// The cursor must be destroyed before the reset loses its handle. The status window is forgotten
// as well, so no status text appears until ED_STBAR_SetWindow is called again.
void ED_MODE_Reset() {
  DestroyCursor(ED_mode.cursor);
  ED_mode = {};
  ED_ruler = {};
  pick = {};
}

void ED_MODE_LetGo() {
  SetFocus(ED_MainWindow());  // a page takes what was typed into it when it loses the keys
  ReleaseCapture();
  ED_MOUSE_LetGo();
  GAM_CUR_Release();
  INP_ClearAllDevices();
}

void ED_MODE_BeginFrame() {
  if (ED_mode.mode == MODE_WAIT) {  // the long operation is over
    // Set directly instead of through Enter, which would clear the ruler and might end a waiting
    // pick.
    ED_mode.mode = mode_before_wait;
    SetStatus(STATUS_PROGRESS, "");
    GAM_ResetMouseCursorState();
  }
  // Without a running pick the cancel does nothing, so an old serial is harmless.
  if (pick.selection != ED_selection_serial) ED_PICK_Cancel();
}

// ---- texts ----

void ED_STBAR_SetWindow(s_WND* status) { ED_mode.status = status; }

void ED_GetModeName() {
  static constexpr const char* TURNS[] = {"X", "Y", "Z", "LX", "LY", "LZ"};
  static constexpr const char* SCALES[] = {"U", "X", "Y", "Z"};
  std::string text = Current().status;
  if (ED_mode.mode == MODE_SELECT && ED_sub_select) text = "SubSelect";
  // The axis is used as an index without a check and must stay below 6, that of the scale below 4.
  // Axis 4 gives "RotateLY", scale axis 0 gives "ScaleU".
  if (ED_mode.mode == MODE_ROTATE) text += TURNS[ED_mode.rotate_axis];
  if (ED_mode.mode == MODE_SCALE) text += SCALES[ED_mode.scale_axis];
  SetStatus(STATUS_MODE, text.c_str());
}

void ED_STBAR_SetSelectionPart(const char* text) { SetStatus(STATUS_SELECTION, text); }

void ED_STBAR_SelectionText() {
  ED_STBAR_SetSelectionPart(ED_selection.entries.empty() ? "None" : DescribeSelection().c_str());
}

void ED_STBAR_SetProgressText(const char* text) {
  if (!ED_mode.status) return;
  // Only the first text of an operation saves the mode; a later one would save MODE_WAIT and the
  // editor would never leave it.
  if (ED_mode.mode != MODE_WAIT) {
    SetCursor(LoadCursor(IDC_WAIT));
    mode_before_wait = std::exchange(ED_mode.mode, MODE_WAIT);
  }
  SetStatus(STATUS_PROGRESS, text);
}

void ED_WIN_UpdateSelectionInfo() {
  const size_t count = ED_selection.entries.size();
  const std::string text = (count > 1 ? "Multi selection : " : count ? "Selected : " : "") + DescribeSelection();
  // Called with an unchanged selection, this stops before it touches either window.
  if (text == ED_win.shown_selection) return;
  ED_win.shown_selection = text;
  if (ED_win.selection_info) SetWindowText(ED_win.selection_info, text.c_str());
  ED_STBAR_SelectionText();
}

// ---- taking a colour from the view ----

int ED_PICK_StartOne(u32* rgb, const s_ED_PickControls& controls) {
  return StartPick({.word = rgb, .controls = controls}, rgb);
}

int ED_PICK_Start(u8* red, u8* green, u8* blue, const s_ED_PickControls& controls) {
  return StartPick({.bytes = {red, green, blue}, .controls = controls}, red && green && blue);
}

int ED_PICK_StartTwo(float* red, float* green, float* blue, const s_ED_PickControls& controls) {
  return StartPick({.floats = {red, green, blue}, .controls = controls}, red && green && blue);
}

// The flag is cleared before Enter runs. The page of the old mode is not brought up, so the page
// that asked for the colour stays in front.
void ED_PICK_Cancel() {
  if (std::exchange(pick.runs, false)) Enter(pick.mode_before, true, false);
}

void ED_PICK_Finish(u8 red, u8 green, u8 blue) {
  // Cancelling clears the running flag and restores the old mode, so the targets are used from
  // this copy.
  const s_ED_PickState done = pick;
  ED_PICK_Cancel();
  // The targets lie in the selected entries, so after a change of selection their pointers may no
  // longer be used.
  if (!done.runs || done.selection != ED_selection_serial) return;
  const u8 parts[3] = {red, green, blue};
  s_WND* const edits[3] = {done.controls.red, done.controls.green, done.controls.blue};
  // The top byte is kept: 0xFF102030 with the colour 1, 2, 3 becomes 0xFF010203.
  if (done.word) *done.word = (*done.word & 0xFF000000) | u32{red} << 16 | u32{green} << 8 | blue;
  for (int i = 0; i < 3; i++) {
    if (done.bytes[i]) *done.bytes[i] = parts[i];
    // Float targets run from 0 to 1, so 51 is stored as 0.2, while the edits below still show 51.
    if (done.floats[i]) *done.floats[i] = static_cast<float>(parts[i]) / 255;
  }
  for (int i = 0; i < 3; i++)
    if (edits[i]) SetWindowText(edits[i], std::to_string(parts[i]).c_str());
  if (done.controls.swatch) InvalidateRect(done.controls.swatch, nullptr, 1);
  // Sent last, when targets and edits already hold the new colour, so the page finds them in
  // agreement.
  if (ED_win.page) SendMessage(ED_win.page, WM_COMMAND, IDOK, 0);
  ED_scene.MarkChanged();
}
