/*
 * Shows the editor's buttons in a small dialog window and keeps their look in step with the mode
 * and the switches. A press arrives as WM_COMMAND, and its number less FIRST_COMMAND picks the row
 * of BUTTONS whose function runs. What that changes is shown again through ED_TB_CheckButton and
 * ED_TB_UpdateAxisButtons. The windows and the pictures are held in `bar`, which is filled while
 * the toolbar is made and emptied when its frame is destroyed, so a null `bar.frame` means that
 * there is no toolbar.
 */
#include "game/editor/toolbar.h"

#include <algorithm>

#include "engine/core/messages.h"
#include "engine/desktop/controls.h"
#include "engine/desktop/pictures.h"
#include "engine/files/registry.h"
#include "engine/input/input.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/lighting.h"
#include "game/core/host_menu.h"
#include "game/core/module.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/frame_calls.h"
#include "game/editor/panel/panel.h"
#include "game/editor/selection/align.h"
#include "game/editor/selection/selection.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/view/menu_switches.h"
#include "game/editor/view/modes.h"
#include "game/editor_tools/tool_windows.h"

bool ED_help_light = false;

namespace {

// Button n sends the command 40200 + n: TOOL_MOVE, number 3, sends 40203.
constexpr int FIRST_COMMAND = 40200, TOOLBAR_ID = 134;
constexpr u32 WINDOW_SLOT = 4;
constexpr u32 UNIFORM = 3;  // the axis button after x, y and z
constexpr float FAR_VIEW = 10;

struct {
  s_WND *frame = nullptr, *buttons = nullptr;
  s_IMGLIST* images = nullptr;
} bar;

// BUTTONS holds plain function pointers without arguments, so the command, mode or axis of a row
// is bound as a template argument.
template <u32 COMMAND>
void TellHost() {
  SendMessage(ED_MainWindow(), WM_COMMAND, COMMAND, 0);
}
template <e_ED_Mode MODE>
void ChooseMode() {
  if (ED_mode.mode == MODE_ALIGN) ED_ALIGN_Run(ALIGN_FINISH, nullptr);  // it waits for a target no longer
  ED_ChangeMode(MODE, true);                                            // a key does not press the button by itself
}

bool IsShiftHeld() { return INP_GetKey(KEY_LSHIFT) || INP_GetKey(KEY_RSHIFT); }

// Things turn about their own axis of that name when Shift is held.
template <u32 AXIS>
void ChooseAxis() {
  // Goes first, as it sets the plain axis and its text, which Shift then replaces. The button
  // needs no second update: AxisButtonState looks at the axis modulo 3.
  ED_ChangeAxis(AXIS);
  if (ED_mode.mode != MODE_ROTATE || AXIS == UNIFORM || !IsShiftHeld()) return;
  ED_mode.rotate_axis = FIRST_OWN_AXIS + AXIS;
  OSI_Set("Rotation axis: its own %c", "XYZ"[AXIS]);
  ED_GetModeName();
}

void Drop() {
  // Before the test for an empty selection, which may become empty only by this.
  ED_SEL_DropUnplaceable();
  if (ED_selection.entries.empty()) return OSI_Set("ERROR: PARACHUTE - No item selected.");
  s_ED_ParachuteParams params;
  if (ED_RunDialog("#196", ED_PARACHUTE_DlgProc, &params) == IDOK) ED_PARACHUTE_Drop(params);
}

// Pressed again, it gives up waiting for a target.
void Align() {
  if (ED_mode.mode == MODE_ALIGN) {
    ED_ALIGN_Run(ALIGN_FINISH, nullptr);
    return;
  }
  ED_SEL_DropUnplaceable();
  ED_ALIGN_Run(ALIGN_START, nullptr);
}

void SwitchSubSelection() {
  ED_ChangeMode(MODE_SELECT, true);
  Sel_mode(true);  // last, so that its text stays in the view
}

void SwitchSnap() {
  ED_mode.snap = !ED_mode.snap;
  ED_TB_CheckButton(TOOL_SNAP, ED_mode.snap);
  // Only moving has a snapping twin. Switched on in MODE_MOVE, it goes over to MODE_SNAP, and back
  // when switched off; in a mode such as MODE_ROTATE just the flag changes.
  if (ED_mode.mode == (ED_mode.snap ? MODE_MOVE : MODE_SNAP)) ED_ChangeMode(ED_mode.snap ? MODE_SNAP : MODE_MOVE, true);
}

void SwitchHelpLight() {
  ED_help_light = !ED_help_light;
  COM_REN_SetHelpLight(ED_help_light);
  ED_TB_CheckButton(TOOL_HELP_LIGHT, ED_help_light);
}

void SwitchFog() {
  u32& fog = ED_view_quality[ED_MVQ_FOG].state;
  fog = !fog;
  // The button is down while the state is 0, here as in ShowState.
  ED_TB_CheckButton(TOOL_FOG, !fog);
  ED_MVQ_PushToRenderer();
}

void SwitchFarView() {
  // No flag of its own: the driver's factor is the state, and goes from 1 to 10 and back to 1.
  const bool far = I3D_driver->ViewDistanceFactor() == 1;
  I3D_driver->SetViewDistanceFactor(far ? FAR_VIEW : 1);
  ED_TB_CheckButton(TOOL_FAR_VIEW, far);
}

// The row number is at once the e_ED_ToolButton, the picture in the strip and the offset of the
// command. A new button needs its row, its enumerator and its picture at the same position.
const struct {
  const char* tooltip;
  e_TB_STYLE style;
  void (*press)();
} BUTTONS[] = {
    {"Open scene (Ctrl+O)", TB_BUTTON, TellHost<HOST_OPEN_SCENE>},
    {"Save scene (Ctrl+S)", TB_BUTTON, TellHost<HOST_SAVE_SCENE>},
    {"Select item (S)", TB_CHECKGROUP, ChooseMode<MODE_SELECT>},
    {"Move selected (M)", TB_CHECKGROUP, ChooseMode<MODE_MOVE>},
    {"Rotate selected (R)", TB_CHECKGROUP, ChooseMode<MODE_ROTATE>},
    {"Scale selected (C)", TB_CHECKGROUP, ChooseMode<MODE_SCALE>},
    {"Duplicate selected (D)", TB_CHECKGROUP, ChooseMode<MODE_DUPLICATE>},
    {"Placeator (O)", TB_CHECKGROUP, ChooseMode<MODE_PLACEATOR>},
    {"Ruler", TB_CHECKGROUP, ChooseMode<MODE_RULER>},
    {"Associate (A)", TB_CHECKGROUP, ChooseMode<MODE_SELECT_SECTOR>},
    {"Link at (P)", TB_CHECKGROUP, ChooseMode<MODE_SET_PARENT>},
    {"Unlink", TB_BUTTON, [] { ED_selection.SetParentOfSelected(-1); }},
    {"Parachute (T)", TB_BUTTON, Drop},
    {"Align (Ctrl+A)", TB_CHECK, Align},
    {"Toggle entity/subentity selection (Q)", TB_CHECK, SwitchSubSelection},
    {"Toggle move/snap translator (N)", TB_CHECK, SwitchSnap},
    {"x-axis", TB_BUTTON, ChooseAxis<0>},
    {"y-axis", TB_BUTTON, ChooseAxis<1>},
    {"z-axis", TB_BUTTON, ChooseAxis<2>},
    {"uniform (U)", TB_BUTTON, ChooseAxis<3>},
    {"Toggle help-light (L)", TB_CHECK, SwitchHelpLight},
    {"Toggle scene-fog (Ctrl+F7)", TB_CHECK, SwitchFog},
    {"Toggle far visibility (V)", TB_CHECK, SwitchFarView},
    {"Delete selected (Del)", TB_BUTTON, [] { ED_selection.DeleteSelected(); }},
    {"Open 'Select' window (Home)", TB_BUTTON, TellHost<HOST_SELECT_WINDOW>},
    {"Open 'Hide/Unhide' window (Ctrl+H)", TB_BUTTON, TellHost<HOST_HIDE_WINDOW>},
};
// This catches a missing row, but not two rows in the wrong order.
static_assert(std::size(BUTTONS) == TOOL_COUNT);

iptr ED_TB_TooltipProc(s_WND* frame, u32 msg, uptr w, iptr l) {
  switch (msg) {
    case WM_INITDIALOG:
      bar.frame = frame;
      break;
    case WM_MOVE:
    case WM_SIZE:
      ED_StoreWindowPlace(frame, WINDOW_SLOT);
      break;
    case WM_NOTIFY: {
      auto* note = reinterpret_cast<s_NOTIFY*>(l);
      // Unsigned on purpose: an id below FIRST_COMMAND wraps round to a huge number and fails the
      // test against TOOL_COUNT. 40199 gives 4294967295.
      const u32 n = note->id - FIRST_COMMAND;
      if (note->code == TTN_NEEDTEXT && n < TOOL_COUNT) note->text = BUTTONS[n].tooltip;
      break;
    }
    case WM_COMMAND:
      if (LoWord(w) != IDCANCEL) {
        ED_TB_IconPressed(LoWord(w) - FIRST_COMMAND);
        return 1;
      }
      ED_TB_CheckMenuItem(false);
      // WM_DESTROY is handled inside this call, so `bar` is already empty when it returns.
      // ED_TB_OpenClose and ED_TB_Close count on that.
      DestroyWindow(frame);
      INP_Clear();
      return 1;
    case WM_DESTROY:
      ImageList_Destroy(bar.images);
      bar = {};
      break;
  }
  return 0;
}

s_BMP* LoadStrip(const std::string& path) {
  int width = 0, height = 0;
  s_BMP* strip = ED_CreateBitmapFromFile(path.c_str(), &width, &height, 0);
  if (!strip) COM_message("cannot load: %s", path);
  return strip;
}

void MakeButtons(int count, int size) {
  std::vector<s_TBBUTTON> buttons;
  for (int n = 0; n < count; n++) buttons.push_back({n, FIRST_COMMAND + n, BUTTONS[n].style, n});
  bar.buttons = CreateToolbarEx(bar.frame, TOOLBAR_ID, buttons.data(), count, size, size);
  // Each place counts the separators put in before it. 15 is thus button 14, TOOL_SUB_SELECT,
  // moved on by the first separator; 27 is button 23, TOOL_DELETE, moved on by four.
  for (const int place : {2, 15, 18, 23, 27}) TB_InsertSeparator(bar.buttons, place);
  ShowWindow(bar.buttons, SW_SHOW);
}

void PlaceFrame(int count, int size) {
  constexpr int SPARE_HEIGHT = 4;
  RECT window, client;
  GetWindowRect(bar.frame, &window);
  GetClientRect(bar.frame, &client);
  i32 stored[4] = {};
  COM_WPOS_Get(WINDOW_SLOT, stored);
  // Zeros in both tested numbers count as nothing stored; the frame then keeps the corner at which
  // it opened.
  const POINT corner = stored[0] || stored[2] ? POINT{stored[0], stored[1]} : POINT{window.left, window.top};
  // Room for the buttons alone. 26 buttons of 16 pixels take 638 x 22 in a row, or 23 x 597 in a
  // column. The borders are added below, as window size less client size.
  const POINT inside =
      GAM_properties.tb_column ? POINT{size + 7, (size + 6) * count + 25} : POINT{(size + 7) * count + 40, size + 6};
  MoveWindow(bar.frame, corner.x, corner.y, inside.x + window.right - window.left - client.right,
             inside.y + window.bottom - window.top - client.bottom + SPARE_HEIGHT);
}

void ShowState() {
  ED_ChangeMode(ED_mode.mode, true);
  ED_MVQ_ReadFromRenderer();
  ED_TB_CheckButton(TOOL_SUB_SELECT, ED_sub_select);
  ED_TB_CheckButton(TOOL_SNAP, ED_mode.snap);
  ED_TB_CheckButton(TOOL_HELP_LIGHT, ED_help_light);
  ED_TB_CheckButton(TOOL_FOG, !ED_view_quality[ED_MVQ_FOG].state);
  ED_TB_CheckButton(TOOL_FAR_VIEW, I3D_driver->ViewDistanceFactor() != 1);
  ED_TB_UpdateAxisButtons();
}

// Tells how the buttons x, y, z and "uniform" look: 1 down, 0 up, -1 disabled.
int AxisButtonState(u32 axis) {
  switch (ED_mode.mode) {
    case MODE_MOVE:
    case MODE_DUPLICATE:
    case MODE_SNAP:
      // Here the buttons only show what the keys let a drag follow: without keys x and y are down
      // and z is disabled.
      return axis != UNIFORM && ED_AxesOfKeys()[axis] != 0 ? 1 : -1;
    case MODE_ROTATE:
      // An object's own axis shares the button of the plain one, which needs FIRST_OWN_AXIS to be
      // a multiple of 3.
      return axis == UNIFORM ? -1 : ED_mode.rotate_axis % 3 == axis;
    case MODE_SCALE:
      // Scaling counts from uniform: 0 is uniform, 1 to 3 are x, y and z. ED_ChangeAxis stores it
      // by the same formula.
      return ED_mode.scale_axis == (axis + 1) % 4;
    default:
      return -1;
  }
}

}  // namespace

