// Colours and measures of controls; a plain value.
#pragma once
#include <array>

#include "base/types.h"

enum e_GUI_StyleProp : u32 {
  GUI_ST_TEXT = 1,  // colours are 0xAARRGGBB
  GUI_ST_BACK,
  GUI_ST_FRAME,
  GUI_ST_SELECT,  // the focus, headings, chosen rows
  GUI_ST_DISABLED,
  GUI_ST_SOUND,  // of a pressed button, 0 = none
  GUI_ST_FIELD,  // behind what can be edited or chosen
  GUI_ST_BUTTON,
  GUI_ST_NOTE,  // text that matters less
  GUI_ST_LINEHEIGHT = 22,
  GUI_ST_BUTTONW = 24,
  GUI_ST_BUTTONH = 25,
  GUI_ST_FONTW,  // the cell of one letter
  GUI_ST_FONTH,
  GUI_ST_COUNT = 32,
};

class c_GUI_Style {
 public:
  static constexpr i32 BASE_LINE = 20;  // the line height that the font is made for
  explicit c_GUI_Style(i32 line_height = BASE_LINE);

  i32 Get(u32 property) const { return property < GUI_ST_COUNT ? values[property] : 0; }
  void Set(u32 property, i32 value) {
    if (property < GUI_ST_COUNT) values[property] = value;
  }
  u32 Colour(u32 property) const { return static_cast<u32>(Get(property)); }
  void ScaleFont(i32 percent);
  void TakeSizes(const c_GUI_Style& from, i32 by, i32 of);  // `by` / `of` as large

  i32 Line() const { return Get(GUI_ST_LINEHEIGHT); }
  i32 TextLine() const { return Get(GUI_ST_FONTH) * 5 / 4; }  // from line to line of a wrapped text
  i32 Margin() const { return Line() * 3 / 10; }              // between a frame and its text
  i32 Stroke() const { return Line() < 2 * BASE_LINE ? 1 : Line() / BASE_LINE; }

 private:
  std::array<i32, GUI_ST_COUNT> values = {};
};
