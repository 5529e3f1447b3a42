/*
 * Routes the window's input to the active screen and brings that screen's picture to the display.
 * A hook on the window procedure queues the messages that concern the menus, and DispatchNext
 * later hands them over one by one, with mouse positions converted to the screen's own layout.
 * Clicks and typing made by program enter the same queue. Present draws the active screen into a
 * shared canvas and passes on the area that Draw returns.
 */
#include "game/menus/master_menu.h"

#include <utility>

#include "engine/console/console.h"
#include "engine/desktop/keys.h"
#include "engine/desktop/loop.h"
#include "engine/render/i3d_driver.h"
#include "game/core/settings/profile_store.h"
#include "game/gui/text.h"
#include "game/menus/screens.h"

namespace {

std::unique_ptr<c_GMENU_MasterMenu> master;
std::function<void()> poll_hook;

// Sampled when a message is queued, since the keys may have been let go by the time it is
// dispatched.
u32 HeldModifiers() {
  return (GetKeyState(VK_SHIFT) < 0 ? GUI_MOD_SHIFT : 0u) | (GetKeyState(VK_CONTROL) < 0 ? GUI_MOD_CONTROL : 0u);
}

bool IsForMenus(u32 msg, uptr w) {
  constexpr uptr CONSOLE_CHARACTER = '`';
  if (msg == WM_KEYDOWN || msg == WM_CHAR) return !CNS_IsOpen() && !(msg == WM_CHAR && w == CONSOLE_CHARACTER);
  return msg == WM_MOUSEMOVE || msg == WM_LBUTTONDOWN || msg == WM_LBUTTONUP || msg == WM_MOUSEWHEEL;
}

}  // namespace

bool GMENU_CreateMasterMenu_Normal() {
  // The old menu must go first: its destructor puts the window's own procedure back. Destroyed
  // after the new one was built, it would unhook that one, whose saved procedure would moreover be
  // WindowProc itself.
  master.reset();
  if (I3D_driver) master = std::make_unique<c_GMENU_MasterMenu>(GMENU_MakeRendererDisplay());
  return master != nullptr;
}

bool GMENU_CreateMasterMenu_Dedicated() {
  master.reset();
  const bool is_seen = I3D_driver && I3D_driver->MainWindow();
  master = std::make_unique<c_GMENU_MasterMenu>(is_seen ? GMENU_MakeRendererDisplay() : GMENU_MakeWindowDisplay());
  return true;
}

void GMENU_MasterMenu_Release() {
  master.reset();
  GMENU_ReleaseFileSystem();
}

c_GMENU_MasterMenu* GMENU_GetMasterMenu() { return master.get(); }

void GMENU_SetPollHook(std::function<void()> hook) { poll_hook = std::move(hook); }

void GMENU_RunPollHook() {
  if (const std::function<void()> hook = poll_hook) hook();  // it may replace itself
}

c_GMENU_MasterMenu::c_GMENU_MasterMenu(std::unique_ptr<c_GMENU_Display> shown_on) : display(std::move(shown_on)) {
  if (s_WND* const window = display->GetWindow()) window_proc = SetWndProc(window, WindowProc);
}

c_GMENU_MasterMenu::~c_GMENU_MasterMenu() {
  // IsWindow is false for null as well as for a window already destroyed.
  if (IsWindow(display->GetWindow())) SetWndProc(display->GetWindow(), window_proc);
}

// ---- input ----

// The console's own keys are decided before the window hands them to it: the Esc that closes it is not ours.
iptr c_GMENU_MasterMenu::WindowProc(s_WND* window, u32 msg, uptr w, iptr l) {
  if (!master) return 0;
  if (IsForMenus(msg, w)) master->Queue({msg, w, l, HeldModifiers()});
  return master->window_proc ? CallWindowProc(master->window_proc, window, msg, w, l) : 0;
}

void c_GMENU_MasterMenu::Queue(const s_Input& message) {
  constexpr size_t MOST_WAITING = 1024;
  // Without an active screen input is dropped, and a full queue drops the newest message.
  if (active && input.size() < MOST_WAITING) input.push_back(message);
}

