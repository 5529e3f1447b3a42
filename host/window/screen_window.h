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
  void Show(const s_WindowPicture&) override;
  void ShowDesktop(bool on) override;
  void CatchMouse(bool on) override;
  void SetCursor(e_WindowCursor, const s_WindowPicture& picture) override;
  void SetIcon(const s_WindowPicture&) override;
  void SetTitle(const char*) override;
  void SetSize(u32 width, u32 height) override;
  void SetFullScreen(bool on) override;
  bool IsFullScreen() const override;
  void GetSize(u32* width, u32* height) const override;
  u32 GetRefreshRate() const override;
  bool WasTouched() override { return std::exchange(touched, false); }

 private:
  bool IsHidden() const;
  s_ViewPlace GetView() const;  // in pixels
  int ToPixels(int places) const;
  SDL_Rect GetDisplay() const;
  void Place(const SDL_Rect&);
  void StayOnDisplay();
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
  SDL_Rect windowed = {};                       // where it stands when it does not fill the screen
  SDL_Point caught_at = {};                     // the mouse
  bool touched = true;
  u32 last_key = 0;  // whose characters are coming
  std::deque<s_WindowEvent> events;
};
