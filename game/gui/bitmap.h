// Pictures of the toolkit: 32-bit pixels, 0xAARRGGBB, rows top-down. Reference counted.
#pragma once
#include <memory>
#include <vector>

#include "base/types.h"

class c_GUIB_BasicObject {
 public:
  void AddRef() { references++; }
  void Release();  // the last one frees

 protected:
  virtual ~c_GUIB_BasicObject() = default;

 private:
  i32 references = 1;
};

class c_GUIB_Bitmap : public c_GUIB_BasicObject {
 public:
  c_GUIB_Bitmap(u32 width, u32 height);
  explicit c_GUIB_Bitmap(const char* file);  // size 0 when it can't be read

  u32 GetWidth() const { return width; }
  u32 GetHeight() const { return height; }
  u32* GetPixels() { return pixels.data(); }
  const u32* GetPixels() const { return pixels.data(); }

 protected:
  ~c_GUIB_Bitmap() override = default;

 private:
  u32 width = 0, height = 0;
  std::vector<u32> pixels;
};

struct s_GUIB_Releaser {
  void operator()(c_GUIB_BasicObject* object) const { object->Release(); }
};
using t_GUIB_BitmapRef = std::unique_ptr<c_GUIB_Bitmap, s_GUIB_Releaser>;  // one reference

// The code of a picture used as a character, from 0xE000 up; the same file always has the same. 0 when refused.
u16 GUI_GLYPH_Register(const char* file);
const c_GUIB_Bitmap* GUI_GLYPH_Find(char16_t code);  // null: a letter
