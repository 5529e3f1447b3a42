/*
 * Gives picture files character codes, so that they can be used like letters. Registering looks
 * the file up in `glyphs`, where its index is the code less 0xE000, and tries it through
 * GUI_GLYPH_Find, which loads into `pictures` on demand.
 */
#include "game/gui/bitmap.h"

#include <algorithm>
#include <string>
#include <unordered_map>

#include "engine/core/text_helpers.h"
#include "engine/files/images.h"
#include "engine/files/of_files.h"

namespace {

constexpr u32 FIRST_GLYPH = 0xE000, MOST_GLYPHS = 0xF900 - FIRST_GLYPH;

std::vector<std::string> glyphs;  // their files
FS_OfFiles<std::unordered_map<char16_t, t_GUIB_BitmapRef>> pictures;

}  // namespace

void c_GUIB_BasicObject::Release() {
  if (--references == 0) delete this;
}

c_GUIB_Bitmap::c_GUIB_Bitmap(u32 w, u32 h) : width(w), height(h), pixels(size_t{w} * h) {}

c_GUIB_Bitmap::c_GUIB_Bitmap(const char* file) {
  if (!file || !*file || !IMG_LoadARGB(file, &pixels, &width, &height)) width = height = 0;
}

u16 GUI_GLYPH_Register(const char* file) {
  if (!file) return 0;
  const auto known =
      std::ranges::find_if(glyphs, [=](const std::string& glyph) { return COM_TXT_strings_same(glyph.c_str(), file); });
  // For an unknown file `known` is the end, so this is the next unused code: with 3 glyphs,
  // 0xE003.
  const char16_t code = static_cast<char16_t>(FIRST_GLYPH + (known - glyphs.begin()));
  const bool is_new = known == glyphs.end();
  if (is_new && glyphs.size() == MOST_GLYPHS) return 0;
  if (is_new) glyphs.push_back(file);
  if (GUI_GLYPH_Find(code)) return code;
  if (is_new) {
    // Takes an unreadable newcomer out again, so that the next file can have its code.
    glyphs.pop_back();
    pictures.erase(code);
  }
  return 0;
}

const c_GUIB_Bitmap* GUI_GLYPH_Find(char16_t code) {
  if (code < FIRST_GLYPH || code - FIRST_GLYPH >= glyphs.size()) return nullptr;
  t_GUIB_BitmapRef& picture = pictures[code];
  if (!picture) picture.reset(new c_GUIB_Bitmap(glyphs[code - FIRST_GLYPH].c_str()));
  return picture->GetWidth() ? picture.get() : nullptr;
}
