/*
 * Opens one SDL window with an OpenGL context, shows pictures in it and turns what SDL reports
 * into s_WindowEvent. Open has to succeed before the window is used. Show uploads a picture, draws
 * it into the place that GetView leaves for it, lets the desktop view draw and swaps. TakeEvent
 * offers each SDL event that it handles to the desktop view first; what that does not take is
 * translated and waits in the queue events. Mouse positions in that queue are pixels from the
 * corner of the view, so drawing and input both depend on GetView.
 */
#include "host/window/screen_window.h"

#include <dlfcn.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <memory>
#include <utility>

#include "engine/core/utf8.h"
#include "engine/input/input.h"
#include "host/window/desktop_view.h"
#include "host/window/drawing.h"
#include "host/window/keys.h"
#include "host/window/toolkit.h"

namespace {

bool HasDisplay() { return getenv("DISPLAY") || getenv("WAYLAND_DISPLAY") || getenv("SDL_VIDEODRIVER"); }

s_WindowWish wish;  // whom to tell when the display is gone

// The callback is cleared before it is called, so it cannot run a second time for the same wish.
int OnLost(void*) {
  if (wish.lost) std::exchange(wish.lost, nullptr)(wish.user);
  return 0;
}

// The X library ends the program when its server is gone, but asks this first.
void WatchDisplay() {
  // RTLD_NOLOAD gives a handle only if the library is already in the program, so nothing is loaded
  // for a display that does without it. The dlclose below gives back just this one reference.
  void* const x11 = dlopen("libX11.so.6", RTLD_LAZY | RTLD_NOLOAD);
  using t_Set = void* (*)(int (*)(void*));
  if (!x11) return;
  if (const auto set = reinterpret_cast<t_Set>(dlsym(x11, "XSetIOErrorHandler"))) set(OnLost);
  dlclose(x11);
}

// The surface borrows the pixels instead of copying them, so they have to stay until it is freed.
// A row takes 4 bytes for each pixel: 32 pixels are 128 bytes.
SDL_Surface* MakeSurface(const s_WindowPicture& p) {
  if (!p.pixels) return nullptr;
  return SDL_CreateRGBSurfaceWithFormatFrom(const_cast<u32*>(p.pixels), static_cast<int>(p.width),
                                            static_cast<int>(p.height), 32, static_cast<int>(p.width * 4),
                                            SDL_PIXELFORMAT_ARGB8888);
}

}  // namespace

c_ScreenWindow::c_ScreenWindow() = default;

c_ScreenWindow::~c_ScreenWindow() {
  // The order matters: the desktop view and the texture need the context, and the context needs
  // the window.
  desktop_view.reset();
  // The swap in the assignment moves the texture into the temporary, which deletes it right here.
  // Left to the member's own destructor, it would go after the context had gone.
  shown = {};
  SDL_FreeCursor(cursor);
  if (context) SDL_GL_DeleteContext(context);
  if (window) SDL_DestroyWindow(window);
  SDL_Quit();
}

// On failure, what was already made is left to the destructor, and why tells what was missing.
bool c_ScreenWindow::Open(const s_WindowWish& wanted, std::string* why) {
  const auto fail = [&](const char* what) {
    *why = std::string(what) + ": " + SDL_GetError();
    return false;
  };
  if (!HasDisplay()) {
    *why = "there is no display";
    return false;
  }
  // SDL reads some of these only while it starts, so they are set before SDL_Init. The first
  // leaves signals to the program; the third lets the click that brings the window to the front
  // count as a click too.
  SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
  SDL_SetHint(SDL_HINT_VIDEO_MINIMIZE_ON_FOCUS_LOSS, "0");
  SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
  SDL_SetHint(SDL_HINT_VIDEODRIVER, "x11,wayland");  // none that shows nothing
  for (const char* const its_class : {"SDL_VIDEO_X11_WMCLASS", "SDL_VIDEO_WAYLAND_WMCLASS"})
    setenv(its_class, GAME_NAME, false);
  if (SDL_Init(SDL_INIT_VIDEO)) return fail("there is no display");
  // Hidden until its size, place and full screen are settled, so that nobody sees it jump.
  constexpr u32 FLAGS = SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI | SDL_WINDOW_HIDDEN;
  window = SDL_CreateWindow("", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, static_cast<int>(wanted.size.width),
                            static_cast<int>(wanted.size.height), FLAGS);
  if (!window) return fail("the display has no OpenGL");
  context = SDL_GL_CreateContext(window);
  if (!context) return fail("the display has no OpenGL");
  if (!FindDrawing()) {
    *why = "the display's OpenGL is not complete";
    return false;
  }
  SDL_SetWindowMinimumSize(window, 320, 240);
  // Pictures keep the display's rhythm, but a late one is shown at once instead of a whole turn later.
  if (SDL_GL_SetSwapInterval(wanted.for_server ? 0 : -1)) SDL_GL_SetSwapInterval(1);
  // MakeDesktopView multiplies by this, so it has to be known first.
  display_scale = DisplayScale(window);
  if (wanted.for_server) MakeDesktopView();
  wish = wanted;
  StayOnDisplay();
  // Read back, because StayOnDisplay may just have made the window smaller than was wished.
  SDL_GetWindowSize(window, &windowed.w, &windowed.h);
  SetFullScreen(wanted.full_screen);
  SDL_ShowWindow(window);
  was_maximised = wanted.size.maximised;
  if (was_maximised && !wanted.full_screen) SDL_MaximizeWindow(window);
  WatchDisplay();
  // This only queues the names; the first calls of TakeEvent hand them out.
  NameKeys();
  // With no picture yet, this just clears the window.
  Show({});
  return true;
}

