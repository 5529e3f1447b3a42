/*
 * Keeps the screen rectangles that are in use in the current frame and finds places for text that
 * avoid them. Panels enter theirs unchanged with GAM_HUD_KeepFree, while text goes through
 * GAM_HUD_TakePlace, which may move it, so whatever is drawn first keeps its spot.
 * GAM_HUD_FreePlaces has to empty the list for each frame, or places of the last one would push
 * new text aside. The centred and right-aligned variants work out a left edge and leave the rest
 * to GAM_HUD_DrawLine.
 */
#include "game/characters/hud/lines.h"

#include <algorithm>
#include <vector>
#include "game/characters/hud/quads.h"

namespace {
std::vector<s_HUD_Rect> taken;

u32 GetLegible(u32 argb) {
  constexpr float LEAST = 170;
  const float red = static_cast<float>(argb >> 16 & 255);
  const float green = static_cast<float>(argb >> 8 & 255);
  const float blue = static_cast<float>(argb & 255);
  const float light = 0.3f * red + 0.6f * green + 0.1f * blue;
  if (light >= LEAST) return argb;
  // The share of white that lifts the weighted brightness to 170 while the tint remains. For 114,
  // 137, 82 the brightness is 124.6 and the share about 0.35, which gives 163, 178, 142.
  const float white = (LEAST - light) / (255 - light);
  const auto mix = [white](float part) { return static_cast<u32>(part + (255 - part) * white); };
  return (argb & 0xFF000000) | mix(red) << 16 | mix(green) << 8 | mix(blue);
}

const s_HUD_Rect* FindObstacle(const s_HUD_Rect& place) {
  const auto other = std::find_if(taken.begin(), taken.end(), [&](const s_HUD_Rect& o) {
    // The comparisons are strict, so rectangles that merely touch do not collide. The search
    // relies on this, as it puts places exactly at the edge of an obstacle.
    return o.x0 < place.x1 && place.x0 < o.x1 && o.y0 < place.y1 && place.y0 < o.y1;
  });
  return other == taken.end() ? nullptr : &*other;
}
}  // namespace

void GAM_HUD_FreePlaces() { taken.clear(); }
void GAM_HUD_KeepFree(const s_HUD_Rect& panel) { taken.push_back(panel); }

s_HUD_Rect GAM_HUD_TakePlace(const s_HUD_Rect& wanted, bool above) {
  s_HUD_Rect place = wanted;
  const float width = wanted.x1 - wanted.x0, height = wanted.y1 - wanted.y0;
  // The number of tries is bounded because a move away from one obstacle can lead into another and
  // back. When they run out, the last place is taken even if it is not free.
  for (size_t tries = 0; tries < taken.size(); tries++) {
    const s_HUD_Rect* const other = FindObstacle(place);
    if (!other) break;
    const s_HUD_Rect over{wanted.x0, other->y0 - height, wanted.x1, other->y0};
    // A place above must lie within the screen and be free itself, else the one beside is tried.
    if (above && over.y0 >= 0 && !FindObstacle(over)) {
      place = over;
      break;
    }
    const s_HUD_Rect beside{other->x1, wanted.y0, other->x1 + width, wanted.y1};
    if (beside.x1 <= GetWidth() && !FindObstacle(beside)) {
      place = beside;
      break;
    }
    // Neither neighbour was free, so the search goes on from the far edge of this obstacle, still
    // at the wanted x.
    place.y0 = above ? other->y0 - height : other->y1;
    place.y1 = place.y0 + height;
  }
  // `other` points into this vector and may dangle after the insertion, so it must not be used
  // from here on.
  taken.push_back(place);
  return place;
}

void GAM_HUD_DrawStrip(const s_HUD_Rect& place, float opacity) {
  constexpr float DARKNESS = 0.62f;
  c_HUD_Quads(0, 1, 1).Add(place, {}, GAM_HUD_Colour(0, opacity * DARKNESS * 255));
}

void GAM_HUD_DrawOnStrip(float x, float y, u32 font, u32 argb, const char16_t* text) {
  I3D_driver->Text(x, y, font, 1, 1, GetLegible(argb), text);
}

void GAM_HUD_DrawLine(float x, float y, u32 font, u32 argb, const char16_t* text) {
  constexpr float BESIDE = 4, ABOVE = 1;
  const float width = I3D_driver->TextWidth(font, 1, text);
  // Empty text takes no place and leaves no bare strip.
  if (!(width > 0)) return;
  const bool is_low = y > GetHeight() / 2;  // there is more room above
  const s_HUD_Rect strip =
      GAM_HUD_TakePlace({x - BESIDE, y - ABOVE, x + width + BESIDE, y + I3D_driver->FontHeight(font) + ABOVE}, is_low);
  GAM_HUD_DrawStrip(strip, static_cast<float>(argb >> 24) / 255);
  GAM_HUD_DrawOnStrip(strip.x0 + BESIDE, strip.y0 + ABOVE, font, argb, text);
}

void GAM_HUD_DrawCentred(float y, u32 font, u32 argb, const char16_t* text) {
  const float width = I3D_driver->TextWidth(font, 1, text);
  GAM_HUD_DrawLine((GetWidth() - width) / 2, y, font, argb, text);
}

void GAM_HUD_DrawRightAligned(float x, float y, u32 font, u32 argb, const char16_t* text) {
  GAM_HUD_DrawLine(x - I3D_driver->TextWidth(font, 1, text), y, font, argb, text);
}
