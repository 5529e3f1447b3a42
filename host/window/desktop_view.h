// The desktop as a person sees it: everything that the game's editor has opened, drawn with Dear ImGui around and over
// the picture, or the window of a server in place of it. What he does there becomes the same calls that steps make,
// between two frames.
#pragma once

#include <SDL.h>

#include <deque>
#include <functional>
#include <memory>

#include "host/window/server_view.h"
#include "host/window/toolkit.h"

// Measured in the toolkit's units.
struct s_ViewPlace {
  int x = 0, y = 0, width = 0, height = 0;
};

class c_DesktopView {
 public:
  c_DesktopView(SDL_Window* window, SDL_GLContext context, float unit);
  ~c_DesktopView();
  c_DesktopView(const c_DesktopView&) = delete;

  void ShowFrame(bool on);
  void SetUnit(float places) { toolkit.SetUnit(places); }
  s_ViewPlace GetView() const;  // what is left for the picture
  bool Take(const SDL_Event&);  // true: the event was for the desktop
  bool IsBehindHands() const;   // what they do next is meant for what the next frames show
  void Act();                   // does the next thing that was asked for while it was drawn
  void Draw();

 private:
  bool IsForToolkit(const SDL_Keysym&) const;
  bool IsTooEarly(const SDL_Event& next) const;
  bool TakeKey(const SDL_KeyboardEvent&);
  bool TakeButton(const SDL_MouseButtonEvent&);
  s_WND* Find(POINT screen) const;
  bool IsView(int x, int y) const;
  bool HasMouse(int x, int y) const;
  void CountFrame();
  void BeginFrame();
  void DrawFrame(const std::vector<s_WND*>& windows, bool usable);
  void DrawMenuBar();
  void DrawPopup();
  void DrawToolbar(s_WND* frame);
  void DrawStatus();
  void DrawPanel(s_WND* panel);
  void PlaceDialog(const s_WND* dialog, float most_height) const;
  void DrawDialog(s_WND* dialog, bool usable);
  void DrawProgress();
  void Remember();
  void ReadLayout();
  void WriteLayout();

  c_Toolkit toolkit;
  t_Actions actions;
  std::unique_ptr<c_ControlsView> controls;
  c_ServerView server{&actions};
  int leaving_field = 0;             // frames until the keys are where Tab, Enter or Esc has sent them
  int entering_field = 0;            // frames until they are where a click has sent them
  int key_unseen = 0;                // frames until the toolkit has seen the last key go down and up
  bool letter_unseen = false;        // since the last frame
  float last_frame = 0;              // seconds
  const s_WND* answering = nullptr;  // the dialog that asked in the last frame
  int answering_for = 0;             // frames
  bool has_frame = false, has_popup = false;
  int open_menu = -1;          // of the bar
  int menu_arrow = 0;          // pressed in the last frame: 1 right, -1 left
  int buttons_in_view = 0;     // held since they went down there
  int buttons_on_desktop = 0;  // or around it
  float top = 0, bottom = 0, tools_width = 0, panel_width = 380, shown_panel_width = 0;
  bool panel_left = false;
  u32 seen_popup = 0;
  std::vector<s_ViewPlace> covers;  // what lay over the view in the last frame
};
