/*
 * Draws areas, frames, pictures and text into a bitmap of 32-bit pixels. Places are given relative
 * to the painter's origin; ForEachRow turns them into places on the canvas, cuts them to the clip
 * and hands out runs of pixels, and all drawing goes through it. Within makes a painter for a
 * part, whose clip can only get smaller. Text places the characters and leaves their pixels to
 * Letter and Stretch.
 */
#include "game/gui/painter.h"

#include "engine/render/glyphs.h"
#include "game/gui/bitmap.h"
#include "game/gui/text.h"

// Mixes four channels with two multiplications each side, every other byte at a time, so that a
// product has 16 bits of room. `share` runs from 0 to 255 and is spread to 256, so that 255 gives
// exactly `to`. From 0 to 200 with a share of 128: 200 * 129 >> 8 = 100.
u32 GUI_Mix(u32 from, u32 to, u32 share) {
  constexpr u32 EVEN = 0x00FF00FF;
  const u32 b = share + (share >> 7), a = 256 - b;
  const u32 red_blue = ((from & EVEN) * a + (to & EVEN) * b) >> 8;
  const u32 alpha_green = (from >> 8 & EVEN) * a + (to >> 8 & EVEN) * b;
  return (red_blue & EVEN) | (alpha_green & ~EVEN);
}

// The colour counts as opaque here, so an opaque pixel stays opaque and a cleared one takes on
// about the alpha given.
static u32 Over(u32 below, u32 colour, u32 alpha) { return GUI_Mix(below, colour | 0xFF000000, alpha); }

c_GUI_Painter::c_GUI_Painter(c_GUIB_Bitmap* target, const s_GUI_Rect& area)
    : canvas(target),
      clip(area.Common({0, 0, static_cast<i32>(target->GetWidth()), static_cast<i32>(target->GetHeight())})) {}

c_GUI_Painter c_GUI_Painter::Within(const s_GUI_Rect& area) const {
  c_GUI_Painter inner = *this;
  // The area is relative to the origin, the clip is in canvas places.
  inner.clip = clip.Common(area.Moved(origin_x, origin_y));
  inner.origin_x += area.x;
  inner.origin_y += area.y;
  return inner;
}

// paint(pixels, how many, x and y of the first one in the area)
template <class F>
void c_GUI_Painter::ForEachRow(const s_GUI_Rect& area, F paint) const {
  // An area 10 wide that starts 3 left of the clip gives 7 pixels with x = 3, so a picture cut off
  // on the left still starts at the right column.
  const s_GUI_Rect whole = area.Moved(origin_x, origin_y), seen = whole.Common(clip);
  if (seen.IsEmpty()) return;
  for (i32 y = seen.y; y < seen.Bottom(); y++)
    paint(canvas->GetPixels() + size_t{canvas->GetWidth()} * y + seen.x, seen.w, seen.x - whole.x, y - whole.y);
}

void c_GUI_Painter::Clear() const {
  // ForEachRow adds the origin, so it is taken off the clip first.
  ForEachRow(clip.Moved(-origin_x, -origin_y), [](u32* out, i32 count, i32, i32) { std::fill_n(out, count, 0); });
}

void c_GUI_Painter::Fill(const s_GUI_Rect& area, u32 colour) const {
  ForEachRow(area, [colour](u32* out, i32 count, i32, i32) {
    for (i32 i = 0; i < count; i++) out[i] = Over(out[i], colour, colour >> 24);
  });
}

void c_GUI_Painter::Frame(const s_GUI_Rect& a, u32 colour, i32 thickness) const {
  Fill({a.x, a.y, a.w, thickness}, colour);
  Fill({a.x, a.Bottom() - thickness, a.w, thickness}, colour);
  // The sides leave out the corners, which a translucent colour would otherwise cover twice.
  Fill({a.x, a.y + thickness, thickness, a.h - 2 * thickness}, colour);
  Fill({a.Right() - thickness, a.y + thickness, thickness, a.h - 2 * thickness}, colour);
}