bool c_GMENU_MasterMenu::Click(const char* name) {
  const c_GUI_BasicObject* const object = Find(name);
  if (!object) return false;
  const s_GUI_Rect middle = object->GetCanvasRect().Centred(0, 0), laid_out = active->GetArea();
  const s_GUI_Rect shown = display->GetPlace(laid_out.w, laid_out.h);
  // The inverse of the conversion in Dispatch. With a layout 640 wide shown at x 100 and 1280
  // wide, 320 becomes 100 + 320 * 1280 / 640 = 740.
  const i32 x = shown.x + middle.x * shown.w / laid_out.w, y = shown.y + middle.y * shown.h / laid_out.h;
  for (const u32 msg : {WM_MOUSEMOVE, WM_LBUTTONDOWN, WM_LBUTTONUP}) Queue({msg, 0, x + y * 65536, 0});
  return true;
}

void c_GMENU_MasterMenu::Type(const char* text) {
  // The cast keeps characters above 127 from being sign-extended.
  for (; *text; text++) Queue({WM_CHAR, static_cast<u8>(*text), 0, 0});
}

bool c_GMENU_MasterMenu::DispatchNext() {
  if (!active || input.empty()) return false;
  // Copied and removed before the dispatch, because the handler may attach another screen, which
  // clears the queue.
  const s_Input message = input.front();
  input.pop_front();
  Dispatch(message);
  return true;
}

void c_GMENU_MasterMenu::Dispatch(const s_Input& m) {
  constexpr i32 WHEEL_STEP = 120;
  const s_GUI_Rect laid_out = active->GetArea(), shown = display->GetPlace(laid_out.w, laid_out.h);
  // The words are signed, as a position left of or above the window's client area is negative. The
  // lower bound of 1 prevents a division by zero when nothing is shown.
  const i32 x = (static_cast<i16>(LoWord(static_cast<uptr>(m.l))) - shown.x) * laid_out.w / std::max(shown.w, 1);
  const i32 y = (static_cast<i16>(HiWord(static_cast<uptr>(m.l))) - shown.y) * laid_out.h / std::max(shown.h, 1);
  switch (m.msg) {
    case WM_KEYDOWN:
      space_was_used = active->PressKey({static_cast<u32>(m.w), m.mods}) && m.w == GUI_KEY_SPACE;
      return;
    case WM_CHAR:
      // Any character clears the flag, but only a space is swallowed.
      if (std::exchange(space_was_used, false) && m.w == ' ') return;
      return active->TypeChar(static_cast<char16_t>(m.w));
    case WM_MOUSEMOVE:
      return active->MoveMouse(x, y);
    case WM_LBUTTONDOWN:
      return active->PressMouse(x, y, m.mods);
    case WM_LBUTTONUP:
      return active->ReleaseMouse(x, y);
    default:
      // Rolling forward is positive in the message and negative for the screen: 240 gives -2.
      return active->TurnWheel(-static_cast<i16>(HiWord(m.w)) / WHEEL_STEP);
  }
}

// ---- the picture ----

void c_GMENU_MasterMenu::Attach(c_GUI_Root* screen) {
  if (screen == active) return;
  active = screen;
  DropInput();
  // The canvas may still hold another screen's picture, so everything has to be redrawn.
  screen->Invalidate(screen->GetArea());
}

void c_GMENU_MasterMenu::Detach(const c_GUI_Root* screen) {
  // A screen that was already replaced must not detach its successor.
  if (screen == active) active = nullptr;
}

void c_GMENU_MasterMenu::Present() {
  if (!active) return;
  u32 width = 0, height = 0;
  active->GetSize(&width, &height);
  if (!canvas || canvas->GetWidth() != width || canvas->GetHeight() != height)
    canvas.reset(new c_GUIB_Bitmap(width, height));
  display->Present(*canvas, active->Draw(canvas.get()));
}