// --- the picture ---

// Pixels of the window for each place that the mouse can be at: a dense display has several.
int c_ScreenWindow::ToPixels(int places) const {
  // With 1600 pixels across 800 places, place 10 is pixel 20. A window without width leaves the
  // number as it is.
  int across = 1, pixels = 1;
  SDL_GetWindowSize(window, &across, nullptr);
  SDL_GL_GetDrawableSize(window, &pixels, nullptr);
  return across > 0 ? places * pixels / across : places;
}

void c_ScreenWindow::Show(const s_WindowPicture& picture) {
  int width = 0, height = 0;
  SDL_GL_GetDrawableSize(window, &width, &height);
  // Nothing is uploaded either, so the texture keeps the last picture that was shown.
  if (IsHidden() || width <= 0 || height <= 0) return;
  shown.Take(picture);
  gl.Viewport(0, 0, width, height);
  gl.Clear(GL_COLOR_BUFFER_BIT);
  const s_ViewPlace view = GetView();
  // OpenGL counts from the bottom: in a window 600 high, a view at y 40 with height 500 starts at
  // 600 - 40 - 500 = 60.
  gl.Viewport(view.x, height - view.y - view.height, view.width, view.height);
  if (shown.Width()) DrawPicture(static_cast<u32>(view.width), static_cast<u32>(view.height));
  gl.Viewport(0, 0, width, height);
  if (desktop_view) desktop_view->Draw();
  SDL_GL_SwapWindow(window);
  gl.Finish();       // else the driver gathers pictures, and each one waits for those before it
  SDL_PumpEvents();  // while a level loads, nobody else tells the desktop that the program lives
}

void c_ScreenWindow::MakeDesktopView() {
  desktop_view = std::make_unique<c_DesktopView>(window, context, display_scale * letters);
}

// The unit is set only when the factor changes. Without a desktop view the factor is just kept,
// and MakeDesktopView uses it later.
void c_ScreenWindow::SetLetters(float factor) {
  if (std::exchange(letters, factor) != factor && desktop_view) desktop_view->SetUnit(display_scale * letters);
}

// Pixels for one unit of the toolkit. ToPixels cuts off fractions, so it is asked for 1000 places:
// at a density of 1.25 that gives 1250 and thus 1.25, where a single place would give 1.
float c_ScreenWindow::GetUnit() const {
  constexpr int MANY = 1000;
  return display_scale * letters * static_cast<float>(ToPixels(MANY)) / MANY;
}

// Once made, the desktop view stays; switching off only tells it to hide its frame.
void c_ScreenWindow::ShowDesktop(bool on) {
  if (on && !desktop_view) MakeDesktopView();
  if (desktop_view) desktop_view->ShowFrame(on);
}