void c_GUI_Painter::Blit(i32 left, i32 top, const c_GUIB_Bitmap& picture) const {
  const s_GUI_Rect area{left, top, static_cast<i32>(picture.GetWidth()), static_cast<i32>(picture.GetHeight())};
  ForEachRow(area, [&](u32* out, i32 count, i32 x, i32 y) {
    // Copies alpha and all, without mixing.
    std::copy_n(picture.GetPixels() + size_t{picture.GetWidth()} * y + x, count, out);
  });
}

namespace {
struct s_Tap {  // two neighbours of the source and the share of the second
  size_t first, second;
  u32 share;
};

s_Tap Tap(i32 place, i32 length, u32 source_length) {
  // Lines up the centres of the pixels, in 1/256 of a source pixel. Stretching 2 to 4, place 1
  // gives 3 * 2 * 128 / 4 - 128 = 64: a quarter of the way from pixel 0 to 1. At the edges both
  // neighbours may be the same pixel.
  const i64 at = std::max<i64>((2 * i64{place} + 1) * source_length * 128 / length - 128, 0);
  const size_t first = static_cast<size_t>(at >> 8);
  return {first, std::min<size_t>(first + 1, source_length - 1), static_cast<u32>(at & 255)};
}
}  // namespace

void c_GUI_Painter::Stretch(const s_GUI_Rect& area, const c_GUIB_Bitmap& picture) const {
  const u32 width = picture.GetWidth();
  // An empty picture has no last pixel for Tap to stop at.
  if (!width || !picture.GetHeight()) return;
  ForEachRow(area, [&](u32* out, i32 count, i32 x, i32 y) {
    const s_Tap rows = Tap(y, area.h, picture.GetHeight());
    const u32 *upper = picture.GetPixels() + rows.first * width, *lower = picture.GetPixels() + rows.second * width;
    for (i32 i = 0; i < count; i++) {
      const s_Tap t = Tap(x + i, area.w, width);
      const u32 colour = GUI_Mix(GUI_Mix(upper[t.first], upper[t.second], t.share),
                                 GUI_Mix(lower[t.first], lower[t.second], t.share), rows.share);
      out[i] = Over(out[i], colour, colour >> 24);
    }
  });
}

void c_GUI_Painter::Letter(const s_GUI_Rect& cell, char16_t code, u32 colour) const {
  static c_Glyphs font;
  if (code <= u' ') return;
  // One byte of cover for each pixel of the cell, row by row.
  const u8* const cover = font.Get({static_cast<u32>(cell.w), static_cast<u32>(cell.h)}, code);
  ForEachRow(cell, [&](u32* out, i32 count, i32 x, i32 y) {
    for (i32 i = 0; i < count; i++)
      if (const u32 covered = cover[y * cell.w + x + i]) out[i] = Over(out[i], colour, covered * (colour >> 24) / 255);
  });
}

void c_GUI_Painter::Text(const s_GUI_Rect& area, std::u16string_view text, const c_GUI_Style& style, u32 colour,
                         e_GUI_Align align) const {
  if (Within(area).IsBlind()) return;
  s_GUI_Rect cell{0, 0, style.Get(GUI_ST_FONTW), style.Get(GUI_ST_FONTH)};
  const std::u16string shown = GUI_Cut(text, area.w / cell.w);
  // With 100 of width and cells of 12, 8 cells fit; 5 of them leave 40 spare, so centred text
  // starts at 20.
  const i32 spare = area.w - GUI_CountCells(shown) * cell.w;
  cell.x = area.x + (align == GUI_LEFT ? 0 : align == GUI_CENTRE ? spare / 2 : spare);
  cell.y = area.y + (area.h - cell.h + cell.h / 6) / 2;  // the room for descenders is mostly empty
  for (const char16_t code : shown) {
    const c_GUIB_Bitmap* const picture = GUI_GLYPH_Find(code);
    if (picture)
      Stretch({cell.x, cell.y - cell.h / 12, cell.h, cell.h}, *picture);
    else
      Letter(cell, code, colour);
    // A picture is as wide as the cell is high and takes two cells; the cell count above has to
    // agree, or the alignment is off.
    cell.x += picture ? 2 * cell.w : cell.w;
  }
}
