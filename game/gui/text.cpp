/*
 * Converts texts between narrow and wide, and measures, cuts and wraps them in cells of a font of
 * fixed width. A character that GUI_GLYPH_Find knows takes two cells and any other takes one.
 * Counting, cutting and wrapping all get this from Cells, so they agree on what fits.
 */
#include "game/gui/text.h"

#include <algorithm>

#include "engine/core/text_helpers.h"
#include "game/gui/bitmap.h"

static i32 Cells(char16_t c) { return GUI_GLYPH_Find(c) ? 2 : 1; }

// Gives a number of characters, not of cells. A picture that would fit only by half is left out:
// of "ab", a picture and "c", 4 cells hold three characters. A negative width holds none.
static size_t CountFitting(std::u16string_view text, i32 cells) {
  for (size_t n = 0; n < text.size(); n++) {
    cells -= Cells(text[n]);
    if (cells < 0) return n;
  }
  return text.size();
}

std::u16string GUI_Wide(std::string_view text) {
  // One place more than the text has, for the terminating null.
  std::u16string out(text.size() + 1, 0);
  return UNI_AnsiToUni(std::string(text).c_str(), out.data(), static_cast<u32>(out.size()));
}

std::string GUI_Narrow(std::u16string_view text) {
  std::string out(text.size() + 1, 0);
  return UNI_UniToAnsi(std::u16string(text).c_str(), out.data(), static_cast<u32>(out.size()));
}

i32 GUI_CountCells(std::u16string_view text) {
  i32 cells = 0;
  for (const char16_t c : text) cells += Cells(c);
  return cells;
}

std::u16string GUI_Cut(std::u16string_view text, i32 cells) {
  constexpr i32 DOTS = 3;
  if (CountFitting(text, cells) == text.size()) return std::u16string(text);
  // Room for the dots is taken from the text: "abcdefgh" in 6 cells becomes "abc...". Below 3
  // cells only as many dots remain as fit, and a width of zero or less gives an empty text.
  return std::u16string(text.substr(0, CountFitting(text, cells - DOTS))).append(std::clamp(cells, 0, DOTS), u'.');
}

std::vector<std::u16string> GUI_Wrap(std::u16string_view text, i32 cells) {
  std::vector<std::u16string> lines;
  while (!text.empty()) {
    const std::u16string_view paragraph = text.substr(0, text.find(u'\n'));
    // At least 2 cells, so that even a picture fits and each pass takes something away; otherwise
    // the loop would not end. An empty paragraph has length 0, but its line end is still skipped,
    // which gives an empty line.
    size_t length = CountFitting(paragraph, std::max(cells, 2)), gap = 1;
    if (length < paragraph.size()) {
      // The search includes the character just after the fitting part, so "hello world" in 5 cells
      // breaks at the blank into "hello" and "world". A blank at the very start does not count, as
      // it would give an empty line.
      const size_t blank = paragraph.rfind(u' ', length);
      if (blank != paragraph.npos && blank > 0)
        length = blank;
      else
        gap = 0;  // a word longer than the line
    }
    lines.emplace_back(paragraph.substr(0, length));
    // The gap swallows the blank or line end at the break. The last line has none, so the sum may
    // go one past the end and is limited.
    text.remove_prefix(std::min(length + gap, text.size()));
  }
  return lines;
}
