// How a triangle is painted, for as many pixels at a time as LANES says. Each pixel gets the same operations however
// many there are, so every machine paints the same picture. Included once for each kind of vector unit, whose
// instructions other files must not get by way of a shared function: nothing here calls the standard library's.
#include "base/sse2.h"
#include "engine/render/painting.h"

namespace {

typedef float t_Float __attribute__((vector_size(LANES * 4), may_alias));
typedef i32 t_Int __attribute__((vector_size(LANES * 4), may_alias));
typedef u32 t_Word __attribute__((vector_size(LANES * 4), may_alias));  // pixels
typedef i16 t_Half __attribute__((vector_size(LANES * 4), may_alias));  // two channels of each pixel
typedef u16 t_Bits __attribute__((vector_size(LANES * 4), may_alias));
typedef float t_Values __attribute__((vector_size(32), may_alias));  // the eight values of a corner

constexpr float LIGHT_STEPS = 16320.25f / 128;  // of once the texture's brightness

#if LANES > 4
// Two pixels, each with its right neighbour.
inline __m128i FetchTwo(const u32* pix, i32 first, i32 second) {
  const __m128i a = _mm_loadl_epi64((const __m128i*)(pix + first));
  return (__m128i)_mm_loadh_pi((__m128)a, (const __m64*)(pix + second));
}
#endif

#if LANES == 16
const t_Int RAMP = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15};
inline t_Float Min(t_Float a, t_Float b) { return _mm512_min_ps(a, b); }
inline t_Float Max(t_Float a, t_Float b) { return _mm512_max_ps(a, b); }
inline t_Int Round(t_Float a) { return (t_Int)_mm512_cvtps_epi32(a); }
inline t_Int Whole(t_Float a) { return (t_Int)_mm512_cvttps_epi32(a); }
inline t_Half Least(t_Half a, t_Half b) { return (t_Half)_mm512_min_epi16((__m512i)a, (__m512i)b); }
inline t_Half MulHigh(t_Half a, t_Half b) { return (t_Half)_mm512_mulhi_epu16((__m512i)a, (__m512i)b); }
inline u32 Bits(t_Int mask) { return _mm512_movepi32_mask((__m512i)mask); }
inline t_Int Look(const u32* table, t_Int index) {
  const __m512i values = _mm512_castsi256_si512(_mm256_loadu_si256((const __m256i*)table));
  return (t_Int)_mm512_permutexvar_epi32((__m512i)index, values);
}
// The pixels at these places and their right neighbours.
inline void Fetch(const u32* pix, t_Int index, t_Word* left, t_Word* right) {
  const auto two = [&](int i) { return FetchTwo(pix, index[i], index[i + 1]); };
  const auto eight = [&](int i) {
    const __m256i low = _mm256_set_m128i(two(i + 4), two(i));
    const __m256i high = _mm256_set_m128i(two(i + 12), two(i + 8));
    return (__m512)_mm512_inserti64x4(_mm512_castsi256_si512(low), high, 1);
  };
  const __m512 a = eight(0), b = eight(2);
  *left = (t_Word)_mm512_shuffle_ps(a, b, 0x88);
  *right = (t_Word)_mm512_shuffle_ps(a, b, 0xDD);
}
#elif LANES == 8
const t_Int RAMP = {0, 1, 2, 3, 4, 5, 6, 7};
inline t_Float Min(t_Float a, t_Float b) { return _mm256_min_ps(a, b); }
inline t_Float Max(t_Float a, t_Float b) { return _mm256_max_ps(a, b); }
inline t_Int Round(t_Float a) { return (t_Int)_mm256_cvtps_epi32(a); }
inline t_Int Whole(t_Float a) { return (t_Int)_mm256_cvttps_epi32(a); }
inline t_Half Least(t_Half a, t_Half b) { return (t_Half)_mm256_min_epi16((__m256i)a, (__m256i)b); }
inline t_Half MulHigh(t_Half a, t_Half b) { return (t_Half)_mm256_mulhi_epu16((__m256i)a, (__m256i)b); }
inline u32 Bits(t_Int mask) { return static_cast<u32>(_mm256_movemask_ps((t_Float)mask)); }
inline t_Int Look(const u32* table, t_Int index) {
  return (t_Int)_mm256_permutevar8x32_epi32(_mm256_loadu_si256((const __m256i*)table), (__m256i)index);
}
inline void Fetch(const u32* pix, t_Int index, t_Word* left, t_Word* right) {
  const auto two = [&](int i) { return FetchTwo(pix, index[i], index[i + 1]); };
  const __m256 a = (__m256)_mm256_set_m128i(two(4), two(0)), b = (__m256)_mm256_set_m128i(two(6), two(2));
  *left = (t_Word)_mm256_shuffle_ps(a, b, 0x88);
  *right = (t_Word)_mm256_shuffle_ps(a, b, 0xDD);
}
#else
const t_Int RAMP = {0, 1, 2, 3};
inline t_Float Min(t_Float a, t_Float b) { return _mm_min_ps(a, b); }
inline t_Float Max(t_Float a, t_Float b) { return _mm_max_ps(a, b); }
inline t_Int Round(t_Float a) { return (t_Int)_mm_cvtps_epi32(a); }
inline t_Int Whole(t_Float a) { return (t_Int)_mm_cvttps_epi32(a); }
inline t_Half Least(t_Half a, t_Half b) { return (t_Half)_mm_min_epi16((__m128i)a, (__m128i)b); }
inline t_Half MulHigh(t_Half a, t_Half b) { return (t_Half)_mm_mulhi_epu16((__m128i)a, (__m128i)b); }
inline u32 Bits(t_Int mask) { return static_cast<u32>(_mm_movemask_ps((t_Float)mask)); }
inline t_Int Look(const u32* table, t_Int index) {
  t_Int out;
  for (int i = 0; i < LANES; i++) out[i] = static_cast<i32>(table[index[i]]);
  return out;
}
inline void Fetch(const u32* pix, t_Int index, t_Word* left, t_Word* right) {
  for (int i = 0; i < LANES; i++) {
    (*left)[i] = pix[index[i]];
    (*right)[i] = pix[index[i] + 1];
  }
}
#endif

