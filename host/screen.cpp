#include "host/screen.h"

#include <dlfcn.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <thread>
#include <utility>

#include "base/clock.h"
#include "base/format.h"
#include "engine/console/console.h"
#include "engine/core/utf8.h"
#include "engine/desktop/clipboard.h"
#include "engine/desktop/driver.h"
#include "engine/desktop/keys.h"
#include "engine/desktop/loop.h"
#include "engine/input/input.h"
#include "engine/input/key_names.h"
#include "engine/render/soft_driver.h"
#include "game/core/settings/known_settings.h"
#include "game/frame/menu_slots.h"

namespace {

// Keys that go on working while they are held, in a line of text or a list. Letters repeat by themselves.
bool Repeats(u32 vk) { return vk == VK_BACK || vk == VK_DELETE || (vk >= VK_PAGE_UP && vk <= VK_DOWN); }

struct s_Size {
  u32 width = 0, height = 0;
};

// As the options page shows it; empty when there is no such setting.
std::string ChosenText(s_OPT_Name name) {
  const s_OPT_Setting* const setting = OPT_Find(name);
  if (!setting || setting->params.empty()) return "";
  const s_OPT_Param& param = setting->params[0];
  return param.value.u < param.choices.size() ? TXT_ToUtf8(param.choices[param.value.u]) : "";
}

// The chosen one of "1280x720, 1920x1080, ..."; where a slip in the settings' file leaves none, one for every screen.
s_Size ChosenResolution() {
  const std::string text = ChosenText("opt.gfx.resolution");
  const size_t x = std::min(text.find('x'), text.size());
  i32 width = 0, height = 0;
  if (x == text.size() || !FMT_ReadInt(text.substr(0, x).c_str(), &width) ||
      !FMT_ReadInt(text.substr(x + 1).c_str(), &height) || width < 64 || height < 64)
    return {1280, 720};
  return {static_cast<u32>(width), static_cast<u32>(height)};
}

// Of "75 %, 100 %, ...", as a factor.
float ChosenLetters() {
  const std::string text = ChosenText("opt.gfx.editorletters");
  i32 percent = 0;
  const bool is_known =
      FMT_ReadInt(text.substr(0, text.find(' ')).c_str(), &percent) && percent >= 50 && percent <= 400;
  return is_known ? static_cast<float>(percent) / 100 : 1;
}

// A texture file's pixels as long as it lives.
class c_Texture {
 public:
  c_Texture(c_SoftDriver* d, const char* file) : driver(d), texture(d->LoadTexture(file)) {
    s_I3D_Lock lock;
    lock.tex = texture;
    picture.pixels = static_cast<const u32*>(driver->LockTexture(&lock));
    driver->TextureSize(texture, &picture.width, &picture.height);
  }
  ~c_Texture() { driver->ReleaseTexture(texture); }
  c_Texture(const c_Texture&) = delete;
  s_WindowPicture picture;

 private:
  c_SoftDriver* driver;
  I3D_TEX texture;
};

}  // namespace

float ChooseUnit(u32 width, u32 height, bool as_editor) {
  constexpr float LEAST_WIDTH = 800, LEAST_HEIGHT = 600;  // what the game's menus need
  if (as_editor) return 1;
  return std::min(static_cast<float>(width) / LEAST_WIDTH, static_cast<float>(height) / LEAST_HEIGHT);
}

c_Screen::~c_Screen() {
  CLP_Share({}, {});
  window.reset();
  if (library_handle) dlclose(library_handle);
}

bool c_Screen::Open(const std::string& library, const s_WindowWish& wish, std::string* why) {
  library_handle = dlopen(library.c_str(), RTLD_NOW | RTLD_LOCAL);
  const auto open = library_handle ? reinterpret_cast<t_OpenWindow>(dlsym(library_handle, "OpenWindow")) : nullptr;
  if (!open) {
    *why = FMT_Text("its library does not load: %s", dlerror());
    return false;
  }
  char reason[512] = "";
  s_WindowWish wanted = wish;
  const s_Size chosen = ChosenResolution();
  if (!wanted.size.width) wanted.size = {chosen.width, chosen.height};
  wanted.full_screen = OPT_IsOn("opt.gfx.fullscreen");
  window.reset(open(wanted, reason, sizeof reason));
  if (!window) {
    *why = reason;
    return false;
  }
  CLP_Share([this] { return window->GetCopied(); }, [this](const std::string& text) { window->Copy(text); });
  seen_resolution = OPT_GetInt("opt.gfx.resolution");
  seen_full_screen = wanted.full_screen;
  const c_Texture icon(driver, "g\\textures\\icon.tga");
  window->SetIcon(icon.picture);
  FitPicture(false);
  return true;
}

