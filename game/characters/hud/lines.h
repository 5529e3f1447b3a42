// Text over the running game: on dark strips, none on another one nor on a panel.
#pragma once

#include <string>

#include "game/characters/hud/quads.h"

// The keys that are bound, in place of their names in braces: "press {fire}".
std::u16string GAM_HUD_NameKeys(std::u16string text);

// Places are taken for one frame, in the order in which it is drawn.
void GAM_HUD_FreePlaces();
void GAM_HUD_KeepFree(const s_HUD_Rect& panel);
// `wanted`, or the next free place: beside what is in the way, else below it; with `above` rather above it.
s_HUD_Rect GAM_HUD_TakePlace(const s_HUD_Rect& wanted, bool above = false);

void GAM_HUD_DrawStrip(const s_HUD_Rect& place, float opacity);  // 0 to 1
// The colour may have been chosen for the scene: a dark one is lightened, so that it stands out on a strip.
void GAM_HUD_DrawOnStrip(float x, float y, u32 font, u32 argb, const char16_t* text);

// One line with its strip.
void GAM_HUD_DrawLine(float x, float y, u32 font, u32 argb, const char16_t* text);
void GAM_HUD_DrawCentred(float y, u32 font, u32 argb, const char16_t* text);
void GAM_HUD_DrawRightAligned(float x, float y, u32 font, u32 argb, const char16_t* text);