void c_ScreenWindow::DrawPicture(u32 width, u32 height) {
  // At its own size a picture is copied pixel by pixel and stays sharp; only a scaled one is
  // smoothed. The calls work on the texture that Take has left bound.
  const int filter = width == shown.Width() && height == shown.Height() ? GL_NEAREST : GL_LINEAR;
  for (const u32 way : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER}) gl.TexParameteri(GL_TEXTURE_2D, way, filter);
  gl.Enable(GL_TEXTURE_2D);
  gl.Begin(GL_QUADS);
  // The first row of the picture belongs at the top, so v runs against y: (0, 0) lands at (-1, 1)
  // and (1, 1) at (1, -1), which fills the viewport.
  for (const auto& [u, v] : {std::pair{0.0f, 0.0f}, {1.0f, 0.0f}, {1.0f, 1.0f}, {0.0f, 1.0f}}) {
    gl.TexCoord2f(u, v);
    gl.Vertex2f(u * 2 - 1, 1 - v * 2);
  }
  gl.End();
}

bool c_ScreenWindow::IsHidden() const {
  return SDL_GetWindowFlags(window) & (SDL_WINDOW_MINIMIZED | SDL_WINDOW_HIDDEN);
}

s_ViewPlace c_ScreenWindow::GetView() const {
  s_ViewPlace view;
  SDL_GL_GetDrawableSize(window, &view.width, &view.height);
  // Without a desktop view the picture has the whole window. Otherwise the place comes in the
  // toolkit's units and is turned into pixels: at a unit of 1.5, x 30 becomes 45.
  if (!desktop_view) return view;
  const s_ViewPlace inner = desktop_view->GetView();
  const auto pixels = [unit = GetUnit()](int units) { return static_cast<int>(std::lround(float(units) * unit)); };
  return {pixels(inner.x), pixels(inner.y), pixels(inner.width), pixels(inner.height)};
}

void c_ScreenWindow::GetSize(u32* width, u32* height) const {
  // A hidden window has the size 0 by 0. Negative sizes, for which the desktop may leave no room,
  // become 0 too, as they would turn huge when unsigned.
  const s_ViewPlace view = IsHidden() ? s_ViewPlace() : GetView();
  *width = static_cast<u32>(std::max(view.width, 0));
  *height = static_cast<u32>(std::max(view.height, 0));
}

u32 c_ScreenWindow::GetRefreshRate() const {
  constexpr int USUAL = 60;
  SDL_DisplayMode mode;
  // The index is negative when SDL cannot tell the display; the first one is asked then. A rate of
  // 0 means unknown and gives 60.
  const bool known = !SDL_GetCurrentDisplayMode(std::max(SDL_GetWindowDisplayIndex(window), 0), &mode);
  return static_cast<u32>(known && mode.refresh_rate > 0 ? mode.refresh_rate : USUAL);
}

void c_ScreenWindow::SetSize(u32 width, u32 height) {
  // Kept even in full screen, where nothing else happens now: SetFullScreen applies it on the way
  // back. Clearing was_maximised keeps that way from maximising instead.
  windowed.w = static_cast<int>(width);
  windowed.h = static_cast<int>(height);
  was_maximised = false;
  if (IsFullScreen()) return;
  if (IsMaximised()) SDL_RestoreWindow(window);
  SDL_SetWindowSize(window, windowed.w, windowed.h);
  StayOnDisplay();
}

s_WindowSize c_ScreenWindow::GetSizeToKeep() const {
  // In full screen the window's own flag says nothing about before, so the remembered one counts.
  // The size is the last one that was neither maximised nor full screen.
  return {static_cast<u32>(windowed.w), static_cast<u32>(windowed.h), IsFullScreen() ? was_maximised : IsMaximised()};
}

// The corner is that of its frame, which it may not have yet.
void c_ScreenWindow::Place(const SDL_Rect& wanted) {
  // SDL places the inside of the window, so the frame is added: a corner at 0, 0 under a title bar
  // of 30 puts the inside at y 30.
  int top = 0, left = 0;
  SDL_GetWindowBordersSize(window, &top, &left, nullptr, nullptr);
  SDL_SetWindowSize(window, wanted.w, wanted.h);
  SDL_SetWindowPosition(window, wanted.x + left, wanted.y + top);
}

SDL_Rect c_ScreenWindow::GetDisplay() const {
  SDL_Rect all = {};
  SDL_GetDisplayBounds(std::max(SDL_GetWindowDisplayIndex(window), 0), &all);
  return all;
}

