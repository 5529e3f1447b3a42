/*
 * Cuts a text into lines by asking the font how much fits and going back to a blank. With room for
 * five characters "ab cdef" is first cut after "ab cd", then goes back to "ab"; the next line
 * starts at "cdef".
 */
#include "engine/render/text_lines.h"

#include <algorithm>

#include "engine/render/i3d_driver.h"

std::vector<std::u16string> REN_BreakText(const std::u16string& text, u32 font, float width) {
  constexpr char16_t IDEOGRAPHS = 0x2E80;
  std::vector<std::u16string> lines;
  size_t start = 0;
  do {
    // At least one character a line, or a very narrow width would loop forever.
    const size_t fits = start + std::max(I3D_driver->FitChars(font, 1, width, text.c_str() + start), 1u);
    size_t end = std::min(text.find(u'\n', start), text.size());
    if (end > fits) {
      end = fits;
      while (end > start && text[end] != u' ' && text[end - 1] < IDEOGRAPHS) end--;
      if (end == start) end = fits;  // a word longer than the line
    }
    lines.push_back(text.substr(start, end - start));
    while (text[end] == u' ') end++;  // the next line does not begin with it
    start = end + (text[end] == u'\n');
  } while (start < text.size());
  return lines;
}
