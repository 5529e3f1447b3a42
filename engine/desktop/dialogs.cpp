// Dialogs: made from templates, modal ones with a loop that no headless run can hang in.
#include <algorithm>
#include <string>

#include "engine/desktop/driver.h"
#include "engine/desktop/loop.h"
#include "engine/desktop/window_data.h"
#include "engine/input/input.h"

namespace {

// The count covers rounds in which messages are still waiting after a pump. Rounds 1 to 99 go on;
// from the 100th the dialog is treated as one that waits.
constexpr int MAX_IDLE_ROUNDS = 100;  // of a dialog that keeps itself busy without anybody's help

// The dialog's own procedure sees a message first. When it leaves WM_CLOSE unhandled, closing
// becomes an IDCANCEL command, so a procedure needs one way out for both. The null test matters
// because the window exists before Create fills in dlg_proc.
iptr DialogProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  const iptr result = dlg->dlg_proc ? dlg->dlg_proc(dlg, msg, w, l) : 0;
  if (!result && msg == WM_CLOSE) SendMessage(dlg, WM_COMMAND, IDCANCEL, 0);
  return result;
}

POINT ControlSize(const s_CTL_DEF& def) {
  switch (def.kind) {
    case e_CTL::picture:
      return {64, 64};
    case e_CTL::list:
      return {200, 80};
    case e_CTL::tree:
      return {200, 160};
    case e_CTL::tab:
      return {300, 200};
    default:
      return {200, def.lines ? 80 : 20};
  }
}

// Controls stand below each other.
void MakeControls(s_WND* dlg, const char* controls) {
  constexpr i32 GAP = 4;
  i32 y = GAP, width = 0;
  for (const s_CTL_DEF& def : ParseTemplate(controls)) {
    if (def.kind == e_CTL::title || def.kind == e_CTL::panel) {
      // A title or panel row names the dialog and takes no room, so y stays as it is.
      dlg->text = def.purpose;
      dlg->beside_view = def.kind == e_CTL::panel;
      continue;
    }
    const POINT size = ControlSize(def);
    NewWindow(dlg, def, {GAP, y, GAP + size.x, y + size.y}, ControlProc);
    y += size.y + GAP;
    width = std::max(width, size.x + 2 * GAP);
  }
  const i32 across = dlg->framed ? 2 * FRAME_SIDE : 0, down = dlg->framed ? FRAME_TOP + FRAME_BOTTOM : 0;
  // A text and a button without lines move y from 4 to 28 to 52 and make the width 208, so a
  // frameless dialog is 208 by 52. The frame is added outside that. The left top corner is kept,
  // so it must be set before this runs.
  dlg->rc = {dlg->rc.left, dlg->rc.top, dlg->rc.left + std::max(width, 100) + across, dlg->rc.top + y + down};
}

// The control that gets the focus first must be one the user can operate; a picture counts when it
// acts as a button.
bool TakesFocus(const s_WND* wnd) {
  const e_CTL kind = wnd->def.kind;
  return wnd->enabled && wnd->shown && kind != e_CTL::none && kind != e_CTL::text && kind != e_CTL::group &&
         kind != e_CTL::status && kind != e_CTL::toolbar && kind != e_CTL::updown &&
         !(kind == e_CTL::picture && !wnd->def.is_button);
}

// Dialogs open beside the main window: over it, they would take the clicks that are meant for the view.
RECT FirstPlace() {
  constexpr i32 MARGIN = 100;
  // A main window that reaches the right edge of the screen would push dialogs out of sight, so
  // the left edge stays at least MARGIN inside it. The rectangle is empty; MakeControls gives it
  // its size.
  const i32 left = IsWindow(desktop.main) ? std::clamp(desktop.main->rc.right, MARGIN, SCREEN_W - MARGIN) : MARGIN;
  return {left, MARGIN, left, MARGIN};
}

s_WND* Create(const s_TEMPLATE* templ, s_WND* parent, DLGPROC proc, iptr param, bool modal) {
  if (!templ) return nullptr;
  if (!IsWindow(parent)) parent = nullptr;
  s_WND* dlg = NewWindow(parent, {}, {}, DialogProc);
  dlg->is_dialog = true;
  dlg->modal = modal;
  dlg->dlg_proc = proc;
  dlg->templ = templ->name;
  dlg->is_child = !modal && parent && (parent->is_dialog || parent->def.kind != e_CTL::none);  // a page of its parent
  // MakeControls reads this flag and the place to work out the final rectangle, so both come
  // before it.
  dlg->framed = !dlg->is_child;
  if (!dlg->is_child) dlg->rc = FirstPlace();
  MakeControls(dlg, templ->controls);

  const auto first = std::find_if(dlg->children.begin(), dlg->children.end(), TakesFocus);
  s_WND* control = first == dlg->children.end() ? dlg : *first;
  // The procedure gets the first usable control and may answer nonzero to have it focused. It may
  // also destroy windows, hence the test before SetFocus. A modal dialog takes the focus even on a
  // zero answer, unless the procedure has already put it somewhere inside.
  const bool wants_focus = SendMessage(dlg, WM_INITDIALOG, reinterpret_cast<uptr>(control), param) != 0;
  const bool has_focus = desktop.focus && DialogOf(desktop.focus) == dlg;
  if (IsWindow(control) && (wants_focus || (modal && !has_focus))) SetFocus(control);
  return dlg;
}

