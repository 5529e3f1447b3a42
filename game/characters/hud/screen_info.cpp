/*
 * Types lines of text one after another, holds them and then fades them out. Set breaks the
 * script's texts into rows that fit the screen and starts the typing. Tick moves line and shown
 * forward until the last row is done, then counts hold_time down and clears everything. Draw
 * derives what is visible from these same fields.
 */
#include "game/characters/hud/screen_info.h"

#include <algorithm>

#include "engine/render/i3d_driver.h"
#include "engine/render/text_lines.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/lines.h"
#include "game/characters/hud/quads.h"
#include "game/core/script/sc_records.h"

namespace {
constexpr u32 FONT = 5, LONGEST_LINE = 255;
constexpr float ROW_HEIGHT = 23;
constexpr u32 LETTER_SOUND = 10443, LINE_SOUND = 2455;
}  // namespace

void c_GM_hud_screeninfo::Set(const s_SC_ScreenInfo* record) {
  *this = {};
  if (!record) return;
  for (u32 i = 0; i < record->line_count; i++) {
    const char16_t* text = record->lines[i].text;
    // Null counts as an empty text, and the limit applies before the breaking into rows.
    const std::u16string whole = std::u16string(text ? text : u"").substr(0, LONGEST_LINE);
    for (const std::u16string& line : REN_BreakText(whole, FONT, GetWidth() - 20)) lines.push_back(line);
  }
  // A speed that is no speed would never show the next letter.
  speed = record->typing_speed > 0 ? record->typing_speed : 12;
  hold_time = record->hold_time != 0 ? record->hold_time : 8;
  typing = !lines.empty();
}

void c_GM_hud_screeninfo::Tick(float dt) {
  if (lines.empty()) return;
  if (!typing) {
    hold_time -= dt;
    if (!(hold_time > 0)) *this = {};
    return;
  }
  timer -= dt;
  bool sounded = false;
  // A long frame may owe several letters. Adding to the timer instead of setting it keeps the
  // remainder, and the letter sound is played once per frame at most.
  while (typing && timer <= 0) {
    timer += 1 / speed;
    if (shown < lines[line].size()) {
      shown++;
      if (!sounded) GAM_HUD_PlaySound(LETTER_SOUND);
      sounded = true;
      continue;
    }
    GAM_HUD_PlaySound(LINE_SOUND);
    // With the step above, the pause after a row is five letters long: 5/12 of a second at speed
    // 12.
    timer += 4 / speed;
    shown = 0;
    if (++line >= lines.size()) typing = false;
  }
}

void c_GM_hud_screeninfo::Draw(float border) const {
  if (lines.empty()) return;
  // The last half second fades: 0.25 seconds left give an alpha of 127.
  const u32 argb = GAM_HUD_Colour(HUD_WHITE, typing || hold_time > 0.5f ? 255 : hold_time * 511);
  // All rows count from the start, so the strip does not grow during typing.
  const float height = static_cast<float>(lines.size()) * ROW_HEIGHT;
  float width = 0;
  for (const std::u16string& text : lines) width = std::max(width, I3D_driver->TextWidth(FONT, 1, text.c_str()));
  const float top = GetHeight() - border - height - 10;
  const s_HUD_Rect place = GAM_HUD_TakePlace({0, top - 4, width + 20, top + height}, true);
  GAM_HUD_DrawStrip(place, static_cast<float>(argb >> 24) / 255);
  float y = place.y0 + 4;
  // Once typing has ended, line equals the number of rows, so each is drawn whole.
  for (u32 i = 0; i < lines.size() && i <= line; i++, y += ROW_HEIGHT) {
    const std::u16string text = i == line ? lines[i].substr(0, shown) : lines[i];
    I3D_driver->Text(place.x0 + 10, y, FONT, 1, 1, argb, text.c_str());
  }
}
