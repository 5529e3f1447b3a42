// Lines of text that scroll: kills, what was picked up, what others say.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"

enum e_GM_hud_list : u32 { HUD_LIST_KILLS = 0, HUD_LIST_PICKUPS = 1, HUD_LIST_MESSAGES = 2, HUD_LISTS = 3 };

struct c_GM_hud_msglist {
  static constexpr u32 LINE_CHARS = 191, LINE_HEIGHT = 15;
  enum e_Placement : u32 { BELOW_ICONS = 1, BELOW_SQUAD = 2 };
  struct s_Line {
    std::u16string text;
    float width = 0;  // pixels
    float time = 0;   // seconds left
    u32 argb = 0;
  };

  float x = 0, y = 0;
  u32 placement = 0;
  bool left_aligned = false;  // else lines end at x
  bool grows_down = false;    // else the last line ends at y
  u32 capacity = 0;
  std::vector<s_Line> lines;

  bool Add(const char16_t* text, float seconds, u32 argb);  // the oldest line makes room; false = there is none
  void Tick(float dt);
  // `below_icons` and `below_squad`: how much lower the list begins, 0 = there is nothing above it.
  void Draw(float opacity, float below_icons, float below_squad) const;
};
