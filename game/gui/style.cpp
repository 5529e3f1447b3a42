/*
 * Fills a style with its default colours and with sizes derived from one line height, and resizes
 * them by a ratio. The font cell is first set as the glyphs give it and then scaled in place, so
 * ScaleFont has to come after it in the constructor.
 */
#include "game/gui/style.h"

#include <algorithm>

#include "engine/render/glyphs.h"

c_GUI_Style::c_GUI_Style(i32 line_height) {
  constexpr u32 FONT = 3;
  constexpr struct {
    u32 property, colour;
  } COLOURS[] = {{GUI_ST_TEXT, 0xFFE9E6D6},   {GUI_ST_BACK, 0xD0121A17},     {GUI_ST_FRAME, 0xFF46544A},
                 {GUI_ST_SELECT, 0xFFE3B04B}, {GUI_ST_DISABLED, 0xFF6C756C}, {GUI_ST_FIELD, 0xE0090E0C},
                 {GUI_ST_BUTTON, 0xF0283429}, {GUI_ST_NOTE, 0xFFAAB4A2}};
  // Colours share the signed array with the sizes. One with a high alpha becomes negative there,
  // and Colour turns it back into the same bits.
  for (const auto& row : COLOURS) Set(row.property, static_cast<i32>(row.colour));
  Set(GUI_ST_LINEHEIGHT, line_height);
  Set(GUI_ST_BUTTONW, line_height * 5);
  Set(GUI_ST_BUTTONH, line_height * 6 / 5);
  Set(GUI_ST_FONTW, static_cast<i32>(GLYPH_Cell(FONT).w));
  Set(GUI_ST_FONTH, static_cast<i32>(GLYPH_Cell(FONT).h));
  // A line height of 30 gives 150 percent, since the font is made for 20.
  ScaleFont(line_height * 100 / BASE_LINE);
}

// Works on the current cell, so calls multiply: 50 percent twice leaves a quarter. The lower limit
// also keeps divisions by the letter width, as in c_TextView::Wrap, away from zero.
void c_GUI_Style::ScaleFont(i32 percent) {
  constexpr i32 SMALLEST = 3, LARGEST = 256;
  for (const u32 side : {GUI_ST_FONTW, GUI_ST_FONTH})
    Set(side, std::clamp(Get(side) * percent / 100, SMALLEST, LARGEST));
}

// Reads the sizes from `from` and not from itself, so repeated fitting from an unchanged style
// gathers no rounding errors. Colours and the sound stay as they are, and no size falls below 3.
void c_GUI_Style::TakeSizes(const c_GUI_Style& from, i32 by, i32 of) {
  for (const u32 size : {GUI_ST_LINEHEIGHT, GUI_ST_BUTTONW, GUI_ST_BUTTONH, GUI_ST_FONTW, GUI_ST_FONTH})
    Set(size, std::max(from.Get(size) * by / of, 3));
}
