/*
 * Keeps lines of text with the time each has left and draws them as one block. Add breaks long
 * text and measures every line once, Tick counts down and removes what has run out, and Draw asks
 * for one free place for the whole block and shifts all lines by the same distance.
 */
#include "game/characters/hud/message_list.h"

#include <algorithm>

#include "engine/render/i3d_driver.h"
#include "engine/render/text_lines.h"
#include "game/characters/hud/lines.h"
#include "game/characters/hud/quads.h"

namespace {
constexpr u32 FONT = 3;
constexpr float MARGIN = 4;  // of the strips, beside the letters
}  // namespace

bool c_GM_hud_msglist::Add(const char16_t* text, float seconds, u32 argb) {
  constexpr float WIDEST = 0.7f;  // of the screen; what is longer takes several lines
  if (!capacity) return false;
  const std::u16string whole = std::u16string(text).substr(0, LINE_CHARS);
  for (const std::u16string& line : REN_BreakText(whole, FONT, GetWidth() * WIDEST)) {
    // A long message can push out its own beginning: with a capacity of 3, the first of four new
    // lines is lost.
    if (lines.size() >= capacity) lines.erase(lines.begin());
    lines.push_back({line, I3D_driver->TextWidth(FONT, 1, line.c_str()), seconds, argb});
  }
  return true;
}

void c_GM_hud_msglist::Tick(float dt) {
  for (s_Line& line : lines) line.time -= dt;
  std::erase_if(lines, [](const s_Line& line) { return line.time < 0; });
}

void c_GM_hud_msglist::Draw(float opacity, float below_icons, float below_squad) const {
  float line_y = y;
  // The two distances are not added up: the squad's wins if it is there, else the one for the
  // icons applies.
  if (placement & BELOW_SQUAD && below_squad > 0)
    line_y += below_squad;
  else if (placement & BELOW_ICONS)
    line_y += below_icons;
  // The search for the widest line below needs at least one.
  if (lines.empty()) return;
  const float height = static_cast<float>(LINE_HEIGHT * lines.size());
  if (!grows_down) line_y -= height;
  const float width = std::ranges::max(lines, {}, &s_Line::width).width, left = left_aligned ? x : x - width;
  const s_HUD_Rect place =
      GAM_HUD_TakePlace({left - MARGIN, line_y, left + width + MARGIN, line_y + height}, !grows_down);
  // How far the block was pushed sideways. With `left` at 100 and a place that begins at 146, each
  // line moves by 146 + 4 - 100 = 50.
  const float moved = place.x0 + MARGIN - left;
  line_y = place.y0;
  for (const s_Line& line : lines) {
    const float alpha = opacity * static_cast<float>(line.argb >> 24);
    const float start = moved + (left_aligned ? x : x - line.width);
    GAM_HUD_DrawStrip({start - MARGIN, line_y, start + line.width + MARGIN, line_y + LINE_HEIGHT}, alpha / 255);
    GAM_HUD_DrawOnStrip(start, line_y, FONT, GAM_HUD_Colour(line.argb, alpha), line.text.c_str());
    line_y += LINE_HEIGHT;
  }
}
