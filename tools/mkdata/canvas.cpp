#include "tools/mkdata/canvas.h"

#include <algorithm>
#include <cmath>

#include "base/bytes.h"
#include "base/math.h"
#include "engine/core/utf8.h"
#include "engine/render/glyphs.h"

// Paints pictures as float pixels whose colour is stored apart from its alpha, and writes them out
// as TGA or BMP bytes. The shapes, spots, hills, haze and letters reach the pixels through Blend,
// while Light and Grain scale colours in place and Hole lowers alpha alone. Noise feeds Grain,
// Spots, Blot and Hills. It draws from the canvas's one random sequence, so adding, dropping or
// reordering such calls changes what is painted afterwards. Colours may go past 1 while painting;
// they are clamped on output. Blend returns early at no cover, which also keeps its division by
// the resulting alpha away from zero.
void s_Canvas::Blend(u32 x, u32 y, const s_Colour& c, float cover) {
  const float a = c.a * std::clamp(cover, 0.0f, 1.0f);
  if (a <= 0) return;
  s_Colour& p = At(x, y);
  const float whole = a + p.a * (1 - a);
  const auto mix = [&](float below, float above) { return (above * a + below * p.a * (1 - a)) / whole; };
  p = {mix(p.r, c.r), mix(p.g, c.g), mix(p.b, c.b), whole};
}

void s_Canvas::Fill(u32 rgb, float alpha) { std::fill(pixels.begin(), pixels.end(), ToColour(rgb, alpha)); }

void s_Canvas::Light(float x0, float y0, float x1, float y1, float factor) {
  // The start is raised to 0 before the cast, since a negative float has no defined value as a
  // u32. The far edge is left out: with y1 = 5 the last row is 4.
  for (u32 y = static_cast<u32>(std::max(y0, 0.0f)); y < h && static_cast<float>(y) < y1; y++)
    for (u32 x = static_cast<u32>(std::max(x0, 0.0f)); x < w && static_cast<float>(x) < x1; x++) {
      s_Colour& p = At(x, y);
      p.r *= factor;
      p.g *= factor;
      p.b *= factor;
    }
}

std::vector<float> s_Canvas::Noise(float size_x, float size_y) {
  std::vector<float> sum(pixels.size());
  float weight = 0.5f, all = 0;
  // Each octave has half the cell size and half the weight of the one before. `all` adds up the
  // weights really used, so the result keeps its range when the loop ends early. With w = 64 and
  // size_x = 6 the grids are 11, 21 and 43 cells wide; the fourth would be 85, more than there are
  // pixels, so the loop stops with `all` at 0.875.
  for (int octave = 0; octave < 4; octave++, size_x /= 2, size_y /= 2, weight /= 2) {
    // A whole number of cells must span the picture, or its edges would not fit together; the
    // wanted size is therefore only approximated.
    const u32 nx = std::max(1u, static_cast<u32>(static_cast<float>(w) / size_x + 0.5f));
    const u32 ny = std::max(1u, static_cast<u32>(static_cast<float>(h) / size_y + 0.5f));
    if (nx > w || ny > h) break;
    std::vector<float> grid(nx * ny);
    for (float& v : grid) v = Chance();
    const auto smooth = [](float t) { return t * t * (3 - 2 * t); };
    for (u32 y = 0; y < h; y++)
      for (u32 x = 0; x < w; x++) {
        const float gx = static_cast<float>(x * nx) / static_cast<float>(w),
                    gy = static_cast<float>(y * ny) / static_cast<float>(h);
        // The corner after the last one is the first again, which makes the right edge run into
        // the left and the bottom into the top.
        const u32 x0 = static_cast<u32>(gx), y0 = static_cast<u32>(gy), x1 = (x0 + 1) % nx, y1 = (y0 + 1) % ny;
        const float tx = smooth(gx - static_cast<float>(x0)), ty = smooth(gy - static_cast<float>(y0));
        const float top = grid[y0 * nx + x0] * (1 - tx) + grid[y0 * nx + x1] * tx;
        const float low = grid[y1 * nx + x0] * (1 - tx) + grid[y1 * nx + x1] * tx;
        sum[y * w + x] += weight * (top * (1 - ty) + low * ty);
      }
    all += weight;
  }
  // If not even the first octave fitted, `all` is 0 and the lower bound turns the result into
  // zeros instead of NaN.
  for (float& v : sum) v /= std::max(all, 0.001f);
  return sum;
}

