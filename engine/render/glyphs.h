// The built-in font: strokes on a small grid, drawn smooth for every size.
#pragma once

#include <map>
#include <vector>

#include "base/types.h"

struct s_GlyphSize {  // pixels of one cell
  u32 w = 0, h = 0;
  bool operator<(const s_GlyphSize& b) const { return w != b.w ? w < b.w : h < b.h; }
};

constexpr u32 FONTS = 5;
constexpr u32 OUTLINED_FONT = 2;   // of numbers that stand on the scene in its own colours
s_GlyphSize GLYPH_Cell(u32 font);  // at scale 1; fonts are 1..5, others are taken for 1

class c_Glyphs {
 public:
  // Coverage of one cell, 0..255, row by row. What is neither Latin, Greek nor Cyrillic gives a hollow box.
  const u8* Get(s_GlyphSize size, u32 code);
  void DropOld() { old.clear(); }  // what was replaced is kept until then: it may still be painted

 private:
  using t_Cells = std::vector<std::vector<u8>>;  // by code, empty until somebody wants them
  std::map<s_GlyphSize, t_Cells> sizes;
  std::vector<std::map<s_GlyphSize, t_Cells>> old;
};