bool TellInOwnWindow(const std::string& library, const std::string& text) {
  void* const handle = dlopen(library.c_str(), RTLD_NOW | RTLD_LOCAL);
  const auto tell = handle ? reinterpret_cast<t_TellInWindow>(dlsym(handle, "TellInWindow")) : nullptr;
  const bool told = tell && tell(text.c_str());
  if (handle) dlclose(handle);
  return told;
}

bool c_Screen::WaitForUser() {
  if (std::exchange(caught, false)) window->CatchMouse(false);
  const bool open = TakeEvents();
  window->Show({});
  std::this_thread::sleep_for(std::chrono::milliseconds(5));
  return open;
}

void c_Screen::ShowServer(s_WND* dialog) {
  using clk::SECOND;
  constexpr u64 PAUSE = SECOND / 25;
  const u64 now = clk::Now();
  // Where no graphics card helps, a picture costs as much as several of the server's frames.
  if (window->WasTouched() || std::exchange(server_lines, CNS_GetHistoryEnd()) != CNS_GetHistoryEnd())
    server_rests_at = now + SECOND / 2;
  if (now - server_shown_at < (now < server_rests_at ? PAUSE : SECOND)) return;
  server_shown_at = now;
  char text[256] = "";
  GetWindowText(dialog, text, sizeof text);
  ShowTitle(text);
  if (std::exchange(cursor_kind, e_WindowCursor::arrow) != e_WindowCursor::arrow) window->SetCursor(cursor_kind, {});
  window->Show({});
}

void c_Screen::ShowTitle(const std::string& text) {
  if (title == text) return;
  title = text;
  window->SetTitle(TXT_AsUtf8(title).c_str());
}

void c_Screen::Show() { window->Show({driver->Shown(), driver->Width(), driver->Height()}); }

// --- sizes and looks ---

void c_Screen::FitPicture(bool as_editor) {
  ApplySettings();
  DressWindow(as_editor);
  if (std::exchange(shows_desktop, as_editor) != as_editor) view_has_moved = true;
  if (as_editor || edits) window->ShowDesktop(as_editor);
  edits |= as_editor;
  window->GetSize(&width, &height);
  if (!width || !height) return;
  // A full screen is as large as it is; the resolution says how finely it is painted.
  u32 lines = height;
  if (const s_Size chosen = ChosenResolution(); window->IsFullScreen() && chosen.height)
    lines = std::min(lines, chosen.height);
  const u32 across = std::max(static_cast<u32>(std::lround(double(width) * lines / height)), 1u);
  const float of_desktop = window->GetUnit() * static_cast<float>(lines) / static_cast<float>(height);
  const float unit = as_editor ? of_desktop : ChooseUnit(across, lines, false);
  if (across == driver->Width() && lines == driver->Height() && unit == shown_unit) return;
  shown_unit = unit;
  view_has_moved = true;
  driver->Resize(across, lines, unit);
  RECT client, whole;
  s_WND* const main = driver->MainWindow();
  GetClientRect(main, &client);
  GetWindowRect(main, &whole);
  MoveWindow(main, whole.left, whole.top,
             static_cast<int>(driver->ScreenWidth()) + whole.right - whole.left - client.right,
             static_cast<int>(driver->ScreenHeight()) + whole.bottom - whole.top - client.bottom);
}

// Takes over what has changed on the options page since the last frame.
void c_Screen::ApplySettings() {
  const i32 resolution = OPT_GetInt("opt.gfx.resolution");
  const bool full_screen = OPT_IsOn("opt.gfx.fullscreen");
  if (std::exchange(seen_full_screen, full_screen) != full_screen) window->SetFullScreen(full_screen);
  if (window->IsFullScreen() != seen_full_screen) {  // Alt+Enter has changed it
    seen_full_screen = !seen_full_screen;
    const t_OPT_Value value{.i = seen_full_screen};
    if (s_OPT_Setting* const setting = OPT_Find("opt.gfx.fullscreen")) setting->SetValues(&value);
  }
  const i32 letters = OPT_GetInt("opt.gfx.editorletters");
  if (std::exchange(seen_letters, letters) != letters) window->SetLetters(ChosenLetters());
  if (std::exchange(seen_resolution, resolution) == resolution) return;
  const s_Size chosen = ChosenResolution();
  window->SetSize(chosen.width, chosen.height);
}

