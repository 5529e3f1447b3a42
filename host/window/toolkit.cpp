/*
 * Runs Dear ImGui on an SDL window with OpenGL and lets it count in units instead of the mouse's
 * places. Between frames, Take passes events on; Prepare then sets up the mouse and the sizes for
 * ImGui::NewFrame, and Paint draws the result. A release that follows a press within the same
 * frame waits in `released` until LetGo, so that the frame sees the press. The scale that
 * DisplayScale finds is at least 1, which keeps a unit made from it from being 0 in the divisions
 * here.
 */
#include "host/window/toolkit.h"

#include <backends/imgui_impl_opengl3.h>
#include <dlfcn.h>
#include <imgui.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <string_view>
#include <utility>

#include "host/window/keys.h"
#include "host/window/versions.h"

namespace {

void SetStyle() {
  // Colours that the table below leaves out stay as the dark set has them.
  ImGui::StyleColorsDark();
  ImGuiStyle& style = ImGui::GetStyle();
  style.FrameRounding = 3;
  style.GrabRounding = 3;
  style.WindowRounding = 5;
  style.FramePadding = ImVec2(6, 3);
  style.ItemSpacing = ImVec2(6, 5);
  style.WindowBorderSize = 1;
  style.PopupBorderSize = 1;
  const auto grey = [](float light, float alpha = 1) { return ImVec4(light, light * 1.01f, light * 1.04f, alpha); };
  const auto green = [](float light, float alpha = 1) { return ImVec4(light * 0.62f, light, light * 0.58f, alpha); };
  const std::pair<ImGuiCol, ImVec4> colours[] = {
      {ImGuiCol_WindowBg, grey(0.15f)},
      {ImGuiCol_PopupBg, grey(0.13f)},
      {ImGuiCol_MenuBarBg, grey(0.19f)},
      {ImGuiCol_TitleBg, grey(0.19f)},
      {ImGuiCol_TitleBgActive, green(0.36f)},
      {ImGuiCol_FrameBg, grey(0.25f)},
      {ImGuiCol_FrameBgHovered, grey(0.32f)},
      {ImGuiCol_FrameBgActive, grey(0.36f)},
      {ImGuiCol_Button, grey(0.30f)},
      {ImGuiCol_ButtonHovered, green(0.50f)},
      {ImGuiCol_ButtonActive, green(0.60f)},
      {ImGuiCol_Header, grey(0.24f)},
      {ImGuiCol_HeaderHovered, green(0.42f)},
      {ImGuiCol_HeaderActive, green(0.50f)},
      {ImGuiCol_Tab, grey(0.22f)},
      {CHOSEN_TAB, green(0.45f)},
      {ImGuiCol_CheckMark, green(0.95f)},
      {ImGuiCol_SliderGrab, green(0.60f)},
      {ImGuiCol_SliderGrabActive, green(0.8f)},
      {ImGuiCol_TextSelectedBg, green(0.55f, 0.6f)},
  };
  for (const auto& [which, colour] : colours) style.Colors[which] = colour;
}

// Dots an inch that the desktop tells its programs; 0: it says nothing.
float ToldDots() {
  // Loaded while running, so a system without this library merely yields 0.
  void* const x11 = dlopen("libX11.so.6", RTLD_LAZY);
  if (!x11) return 0;
  const auto open = reinterpret_cast<void* (*)(const char*)>(dlsym(x11, "XOpenDisplay"));
  const auto read = reinterpret_cast<const char* (*)(void*)>(dlsym(x11, "XResourceManagerString"));
  const auto close = reinterpret_cast<int (*)(void*)>(dlsym(x11, "XCloseDisplay"));
  void* const display = open && read && close ? open(nullptr) : nullptr;
  float dots = 0;
  if (display) {
    constexpr std::string_view NAME = "Xft.dpi:";
    const char* const all = read(display);
    const char* const line = all ? strstr(all, NAME.data()) : nullptr;
    // The number is read before the display is closed, because the text belongs to the display.
    // strtof skips the blanks after the name: "Xft.dpi: 144" gives 144, and a value that is no
    // number gives 0.
    if (line) dots = strtof(line + NAME.size(), nullptr);
    close(display);
  }
  dlclose(x11);
  return dots;
}

}  // namespace

float DisplayScale(SDL_Window* window) {
  constexpr float USUAL_DOTS = 96, USUAL_LINES = 1080, STEP = 0.25f, MOST = 4;
  const char* const driver = SDL_GetCurrentVideoDriver();
  if (!driver || strcmp(driver, "x11") != 0) return 1;  // others scale the window themselves
  float scale = ToldDots() / USUAL_DOTS;
  SDL_Rect all = {};
  // Used when the desktop tells nothing. The index is -1 on failure, which becomes the first
  // display; if the bounds fail too, the scale stays 0 and ends as 1.
  if (scale <= 0 && !SDL_GetDisplayBounds(std::max(SDL_GetWindowDisplayIndex(window), 0), &all))
    scale = static_cast<float>(all.h) / USUAL_LINES;
  // Rounded down to quarters: 144 dots give 1.5, a height of 1440 gives 1.33 and so 1.25, and one
  // of 768 is raised to 1.
  return std::clamp(std::floor(scale / STEP) * STEP, 1.0f, MOST);
}

