/*
 * Keeps an in-memory desktop in the one global `desktop`, whose map owns the windows while order,
 * children, focus and timers hold plain pointers. SendMessage runs a window's procedure at once;
 * PostMessage queues. A procedure may destroy windows, its own included, so a destroyed window
 * leaves the map and its memory waits in `gone` until the outermost c_Running ends. Code that goes
 * on after a message therefore asks IsWindow again. Drawing is put off too: InvalidateRect only
 * marks pictures as stale, and Paint does the work.
 */
#include "engine/desktop/windows.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "base/format.h"
#include "engine/core/text_helpers.h"
#include "engine/desktop/pictures.h"
#include "engine/desktop/window_data.h"

s_DESKTOP desktop;

s_WND::~s_WND() { DeleteObject(picture); }

// The map owns the window; `order` and the parent's `children` only point to it. A kind other than
// none makes it a child, whose rc counts from the parent's client area.
s_WND* NewWindow(s_WND* parent, const s_CTL_DEF& def, const RECT& rc, WNDPROC proc) {
  auto made = std::make_unique<s_WND>();
  s_WND* wnd = made.get();
  wnd->def = def;
  wnd->parent = parent;
  wnd->rc = rc;
  wnd->proc = proc;
  wnd->is_child = def.kind != e_CTL::none;
  desktop.windows.emplace(wnd, std::move(made));
  desktop.order.push_back(wnd);
  if (parent) {
    parent->children.push_back(wnd);
    // emplace keeps an entry that exists: of two controls with the same id, GetDlgItem finds the
    // one made first.
    if (wnd->is_child) parent->by_id.emplace(def.id, wnd);
  }
  if (def.kind == e_CTL::picture) InvalidateRect(wnd, nullptr, 1);
  return wnd;
}

// Only the address is looked up and nothing is read through it, so a pointer to a destroyed window
// can be asked about.
bool IsWindow(s_WND* wnd) { return wnd && desktop.windows.contains(wnd); }

void Unmark(s_WND* wnd) {
  std::erase(desktop.order, wnd);
  std::erase(desktop.stale, wnd);
  std::erase_if(desktop.timers, [&](const s_TIMER& t) { return t.wnd == wnd; });
  // Posted input has a null wnd and stays queued for whoever has the focus later.
  std::erase_if(desktop.posted, [&](const s_POSTED& p) { return p.wnd == wnd; });
  if (desktop.capture == wnd) desktop.capture = nullptr;
  if (desktop.main == wnd) desktop.main = nullptr;
  if (desktop.focus == wnd) desktop.focus = nullptr;
}

// The window hears of its end while its controls still answer; then they go.
void DestroyWindow(s_WND* wnd) {
  if (!IsWindow(wnd) || wnd->ending) return;
  const c_Running running;
  wnd->ending = true;
  // The window is still in the map here, so its procedure is reached and GetDlgItem still finds
  // its controls.
  SendMessage(wnd, WM_DESTROY, 0, 0);
  // The nested call takes the child out of `children`. It returns at once for a child whose own
  // WM_DESTROY handler is destroying this parent; without the pop by hand this loop would never
  // end.
  while (!wnd->children.empty()) {
    s_WND* child = wnd->children.back();
    DestroyWindow(child);
    if (!wnd->children.empty() && wnd->children.back() == child) wnd->children.pop_back();  // it is ending already
  }
  const bool had_focus = desktop.focus == wnd;
  if (wnd->parent) {
    std::erase(wnd->parent->children, wnd);
    const auto named = wnd->parent->by_id.find(wnd->def.id);
    if (named != wnd->parent->by_id.end() && named->second == wnd) wnd->parent->by_id.erase(named);
  }
  Unmark(wnd);
  // No window is told of this change of focus. Unmark has cleared desktop.main if this was the
  // main window, so without a parent nobody has the focus then.
  if (had_focus) desktop.focus = IsWindow(wnd->parent) ? wnd->parent : desktop.main;
  const auto owned = desktop.windows.find(wnd);
  desktop.gone.push_back(std::move(owned->second));
  desktop.windows.erase(owned);
}

