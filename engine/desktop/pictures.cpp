/*
 * Draws into bitmaps in memory whose rows run from the top down, with blue, green and red in that
 * byte order. Fills and scaled copies share Stretch, which moves the target by the DC's origin,
 * clips it and takes one source pixel for each target pixel without blending. A window keeps one
 * picture: GetDC opens it for drawing as it is, while Paint clears it and has the parent draw it
 * anew through WM_DRAWITEM.
 */
#include "engine/desktop/pictures.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "engine/desktop/window_data.h"
#include "engine/files/images.h"

namespace {

constexpr int MAX_SIDE = 16384;

RECT Clip(const s_DC* dc) {
  // Also cut to the bitmap, so a clip larger than the target cannot lead to writes outside its
  // bits.
  return {std::max(dc->clip.left, 0), std::max(dc->clip.top, 0), std::min(dc->clip.right, dc->target->w),
          std::min(dc->clip.bottom, dc->target->h)};
}

u8* PixelAt(const s_BMP* bmp, int x, int y) { return bmp->bits + iptr(y) * bmp->pitch + x * (bmp->bpp / 8); }

void Put(u8* to, const u8* bgr, int bpp) {
  memcpy(to, bgr, 3);
  // Pixels written here are opaque; a source's own alpha is not copied.
  if (bpp == 32) to[3] = 255;
}

// Copies a picture into a rectangle; `pixel` gives the source's blue byte at a place.
template <class F>
void Stretch(s_DC* dc, RECT to, int sw, int sh, F pixel) {
  if (!dc || !dc->target || sw <= 0 || sh <= 0) return;
  to = {to.left + dc->ox, to.top + dc->oy, to.right + dc->ox, to.bottom + dc->oy};
  // In 64 bits, as the difference of two far edges may not fit an int.
  const i64 w = i64(to.right) - to.left, h = i64(to.bottom) - to.top;
  if (w <= 0 || h <= 0) return;
  const RECT clip = Clip(dc);
  for (int y = std::max(to.top, clip.top); y < std::min(to.bottom, clip.bottom); y++) {
    // Measured from the unclipped edge, so clipping hides parts without shifting the rest. With sh
    // 2 and h 5, target rows 0 to 4 read source rows 0, 0, 0, 1, 1.
    const int sy = static_cast<int>((i64(y) - to.top) * sh / h);
    for (int x = std::max(to.left, clip.left); x < std::min(to.right, clip.right); x++)
      Put(PixelAt(dc->target, x, y), pixel(static_cast<int>((i64(x) - to.left) * sw / w), sy), dc->target->bpp);
  }
}

// Rounds up to 4 bytes: width 5 needs 15 and gets 16, width 4 stays at 12.
int Pitch24(int w) { return (w * 3 + 3) & ~3; }

}  // namespace

s_BMP* CreateBitmap(int w, int h, int bpp) {
  if (w < 1 || h < 1 || w > MAX_SIDE || h > MAX_SIDE || (bpp != 24 && bpp != 32)) return nullptr;
  const int pitch = (w * (bpp / 8) + 3) & ~3;
  // The bits start as zeros, and DeleteObject frees them with the bitmap.
  return new s_BMP{w, h, bpp, pitch, new u8[size_t(pitch) * h]()};
}

s_BMP* LoadBitmapFile(const char* path) {
  std::vector<u32> pixels;
  u32 w = 0, h = 0;
  if (!path || !IMG_LoadARGB(path, &pixels, &w, &h)) return nullptr;
  s_BMP* bmp = CreateBitmap(static_cast<int>(w), static_cast<int>(h), 32);
  if (bmp) memcpy(bmp->bits, pixels.data(), pixels.size() * 4);  // without padding at 32 bits
  return bmp;
}

void DeleteObject(s_BMP* bmp) {
  if (!bmp) return;
  delete[] bmp->bits;
  delete bmp;
}

int SetDIBits(s_BMP* bmp, int first, int lines, const void* rows24) {
  if (!bmp || !rows24 || first < 0 || first >= bmp->h) return 0;
  lines = std::clamp(lines, 0, bmp->h - first);
  for (int i = 0; i < lines; i++) {
    const u8* from = static_cast<const u8*>(rows24) + size_t(i) * Pitch24(bmp->w);
    const int y = bmp->h - 1 - first - i;
    for (int x = 0; x < bmp->w; x++) Put(PixelAt(bmp, x, y), from + x * 3, bmp->bpp);
  }
  return lines;
}

void StretchDIBits(s_DC* dc, int x, int y, int w, int h, const void* rows24, int sw, int sh, int top_down) {
  if (!rows24) return;
  const u8* rows = static_cast<const u8*>(rows24);
  // A negative w or h draws nothing rather than a mirrored picture. Bottom-up rows are read from
  // the end: with sh 4, the top one is stored row 3.
  Stretch(dc, {x, y, x + w, y + h}, sw, sh,
          [&](int sx, int sy) { return rows + size_t(top_down ? sy : sh - 1 - sy) * Pitch24(sw) + size_t(sx) * 3; });
}

void StretchBlt(s_DC* dc, const RECT* rc, s_BMP* bmp) {
  if (!rc || !bmp) return;
  Stretch(dc, *rc, bmp->w, bmp->h, [&](int sx, int sy) { return PixelAt(bmp, sx, sy); });
}

void FillRect(s_DC* dc, const RECT* rc, u32 colour) {
  const u8 bgr[3] = {static_cast<u8>(colour >> 16), static_cast<u8>(colour >> 8), static_cast<u8>(colour)};
  // A source of one pixel: every target pixel maps to it.
  if (rc) Stretch(dc, *rc, 1, 1, [&](int, int) { return bgr; });
}

// A window's picture has the size of its client area and lasts until the window changes its size.
static s_BMP* PictureOf(s_WND* wnd) {
  RECT client;
  GetClientRect(wnd, &client);
  // Deletes the old picture, so a DC taken before a change of size must not be used after this.
  if (wnd->picture && (wnd->picture->w != client.right || wnd->picture->h != client.bottom)) {
    DeleteObject(wnd->picture);
    wnd->picture = nullptr;
  }
  if (!wnd->picture) wnd->picture = CreateBitmap(client.right, client.bottom, 32);
  return wnd->picture;
}

s_DC* GetDC(s_WND* wnd) {
  s_BMP* picture = IsWindow(wnd) ? PictureOf(wnd) : nullptr;
  return picture ? new s_DC{picture, 0, 0, {0, 0, picture->w, picture->h}} : nullptr;
}

void ReleaseDC(s_WND*, s_DC* dc) { delete dc; }

void Paint(s_WND* wnd) {
  // Cleared before drawing, so that a window made stale again while it draws stays marked. Hidden
  // windows leave the list too, undrawn.
  wnd->stale = false;
  std::erase(desktop.stale, wnd);
  s_BMP* picture = PictureOf(wnd);
  if (!picture || !IsShown(wnd)) return;
  memset(picture->bits, 0, size_t(picture->pitch) * picture->h);
  s_DC dc{picture, 0, 0, {0, 0, picture->w, picture->h}};
  s_DRAWITEM item{static_cast<u32>(wnd->def.id), wnd, &dc, dc.clip};
  SendMessage(wnd->parent, WM_DRAWITEM, item.id, reinterpret_cast<iptr>(&item));
}