c_Toolkit::c_Toolkit(SDL_Window* w, SDL_GLContext context, float places) : window(w), unit(places) {
  ImGui::CreateContext();
  ImGuiIO& io = ImGui::GetIO();
  io.IniFilename = nullptr;
  io.ConfigWindowsMoveFromTitleBarOnly = true;
  io.ConfigDragClickToInputText = true;
  SetStyle();
  // Needs the context. No font texture exists yet, so nothing is uploaded here and the first frame
  // makes it.
  LoadLetters(unit);
  ImGui_ImplSDL2_InitForOpenGL(window, context);
  ImGui_ImplOpenGL3_Init(nullptr);
}

// The backends go before the context that holds their data, and the OpenGL context must still be
// there for them to free their objects.
c_Toolkit::~c_Toolkit() {
  ImGui_ImplOpenGL3_Shutdown();
  ImGui_ImplSDL2_Shutdown();
  ImGui::DestroyContext();
}

// Loads letters only on a real change, since before 1.92 this builds the whole font texture anew.
void c_Toolkit::SetUnit(float places) {
  if (std::exchange(unit, places) != places) LoadLetters(unit);
}

SDL_Point c_Toolkit::GetSize() const {
  SDL_Point size = {};
  SDL_GetWindowSize(window, &size.x, &size.y);
  return {ToUnits(size.x), ToUnits(size.y)};
}

// Copy, paste and undo go by the letters of the layout; where it has none, by their usual places.
static SDL_Keysym Named(SDL_Keysym key) {
  const u32 name = KeyName(key.sym, KeyPlace(key.scancode));
  if (name >= 'A' && name <= 'Z') {
    // Both codes are changed because the toolkit's versions differ in which one they read. A key
    // named C counts as C wherever it lies.
    key.sym = static_cast<SDL_Keycode>(name - 'A' + SDLK_a);
    key.scancode = static_cast<SDL_Scancode>(name - 'A' + SDL_SCANCODE_A);
  } else if (key.scancode >= SDL_SCANCODE_A && key.scancode <= SDL_SCANCODE_Z) {
    // The layout has something else on this key, so a version that goes by places must not take it
    // for the letter usually there.
    key.scancode = SDL_SCANCODE_UNKNOWN;
  } else if (key.sym == SDLK_KP_ENTER) {
    key.sym = SDLK_RETURN;
    key.scancode = SDL_SCANCODE_RETURN;
  }
  return key;
}

void c_Toolkit::Take(const SDL_Event& event) {
  // With Ctrl, Tab would list the toolkit's windows, of which only some are the desktop's.
  if (event.type == SDL_KEYDOWN && event.key.keysym.sym == SDLK_TAB && event.key.keysym.mod & KMOD_CTRL) return;
  const bool is_release = event.type == SDL_KEYUP || event.type == SDL_MOUSEBUTTONUP;
  // What goes down and up between two frames would never have been down.
  if (is_release && has_pressed) return released.push_back(event);
  // One press holds back the releases of all keys and buttons until LetGo. They are kept as they
  // came and get their names when Take sees them again.
  has_pressed |= event.type == SDL_KEYDOWN || event.type == SDL_MOUSEBUTTONDOWN;
  SDL_Event named = event;
  if (event.type == SDL_KEYDOWN || event.type == SDL_KEYUP) named.key.keysym = Named(event.key.keysym);
  TellHands(named);
}

void c_Toolkit::Prepare(bool by_keys) {
  ImGuiIO& io = ImGui::GetIO();
  io.ConfigFlags = by_keys ? io.ConfigFlags | ImGuiConfigFlags_NavEnableKeyboard
                           : io.ConfigFlags & ~ImGuiConfigFlags_NavEnableKeyboard;
  ImGui_ImplOpenGL3_NewFrame();
  // The toolkit itself asks for the place on the whole display, which some remote displays don't follow while a button
  // is held.
  int x = 0, y = 0;
  SDL_GetMouseState(&x, &y);
  // The keyboard's focus counts too, so that a drag can go on outside the window. Otherwise the
  // mouse is put at the place by which the toolkit knows that there is none.
  const bool has_mouse = SDL_GetMouseFocus() == window || SDL_GetKeyboardFocus() == window;
  constexpr float NOWHERE = -std::numeric_limits<float>::max();
  BeginSdlFrame(has_mouse ? ImVec2(static_cast<float>(x) / unit, static_cast<float>(y) / unit)
                          : ImVec2(NOWHERE, NOWHERE));
  // The backend sets both values afresh in the call above, so this must follow it and doesn't add
  // up over frames. With 1920 places and a unit of 1.5, the display is 1280 units wide and the
  // scale grows by 1.5, which leaves the pixels the same.
  io.DisplaySize = ImVec2(io.DisplaySize.x / unit, io.DisplaySize.y / unit);
  io.DisplayFramebufferScale = ImVec2(io.DisplayFramebufferScale.x * unit, io.DisplayFramebufferScale.y * unit);
}

void c_Toolkit::Paint() {
  ImGui::Render();
  ImGui_ImplOpenGL3_RenderDrawData(ImGui::GetDrawData());
  LetGo();
}

void c_Toolkit::LetGo() {
  // Cleared first, or Take would put each release back into the list. The list is emptied by the
  // exchange, so the loop runs over its own copy.
  has_pressed = false;
  for (const SDL_Event& event : std::exchange(released, {})) Take(event);
}
