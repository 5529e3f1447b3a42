// The table of players over the running game, drawn into memory.
#pragma once
#include <string>

#include "game/gui/bitmap.h"

class c_GMENU_ScoreWindow {
 public:
  c_GMENU_ScoreWindow(u32 width, u32 height) : canvas(new c_GUIB_Bitmap(width, height)) {}

  bool Render();  // true = the pixels have changed
  u32 GetWidth() const { return canvas->GetWidth(); }
  u32 GetHeight() const { return canvas->GetHeight(); }
  i32 GetBottom() const { return bottom; }                      // of what is drawn
  const u32* GetPixels() const { return canvas->GetPixels(); }  // rows of GetWidth() words; unused ones are transparent
  u16 AddIconGlyph(const char* file) { return GUI_GLYPH_Register(file); }

  struct s_Table {
    std::u16string title, stats;
    u32 colour = 0;
    std::vector<std::u16string> rows;
    size_t own_row = SIZE_MAX;
    bool operator==(const s_Table&) const = default;
  };
  struct s_Content {
    std::u16string title, status, spectators;
    std::vector<s_Table> tables;  // side by side
    bool operator==(const s_Content&) const = default;
  };
  const s_Content& GetContent() const { return shown; }

 private:
  void Draw();

  t_GUIB_BitmapRef canvas;
  s_Content shown;
  bool drawn = false;
  i32 bottom = 0;
  u32 read_at = 0;  // milliseconds
};