void s_Canvas::Grain(float strength, float size_x, float size_y) {
  const std::vector<float> noise = Noise(size_x, size_y);
  for (size_t i = 0; i < pixels.size(); i++) {
    // Noise of 0.5 changes nothing. With strength 0.2 the factor runs from 0.8 to 1.2.
    const float f = 1 + strength * (noise[i] - 0.5f) * 2;
    pixels[i].r *= f;
    pixels[i].g *= f;
    pixels[i].b *= f;
  }
}

void s_Canvas::Spots(u32 rgb, float share, float size, float softness) {
  const std::vector<float> noise = Noise(size, size);
  // Selecting reorders the values, and `noise` must stay in pixel order for the loop below, hence
  // the copy.
  std::vector<float> sorted = noise;
  // The limit is the value that about `share` of the pixels reach: with 1000 pixels and a share of
  // 0.25 it is the one at place 750. A share of 0 would point past the end, so the last place is
  // the highest allowed.
  const size_t place =
      std::min(static_cast<size_t>((1 - share) * static_cast<float>(sorted.size())), sorted.size() - 1);
  std::nth_element(sorted.begin(), sorted.begin() + static_cast<iptr>(place), sorted.end());
  const float limit = sorted[place];
  for (u32 i = 0; i < pixels.size(); i++)
    Blend(i % w, i / w, ToColour(rgb), (noise[i] - limit) / std::max(softness, 0.001f) + 0.5f);
}

void s_Canvas::Blot(const s_Canvas& other, float x0, float y0, float x1, float y1, float fray) {
  const std::vector<float> coarse = Noise(fray * 2, fray * 2), fine = Noise(6, 6);
  // Radius of the rounded corners, at most half of either side. At three times `fray` the middle
  // scores 3 below, and the two noises can take away no more than 2, so no holes appear there.
  const float round = std::min({fray * 3, (x1 - x0) / 2, (y1 - y0) / 2});
  for (u32 i = 0; i < pixels.size(); i++) {
    const float x = static_cast<float>(i % w), y = static_cast<float>(i / w);
    // Distance from the rectangle shrunk by `round` on each side; it is 0 within that and equals
    // `round` on the unfrayed edge.
    const float outside =
        std::hypot(std::max({x0 + round - x, x - x1 + round, 0.0f}), std::max({y0 + round - y, y - y1 + round, 0.0f}));
    const float inside = (round - outside) / fray + (coarse[i] - 0.5f) * 2 + (fine[i] - 0.5f) * 2;
    Blend(i % w, i / w, other.pixels[i], inside * 3 + 0.5f);
  }
}

void s_Canvas::Hills(u32 rgb, float top, float low, float size) {
  // Only the first row of the noise is read, one height for each column. Noise 1 puts the ridge at
  // `top`, 0 at `low`: with top 20, low 60 and noise 0.25 the cover is 0 in row 50 and full from
  // row 51.
  const std::vector<float> ridge = Noise(size, static_cast<float>(h));
  for (u32 x = 0; x < w; x++)
    for (u32 y = 0; y < h; y++) Blend(x, y, ToColour(rgb), static_cast<float>(y) - low + (low - top) * ridge[x]);
}

void s_Canvas::Haze(u32 rgb, float clear, float thick) {
  // Equal rows would divide by zero and paint nothing. `clear` may lie below `thick`; the haze
  // then thickens upwards. The comparison passed as alpha is 1 or 0, so pixels that aren't nearly
  // opaque stay as they are.
  for (u32 y = 0; y < h && clear != thick; y++)
    for (u32 x = 0; x < w; x++)
      Blend(x, y, ToColour(rgb, At(x, y).a > 0.9f), (static_cast<float>(y) - clear) / (thick - clear));
}

void s_Canvas::Shrink(const s_Canvas& other) {
  constexpr u32 SUBPIXELS = 4;  // points of a pixel's side that are looked at
  for (u32 y = 0; y < h; y++)
    for (u32 x = 0; x < w; x++) {
      s_Colour sum = {0, 0, 0, 0};
      for (u32 i = 0; i < SUBPIXELS * SUBPIXELS; i++) {
        // Multiplies before dividing to stay in whole numbers. From a width of 512 to 64, pixel 1
        // looks at columns 8, 10, 12 and 14.
        const s_Colour& p = other.pixels[(y * SUBPIXELS + i / SUBPIXELS) * other.h / (h * SUBPIXELS) * other.w +
                                         (x * SUBPIXELS + i % SUBPIXELS) * other.w / (w * SUBPIXELS)];
        // Weighted by alpha, so that the colour stored in clear pixels doesn't darken the edges.
        sum.r += p.r * p.a;
        sum.g += p.g * p.a;
        sum.b += p.b * p.a;
        sum.a += p.a;
      }
      if (sum.a > 0) At(x, y) = {sum.r / sum.a, sum.g / sum.a, sum.b / sum.a, sum.a / (SUBPIXELS * SUBPIXELS)};
    }
}