inline bool Any(t_Int mask) { return Bits(mask); }
inline t_Float All(float v) { return v - t_Float{}; }
inline t_Int All(i32 v) { return v - t_Int{}; }
inline t_Float ToFloat(t_Int v) { return __builtin_convertvector(v, t_Float); }
inline t_Int Within(t_Int v, t_Int most) { return v < 0 ? All(0) : v > most ? most : v; }
inline t_Int Twice(t_Int share) { return share | share << 16; }  // for both channels

// a + (b - a) * share, share 0..128
inline t_Half Mix(t_Half a, t_Half b, t_Int share) { return a + ((b - a) * (t_Half)share >> 7); }

struct s_Colours {
  t_Half br, ga;  // blue and red, green and alpha
};
inline s_Colours Split(t_Word p) { return {(t_Half)(p & 0xFF00FF), (t_Half)(p >> 8 & 0xFF00FF)}; }

// How the values of a triangle change across the screen.
struct s_Slopes {
  t_Values start, dx, dy;  // from the left edge of the area, at the height of a corner
  float y = 0;             // of that corner
  float texel_area = 0;    // texels for a pixel at depth 1, by the cube of the depth
};
enum : u32 { INV_W, U_W, V_W, BLUE, GREEN, RED, ALPHA };

// The size of texels on the screen: 0 or 1 where they are as large as pixels, and 2 more for each time half as large.
inline t_Int TexelPower(const s_Slopes& s, t_Float w) {
  return ((t_Int)(All(s.texel_area) * w * w * w) >> 23 & 255) - 126;
}

