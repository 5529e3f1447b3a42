/*
 * Each pump sends the posted messages in their order, then the due timers, then repaints the stale
 * windows. A message posted with a window goes straight to it; one without is input and gets its
 * window only at delivery, from the focus, the capture or the place under the mouse.
 * MsgWaitForMultipleObjectsEx sleeps until a timer or its limit and then pumps once. Queue, timers
 * and the quit flag live in `desktop`, the cursor's place in `hands`; the cursor's picture and
 * show count are kept here.
 */
#include "engine/desktop/loop.h"

#include <algorithm>
#include <chrono>
#include <string_view>
#include <thread>
#include <utility>

#include "base/clock.h"
#include "base/format.h"
#include "engine/desktop/driver.h"
#include "engine/desktop/input_state.h"
#include "engine/desktop/keys.h"
#include "engine/desktop/system.h"
#include "engine/desktop/window_data.h"
#include "engine/files/archive.h"

namespace {

constexpr int MAX_MESSAGES = 1000;  // in one pump; what posts itself anew for ever goes on in the next

bool IsKey(u32 msg) { return msg == WM_KEYDOWN || msg == WM_CHAR; }

s_WND* WindowAt(POINT screen) {
  if (desktop.find) return desktop.find(screen);
  // Walked from the end: where windows overlap, the one later in the order gets the hit.
  for (size_t i = desktop.order.size(); i-- > 0;) {
    s_WND* wnd = desktop.order[i];
    if (wnd->is_child) continue;
    if (s_WND* hit = ControlAt(wnd, screen)) return hit;
  }
  return nullptr;
}

// No control has a use for these: they go on to the view, and the page takes what was typed until then.
bool IsCommand(uptr key) {
  // Ctrl with A, C, V, X, Y or Z is no command, so it stays with the focused control.
  const bool is_letter =
      key >= 'A' && key <= 'Z' && std::string_view("ACVXYZ").find(static_cast<char>(key)) == std::string_view::npos;
  return (is_letter && GetKeyState(VK_CONTROL) < 0) || (key >= VK_F1 && key <= VK_F12);
}

// Enter and Esc belong to the dialog that holds the focus, even when it is a page of another one.
bool DialogKey(s_WND* target, u32 msg, uptr key) {
  s_WND* dlg = DialogOf(target);
  if (!dlg || (key != VK_RETURN && key != VK_ESCAPE)) return false;
  const int id = key == VK_RETURN ? IDOK : IDCANCEL;
  s_WND* button = GetDlgItem(dlg, id);
  // The key is used up even when nothing is sent: neither a disabled button nor the WM_CHAR of the
  // same key lets it through to the control.
  if (msg == WM_KEYDOWN && (!button || button->enabled))
    SendMessage(dlg, WM_COMMAND, id, reinterpret_cast<iptr>(button));
  return true;
}

// Input finds its window when it is delivered: what came before may have moved the focus.
void DeliverInput(const s_POSTED& p) {
  // Holds through all handlers run below; PumpPosted sets it back to -1, after the early return
  // too.
  hands.modifiers_then = p.modifiers;
  s_WND* target = desktop.focus ? desktop.focus : desktop.main;
  iptr l = p.l;
  if (IsKey(p.msg)) {
    if (p.msg == WM_KEYDOWN && DialogOf(target) && !ModalDialog() && IsCommand(p.w)) {
      SetFocus(desktop.main);
      target = desktop.main;
    }
    if (DialogKey(target, p.msg, p.w)) return;
  } else if (p.msg != WM_MOUSEWHEEL) {
    // Each half is a signed 16-bit number: 0xFFFF is -1, left of or above the screen's origin.
    POINT at = {static_cast<i16>(l & 0xFFFF), static_cast<i16>(l >> 16 & 0xFFFF)};
    target = desktop.capture ? desktop.capture : WindowAt(at);
    ScreenToClient(target, &at);
    l = (at.x & 0xFFFF) | iptr(at.y & 0xFFFF) << 16;
  }
  SendMessage(target, p.msg, p.w, l);
}

void RunTimers() {
  if (desktop.timers.empty()) return;
  const u64 now = clk::Now();
  std::vector<s_TIMER> due;
  for (s_TIMER& t : desktop.timers) {
    if (t.due > now) continue;
    // Counted from now, not from the missed time: with period 10, due at 100 and run at 135, it
    // sends one message and is next due at 145.
    t.due = now + t.period;
    due.push_back(t);
  }
  const auto lives = [](const s_TIMER& t) {
    return std::any_of(desktop.timers.begin(), desktop.timers.end(),
                       [&](const s_TIMER& o) { return o.wnd == t.wnd && o.id == t.id; });
  };
  // Handlers may set or kill timers, so the loop runs over copies and skips those killed by an
  // earlier handler.
  for (const s_TIMER& t : due)
    if (lives(t)) SendMessage(t.wnd, WM_TIMER, t.id, 0);
}

}  // namespace