void s_Canvas::Mask(const s_Canvas& other) {
  for (size_t i = 0; i < pixels.size(); i++) {
    const float light = 1 - other.pixels[i].a;
    pixels[i] = {light, light, light, 1};
  }
}

void s_Canvas::Shape(u32 rgb, const std::vector<float>& wanted, float alpha) {
  std::vector<float> corners = wanted;
  // Even places hold x, odd ones y.
  for (size_t i = 0; i < corners.size(); i++) corners[i] = corners[i] * size + (i % 2 ? place_y : place_x);
  constexpr int FINE = 4;  // points of a pixel's side that are looked at
  const size_t n = corners.size() / 2;
  float top = 1e9f, low = -1e9f, left = 1e9f, right = -1e9f;
  for (size_t i = 0; i < n; i++) {
    left = std::min(left, corners[2 * i]);
    right = std::max(right, corners[2 * i]);
    top = std::min(top, corners[2 * i + 1]);
    low = std::max(low, corners[2 * i + 1]);
  }
  // Counts the edges to the right of the point; an odd number means inside, so parts that an
  // outline covers twice stay empty. The comparison lets level edges drop out before the division
  // by yj - yi.
  const auto inside = [&](float x, float y) {
    bool in = false;
    for (size_t i = 0, j = n - 1; i < n; j = i++) {
      const float xi = corners[2 * i], yi = corners[2 * i + 1], xj = corners[2 * j], yj = corners[2 * j + 1];
      if ((yi > y) != (yj > y) && x < (xj - xi) * (y - yi) / (yj - yi) + xi) in = !in;
    }
    return in;
  };
  const int wi = static_cast<int>(w), hi = static_cast<int>(h);
  for (int y = static_cast<int>(std::floor(top)); y <= static_cast<int>(low); y++)
    for (int x = static_cast<int>(std::floor(left)); x <= static_cast<int>(right); x++) {
      if (!wrap && (x < 0 || y < 0 || x >= wi || y >= hi)) continue;
      int hits = 0;
      for (int i = 0; i < FINE * FINE; i++)
        hits += inside(static_cast<float>(x) + (static_cast<float>(i % FINE) + 0.5f) / FINE,
                       static_cast<float>(y) + (static_cast<float>(i / FINE) + 0.5f) / FINE);
      // A remainder keeps the sign of a negative number, so the width is added once more: x = -3
      // on a width of 64 gives 61.
      const u32 px = static_cast<u32>((x % wi + wi) % wi), py = static_cast<u32>((y % hi + hi) % hi);
      Blend(px, py, ToColour(rgb, alpha), static_cast<float>(hits) / (FINE * FINE));
    }
}

void s_Canvas::Disc(u32 rgb, float cx, float cy, float radius, float softness, float alpha) {
  cx = cx * size + place_x;
  cy = cy * size + place_y;
  radius *= size;
  for (u32 y = 0; y < h; y++)
    for (u32 x = 0; x < w; x++) {
      const float away = std::hypot(static_cast<float>(x) + 0.5f - cx, static_cast<float>(y) + 0.5f - cy);
      // Half cover falls on the radius itself. `softness` is in pixels and isn't scaled by `size`.
      Blend(x, y, ToColour(rgb, alpha), (radius - away) / std::max(softness, 1.0f) + 0.5f);
    }
}

void s_Canvas::Hole(float cx, float cy, float radius_x, float radius_y) {
  constexpr float SOFTNESS = 3;
  for (u32 y = 0; y < h; y++)
    for (u32 x = 0; x < w; x++) {
      const float away =
          std::hypot((static_cast<float>(x) + 0.5f - cx) / radius_x, (static_cast<float>(y) + 0.5f - cy) / radius_y);
      // `away` is 1 on the rim; times the smaller radius it is roughly a distance in pixels. Only
      // alpha is lowered, the colour remains.
      At(x, y).a *= std::clamp((away - 1) * std::min(radius_x, radius_y) / SOFTNESS + 0.5f, 0.0f, 1.0f);
    }
}

