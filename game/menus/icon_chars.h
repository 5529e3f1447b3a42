// Pictures that menus show as letters of a font. Their codes hold for the whole toolkit.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"

class c_GMENU_ScoreWindow;

class c_GM_IconChars {
 public:
  static constexpr u16 NO_ICON = 0x58;
  u16 Add(const char* file);                // its letter, NO_ICON when refused
  u16 FindOrAdd(const char* file);          // 0 for null
  void Attach(c_GMENU_ScoreWindow* shows);  // it learns of all icons, also of later ones; null: none
  void Release() { icons.clear(); }

 private:
  struct s_Icon {
    std::string file;
    u16 code;
  };
  std::vector<s_Icon> icons;
  c_GMENU_ScoreWindow* window = nullptr;
};
extern c_GM_IconChars GMENU_icons;
