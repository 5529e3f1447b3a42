// Links the user's window and the game: brings the game keys, mouse and sizes, and the window its pictures.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "host/window/window.h"

class c_SoftDriver;
struct s_WND;

// Pixels of the game's units: everything it draws over the scene grows with the picture. An editor counts pixels.
float ChooseUnit(u32 width, u32 height, bool as_editor);

// When the game has none, or none any more; waits until it was read. False: there is no display for it.
bool TellInOwnWindow(const std::string& library, const std::string& text);

class c_Screen {
 public:
  explicit c_Screen(c_SoftDriver* shown) : driver(shown) {}
  ~c_Screen();
  c_Screen(const c_Screen&) = delete;
  // False: `why` says what is missing. `lost` runs when the display is gone; the program ends after it.
  bool Open(const std::string& library, const s_WindowWish& wish, std::string* why);

  // Waits while a question stands open, and the game's frame with it. False: the window was closed.
  bool WaitForUser();
  void Show();        // what the game has painted
  bool TakeEvents();  // before each frame; false: the window was closed
  bool WasLeft(bool by_escape) { return window->WasLeft(by_escape); }  // within a frame
  void FitPicture(bool as_editor);  // to the window's size; an editor shows pixels, a game grows with its height
  void ShowServer(s_WND* dialog);   // between its frames
  bool HasFocus() const { return focused; }
  s_WindowSize GetSizeToKeep() const { return window->GetSizeToKeep(); }
  u32 GetRefreshRate() const { return window->GetRefreshRate(); }

 private:
  void Take(const s_WindowEvent&);
  void TakeButton(const s_WindowEvent&);
  void MoveCursor(i32 x, i32 y);
  void LoseFocus();
  void ShowTitle(const std::string& text);
  void ApplySettings();
  void DressWindow(bool as_editor);

  void* library_handle = nullptr;
  std::unique_ptr<c_Window> window;
  c_SoftDriver* driver;
  bool focused = true, caught = false;  // the keys, the mouse
  bool wants_mouse = false;             // the game is played
  u64 focused_at = 0;
  bool edits = false;           // the editor has been seen
  bool shows_desktop = false;   // now
  bool view_has_moved = false;  // since the cursor was seen
  float shown_unit = 0;
  u64 server_shown_at = 0, server_rests_at = 0;
  u32 server_lines = 0;                  // of its console
  u32 width = 0, height = 0;             // of the window
  int buttons = 0;                       // held on the desktop: 1 left, 2 right, 4 middle
  std::optional<s_WindowEvent> release;  // of one of them, for the next frame
  i32 seen_resolution = 0;               // in the settings
  i32 seen_letters = -1;
  bool seen_full_screen = false;  // there too
  std::string title, cursor;
  e_WindowCursor cursor_kind = e_WindowCursor::arrow;
};