void s_Canvas::Line(u32 rgb, float x0, float y0, float x1, float y1, float width) {
  const float length = std::max(std::hypot(x1 - x0, y1 - y0), 0.001f);
  // Half the width, at right angles to the line. From (0, 0) to (10, 0) with width 4 this is (0,
  // 2).
  const float sx = -(y1 - y0) / length * width / 2, sy = (x1 - x0) / length * width / 2;
  Shape(rgb, {x0 + sx, y0 + sy, x1 + sx, y1 + sy, x1 - sx, y1 - sy, x0 - sx, y0 - sy});
}

// A blade with a bright and a dark half. Angle in degrees, 0 is up.
void s_Canvas::Leaf(u32 rgb, float x, float y, float angle, float length, float width) {
  const float a = angle * DEGREE, dx = std::sin(a), dy = -std::cos(a);
  const auto at = [&](float along, float aside) {
    return std::pair(x + dx * along * length - dy * aside * width, y + dy * along * length + dx * aside * width);
  };
  const auto half = [&](float side, float light) {
    std::vector<float> corners;
    // Part of the length, then part of the width to one side. Both halves share the line from root
    // to tip, and are widest at 0.4 of the length.
    constexpr float OUTLINE[][2] = {{0, 0}, {0.15f, 0.25f}, {0.4f, 0.5f}, {0.7f, 0.35f}, {1, 0}};
    for (const auto& [along, aside] : OUTLINE) {
      const auto [px, py] = at(along, aside * side);
      corners.push_back(px);
      corners.push_back(py);
    }
    u32 shade = 0;
    for (const u32 shift : {16, 8, 0})
      shade |= std::min(static_cast<u32>(static_cast<float>(rgb >> shift & 255) * light), 255u) << shift;
    Shape(shade, corners);
  };
  half(1, 1.1f);
  half(-1, 0.82f);
}

void s_Canvas::Text(u32 rgb, u32 x, u32 y, u32 height, const std::string& text) {
  // One set of glyphs serves all canvases and calls.
  static c_Glyphs glyphs;
  const s_GlyphSize cell{height * 4 / 7, height};
  for (const char16_t letter : TXT_FromUtf8(text)) {
    const u8* cover = glyphs.Get(cell, letter);
    for (u32 row = 0; row < cell.h && y + row < h; row++)
      for (u32 column = 0; column < cell.w && x + column < w; column++)
        Blend(x + column, y + row, ToColour(rgb), static_cast<float>(cover[row * cell.w + column]) / 255);
    x += cell.w;
  }
}

std::vector<u8> s_Canvas::ToTga() const {
  constexpr u8 COLOUR = 2, BITS = 32, TOP_DOWN_ALPHA = 0x28;
  s_ByteWriter out;
  out.bytes.reserve(18 + pixels.size() * 4);
  // Twelve bytes, and six more below, make the 18 of the head. The braces around COLOUR turn it
  // into an int, as all elements of the list need one type.
  for (const u8 byte : {0, 0, int{COLOUR}, 0, 0, 0, 0, 0, 0, 0, 0, 0}) out.U8(byte);
  out.U16(static_cast<u16>(w));
  out.U16(static_cast<u16>(h));
  out.U8(BITS);
  out.U8(TOP_DOWN_ALPHA);
  for (const s_Colour& p : pixels)
    for (const float v : {p.b, p.g, p.r, p.a}) out.U8(static_cast<u8>(std::clamp(v, 0.0f, 1.0f) * 255 + 0.5f));
  return std::move(out.bytes);
}

std::vector<u8> s_Canvas::ToBmp() const {
  constexpr u32 HEADS = 54, INFO_HEAD = 40, BITS = 24;
  // Rows are padded to a multiple of 4 bytes: 5 pixels take 15 and get 16.
  const u32 pitch = (w * 3 + 3) / 4 * 4;
  s_ByteWriter out;
  out.Text("BM", 2);
  for (const u32 word : {HEADS + pitch * h, 0u, HEADS, INFO_HEAD, w, h, 1 | BITS << 16}) out.U32(word);
  for (u32 row = 0; row < h; row++) {
    // Fills up with zeros: first the rest of the head, of which 30 bytes are written, then the
    // padding of each row before.
    out.bytes.resize(HEADS + row * pitch);
    for (u32 x = 0; x < w; x++) {
      // The bottom row goes first.
      const s_Colour& p = pixels[(h - 1 - row) * w + x];
      for (const float v : {p.b, p.g, p.r}) out.U8(static_cast<u8>(std::clamp(v, 0.0f, 1.0f) * 255 + 0.5f));
    }
  }
  out.bytes.resize(HEADS + pitch * h);
  return std::move(out.bytes);
}