void ED_TB_Create() {
  const char* size_name = GAM_properties.tb_big_icons ? "24" : "16";
  const std::string path = FMT_Text("dev\\editor\\main_%s.bmp", size_name);
  // Loaded before there is a window, so that a missing picture leaves no empty frame behind.
  s_BMP* strip = LoadStrip(path);
  if (!strip) return;
  // Pictures are square, so the height of the strip gives their size. A strip of 416 x 16 has 26;
  // a shorter one leaves out the last buttons.
  const int size = strip->h, count = std::min<int>(strip->w / size, TOOL_COUNT);
  // WM_INITDIALOG runs inside this call and sets `bar.frame`, which MakeButtons and PlaceFrame
  // need.
  ShowWindow(CreateDialogParam(GAM_instance, "IDD_ED_TOOLBAR", ED_MainWindow(), ED_TB_TooltipProc, 0), SW_SHOW);
  ED_TB_CheckMenuItem(true);
  MakeButtons(count, size);

  s_BMP* mask = LoadStrip(FMT_Text("dev\\editor\\main_%sa.bmp", size_name));
  bar.images = ImageList_Create(size, size, count);
  if (ImageList_Add(bar.images, strip, mask) < 0) COM_message("%s does not fit its mask", path);
  SetImages(bar.buttons, bar.images);
  DeleteObject(strip);
  DeleteObject(mask);

  PlaceFrame(count, size);
  ShowState();
}