void c_Screen::DressWindow(bool as_editor) {
  ShowTitle(driver->Caption());
  // The game has the mouse while it is played, and the editor's camera while it turns.
  const bool arrow = desk::SeesCursor() || (as_editor && !desk::IsCursorHeld()), typing = CNS_IsOpen();
  const bool plays = INP_GetMouseExclusive() && !arrow && !typing && driver->Cursor().empty();
  wants_mouse = plays;
  const bool catches = focused && (plays || desk::IsCursorHeld());
  if (std::exchange(caught, catches) != catches) {
    window->CatchMouse(catches);
    if (plays) INP_HostFocus(true);
  }

  const e_WindowCursor kind = !driver->Cursor().empty() ? e_WindowCursor::picture
                              : arrow || typing         ? e_WindowCursor::arrow
                                                        : e_WindowCursor::none;
  if (kind == cursor_kind && cursor == driver->Cursor()) return;
  cursor_kind = kind;
  cursor = driver->Cursor();
  const c_Texture texture(driver, cursor.c_str());
  window->SetCursor(kind, texture.picture);
}

// --- what the user does ---

// A button that is released in the same frame in which the mouse has moved goes up in the next one: what it held has
// moved that far.
bool c_Screen::TakeEvents() {
  using enum s_WindowEvent::e_Kind;
  if (release) Take(*std::exchange(release, std::nullopt));
  bool open = true, moved = false;
  for (s_WindowEvent event; window->TakeEvent(&event);) {
    if (buttons && moved && event.kind == button && !event.down) {
      release = event;
      break;
    }
    moved |= event.kind == move;
    if (event.kind == close)
      open = false;
    else
      Take(event);
  }
  return open;
}

void c_Screen::Take(const s_WindowEvent& e) {
  switch (e.kind) {
    case s_WindowEvent::e_Kind::key:
      if (!e.repeated || Repeats(e.vk)) desk::KeyAt(e.code, static_cast<int>(e.vk), e.down);
      // Menus know the console's key by its letter, whatever the layout has there.
      if (e.code == KEY_GRAVE && e.down && !e.repeated && GM_menus.IsAnyOpen()) desk::Char(u'`');
      return;
    case s_WindowEvent::e_Kind::text:
      return desk::Char(static_cast<char16_t>(e.code));
    case s_WindowEvent::e_Kind::named:
      return INP_HostKeyName(e.code, static_cast<char>(e.vk));
    case s_WindowEvent::e_Kind::move:
      if (caught) return INP_HostMouse(e.dx, e.dy);
      MoveCursor(e.x, e.y);
      if (shows_desktop && !buttons) INP_HostFocus(true);  // it works there, and turns nobody's head in the test game
      return;
    case s_WindowEvent::e_Kind::button:
      return TakeButton(e);
    case s_WindowEvent::e_Kind::wheel:
      return desk::Wheel(e.dy);
    case s_WindowEvent::e_Kind::focus:
      focused = e.down;
      if (focused)
        focused_at = clk::Real();
      else
        LoseFocus();
      return;
    case s_WindowEvent::e_Kind::close:
      return;
  }
}

void c_Screen::MoveCursor(i32 x, i32 y) {
  if (!width || !height) return;
  POINT at = {static_cast<i32>(u32(std::max(x, 0)) * driver->ScreenWidth() / width),
              static_cast<i32>(u32(std::max(y, 0)) * driver->ScreenHeight() / height)};
  ClientToScreen(driver->MainWindow(), &at);
  if (std::exchange(view_has_moved, false)) SetCursorPos(at.x, at.y);  // the view has, not the mouse
  desk::Mouse(at.x, at.y, buttons);
}

// What went down on the desktop also goes up there, although the game may have taken the mouse meanwhile.
void c_Screen::TakeButton(const s_WindowEvent& e) {
  constexpr u64 OF_ONE_CLICK = clk::SECOND / 5;  // focus and button, which slow frames may part
  // This click only takes the mouse.
  if (e.down && wants_mouse && (!caught || clk::Real() - focused_at < OF_ONE_CLICK)) return;
  const int bit = e.code < 3 ? 1 << e.code : 0;
  if (!bit || (e.down ? caught : !(buttons & bit))) return INP_HostButton(e.code, e.down);
  if (!caught) MoveCursor(e.x, e.y);
  buttons = e.down ? buttons | bit : buttons & ~bit;
  POINT at;
  GetCursorPos(&at);
  desk::Mouse(at.x, at.y, buttons);
}

void c_Screen::LoseFocus() {
  POINT at;
  GetCursorPos(&at);
  if (std::exchange(buttons, 0)) desk::Mouse(at.x, at.y, 0);
  INP_HostFocus(false);
}