iptr CallWindowProc(WNDPROC proc, s_WND* wnd, u32 msg, uptr w, iptr l) {
  if (!proc || !IsWindow(wnd)) return 0;
  // Keeps the memory of a window that its own procedure destroys until the call is back.
  const c_Running running;
  return proc(wnd, msg, w, l);
}

iptr SendMessage(s_WND* wnd, u32 msg, uptr w, iptr l) {
  return IsWindow(wnd) ? CallWindowProc(wnd->proc, wnd, msg, w, l) : 0;
}

bool PostMessage(s_WND* wnd, u32 msg, uptr w, iptr l) {
  if (!IsWindow(wnd)) return false;
  desktop.posted.push_back({wnd, msg, w, l});
  return true;
}

s_WND* GetDlgItem(s_WND* dlg, int id) {
  if (!IsWindow(dlg)) return nullptr;
  const auto found = dlg->by_id.find(id);
  return found == dlg->by_id.end() ? nullptr : found->second;
}

int GetDlgCtrlID(s_WND* wnd) { return IsWindow(wnd) ? wnd->def.id : 0; }
s_WND* GetParent(s_WND* wnd) { return IsWindow(wnd) ? wnd->parent : nullptr; }

s_WND* DialogOf(s_WND* wnd) {
  while (wnd && !wnd->is_dialog) wnd = wnd->is_child ? wnd->parent : nullptr;
  return wnd;
}

// Texts.

void CopyOut(const std::string& text, char* out, int size) {
  // A negative size becomes 0 before the cast; -1 would turn into 4294967295.
  COM_TXT_CopyOut(text, out, static_cast<u32>(std::max(size, 0)));
}

void SetWindowText(s_WND* wnd, const char* text) {
  if (!IsWindow(wnd)) return;
  if (wnd->def.kind == e_CTL::edit) return SetEditText(wnd, text ? text : "");
  wnd->text = text ? text : "";
}

int GetWindowText(s_WND* wnd, char* out, int size) {
  if (out && size > 0) *out = 0;
  if (!IsWindow(wnd) || !out || size <= 0) return 0;
  CopyOut(wnd->def.kind == e_CTL::combo ? ListText(wnd, wnd->sel) : wnd->text, out, size);
  // Measured on the copy, so a text that was cut short reports the cut length.
  return static_cast<int>(strlen(out));
}

int GetDlgItemInt(s_WND* dlg, int id, bool* ok, bool is_signed) {
  const s_WND* control = GetDlgItem(dlg, id);
  i32 value = 0;
  // With is_signed false a text of -5 counts as unreadable: the result is 0, and only `ok` tells
  // it from a real 0.
  const bool read = control && FMT_ReadInt(control->text.c_str(), &value) && (value >= 0 || is_signed);
  if (ok) *ok = read;
  return read ? value : 0;
}

void SetDlgItemText(s_WND* dlg, int id, const char* text) { SetWindowText(GetDlgItem(dlg, id), text); }

void CheckDlgButton(s_WND* dlg, int id, int state) {
  if (s_WND* control = GetDlgItem(dlg, id)) control->check = std::clamp(state, 0, 2);
}

int IsDlgButtonChecked(s_WND* dlg, int id) {
  const s_WND* control = GetDlgItem(dlg, id);
  return control ? control->check : 0;
}

void CheckRadioButton(s_WND* dlg, int first, int last, int id) {
  for (int i = first; i <= last; i++) CheckDlgButton(dlg, i, i == id);
}

// State and focus.

bool EnableWindow(s_WND* wnd, bool on) {
  if (!IsWindow(wnd)) return false;
  const bool was_disabled = !wnd->enabled;
  wnd->enabled = on;
  return was_disabled;
}

bool IsWindowEnabled(s_WND* wnd) { return IsWindow(wnd) && wnd->enabled; }

// Climbs to the first hidden window or to one that lies on the screen itself; whether that one's
// parent is shown doesn't count. wnd must not be null.
bool IsShown(const s_WND* wnd) {
  while (wnd->shown && wnd->is_child && wnd->parent) wnd = wnd->parent;
  return wnd->shown;
}

