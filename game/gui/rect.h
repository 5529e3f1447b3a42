// Rectangles of pixels.
#pragma once
#include <algorithm>

#include "base/types.h"

// Plain pixel arithmetic for placing, cutting and merging areas. Right and Bottom lie just outside
// the area, so a point on them is not contained and two neighbours can share an edge without
// overlapping. A width or height of zero or less means empty, which lets a cut that leaves nothing
// be returned like any other result.
struct s_GUI_Rect {
  i32 x = 0, y = 0, w = 0, h = 0;

  constexpr i32 Right() const { return x + w; }
  constexpr i32 Bottom() const { return y + h; }
  bool IsEmpty() const { return w <= 0 || h <= 0; }
  bool Contains(i32 px, i32 py) const { return px >= x && py >= y && px < Right() && py < Bottom(); }
  s_GUI_Rect Inset(i32 dx, i32 dy) const { return {x + dx, y + dy, w - 2 * dx, h - 2 * dy}; }
  constexpr s_GUI_Rect Moved(i32 dx, i32 dy) const { return {x + dx, y + dy, w, h}; }
  // Scales the edges and takes the size from them, so that neighbours which shared an edge still
  // share it after rounding: x 3 and w 3 at 3 / 2 give left 4, right 9 and a width of 5, where
  // scaling the width alone would give 4.
  s_GUI_Rect Scaled(i32 by, i32 of) const {
    const i32 left = x * by / of, top = y * by / of;
    return {left, top, Right() * by / of - left, Bottom() * by / of - top};
  }
  s_GUI_Rect Centred(i32 width, i32 height) const { return {x + (w - width) / 2, y + (h - height) / 2, width, height}; }

  // Areas that do not meet give a size of zero or less: x 0..10 and x 15..20 give left 15 and
  // width -5, which IsEmpty reports.
  s_GUI_Rect Common(const s_GUI_Rect& b) const {
    const i32 left = std::max(x, b.x), top = std::max(y, b.y);
    return {left, top, std::min(Right(), b.Right()) - left, std::min(Bottom(), b.Bottom()) - top};
  }
  s_GUI_Rect Joined(const s_GUI_Rect& b) const {
    // An empty side must not count, or its corner would stretch the result; this is what lets an
    // area be gathered up from an empty one.
    if (IsEmpty() || b.IsEmpty()) return IsEmpty() ? b : *this;
    const i32 left = std::min(x, b.x), top = std::min(y, b.y);
    return {left, top, std::max(Right(), b.Right()) - left, std::max(Bottom(), b.Bottom()) - top};
  }
};