int PumpPosted() {
  int done = 0;
  for (; !desktop.posted.empty() && done < MAX_MESSAGES; done++) {
    const s_POSTED p = desktop.posted.front();
    // Off the queue before it is sent: a handler that pumps again must not meet the same message.
    desktop.posted.pop_front();
    if (p.wnd)
      SendMessage(p.wnd, p.msg, p.w, p.l);
    else
      DeliverInput(p);
    hands.modifiers_then = -1;
  }
  return done;
}

bool PumpMessages() {
  const c_Running running;
  PumpPosted();
  RunTimers();
  // A copy, because Paint erases from desktop.stale.
  const std::vector<s_WND*> stale = desktop.stale;
  for (s_WND* wnd : stale) UpdateWindow(wnd);
  return !desktop.quit;
}

void PostQuitMessage() { desktop.quit = true; }
void TakeBackQuitMessage() { desktop.quit = false; }

u32 MsgWaitForMultipleObjectsEx(u32 ms) {
  if (desktop.posted.empty() && !desktop.quit) {
    const u64 now = clk::Now();
    u64 until = now + ms * clk::MILLISECOND;
    // A timer already overdue counts as now; otherwise the unsigned difference below would wrap to
    // a huge sleep.
    for (const s_TIMER& t : desktop.timers) until = std::min(until, std::max(t.due, now));
    // Rounded up: a part of a millisecond sleeps a whole one, so the pump does not wake just
    // before the timer is due.
    Sleep(static_cast<u32>((until - now + clk::MILLISECOND - 1) / clk::MILLISECOND));
  }
  PumpMessages();
  return 0;
}

uptr SetTimer(s_WND* wnd, uptr id, u32 ms) {
  if (!IsWindow(wnd) || !id) return 0;
  // Keeps one entry for each window and id.
  KillTimer(wnd, id);
  const u64 period = std::max(ms, 1u) * clk::MILLISECOND;
  desktop.timers.push_back({wnd, id, period, clk::Now() + period});
  return id;
}

void KillTimer(s_WND* wnd, uptr id) {
  std::erase_if(desktop.timers, [&](const s_TIMER& t) { return t.wnd == wnd && t.id == id; });
}

// Mouse and cursor.

void GetCursorPos(POINT* out) { *out = hands.cursor; }

void SetCursorPos(int x, int y) { hands.cursor = {std::clamp(x, 0, SCREEN_W - 1), std::clamp(y, 0, SCREEN_H - 1)}; }

s_WND* WindowFromPoint(POINT screen) { return WindowAt(screen); }

struct s_CURSOR {
  std::string file;  // empty: one of the system's
};
static s_CURSOR* shown_cursor = nullptr;

// Hiding twice takes showing twice to undo: 0, -1, -2, -1, 0.
static int cursor_count = 0;
int ShowCursor(bool on) {
  cursor_count += on ? 1 : -1;
  return cursor_count;
}
bool desk::IsCursorHeld() { return cursor_count < 0; }
bool desk::SeesCursor() { return shown_cursor && cursor_count >= 0; }

s_CURSOR* LoadCursor(int) {
  // One object for every number asked for; its empty file name keeps DestroyCursor from deleting
  // it.
  static s_CURSOR arrow;
  return &arrow;
}

s_CURSOR* LoadCursorFile(const char* path) { return path && BF_FileExist(path) ? new s_CURSOR{path} : nullptr; }

s_CURSOR* SetCursor(s_CURSOR* cursor) { return std::exchange(shown_cursor, cursor); }

void DestroyCursor(s_CURSOR* cursor) {
  if (!cursor || cursor->file.empty()) return;
  if (shown_cursor == cursor) shown_cursor = nullptr;
  delete cursor;
}

int ShellExecuteA(const char*, const char* target, int) {
  // ShellExecute reports success by a value above 32.
  constexpr int DONE = 33;
  desk::Log(FMT_Text("open: %s", target));
  return DONE;
}
