// The table of players over the running game, drawn into memory.
#pragma once

#include "base/types.h"

class c_GUI_BasicObject;

class c_GMENU_ScoreWindow {
 public:
  c_GMENU_ScoreWindow(u32 width, u32 height);
  ~c_GMENU_ScoreWindow();
  c_GMENU_ScoreWindow(const c_GMENU_ScoreWindow&) = delete;
  c_GMENU_ScoreWindow& operator=(const c_GMENU_ScoreWindow&) = delete;

  int Render();  // 1 = the pixels have changed
  u32 GetWidth();
  u32 GetHeight();
  const u32* GetPixels();  // rows of GetWidth() words
  u16 AddIconGlyph(const char* file);
  c_GUI_BasicObject* GetObject();  // who shows the icon characters
};
