// Text that is typed letter by letter into the lower left corner, as place and date at a mission's start.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"

struct s_SC_ScreenInfo;

struct c_GM_hud_screeninfo {
  std::vector<std::u16string> lines;
  bool typing = false;
  float speed = 0;          // letters per second
  float hold_time = 0;      // seconds that the finished text stays
  float timer = 0;          // until the next letter
  u32 line = 0, shown = 0;  // letters of that line

  void Set(const s_SC_ScreenInfo* record);  // null clears
  void Tick(float dt);
  void Draw(float border) const;  // height of the movie border below it
};