// Sent, not posted, and along the same path as the designer's own closing, so the toolbar is gone
// on return.
void ED_TB_Release() {
  if (bar.frame) SendMessage(bar.frame, WM_COMMAND, IDCANCEL, 0);
}

void ED_TB_OpenClose() {
  if (bar.frame)
    ED_TB_Release();
  else
    ED_TB_Create();
  // Read after the switch, so a toolbar that could not be made is stored as closed.
  COM_WPOS_GetPtr()->toolbar_open = bar.frame != nullptr;
  COM_WPOS_Store();
}

// Builds an open toolbar anew, which takes over changed values of `tb_big_icons` and `tb_column`;
// a closed one stays closed.
void ED_TB_Close() {
  if (!bar.frame) return;
  ED_TB_Release();
  ED_TB_Create();
}

void ED_TB_IconPressed(u32 n) {
  if (n < TOOL_COUNT) BUTTONS[n].press();
}

void ED_TB_CheckButton(u32 n, bool state) { TB_Check(bar.buttons, FIRST_COMMAND + n, state); }

void ED_TB_SetButtonState(u32 n, int state) {
  TB_Enable(bar.buttons, FIRST_COMMAND + n, state >= 0);
  ED_TB_CheckButton(n, state > 0);
}

void ED_TB_UpdateAxisButtons() {
  if (!bar.buttons) return;
  // Needs the four axis buttons to follow each other in e_ED_ToolButton, in the order x, y, z,
  // uniform.
  for (u32 axis = 0; axis < 4; axis++) ED_TB_SetButtonState(TOOL_AXIS_X + axis, AxisButtonState(axis));
  ED_GetModeName();
}

c_Vector3 ED_AxesOfKeys() {
  const bool ctrl = INP_GetKey(KEY_LCTRL) || INP_GetKey(KEY_RCTRL);
  const bool shift = IsShiftHeld();
  return c_Vector3(!ctrl, !shift, ctrl && shift);
}

// Rotation has no uniform kind, so 3 changes nothing there; nor does any kind outside rotating and
// scaling.
void ED_ChangeAxis(u32 kind) {
  static constexpr const char* NAMES[] = {"X", "Y", "Z", "Uniform"};
  if (ED_mode.mode == MODE_ROTATE && kind < 3) {
    ED_mode.rotate_axis = kind;
    OSI_Set("Rotation axis: %s", NAMES[kind]);
  } else if (ED_mode.mode == MODE_SCALE && kind < 4) {
    ED_mode.scale_axis = (kind + 1) % 4;
    OSI_Set("Scale mode: %s", NAMES[kind]);
  } else {
    return;
  }
  // Called here too, because the next function returns before its own call when there is no
  // toolbar.
  ED_GetModeName();
  ED_TB_UpdateAxisButtons();
}
