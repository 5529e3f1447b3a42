#include "engine/render/glyphs.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr u32 k_first = 32, k_last = 126, k_glyphs = k_last - k_first + 2;  // the last one is the box
constexpr size_t k_kept_sizes = 24;

// Each pair of digits is a point: column 0..4, row 0..8 (0 top of capitals, 2 top of small letters, 6 base line,
// 8 lowest). Blanks lift the pen.
constexpr const char* k_strokes[k_glyphs] = {
    "",                                     // blank
    "2024 2626",                            // !
    "1012 3032",                            // "
    "1115 3135 0242 0444",                  // #
    "4111021333443505 2026",                // $
    "0010110100 3545463635 4006",           // %
    "4612112031320405162644",               // &
    "2022",                                 // '
    "30121436",                             // (
    "10323416",                             // )
    "2125 0244 0442",                       // *
    "2125 0343",                            // +
    "2617",                                 // ,
    "1333",                                 // -
    "2626",                                 // .
    "4006",                                 // /
    "103041453616050110",                   // 0
    "112026 1636",                          // 1
    "01103041420646",                       // 2
    "01103041423323 334445361605",          // 3
    "36300444",                             // 4
    "400002324345361605",                   // 5
    "4130100105163645443303",               // 6
    "004016",                               // 7
    "103041423313020110 1304051636454433",  // 8
    "0516364541301001021343",               // 9
    "2323 2626",                            // :
    "2323 2617",                            // ;
    "410345",                               // <
    "0242 0444",                            // =
    "014305",                               // >
    "01103041422324 2626",                  // ?
    "4616050110304144242242",               // @
    "0602204246 0444",                      // A
    "003041423303 334445360600",            // B
    "4130100105163645",                     // C
    "00304145360600",                       // D
    "40000646 0333",                        // E
    "400006 0333",                          // F
    "41301001051636454323",                 // G
    "0006 4046 0343",                       // H
    "1030 2026 1636",                       // I
    "4045361605",                           // J
    "0006 4004 1346",                       // K
    "000646",                               // L
    "0600234046",                           // M
    "06004640",                             // N
    "103041453616050110",                   // O
    "06003041423303",                       // P
    "103041453616050110 2446",              // Q
    "06003041423303 2346",                  // R
    "413010010213334445361605",             // S
    "0040 2026",                            // T
    "000516364540",                         // U
    "002640",                               // V
    "0016233640",                           // W
    "0046 4006",                            // X
    "002340 2326",                          // Y
    "00400646",                             // Z
    "30101636",                             // [
    "0046",                                 // backslash
    "10303616",                             // ]
    "022042",                               // ^
    "0747",                                 // _
    "1021",                                 // `
    "12324346 441405163645",                // a
    "00063645433202",                       // b
    "4332120305163645",                     // c
    "40461605031242",                       // d
    "044443321203051646",                   // e
    "40302126 0242",                        // f
    "42473818 421203051646",                // g
    "0006 02324346",                        // h
    "122226 1636 2020",                     // i
    "2232372818 3030",                      // j
    "0006 420446",                          // k
    "102026 1636",                          // l
    "0602122326 23324346",                  // m
    "0602324346",                           // n
    "123243453616050312",                   // o
    "08023243453606",                       // p
    "48421203051646",                       // q
    "0602 042242",                          // r
    "4212031434453606",                     // s
    "20253646 0242",                        // t
    "020516364542 4246",                    // u
    "022642",                               // v
    "0216243642",                           // w
    "0246 4206",                            // x
    "0226 4218",                            // y
    "02420646",                             // z
    "30212213242536",                       // {
    "2027",                                 // |
    "10212233242516",                       // }
    "04133443",                             // ~
    "0040460600",                           // every other code
};

struct s_Point {
  float x, y;
};

float Distance(s_Point p, s_Point a, s_Point b) {
  const float dx = b.x - a.x, dy = b.y - a.y, length2 = dx * dx + dy * dy;
  const float t = length2 > 0 ? std::clamp(((p.x - a.x) * dx + (p.y - a.y) * dy) / length2, 0.0f, 1.0f) : 0;
  return std::hypot(p.x - a.x - t * dx, p.y - a.y - t * dy);
}

void DrawStroke(s_GlyphSize size, s_Point a, s_Point b, float half, u8* out) {
  for (u32 y = 0; y < size.h; y++)
    for (u32 x = 0; x < size.w; x++) {
      const float d = Distance({static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f}, a, b);
      const u8 cover = static_cast<u8>(std::clamp(half + 0.5f - d, 0.0f, 1.0f) * 255);
      out[y * size.w + x] = std::max(out[y * size.w + x], cover);
    }
}

void DrawGlyph(s_GlyphSize size, const char* strokes, u8* out) {
  // An odd number of columns puts the middle stem on a pixel; a quarter of the cell parts the letters.
  const u32 columns = size.w * 3 / 4 | 1;
  const float unit_x = static_cast<float>(std::min(columns, size.w) - 1) / 4;
  const float half = std::max(0.62f, unit_x * 0.4f);
  const float margin = std::max(std::ceil(half - 0.85f), 0.0f);  // thick strokes stay inside the cell
  const float unit_y = (static_cast<float>(size.h) - 2 - margin) / 8;
  const auto place = [&](const char* p) {
    return s_Point{margin + 0.5f + static_cast<float>(p[0] - '0') * unit_x,
                   1.5f + static_cast<float>(p[1] - '0') * unit_y};
  };
  for (const char* p = strokes; *p;) {
    if (*p == ' ') p++;
    s_Point last = place(p);
    for (p += 2; *p && *p != ' '; p += 2) {
      const s_Point next = place(p);
      DrawStroke(size, last, next, half, out);
      last = next;
    }
  }
}

}  // namespace

s_GlyphSize GLYPH_Cell(u32 font) {
  static constexpr s_GlyphSize k_cell[k_fonts + 1] = {{8, 14}, {8, 14}, {14, 22}, {7, 13}, {9, 16}, {10, 18}};
  return k_cell[font <= k_fonts ? font : 1];
}

const u8* c_Glyphs::Get(s_GlyphSize size, u32 code) {
  size.w = std::clamp(size.w, 1u, 256u), size.h = std::clamp(size.h, 1u, 256u);
  auto found = sizes.find(size);
  if (found == sizes.end()) {
    if (sizes.size() >= k_kept_sizes) old.push_back(std::exchange(sizes, {}));
    std::vector<u8> all(size_t{size.w} * size.h * k_glyphs);
    for (u32 i = 0; i < k_glyphs; i++) DrawGlyph(size, k_strokes[i], all.data() + size_t{size.w} * size.h * i);
    found = sizes.emplace(size, std::move(all)).first;
  }
  const u32 index = code >= k_first && code <= k_last ? code - k_first : k_glyphs - 1;
  return found->second.data() + size_t{size.w} * size.h * index;
}
