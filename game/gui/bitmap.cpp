#include "game/gui/bitmap.h"

#include <string>

#include "engine/core/text_helpers.h"
#include "engine/files/images.h"

namespace {

constexpr u32 FIRST_GLYPH = 0xE000, MOST_GLYPHS = 0xF900 - FIRST_GLYPH;

struct s_Glyph {
  std::string file;
  t_GUIB_BitmapRef picture;
};
std::vector<s_Glyph> glyphs;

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
  for (size_t i = 0; i < glyphs.size(); i++)
    if (COM_TXT_strings_same(glyphs[i].file.c_str(), file)) return static_cast<u16>(FIRST_GLYPH + i);
  t_GUIB_BitmapRef picture(new c_GUIB_Bitmap(file));
  if (!picture->GetWidth() || glyphs.size() == MOST_GLYPHS) return 0;
  glyphs.push_back({file, std::move(picture)});
  return static_cast<u16>(FIRST_GLYPH + glyphs.size() - 1);
}

const c_GUIB_Bitmap* GUI_GLYPH_Find(char16_t code) {
  return code >= FIRST_GLYPH && code - FIRST_GLYPH < glyphs.size() ? glyphs[code - FIRST_GLYPH].picture.get() : nullptr;
}
