// Where Dear ImGui's versions differ, called in one way: Debian 12 has 1.86, Debian 13 and Ubuntu 24.04 have 1.90, the
// next Debian has 1.92.
#pragma once

#include <SDL.h>
#if __has_include(<backends/imgui_impl_sdl2.h>)
#include <backends/imgui_impl_sdl2.h>
#else
#include <backends/imgui_impl_sdl.h>
#endif
#include <imgui.h>

#include "base/types.h"

// ---- what the hands do ----
void TellHands(const SDL_Event&);
void BeginSdlFrame(ImVec2 mouse);                // after what was told
bool WasPressed(ImGuiKey, bool repeats = true);  // in this frame
bool IsDown(ImGuiKey);
void TakeCommaAsPoint(const char* next);  // typed into the next item; earlier versions leave it out: 25 for 2,5
void ChooseWholeNumber();  // by a double click on the last item; later versions take its point for the end of a word

// ---- what is seen ----
void LoadLetters(float unit);  // pixels for each unit
void PushLetters(bool even);   // even: all of one width; ends with ImGui::PopFont
void RepeatButtons(bool on);   // while they are held
void ShowPicture(u32 texture, ImVec2 size, ImVec2 from, ImVec2 to);
bool PictureButton(u32 texture, ImVec2 size, ImVec2 from, ImVec2 to, float edge);
void ShowChoice();  // that keys begin from; a mouse at rest chooses nothing else
extern const ImGuiCol CHOSEN_TAB;
