// Draws into a picture: counted from an origin, cut to a rectangle, blended by the colour's alpha.
#pragma once
#include <string_view>

#include "game/gui/rect.h"
#include "game/gui/style.h"

class c_GUIB_Bitmap;

enum e_GUI_Align : u32 { GUI_LEFT, GUI_CENTRE, GUI_RIGHT };

u32 GUI_Mix(u32 from, u32 to, u32 share);  // share of `to`, 0..255
constexpr u32 GUI_WithAlpha(u32 colour, u32 alpha) { return (colour & 0xFFFFFF) | alpha << 24; }

class c_GUI_Painter {
 public:
  c_GUI_Painter(c_GUIB_Bitmap* canvas, const s_GUI_Rect& clip);
  c_GUI_Painter Within(const s_GUI_Rect& area) const;  // counts from its corner and stays inside
  bool IsBlind() const { return clip.IsEmpty(); }

  void Clear() const;  // to transparent
  void Fill(const s_GUI_Rect& area, u32 colour) const;
  void Frame(const s_GUI_Rect& area, u32 colour, i32 thickness) const;
  void Blit(i32 x, i32 y, const c_GUIB_Bitmap& picture) const;  // replaces what is there
  void Stretch(const s_GUI_Rect& area, const c_GUIB_Bitmap& picture) const;
  // One line in the middle of the area's height, cut with an ellipsis.
  void Text(const s_GUI_Rect& area, std::u16string_view text, const c_GUI_Style& style, u32 colour,
            e_GUI_Align align = GUI_LEFT) const;

 private:
  template <class F>
  void ForEachRow(const s_GUI_Rect& area, F paint) const;
  void Letter(const s_GUI_Rect& cell, char16_t code, u32 colour) const;

  c_GUIB_Bitmap* canvas;
  s_GUI_Rect clip;  // on the canvas
  i32 origin_x = 0, origin_y = 0;
};
