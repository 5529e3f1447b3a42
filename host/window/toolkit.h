// Dear ImGui in the window: its looks, its letters and how large all of it is.
#pragma once

#include <SDL.h>

// What the display's owner has chosen for all programs; 1 on an ordinary one.
float DisplayScale(SDL_Window* window);

class c_Toolkit {
 public:
  c_Toolkit(SDL_Window* window, SDL_GLContext context, float unit);
  ~c_Toolkit();
  c_Toolkit(const c_Toolkit&) = delete;

  void SetUnit(float places);  // of the mouse for each unit; letters are 15 units high. Between two frames.
  float GetUnit() const { return unit; }
  int ToUnits(int places) const { return static_cast<int>(static_cast<float>(places) / unit); }
  void NameKeys();            // the layout has changed
  SDL_Point GetSize() const;  // of the window, in units
  void Prepare();             // before ImGui::NewFrame
  void Paint();               // what the frame has drawn

 private:
  void LoadLetters();

  SDL_Window* window;
  float unit;
};
