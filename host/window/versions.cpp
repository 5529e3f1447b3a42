#include "host/window/versions.h"

#include <backends/imgui_impl_opengl3.h>
#include <imgui_internal.h>
#include <sys/stat.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

// Until 1.86 it looks at what the hands hold when a frame begins; later versions are told what they do.
#define LOOKS_AT_HANDS (IMGUI_VERSION_NUM < 18700)
// Since 1.92 it draws letters in whatever size they are seen.
#define DRAWS_ANY_SIZE (IMGUI_VERSION_NUM >= 19200)

// ---- what the hands do ----

#if LOOKS_AT_HANDS

// They have gone on since the event: what they held then counts.
void TellHands(const SDL_Event& event) {
  ImGui_ImplSDL2_ProcessEvent(&event);
  ImGuiIO& io = ImGui::GetIO();
  if (event.type == SDL_KEYDOWN || event.type == SDL_KEYUP) {
    const int held = event.key.keysym.mod;
    io.KeyCtrl = held & KMOD_CTRL;
    io.KeyShift = held & KMOD_SHIFT;
    io.KeyAlt = held & KMOD_ALT;
  }
  if (event.type == SDL_MOUSEBUTTONDOWN || event.type == SDL_MOUSEBUTTONUP) {
    static constexpr int NUMBERS[] = {ImGuiMouseButton_Left, ImGuiMouseButton_Middle, ImGuiMouseButton_Right, 3, 4};
    const size_t button = size_t{event.button.button} - SDL_BUTTON_LEFT;
    if (button < std::size(NUMBERS)) io.MouseDown[NUMBERS[button]] = event.type == SDL_MOUSEBUTTONDOWN;
  }
}

void BeginSdlFrame(ImVec2 mouse) {
  ImGuiIO& io = ImGui::GetIO();
  const auto held = std::to_array(io.MouseDown);
  ImGui_ImplSDL2_NewFrame();
  std::ranges::copy(held, io.MouseDown);
  io.MousePos = mouse;
  // Where arrows choose, Enter takes what they have chosen.
  const bool by_keys = io.ConfigFlags & ImGuiConfigFlags_NavEnableKeyboard;
  if (by_keys && io.KeysDown[io.KeyMap[ImGuiKey_Enter]]) io.NavInputs[ImGuiNavInput_Activate] = 1;
}

bool WasPressed(ImGuiKey key, bool repeats) { return ImGui::IsKeyPressed(ImGui::GetIO().KeyMap[key], repeats); }
bool IsDown(ImGuiKey key) { return ImGui::IsKeyDown(ImGui::GetIO().KeyMap[key]); }

#else

void TellHands(const SDL_Event& event) { ImGui_ImplSDL2_ProcessEvent(&event); }

void BeginSdlFrame(ImVec2 mouse) {
  ImGuiIO& io = ImGui::GetIO();
  io.ConfigInputTrickleEventQueue = false;  // what was told between two frames belongs to one
  ImGui_ImplSDL2_NewFrame();
  io.AddMousePosEvent(mouse.x, mouse.y);
}

bool WasPressed(ImGuiKey key, bool repeats) { return ImGui::IsKeyPressed(key, repeats); }
bool IsDown(ImGuiKey key) { return ImGui::IsKeyDown(key); }

#endif

void TakeCommaAsPoint(const char* next) {
  if (ImGui::GetID(next) == ImGui::GetActiveID())
    std::ranges::replace(ImGui::GetIO().InputQueueCharacters, ImWchar{','}, ImWchar{'.'});
}

void ChooseWholeNumber() {
  if (!ImGui::IsItemActive() || !ImGui::IsMouseDoubleClicked(ImGuiMouseButton_Left)) return;
  ImGuiInputTextState* const typed = ImGui::GetInputTextState(ImGui::GetItemID());
  if (!typed) return;
  typed->SelectAll();
  typed->SelectedAllMouseLock = true;  // until the button is up: a hand that trembles changes nothing
}

// ---- what is seen ----

void LoadLetters(float unit) {
  // As the game's own font.
  static constexpr ImWchar LETTERS[] = {0x20, 0x1B0, 0x218, 0x21B, 0x384, 0x491, 0x1EA0, 0x1EF9, 0};
  static constexpr std::pair<const char*, float> FONTS[] = {
      {"/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", 15},
      {"/usr/share/fonts/truetype/dejavu/DejaVuSansMono.ttf", 14}};
  ImFontAtlas& atlas = *ImGui::GetIO().Fonts;
#if DRAWS_ANY_SIZE
  if (!atlas.Fonts.empty()) return;
  unit = 1;
#else
  // Drawn as large as they are seen, so that they are sharp.
  const bool has_texture = atlas.TexID;
  atlas.Clear();
  ImGui::GetIO().FontGlobalScale = 1 / unit;
#endif
  struct stat file;
  for (const auto& [font, size] : FONTS)
    if (!stat(font, &file)) atlas.AddFontFromFileTTF(font, std::round(size * unit), nullptr, LETTERS);
#if !DRAWS_ANY_SIZE
  if (!has_texture) return;  // the first frame makes it
  ImGui_ImplOpenGL3_DestroyFontsTexture();
  ImGui_ImplOpenGL3_CreateFontsTexture();
#endif
}

void PushLetters(bool even) {
  const auto& fonts = ImGui::GetIO().Fonts->Fonts;
  ImFont* const font = even ? fonts.back() : fonts.front();
#if DRAWS_ANY_SIZE
  ImGui::PushFont(font, font->LegacySize);
#else
  ImGui::PushFont(font);
#endif
}

void RepeatButtons(bool on) {
#if IMGUI_VERSION_NUM < 19100
  on ? ImGui::PushButtonRepeat(true) : ImGui::PopButtonRepeat();
#else
  on ? ImGui::PushItemFlag(ImGuiItemFlags_ButtonRepeat, true) : ImGui::PopItemFlag();
#endif
}

static ImTextureID NameOf(u32 texture) { return (ImTextureID)(uptr)texture; }  // a pointer or a number

void ShowPicture(u32 texture, ImVec2 size, ImVec2 from, ImVec2 to) { ImGui::Image(NameOf(texture), size, from, to); }

bool PictureButton(u32 texture, ImVec2 size, ImVec2 from, ImVec2 to, float edge) {
  ImGui::PushStyleVar(ImGuiStyleVar_FramePadding, ImVec2(edge, edge));
#if IMGUI_VERSION_NUM < 18900
  const bool clicked = ImGui::ImageButton(NameOf(texture), size, from, to);
#else
  const bool clicked = ImGui::ImageButton("##picture", NameOf(texture), size, from, to);
#endif
  ImGui::PopStyleVar();
  return clicked;
}

void ShowChoice() {
#if IMGUI_VERSION_NUM < 19140
  ImGui::GetCurrentContext()->NavDisableHighlight = false;
  ImGui::GetCurrentContext()->NavDisableMouseHover = true;
#else
  ImGui::SetNavCursorVisible(true);
  ImGui::GetCurrentContext()->NavHighlightItemUnderNav = true;
#endif
}

#if IMGUI_VERSION_NUM < 19090
const ImGuiCol CHOSEN_TAB = ImGuiCol_TabActive;
#else
const ImGuiCol CHOSEN_TAB = ImGuiCol_TabSelected;
#endif