void ShowWindow(s_WND* wnd, int how) {
  if (!IsWindow(wnd)) return;
  wnd->shown = how != SW_HIDE;
  if (wnd->shown) InvalidateRect(wnd, nullptr, 1);
  const bool minimise = how == SW_MINIMIZE;
  // WM_SIZE goes out only when the minimised state changes: SW_MINIMIZE sends w = 1, the next
  // SW_SHOW w = 0. SW_HIDE leaves the state as it is.
  if (how == SW_HIDE || minimise == wnd->minimised) return;
  wnd->minimised = minimise;
  SendMessage(wnd, WM_SIZE, minimise, 0);
}

// Tells the dialog that one of its controls lost or gained the focus. Controls without a code for it send message 0:
// pages apply their edits on the first message after the focus has moved.
static void TellFocus(s_WND* wnd, u32 code) {
  if (!IsWindow(wnd) || wnd->def.kind == e_CTL::none) return;
  if (wnd->def.kind == e_CTL::edit)
    Command(wnd, code);
  else
    SendMessage(wnd->parent, 0, 0, 0);
}

s_WND* SetFocus(s_WND* wnd) {
  s_WND* old = desktop.focus;
  // Null is allowed and leaves nobody with the focus.
  if ((wnd && !IsWindow(wnd)) || old == wnd) return old;
  const c_Running running;
  desktop.focus = wnd;
  TellFocus(old, EN_KILLFOCUS);
  // The handler of EN_KILLFOCUS may have moved the focus or destroyed wnd, which clears it; then
  // wnd must not hear that it gained it.
  if (desktop.focus == wnd) TellFocus(wnd, EN_SETFOCUS);
  return old;
}

s_WND* GetFocus() { return desktop.focus; }

void SetForegroundWindow(s_WND* wnd) {
  if (!IsWindow(wnd)) return;
  std::erase(desktop.order, wnd);
  desktop.order.push_back(wnd);
  if (DialogOf(desktop.focus) != wnd) SetFocus(wnd);
}

// Places.

POINT ClientOrigin(const s_WND* wnd) {
  // ScreenRect calls back here for the parent, and so on upwards. A framed window at 100,50 has
  // its client origin at 104,74, so a child at 10,10 lies at 114,84 on the screen.
  const RECT rc = ScreenRect(wnd);
  return wnd->framed ? POINT{rc.left + FRAME_SIDE, rc.top + FRAME_TOP} : POINT{rc.left, rc.top};
}

RECT ScreenRect(const s_WND* wnd) {
  if (!wnd->is_child || !wnd->parent) return wnd->rc;
  const POINT o = ClientOrigin(wnd->parent);
  return {wnd->rc.left + o.x, wnd->rc.top + o.y, wnd->rc.right + o.x, wnd->rc.bottom + o.y};
}

void MoveWindow(s_WND* wnd, int x, int y, int w, int h) {
  if (!IsWindow(wnd)) return;
  // Coordinates travel as 16 bits each in the message: -5 goes out as 0xFFFB.
  const auto limit = [](int v) { return std::clamp(v, -32768, 32767); };
  const RECT old = wnd->rc;
  x = limit(x);
  y = limit(y);
  w = std::max(limit(w), 0);
  h = std::max(limit(h), 0);
  wnd->rc = {x, y, x + w, y + h};
  if (old.left != x || old.top != y) SendMessage(wnd, WM_MOVE, 0, (x & 0xFFFF) | iptr(y & 0xFFFF) << 16);
  // A WM_MOVE handler may have destroyed the window. An unchanged size sends no WM_SIZE.
  if (!IsWindow(wnd) || (old.right - old.left == w && old.bottom - old.top == h)) return;
  InvalidateRect(wnd, nullptr, 1);
  RECT client;
  GetClientRect(wnd, &client);
  SendMessage(wnd, WM_SIZE, 0, (client.right & 0xFFFF) | iptr(client.bottom & 0xFFFF) << 16);
}

void GetWindowRect(s_WND* wnd, RECT* out) { *out = IsWindow(wnd) ? ScreenRect(wnd) : RECT{}; }

