// Dear ImGui in the window: its looks, its letters and how large all of it is.
#pragma once

#include <SDL.h>

#include <vector>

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
  SDL_Point GetSize() const;    // of the window, in units
  void Take(const SDL_Event&);  // what the hands do: the next frame sees it
  void Prepare(bool by_keys);   // before ImGui::NewFrame; by_keys: arrows choose, and Enter takes what they have chosen
  void Paint();                 // what the frame has drawn
  void LetGo();                 // of what went up since the last frame; also where there was none to paint

 private:
  SDL_Window* window;
  float unit;
  bool has_pressed = false;         // something, since the last frame
  std::vector<SDL_Event> released;  // since then
};
