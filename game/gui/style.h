// Colours and measures of controls; a plain value.
#pragma once
#include <array>

#include "base/types.h"

enum e_GUI_StyleProp : u32 {
  GUI_ST_TEXT = 1,
  GUI_ST_BACK,
  GUI_ST_FRAME,
  GUI_ST_SELECT,
  GUI_ST_DISABLED,
  GUI_ST_SOUND,
  GUI_ST_LINEHEIGHT = 22,
  GUI_ST_BUTTONW = 24,
  GUI_ST_BUTTONH = 25,
  GUI_ST_COUNT = 32,
};

class c_GUI_Style {
 public:
  i32 Get(u32 property) const { return property < GUI_ST_COUNT ? values[property] : 0; }
  void Set(u32 property, i32 value) {
    if (property < GUI_ST_COUNT) values[property] = value;
  }

 private:
  std::array<i32, GUI_ST_COUNT> values = {};
};