void GetClientRect(s_WND* wnd, RECT* out) {
  *out = {};
  if (!IsWindow(wnd)) return;
  const RECT& rc = wnd->rc;
  // A framed window of 200 x 100 has a client area of 192 x 72; one smaller than its frame gets 0,
  // not a negative size.
  const i32 across = wnd->framed ? 2 * FRAME_SIDE : 0, down = wnd->framed ? FRAME_TOP + FRAME_BOTTOM : 0;
  *out = {0, 0, std::max(rc.right - rc.left - across, 0), std::max(rc.bottom - rc.top - down, 0)};
}

void ScreenToClient(s_WND* wnd, POINT* p) {
  if (!IsWindow(wnd)) return;
  const POINT o = ClientOrigin(wnd);
  *p = {p->x - o.x, p->y - o.y};
}

void ClientToScreen(s_WND* wnd, POINT* p) {
  if (!IsWindow(wnd)) return;
  const POINT o = ClientOrigin(wnd);
  *p = {p->x + o.x, p->y + o.y};
}

int GetSystemMetrics(int what) { return what == 0 ? SCREEN_W : what == 1 ? SCREEN_H : 0; }

// Frames around controls and the status line are only looked at: what lies below them has the mouse.
s_WND* ControlAt(s_WND* wnd, POINT screen) {
  const auto is_looked_at = [](e_CTL kind) { return kind == e_CTL::group || kind == e_CTL::status; };
  const RECT rc = ScreenRect(wnd);
  if (!wnd->shown || screen.x < rc.left || screen.y < rc.top || screen.x >= rc.right || screen.y >= rc.bottom)
    return nullptr;
  // Backwards, so that of overlapping children the one made last is hit.
  for (size_t i = wnd->children.size(); i-- > 0;) {
    s_WND* child = wnd->children[i];
    if (!child->is_child || is_looked_at(child->def.kind)) continue;
    if (s_WND* hit = ControlAt(child, screen)) return hit;
  }
  return wnd;
}

// The rectangle and the erase flag are ignored: a picture goes stale as a whole, and any other
// window passes the call on to its direct picture children.
void InvalidateRect(s_WND* wnd, const RECT*, int) {
  if (!IsWindow(wnd)) return;
  if (wnd->def.kind != e_CTL::picture) {
    for (s_WND* child : wnd->children)
      if (child->def.kind == e_CTL::picture) InvalidateRect(child, nullptr, 1);
    return;
  }
  if (!wnd->stale) desktop.stale.push_back(wnd);
  wnd->stale = true;
}

void UpdateWindow(s_WND* wnd) {
  if (IsWindow(wnd) && wnd->stale) Paint(wnd);
}

// Procedures.

iptr GetUserData(s_WND* wnd) { return IsWindow(wnd) ? wnd->user : 0; }

void SetUserData(s_WND* wnd, iptr value) {
  if (IsWindow(wnd)) wnd->user = value;
}

WNDPROC SetWndProc(s_WND* wnd, WNDPROC proc) {
  if (!IsWindow(wnd)) return nullptr;
  return std::exchange(wnd->proc, proc);
}

void SetCapture(s_WND* wnd) { desktop.capture = IsWindow(wnd) ? wnd : nullptr; }
void ReleaseCapture() { desktop.capture = nullptr; }

// The host's windows.

s_WND* CreateFrame(const char* caption, int w, int h, WNDPROC proc) {
  // w and h are the client size: 800 x 600 makes a window of 808 x 628.
  s_WND* wnd = NewWindow(nullptr, {}, {0, 0, w + 2 * FRAME_SIDE, h + FRAME_TOP + FRAME_BOTTOM}, proc);
  wnd->framed = true;
  wnd->text = caption ? caption : "";
  if (!desktop.main) desktop.main = wnd;
  if (!desktop.focus) desktop.focus = wnd;
  return wnd;
}

s_WND* CreateStatusWindow(s_WND* parent, int parts) {
  if (!IsWindow(parent) || parts < 1) return nullptr;
  RECT client;
  GetClientRect(parent, &client);
  s_CTL_DEF def;
  def.kind = e_CTL::status;
  // A strip of 20 pixels at the bottom of the client area as it is now.
  s_WND* wnd = NewWindow(parent, def, {0, std::max(client.bottom - 20, 0), client.right, client.bottom}, ControlProc);
  wnd->rows.resize(parts);
  return wnd;
}