// With its frame. Where there is no window manager, nobody else keeps all of the window in sight.
void c_ScreenWindow::StayOnDisplay() {
  if (IsFullScreen() || IsMaximised()) return;
  // Starts as the whole display, in case SDL cannot tell the part that is free of the desktop's
  // bars.
  SDL_Rect room = GetDisplay(), is, seen;
  SDL_GetDisplayUsableBounds(std::max(SDL_GetWindowDisplayIndex(window), 0), &room);
  int top = 0, left = 0, bottom = 0, right = 0;
  SDL_GetWindowBordersSize(window, &top, &left, &bottom, &right);
  SDL_GetWindowSize(window, &is.w, &is.h);
  SDL_GetWindowPosition(window, &is.x, &is.y);
  // From the inside to the corner of the frame, which is what Place expects.
  is.x -= left;
  is.y -= top;
  // In a room of 1920x1080 with a title bar of 30, a window 1080 high shrinks to 1050. This also
  // has to come before the clamps, whose upper limit would otherwise fall below the lower one.
  seen.w = std::min(is.w, room.w - left - right);
  seen.h = std::min(is.h, room.h - top - bottom);
  seen.x = std::clamp(is.x, room.x, room.x + room.w - seen.w - left - right);
  seen.y = std::clamp(is.y, room.y, room.y + room.h - seen.h - top - bottom);
  if (!SDL_RectEquals(&is, &seen)) Place(seen);
}

