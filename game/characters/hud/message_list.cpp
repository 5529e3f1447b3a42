#include "game/characters/hud/message_list.h"

#include <algorithm>

#include "engine/render/i3d_driver.h"
#include "game/characters/hud/quads.h"

namespace {
constexpr u32 k_font = 3;
}

int c_GM_hud_msglist::Add(const char16_t* text, float seconds, u32 argb) {
  if (!capacity) return 0;
  if (lines.size() >= capacity) lines.erase(lines.begin());
  s_Line line{std::u16string(text).substr(0, LINE_CHARS), 0, seconds, argb};
  line.width = I3D_driver->TextWidth(k_font, 1, line.text.c_str());
  lines.push_back(std::move(line));
  return 1;
}

void c_GM_hud_msglist::Tick(float dt) {
  for (s_Line& line : lines) line.time -= dt;
  std::erase_if(lines, [](const s_Line& line) { return line.time < 0; });
}

void c_GM_hud_msglist::Draw(float opacity, float below_icons, float below_squad) const {
  float line_y = y;
  if (placement & BELOW_SQUAD && below_squad > 0)
    line_y += below_squad;
  else if (placement & BELOW_ICONS)
    line_y += below_icons;
  if (!growsDown) line_y -= static_cast<float>(LINE_HEIGHT * lines.size());
  for (const s_Line& line : lines) {
    const u32 argb = GAM_HUD_Colour(line.argb, opacity * static_cast<float>(line.argb >> 24));
    I3D_driver->Text(leftAligned ? x : x - line.width, line_y, k_font, 1, 1, argb, line.text.c_str());
    line_y += LINE_HEIGHT;
  }
}
