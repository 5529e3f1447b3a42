// The window itself: SDL for the window, its keys and its mouse, OpenGL for the picture. Everything that touches the
// display runs on the game's thread.
#pragma once

#include <SDL.h>

#include <deque>
#include <functional>
#include <string>

#include "host/window/window.h"

class c_ScreenWindow final : public c_Window {
 public:
  ~c_ScreenWindow() override;
  bool Open(const s_WindowWish& wish, std::string* why);

  // For whatever draws over the game's picture into the same window: its OpenGL context is current whenever `draw_over`
  // runs, and `take_event` may keep an event from the game by answering true.
  std::function<void()> draw_over;
  std::function<bool(const SDL_Event&)> take_event;
  SDL_Window* GetWindow() const { return window; }
  SDL_GLContext GetContext() const { return context; }

  bool TakeEvent(s_WindowEvent* out) override;
  void Show(const s_WindowPicture&) override;
  void CatchMouse(bool on) override;
  void SetCursor(e_WindowCursor, const s_WindowPicture& picture) override;
  void SetIcon(const s_WindowPicture&) override;
  void SetTitle(const char*) override;
  void SetSize(u32 width, u32 height) override;
  void SetFullScreen(bool on) override;
  bool IsFullScreen() const override;
  void GetSize(u32* width, u32* height) const override;
  u32 GetRefreshRate() const override;

 private:
  bool LoadDrawing(std::string* why);
  void DrawPicture(u32 width, u32 height);
  void Translate(const SDL_Event&);
  void TranslateKey(const SDL_KeyboardEvent&);
  void TranslateText(const char* text);
  void NameKeys();

  SDL_Window* window = nullptr;
  SDL_GLContext context = nullptr;
  SDL_Cursor* cursor = nullptr;  // of the picture
  u32 texture = 0, texture_width = 0, texture_height = 0;
  int windowed_x = 0, windowed_y = 0;  // where it stood before it filled the screen
  u32 last_key = 0;                    // whose characters are coming
  std::deque<s_WindowEvent> events;
};