constexpr i32 LEAST_COVERED = 32, WHOLE = 160;  // of 255: what little shows of a leaf, or through it, is left out
// How much of each pixel a leaf covers. At its edge the texture fades over a whole texel, which near by is many pixels
// wide.
inline t_Int Coverage(t_Int alpha, t_Int power) {
  constexpr i32 HALF = 128;
  return ((alpha - HALF) << Within(-(power >> 1), All(7))) + HALF;
}

// The textures' colours at these places, mixed from four neighbours.
[[gnu::always_inline]] inline s_Colours Sample(const s_RasterState& state, const s_Slopes& s, t_Float w, t_Float u_w,
                                               t_Float v_w) {
  const s_TexLevels& t = *state.picture;
  const u32 half = state.filtered ? 64 : 0;
  t_Int u = Whole(u_w * w * All(static_cast<float>(t.w * 128))),
        v = Whole(v_w * w * All(static_cast<float>(t.h * 128)));
  t_Int mask_x = All(static_cast<i32>(t.w - 1)), mask_y = All(static_cast<i32>(t.h - 1)), start = All(0);
  if (state.sizes && t.count > 1) {
    t_Int level = TexelPower(s, w) >> 1;
    level = level < 0 ? All(0) : level;
    level = level > static_cast<i32>(t.count - 1) ? All(static_cast<i32>(t.count - 1)) : level;
    start = Look(t.start, level);
    u >>= level;
    v >>= level;
    mask_x >>= level;
    mask_y >>= level;
  }
  // Unsigned: there may be anything where there is no triangle.
  u = (t_Int)((t_Word)u - half);
  v = (t_Int)((t_Word)v - half);
  if (!state.repeats) {
    u = Within(u, mask_x << 7);
    v = Within(v, mask_y << 7);
  }
  const t_Int x = u >> 7 & mask_x, y = v >> 7 & mask_y, pitch = mask_x + 2;
  t_Word top_left, top_right, low_left, low_right;
  Fetch(t.pix.data(), start + y * pitch + x, &top_left, &top_right);
  if (!state.filtered) return Split(top_left);
  Fetch(t.pix.data(), start + ((y + 1) & mask_y) * pitch + x, &low_left, &low_right);
  const t_Int share_u = Twice(u & 127), share_v = Twice(v & 127);
  const s_Colours a = Split(top_left), b = Split(top_right), c = Split(low_left), d = Split(low_right);
  return {Mix(Mix(a.br, c.br, share_v), Mix(b.br, d.br, share_v), share_u),
          Mix(Mix(a.ga, c.ga, share_v), Mix(b.ga, d.ga, share_v), share_u)};
}

struct s_Spans {  // the pixels of a triangle in each row of a tile, from its first row to its last
  i32 first = 0, last = 0;
  alignas(64) i32 left[TILE + LANES], right[TILE + LANES];
};