// A full screen is never a mode of the display: whatever becomes of the program, the desktop is as it was.
void c_ScreenWindow::SetFullScreen(bool on) {
  if (on == IsFullScreen()) return;
  if (on) {
    was_maximised = IsMaximised();
    // A maximised size must not replace the normal one, to which the window is to return later.
    if (!was_maximised) SDL_GetWindowSize(window, &windowed.w, &windowed.h);
    int top = 0, left = 0;
    SDL_GetWindowPosition(window, &windowed.x, &windowed.y);
    SDL_GetWindowBordersSize(window, &top, &left, nullptr, nullptr);
    windowed.x -= left;
    windowed.y -= top;
    if (!was_maximised) Place(GetDisplay());  // where no window manager does
  }
  SDL_SetWindowFullscreen(window, on ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
  if (on) return;
  // The window manager knows the place of a maximised window, so windowed is not applied here.
  if (was_maximised) return SDL_MaximizeWindow(window);
  Place(windowed);
  StayOnDisplay();
  // The frame may come back only later, and its borders count as 0 until then. The next exposure
  // therefore checks the place once more, in TranslateWindow.
  gets_frame = true;
}
bool c_ScreenWindow::IsMaximised() const { return SDL_GetWindowFlags(window) & SDL_WINDOW_MAXIMIZED; }
bool c_ScreenWindow::IsFullScreen() const { return SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN_DESKTOP; }

void c_ScreenWindow::SetTitle(const char* title) { SDL_SetWindowTitle(window, title); }

void c_ScreenWindow::SetIcon(const s_WindowPicture& picture) {
  SDL_Surface* const surface = MakeSurface(picture);
  if (surface) SDL_SetWindowIcon(window, surface);
  // SDL has made its own copy of the icon by now. Freeing a null surface does nothing.
  SDL_FreeSurface(surface);
}

std::string c_ScreenWindow::GetCopied() const {
  char* const text = SDL_GetClipboardText();
  const std::string copied = text ? text : "";
  SDL_free(text);
  return copied;
}

// --- the mouse ---

// Once it is free again, it is where it was caught.
void c_ScreenWindow::CatchMouse(bool on) {
  // Catching twice would overwrite caught_at with a position from while the mouse was caught.
  if (on == static_cast<bool>(SDL_GetRelativeMouseMode())) return;
  if (on) SDL_GetMouseState(&caught_at.x, &caught_at.y);
  SDL_SetRelativeMouseMode(on ? SDL_TRUE : SDL_FALSE);
  if (on) return;
  SDL_WarpMouseInWindow(window, caught_at.x, caught_at.y);
  const s_ViewPlace view = GetView();
  // Queued by hand, so that the game learns at once where the pointer is again.
  events.push_back(
      {.kind = s_WindowEvent::e_Kind::move, .x = ToPixels(caught_at.x) - view.x, .y = ToPixels(caught_at.y) - view.y});
}

void c_ScreenWindow::SetCursor(e_WindowCursor kind, const s_WindowPicture& picture) {
  SDL_Cursor* const old = std::exchange(cursor, nullptr);
  if (kind == e_WindowCursor::picture) {
    SDL_Surface* const surface = MakeSurface(picture);
    if (surface) cursor = SDL_CreateColorCursor(surface, 0, 0);
    SDL_FreeSurface(surface);
  }
  // The default cursor also stands in for a picture without pixels. The old cursor is freed only
  // after this, when it is no longer in use.
  SDL_SetCursor(cursor ? cursor : SDL_GetDefaultCursor());
  SDL_FreeCursor(old);
  SDL_ShowCursor(kind != e_WindowCursor::none);
}

// --- what the user does ---

// Who still holds Esc, or taps it twice, has skipped a film before.
bool c_ScreenWindow::WasLeft(bool by_escape) {
  // The filter below is a plain function for SDL and can capture nothing, so it gets what it needs
  // through this struct.
  struct s_Presses {
    u32 before;
    bool escaped = false;
  } presses{escape_at};
  const auto keeps = [](void* out, SDL_Event* event) -> int {
    constexpr u32 TWICE = 500;  // milliseconds
    const bool is_escape = event->type == SDL_KEYDOWN && event->key.keysym.scancode == SDL_SCANCODE_ESCAPE;
    auto& found = *static_cast<s_Presses*>(out);
    // A press counts if it is new and comes more than 500 ms after the last one: with that at
    // 10000, one at 10300 is ignored and one at 10700 counts.
    found.escaped |= is_escape && !event->key.repeat && event->key.timestamp - found.before > TWICE;
    // Presses of Esc leave the queue whether they counted or not, so the game does not get them
    // afterwards. All else stays, also SDL_QUIT, which TakeEvent still has to report.
    return !is_escape;
  };
  SDL_PumpEvents();
  if (by_escape) SDL_FilterEvents(keeps, &presses);
  return presses.escaped || SDL_HasEvent(SDL_QUIT);
}

// Letters with Ctrl are commands; Cyrillic ones would come as text too.
static bool Writes(int held) { return !(held & KMOD_CTRL) || held & (KMOD_ALT | KMOD_MODE); }

bool c_ScreenWindow::TakeEvent(s_WindowEvent* out) {
  // What was asked for while drawing is done first, before newer input can change what it was
  // meant for.
  if (desktop_view) desktop_view->Act();
  SDL_Event event;
  // Leaves further input with SDL until the desktop has drawn what it is meant for. A hidden
  // window draws no frames, so waiting there would not end.
  const auto waits = [&] { return desktop_view && desktop_view->IsBehindHands() && !IsHidden(); };
  while (events.empty() && !waits() && SDL_PollEvent(&event)) {
    touched = true;
    if (event.type == SDL_KEYDOWN) writes = Writes(event.key.keysym.mod);
    // Text follows the press that made it, so the last key decides whether it counts. This comes
    // before the desktop view, whose fields do not get such text either.
    if (event.type == SDL_TEXTINPUT && !writes) continue;
    if (!desktop_view || !desktop_view->Take(event)) Translate(event);
  }
  if (events.empty()) return false;
  *out = events.front();
  // One SDL event may have queued several; each call hands out one, and SDL is asked again only
  // when none is left.
  events.pop_front();
  return true;
}

void c_ScreenWindow::Translate(const SDL_Event& e) {
  using enum s_WindowEvent::e_Kind;
  const s_ViewPlace view = GetView();
  switch (e.type) {
    case SDL_KEYDOWN:
    case SDL_KEYUP:
      return TranslateKey(e.key);
    case SDL_TEXTINPUT:
      return TranslateText(e.text.text);
    case SDL_KEYMAPCHANGED:
      return NameKeys();
    case SDL_MOUSEMOTION:
      // The position may be negative or beyond the view when the mouse is outside it. The movement
      // stays as SDL reports it, not turned into pixels.
      events.push_back({.kind = move,
                        .x = ToPixels(e.motion.x) - view.x,
                        .y = ToPixels(e.motion.y) - view.y,
                        .dx = e.motion.xrel,
                        .dy = e.motion.yrel});
      return;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP: {
      static constexpr u32 NUMBERS[] = {0, 2, 1, 3, 4};  // SDL counts the middle one second
      // Buttons beyond the fifth have no number and are dropped.
      if (e.button.button < 1 || e.button.button > std::size(NUMBERS)) return;
      events.push_back({.kind = button,
                        .down = e.type == SDL_MOUSEBUTTONDOWN,
                        .code = NUMBERS[e.button.button - 1],
                        .x = ToPixels(e.button.x) - view.x,
                        .y = ToPixels(e.button.y) - view.y});
      return;
    }
    case SDL_MOUSEWHEEL:
      // A whole notch gives 120, and half a notch of a finer wheel 60.
      events.push_back({.kind = wheel, .dy = static_cast<i32>(e.wheel.preciseY * 120)});
      return;
    case SDL_WINDOWEVENT:
      return TranslateWindow(e.window.event);
    case SDL_QUIT:
      events.push_back({.kind = close});
      return;
  }
}

void c_ScreenWindow::TranslateWindow(u8 event) {
  const bool is_focus = event == SDL_WINDOWEVENT_FOCUS_GAINED || event == SDL_WINDOWEVENT_FOCUS_LOST;
  if (is_focus) events.push_back({.kind = s_WindowEvent::e_Kind::focus, .down = event == SDL_WINDOWEVENT_FOCUS_GAINED});
  // Only a plain window's size is remembered, so that leaving full screen does not bring back a
  // size that filled the display.
  if (event == SDL_WINDOWEVENT_SIZE_CHANGED && !IsFullScreen() && !IsMaximised())
    SDL_GetWindowSize(window, &windowed.w, &windowed.h);
  if (event == SDL_WINDOWEVENT_EXPOSED && std::exchange(gets_frame, false)) StayOnDisplay();
}

void c_ScreenWindow::TranslateKey(const SDL_KeyboardEvent& key) {
  const bool down = key.state == SDL_PRESSED;
  const u32 place = KeyPlace(key.keysym.scancode);
  // Repeats count as well, so a held Esc keeps this time fresh for WasLeft.
  if (down && place == KEY_ESCAPE) escape_at = key.timestamp;
  if (down && place == KEY_GRAVE) {  // opens the console, and writes nothing, whatever the layout has on it
    writes = false;
    SDL_StopTextInput();  // an accent that it has begun would come with the next letter
    SDL_StartTextInput();
  }
  if (down && place == KEY_ENTER && key.keysym.mod & KMOD_ALT) {
    // Repeats are swallowed without switching, or holding the keys would make the window flicker.
    // Only presses end here: the release of Enter still goes to the game.
    if (!key.repeat) SetFullScreen(!IsFullScreen());
    return;
  }
  if (place)
    events.push_back({.kind = s_WindowEvent::e_Kind::key,
                      .down = down,
                      .repeated = key.repeat != 0,
                      .code = place,
                      .vk = KeyName(key.keysym.sym, place)});
}

// Tells the game which sign the current layout has on each key; done on opening and again whenever
// the layout changes.
void c_ScreenWindow::NameKeys() {
  for (int code = SDL_SCANCODE_A; code <= SDL_SCANCODE_NONUSBACKSLASH; code++) {
    const auto place = static_cast<SDL_Scancode>(code);
    const SDL_Keycode letter = SDL_GetKeyFromScancode(place);
    // Capitals lie 0x20 lower: 'a' 0x61 becomes 0x41, and 0xE9 becomes 0xC9. In the upper range
    // 0xF7 is the division sign, no letter.
    const bool is_small = (letter >= 'a' && letter <= 'z') || (letter >= 0xE0 && letter <= 0xFE && letter != 0xF7);
    // Only visible signs of Latin-1 are named. Keys with letters of other alphabets, or with no
    // sign, queue nothing.
    if (letter > ' ' && letter < 0x100 && letter != 0x7F)
      events.push_back({.kind = s_WindowEvent::e_Kind::named,
                        .code = KeyPlace(place),
                        .vk = static_cast<u32>(is_small ? letter - 0x20 : letter)});
  }
}

void c_ScreenWindow::TranslateText(const char* text) {
  // One event for each 16-bit unit, so a text that arrives in one piece may queue several.
  for (const char16_t letter : TXT_FromUtf8(text))
    events.push_back({.kind = s_WindowEvent::e_Kind::text, .code = letter});
}

c_Window* OpenWindow(const s_WindowWish& wanted, char* why, u32 size) {
  auto opened = std::make_unique<c_ScreenWindow>();
  std::string reason;
  // From here on the caller owns the window. On failure it is destroyed when this function
  // returns, which also shuts SDL down; the reason is copied out before that and cut to fit size.
  if (opened->Open(wanted, &reason)) return opened.release();
  snprintf(why, size, "%s", reason.c_str());
  return nullptr;
}