// Closes a dialog that nobody operates any more, as a user would, harder each time.
void GiveUp(s_WND* dlg, int attempt) {
  if (attempt == 0) {
    desk::Log("closed without an answer: " + dlg->templ);
    SendMessage(dlg, WM_COMMAND, IDCANCEL, 0);
  } else if (attempt == 1) {
    SendMessage(dlg, WM_CLOSE, 0, 0);
  } else {
    // This goes past the dialog's procedure, so one that ignores both cancel and close still ends,
    // with the result 0.
    EndDialog(dlg, 0);
  }
}

void RunModal(s_WND* dlg) {
  int attempts = 0, idle_rounds = 0;
  while (IsWindow(dlg) && !dlg->ended) {
    // The order decides who operates the dialog: a prepared step first, then the waiting messages,
    // then the idle step, and giving up last. A step runs before the pump and the loop tests the
    // dialog again after it, as any of these may end it.
    if (RunDialogStep(dlg)) {
      idle_rounds = 0;
      continue;
    }
    PumpMessages();
    if (!IsWindow(dlg) || dlg->ended) return;
    if (!desktop.posted.empty() && ++idle_rounds < MAX_IDLE_ROUNDS) continue;
    if (!desktop.quit && RunIdleStep()) continue;
    GiveUp(dlg, attempts++);
  }
}

}  // namespace

s_WND* ModalDialog() {
  const auto is_asking = [](const s_WND* wnd) { return wnd->is_dialog && wnd->modal && !wnd->ended; };
  // The search runs from the end of the order, so a dialog opened over another is found first. One
  // that has ended stays in the order until DialogBoxParam destroys it and must not count.
  const auto found = std::find_if(desktop.order.rbegin(), desktop.order.rend(), is_asking);
  return found == desktop.order.rend() ? nullptr : *found;
}

iptr DialogBoxParam(void*, const char* templ, s_WND* owner, DLGPROC proc, iptr param) {
  const s_TEMPLATE* found = FindDialog(templ);
  if (!found) return -1;
  const c_Running running;
  // Remembered before Create moves the focus, and given back at the end if that window still
  // exists.
  s_WND* focus = desktop.focus;
  s_WND* dlg = Create(found, owner, proc, param, true);
  RunModal(dlg);
  const iptr result = dlg->result;
  DestroyWindow(dlg);
  INP_Clear();  // the keys that were pressed in it are not meant for whoever goes on
  if (IsWindow(focus)) SetFocus(focus);
  return result;
}

s_WND* CreateDialogIndirectParam(void*, const s_TEMPLATE* templ, s_WND* parent, DLGPROC proc, iptr param) {
  const c_Running running;
  s_WND* dlg = Create(templ, parent, proc, param, false);
  return IsWindow(dlg) ? dlg : nullptr;
}

s_WND* CreateDialogParam(void* inst, const char* templ, s_WND* parent, DLGPROC proc, iptr param) {
  return CreateDialogIndirectParam(inst, FindDialog(templ), parent, proc, param);
}

// A template number is looked up as a name: 101 becomes "#101".
static std::string Numbered(int templ) { return "#" + std::to_string(templ); }

iptr DialogBoxParam(void* inst, int templ, s_WND* owner, DLGPROC proc, iptr param) {
  return DialogBoxParam(inst, Numbered(templ).c_str(), owner, proc, param);
}
s_WND* CreateDialogParam(void* inst, int templ, s_WND* parent, DLGPROC proc, iptr param) {
  return CreateDialogParam(inst, Numbered(templ).c_str(), parent, proc, param);
}
const s_TEMPLATE* FindDialog(int templ) { return FindDialog(Numbered(templ).c_str()); }

// Marks the dialog and destroys nothing, so a procedure may go on using its controls after the
// call; RunModal sees the mark and DialogBoxParam removes the window. The first result stands, a
// second call changes nothing.
void EndDialog(s_WND* dlg, iptr result) {
  if (!IsWindow(dlg) || dlg->ended) return;
  dlg->ended = true;
  dlg->result = result;
}