template <bool TEXTURED, e_Blend BLEND, bool HOLES = false>
void PaintRows(s_Tile* tile, const s_RasterState& state, const s_Slopes& s, const s_Spans& spans, i32 origin) {
  const s_Colours fog = Split(t_Word{} + (BLEND == e_Blend::add ? 0 : state.fog_argb));
  const t_Half white = t_Half{} + 255;
  for (i32 y = spans.first; y < spans.last; y++) {
    const i32 left = spans.left[y - spans.first], right = spans.right[y - spans.first];
    if (left >= right) continue;
    const t_Values row = s.start + s.dy * (static_cast<float>(y) + 0.5f - s.y);
    const auto along = [&](u32 which, t_Float x) { return All(row[which]) + All(s.dx[which]) * x; };
    for (i32 x = left & -LANES; x < right; x += LANES) {
      const t_Int column = RAMP + x;
      const t_Float at = ToFloat(column - origin);
      const u32 place = tile->Place(x, y);
      t_Float* const depth = reinterpret_cast<t_Float*>(tile->depth + place);
      t_Word* const colour = reinterpret_cast<t_Word*>(tile->colour + place);
      const t_Float inv_w = along(INV_W, at), here = inv_w * All(state.pull);
      t_Int todo = (column >= left) & (column < right);
      if (state.ztest) todo &= here >= *depth;
      if (!Any(todo)) continue;

      const t_Float w = All(1.0f) / inv_w;
      s_Colours texel{white, white};
      t_Int coverage = All(0), fringe = All(0);
      if constexpr (TEXTURED) {
        const t_Float u_w = along(U_W, at), v_w = along(V_W, at);
        if (state.once) {
          const t_Float u = u_w * w, v = v_w * w;
          todo &= (u >= 0.0f) & (v >= 0.0f) & (u <= 1.0f) & (v <= 1.0f);
        }
        texel = Sample(state, s, w, u_w, v_w);
        if constexpr (HOLES) {
          const t_Int alpha = (t_Int)((t_Word)texel.ga >> 16);
          if (state.no_edges) {
            todo &= alpha == 255;
          } else {
            coverage = Coverage(alpha, TexelPower(s, w));
            fringe = todo & (coverage > LEAST_COVERED) & (coverage < WHOLE);
            todo &= coverage >= WHOLE;
          }
          if (!Any(todo | fringe)) continue;
        }
        if constexpr (BLEND != e_Blend::none) {  // most of a cloud's picture is clear sky
          todo &= (t_Int)((t_Word)texel.ga >> 16) > 0;
          if (!Any(todo)) continue;
        }
      }
      // 16 bits of texel by 16 of light, so that plain colours come out exactly.
      const t_Float steps = w * All(LIGHT_STEPS);
      const auto light = [&](u32 which) { return Round(Min(Max(along(which, at) * steps, All(0.0f)), All(32700.0f))); };
      const t_Int alpha_light = BLEND == e_Blend::none ? All(16320) : light(ALPHA);
      const auto lit = [&](t_Half colours, t_Int first, t_Int second) {
        const t_Half full = MulHigh((t_Half)((t_Bits)colours * 257), (t_Half)(first | second << 16));
        return Least((full + 32) >> 6, white);
      };
      s_Colours p{lit(texel.br, light(BLUE), light(RED)), lit(texel.ga, light(GREEN), alpha_light)};
      const t_Int alpha = (t_Int)((t_Word)p.ga >> 16);
      if (state.fog_scale > 0) {
        t_Float f = (w - All(state.fog_start)) * All(state.fog_scale * 128);
        const t_Int share = Whole(Min(Max(f, All(0.0f)), All(128.0f)));
        p.br = Mix(p.br, fog.br, Twice(share));
        p.ga = Mix(p.ga, fog.ga, share);
      }
      if constexpr (BLEND != e_Blend::none) {
        todo &= alpha > 0;
        const t_Int share = Twice((alpha + 1) >> 1);
        const s_Colours behind = Split(*colour);
        if constexpr (BLEND == e_Blend::add)
          p = {Least(behind.br + (p.br * (t_Half)share >> 7), white),
               Least(behind.ga + (p.ga * (t_Half)share >> 7), white)};
        else
          p = {Mix(behind.br, p.br, share), Mix(behind.ga, p.ga, share)};
      }
      const t_Word argb = (t_Word)p.br | (t_Word)p.ga << 8 | 0xFF000000;
      if constexpr (HOLES)
        for (u32 bits = Bits(fringe); bits; bits &= bits - 1) {
          const int i = __builtin_ctz(bits);
          const u32 alpha = static_cast<u32>(coverage[i] * 255 / WHOLE);
          *tile->next_fringe++ = {place + static_cast<u32>(i), here[i], (argb[i] & 0xFFFFFF) | alpha << 24};
        }
      *colour = todo ? argb : *colour;
      if (state.zwrite) *depth = todo ? here : *depth;
    }
  }
}

