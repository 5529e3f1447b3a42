// The window on the user's screen, as the program sees it. Whatever shows it lives in a library of its own, which is
// loaded only when a window is wanted: see screen_window.h.
#pragma once

#include <string>

#include "base/types.h"

constexpr char GAME_NAME[] = "Juntrava 2";

// What the user did. Places are pixels of the picture, from its upper left corner.
struct s_WindowEvent {
  enum class e_Kind : u8 {
    key,     // code: its place on the keyboard as e_INP_KEY, vk: what the layout calls it, 0 = nothing
    text,    // code: a character, by the layout
    named,   // code: a key's place, vk: the character that the layout has written on it
    move,    // x, y and the distance dx, dy
    button,  // code: 0 left, 1 right, 2 middle, 3 and 4 at the side
    wheel,   // dy: 120 a step, upwards is positive
    focus,   // down: has it
    close,
  } kind = e_Kind::close;
  bool down = false, repeated = false;
  u32 code = 0, vk = 0;
  i32 x = 0, y = 0, dx = 0, dy = 0;
};

struct s_WindowPicture {
  const u32* pixels = nullptr;  // 0xAARRGGBB, row by row from the top
  u32 width = 0, height = 0;
};

enum class e_WindowCursor : u8 { none, arrow, picture };

struct s_WindowSize {
  u32 width = 0, height = 0;
  bool maximised = false;  // then these come after it
};

class c_Window {
 public:
  virtual ~c_Window() = default;
  virtual bool TakeEvent(s_WindowEvent* out) = 0;  // false: no more
  // For the time in which nobody takes events: it was closed or, `by_escape`, Esc was pressed, which is no event then.
  virtual bool WasLeft(bool by_escape) = 0;
  virtual void Show(const s_WindowPicture&) = 0;  // fills its place; null: the last one; waits for the display
  // The desktop's windows: a menu bar, a toolbar and a panel around the picture, dialogs over it. Without them only a
  // dialog that waits for an answer is seen. Once they were shown, questions wait for the user.
  virtual void ShowDesktop(bool on) = 0;
  virtual void Copy(const std::string& text) = 0;  // UTF-8, for other programs too
  virtual std::string GetCopied() const = 0;
  virtual void CatchMouse(bool on) = 0;  // moves come as distances alone, and no cursor is seen
  virtual void SetCursor(e_WindowCursor, const s_WindowPicture& picture) = 0;
  virtual void SetIcon(const s_WindowPicture&) = 0;
  virtual void SetTitle(const char*) = 0;
  virtual void SetSize(u32 width, u32 height) = 0;  // of the window, once it does not fill the screen
  virtual s_WindowSize GetSizeToKeep() const = 0;   // for the next start
  virtual void SetLetters(float factor) = 0;        // of the desktop; 1: as the display has them
  virtual float GetUnit() const = 0;                // pixels for each unit of the desktop, whose letters are 15 high
  virtual void SetFullScreen(bool on) = 0;
  virtual bool IsFullScreen() const = 0;
  virtual void GetSize(u32* width, u32* height) const = 0;  // of the picture in pixels; 0 while it is minimised
  virtual u32 GetRefreshRate() const = 0;                   // pictures a second that the display takes
  virtual bool WasTouched() = 0;                            // since this was asked last: by keys, mouse or its frame
};

struct s_WindowWish {
  s_WindowSize size;
  bool full_screen = false;
  bool for_server = false;  // which waits for no display, and whose questions wait for the user from the start
  void (*lost)(void* user) = nullptr;  // the display is gone; the program ends when this returns
  void* user = nullptr;
};
// The library's exports. Null: `why` says what is missing.
extern "C" c_Window* OpenWindow(const s_WindowWish& wish, char* why, u32 size);
// Says something to a person when there is no other window, and waits until he has read it. False: it can't.
extern "C" bool TellInWindow(const char* text);
using t_OpenWindow = decltype(&OpenWindow);
using t_TellInWindow = decltype(&TellInWindow);
