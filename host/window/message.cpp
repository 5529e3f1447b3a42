// What is said to a person when the game itself has no window, or none any more.
#include <imgui.h>

#include <string>

#include "host/window/drawing.h"
#include "host/window/screen_window.h"
#include "host/window/toolkit.h"

// Runs its own event loop and comes back only when the person has closed the message.
void c_ScreenWindow::Tell(const char* text) {
  constexpr u32 PAUSE_MS = 15;
  c_Toolkit toolkit(window, context, DisplayScale(window));
  for (bool open = true; open;) {
    for (SDL_Event event; SDL_PollEvent(&event);) {
      toolkit.Take(event);
      const SDL_Keycode key = event.type == SDL_KEYDOWN ? event.key.keysym.sym : 0;
      if (event.type == SDL_QUIT || key == SDLK_ESCAPE || key == SDLK_RETURN || key == SDLK_SPACE) open = false;
    }
    toolkit.Prepare(false);
    ImGui::NewFrame();
    const ImVec2 all = ImGui::GetIO().DisplaySize;
    ImGui::SetNextWindowPos(ImVec2());
    ImGui::SetNextWindowSize(all);
    ImGui::Begin("##message", nullptr, ImGuiWindowFlags_NoDecoration | ImGuiWindowFlags_NoMove);
    const float button = ImGui::GetFrameHeightWithSpacing();
    // A negative height means all but that much, so a long text scrolls in its own area while the
    // button below stays in sight.
    ImGui::BeginChild("##text", ImVec2(0, -button));
    ImGui::PushTextWrapPos(0);
    ImGui::TextUnformatted(text);
    ImGui::EndChild();
    constexpr float WIDTH = 90;
    // Centres the button: in a width of 560 it begins at (560 - 90) / 2 = 235.
    ImGui::SetCursorPosX((all.x - WIDTH) / 2);
    if (ImGui::Button("OK", ImVec2(WIDTH, 0))) open = false;
    ImGui::End();
    int width = 0, height = 0;
    SDL_GL_GetDrawableSize(window, &width, &height);
    gl.Viewport(0, 0, width, height);
    toolkit.Paint();
    SDL_GL_SwapWindow(window);
    // Keeps the loop from spinning where the swap does not wait for the display.
    SDL_Delay(PAUSE_MS);
  }
}

bool TellInWindow(const char* text) {
  constexpr u32 WIDTH = 560, HEIGHT = 180;
  std::string why;
  c_ScreenWindow box;
  if (box.Open({.size = {WIDTH, HEIGHT}}, &why)) {
    box.SetTitle(GAME_NAME);
    box.Tell(text);
    return true;
  }
  // The box still exists here, so SDL's video is still up if Open got as far as starting it. SDL's
  // own message box returns 0 when it was shown, hence the negation.
  return SDL_WasInit(SDL_INIT_VIDEO) && !SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, GAME_NAME, text, nullptr);
}