using t_PaintRows = void (*)(s_Tile*, const s_RasterState&, const s_Slopes&, const s_Spans&, i32);
constexpr t_PaintRows PAINT_ROWS[2][3] = {
    {PaintRows<false, e_Blend::none>, PaintRows<false, e_Blend::alpha>, PaintRows<false, e_Blend::add>},
    {PaintRows<true, e_Blend::none>, PaintRows<true, e_Blend::alpha>, PaintRows<true, e_Blend::add>},
};

// The first pixels whose middles lie at or beyond places inside the screen.
inline t_Int FirstPixel(t_Float at) {
  const t_Float middle = at - 0.5f;
  const t_Int whole = Whole(middle);
  return whole - (middle > ToFloat(whole));
}

struct s_Edge {  // from the upper end to the lower one: both triangles beside it get the same pixels
  float x, y, slope, low, high;
  s_Edge(const s_RasterVtx& p, const s_RasterVtx& q)
      : x(p.x), y(p.y), slope((q.x - p.x) / (q.y - p.y)), low(p.x < q.x ? p.x : q.x), high(p.x < q.x ? q.x : p.x) {}
  t_Float At(t_Float row) const { return Min(Max(All(x) + (row - y) * slope, All(low)), All(high)); }
};

// The pixels around the triangle.
bool FindBox(const s_Area& area, const s_RasterVtx& a, const s_RasterVtx& b, const s_RasterVtx& c, s_Area* out) {
  const auto limits = [](float p, float q, float r, i32 low, i32 high, i32* first, i32* last) {
    float least = p < q ? p : q, most = p < q ? q : p;
    least = r < least ? r : least;
    most = r < most ? most : r;
    const float from = static_cast<float>(low), to = static_cast<float>(high);
    const t_Float ends = {least > from ? least : from, most < to ? most : to};
    const t_Int pixels = FirstPixel(ends);
    *first = pixels[0];
    *last = pixels[1];
    return pixels[0] < pixels[1];
  };
  return limits(a.x, b.x, c.x, area.left, area.right, &out->left, &out->right) &&
         limits(a.y, b.y, c.y, area.top, area.bottom, &out->top, &out->bottom);
}

bool FindSpans(const s_Area& area, const s_RasterVtx* top, const s_RasterVtx* mid, const s_RasterVtx* low,
               s_Spans* out) {
  const auto order = [](const s_RasterVtx*& upper, const s_RasterVtx*& lower) {
    const s_RasterVtx* const was = upper;
    if (lower->y < was->y) {
      upper = lower;
      lower = was;
    }
  };
  order(top, mid);
  order(mid, low);
  order(top, mid);
  out->first = area.top;
  out->last = area.bottom;
  const s_Edge whole(*top, *low), upper(*top, *mid), lower(*mid, *low);
  const t_Float area_left = All(static_cast<float>(area.left)), area_right = All(static_cast<float>(area.right));
  t_Int any = All(0);
  for (i32 y = out->first; y < out->last; y += LANES) {
    const t_Float at = ToFloat(RAMP + y) + 0.5f;
    const t_Float x1 = whole.At(at), x2 = at < mid->y ? upper.At(at) : lower.At(at);
    const t_Int left = FirstPixel(Max(Min(x1, x2), area_left)), right = FirstPixel(Min(Max(x1, x2), area_right));
    any |= left < right;
    *reinterpret_cast<t_Int*>(out->left + (y - out->first)) = left;
    *reinterpret_cast<t_Int*>(out->right + (y - out->first)) = right;
  }
  return Any(any);
}

