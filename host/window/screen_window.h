// The window itself: SDL for the window, its keys and its mouse, OpenGL for the picture. Everything that touches the
// display runs on the game's thread.
#pragma once

#include <SDL.h>

#include <deque>
#include <memory>
#include <string>
#include <utility>

#include "host/window/drawing.h"
#include "host/window/window.h"

class c_DesktopView;
struct s_ViewPlace;

class c_ScreenWindow final : public c_Window {
 public:
  c_ScreenWindow();
  ~c_ScreenWindow() override;
  bool Open(const s_WindowWish& wish, std::string* why);

  bool TakeEvent(s_WindowEvent* out) override;
  bool WasLeft(bool by_escape) override;
  void Show(const s_WindowPicture&) override;
  void ShowDesktop(bool on) override;
  void Copy(const std::string& text) override { SDL_SetClipboardText(text.c_str()); }
  std::string GetCopied() const override;
  void CatchMouse(bool on) override;
  void SetCursor(e_WindowCursor, const s_WindowPicture& picture) override;
  void SetIcon(const s_WindowPicture&) override;
  void SetTitle(const char*) override;
  void SetSize(u32 width, u32 height) override;
  s_WindowSize GetSizeToKeep() const override;
  void SetLetters(float factor) override;
  float GetUnit() const override;
  void SetFullScreen(bool on) override;
  bool IsFullScreen() const override;
  void GetSize(u32* width, u32* height) const override;
  u32 GetRefreshRate() const override;
  bool WasTouched() override { return std::exchange(touched, false); }
  void Tell(const char* text);  // and waits until it was read

 private:
  bool IsHidden() const;
  s_ViewPlace GetView() const;  // in pixels
  bool IsMaximised() const;
  void MakeDesktopView();
  int ToPixels(int places) const;
  SDL_Rect GetDisplay() const;
  void Place(const SDL_Rect&);
  void StayOnDisplay();
  void TranslateWindow(u8 event);
  void DrawPicture(u32 width, u32 height);
  void Translate(const SDL_Event&);
  void TranslateKey(const SDL_KeyboardEvent&);
  void TranslateText(const char* text);
  void NameKeys();

  SDL_Window* window = nullptr;
  SDL_GLContext context = nullptr;
  SDL_Cursor* cursor = nullptr;  // of the picture
  c_ShownPicture shown;
  std::unique_ptr<c_DesktopView> desktop_view;  // null: never wanted
  SDL_Rect windowed = {};                       // where it stands when it fills nothing
  bool was_maximised = false;                   // before it filled the screen
  bool gets_frame = true;                       // from the window manager, soon
  float display_scale = 1, letters = 1;
  SDL_Point caught_at = {};  // the mouse
  bool touched = true;
  u32 escape_at = 0u - 1000;  // milliseconds; at first long before the start
  bool writes = true;         // the key whose characters are coming
  std::deque<s_WindowEvent> events;
};