float FindFarthest(const s_Tile& tile, u32 column, u32 row) {
  const u32 top = row * BLOCK, height = static_cast<u32>(tile.area.bottom - tile.area.top);
  const u32 bottom = top + BLOCK < height ? top + BLOCK : height;
  const float* const first = tile.depth + column * BLOCK;
  __m128 least = _mm_set1_ps(3e38f);
  for (u32 y = top; y < bottom; y++) {
    const float* const from = first + y * TILE;
    // Of a number and what is none, which may stand beyond the picture's edge, this takes the second operand.
    least = _mm_min_ps(_mm_min_ps(_mm_load_ps(from + 4), _mm_load_ps(from)), least);
  }
  float out = least[0];
  for (int i = 1; i < 4; i++) out = least[i] < out ? least[i] : out;
  return out;
}

// Whether all of the triangle's blocks are full of nearer things. Also says which blocks these are.
bool IsHidden(s_Tile* tile, const s_Area& box, float nearest, u64* blocks) {
  constexpr u32 ACROSS = TILE / BLOCK;
  bool hidden = true;
  *blocks = 0;
  const auto block = [](i32 pixel, i32 from) { return static_cast<u32>(pixel - from) / BLOCK; };
  const u32 left = block(box.left, tile->area.left), right = block(box.right - 1, tile->area.left);
  const u32 bottom = block(box.bottom - 1, tile->area.top);
  for (u32 row = block(box.top, tile->area.top); row <= bottom; row++)
    for (u32 column = left; column <= right; column++) {
      const u32 place = row * ACROSS + column;
      *blocks |= u64{1} << place;
      if (!hidden) continue;
      if (tile->changed >> place & 1) {
        tile->farthest[place] = FindFarthest(*tile, column, row);
        tile->changed &= ~(u64{1} << place);
      }
      hidden = nearest < tile->farthest[place];
    }
  return hidden;
}

void PaintTriangle(s_Tile* tile, const s_Area& area, const s_RasterState& state, const s_RasterVtx& a,
                   const s_RasterVtx& b, const s_RasterVtx& c) {
  s_Area box;
  if (!FindBox(area, a, b, c, &box)) return;
  if (state.ztest || state.zwrite) {
    const float most = a.iw > b.iw ? a.iw > c.iw ? a.iw : c.iw : b.iw > c.iw ? b.iw : c.iw;
    u64 blocks;
    constexpr float ROUNDING = 1.0001f;
    if (IsHidden(tile, box, state.ztest ? most * state.pull * ROUNDING : 3e38f, &blocks)) return;
    if (state.zwrite) tile->changed |= blocks;
  }
  s_Spans spans;
  if (!FindSpans(box, &a, &b, &c, &spans)) return;
  const float bx = b.x - a.x, by = b.y - a.y, cx = c.x - a.x, cy = c.y - a.y;
  const float inverse = 1 / (bx * cy - cx * by);
  t_Values va, vb, vc;
  __builtin_memcpy(&va, &a.iw, sizeof va);
  __builtin_memcpy(&vb, &b.iw, sizeof vb);
  __builtin_memcpy(&vc, &c.iw, sizeof vc);
  s_Slopes s;
  s.dx = ((vb - va) * cy - (vc - va) * by) * inverse;
  s.dy = ((vc - va) * bx - (vb - va) * cx) * inverse;
  s.start = va + s.dx * (static_cast<float>(area.left) + 0.5f - a.x);
  s.y = a.y;
  if (state.picture) {
    const float turn = a.uw * (s.dx[2] * s.dy[0] - s.dx[0] * s.dy[2]) - a.vw * (s.dx[1] * s.dy[0] - s.dx[0] * s.dy[1]) +
                       a.iw * (s.dx[1] * s.dy[2] - s.dx[2] * s.dy[1]);
    s.texel_area = (turn < 0 ? -turn : turn) * static_cast<float>(state.picture->w * state.picture->h);
  }
  const t_PaintRows paint = state.cutout && state.picture
                                ? PaintRows<true, e_Blend::none, true>
                                : PAINT_ROWS[state.picture != nullptr][static_cast<int>(state.blend)];
  paint(tile, state, s, spans, area.left);
}

}  // namespace
