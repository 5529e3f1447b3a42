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

// Two pixels, each with its right neighbour.
inline __m128i FetchTwo(const u32* pix, u32 first, u32 second) {
  const __m128i a = _mm_loadl_epi64((const __m128i*)(pix + first));
  return (__m128i)_mm_loadh_pi((__m128)a, (const __m64*)(pix + second));
}

// MulSmall multiplies whole numbers of 16 bits, the second of which is at least 0.
#if LANES == 16
const t_Int RAMP = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15};
inline t_Float Min(t_Float a, t_Float b) { return _mm512_min_ps(a, b); }
inline t_Float Max(t_Float a, t_Float b) { return _mm512_max_ps(a, b); }
inline t_Int Round(t_Float a) { return (t_Int)_mm512_cvtps_epi32(a); }
inline t_Int Whole(t_Float a) { return (t_Int)_mm512_cvttps_epi32(a); }
inline t_Half Least(t_Half a, t_Half b) { return (t_Half)_mm512_min_epi16((__m512i)a, (__m512i)b); }
inline t_Half MulHigh(t_Half a, t_Half b) { return (t_Half)_mm512_mulhi_epu16((__m512i)a, (__m512i)b); }
inline t_Int MulSmall(t_Int a, t_Int b) { return (t_Int)_mm512_madd_epi16((__m512i)a, (__m512i)b); }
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
inline t_Int MulSmall(t_Int a, t_Int b) { return (t_Int)_mm256_madd_epi16((__m256i)a, (__m256i)b); }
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
inline t_Int MulSmall(t_Int a, t_Int b) { return (t_Int)_mm_madd_epi16((__m128i)a, (__m128i)b); }
inline u32 Bits(t_Int mask) { return static_cast<u32>(_mm_movemask_ps((t_Float)mask)); }
inline t_Int Look(const u32* table, t_Int index) {
  t_Int out;
  for (int i = 0; i < LANES; i++) out[i] = static_cast<i32>(table[index[i]]);
  return out;
}
inline void Fetch(const u32* pix, t_Int index, t_Word* left, t_Word* right) {
  const t_Word i = (t_Word)index;
  const __m128 a = (__m128)FetchTwo(pix, i[0], i[1]), b = (__m128)FetchTwo(pix, i[2], i[3]);
  *left = (t_Word)_mm_shuffle_ps(a, b, 0x88);
  *right = (t_Word)_mm_shuffle_ps(a, b, 0xDD);
}
#endif

inline bool Any(t_Int mask) { return Bits(mask); }
inline t_Float All(float v) { return v - t_Float{}; }
inline t_Int All(i32 v) { return v - t_Int{}; }
inline t_Float ToFloat(t_Int v) { return __builtin_convertvector(v, t_Float); }
inline t_Int AtLeast0(t_Int v) { return v & ~(v >> 31); }
inline t_Int Within(t_Int v, t_Int most) { return v < 0 ? All(0) : v > most ? most : v; }
inline t_Int TwoTo(t_Int power) { return Whole((t_Float)((power + 127) << 23)); }
inline t_Int Twice(t_Int share) { return share | share << 16; }  // for both channels

// a + (b - a) * share, share 0..128
inline t_Half Mix(t_Half a, t_Half b, t_Int share) { return a + ((b - a) * (t_Half)share >> 7); }

struct s_Colours {
  t_Half br, ga;  // blue and red, green and alpha
};
inline s_Colours Split(t_Word p) { return {(t_Half)(p & 0xFF00FF), (t_Half)((t_Bits)p >> 8)}; }

// How the values of a triangle change across the screen.
struct s_Slopes {
  t_Values start, dx, dy;  // from the left edge of the area, at the height of a corner
  float y = 0;             // of that corner
  float texel_area = 0;    // texels for a pixel at depth 1, by the cube of the depth
};
enum : u32 { INV_W, U_W, V_W, BLUE, GREEN, RED, ALPHA };

struct s_Spans {  // the pixels of a triangle in each row of a tile, from its first row to its last
  i32 first = 0, last = 0;
  alignas(64) i32 left[TILE + LANES], right[TILE + LANES];
};

struct s_Row {  // of a triangle
  t_Values start, dx;
  t_Float At(u32 which, t_Float column) const { return All(start[which]) + All(dx[which]) * column; }
};

// Pixels beside each other, as many as are painted at a time. A row goes through each step as a whole: the next pixels
// need not wait for what these take from memory.
struct s_Pixels {
  i32 x;
  t_Int todo;
  t_Float column;  // from the left edge of the area
  t_Float inv_w, w;
  s_Colours texel;
  t_Int coverage;  // by a leaf, of 255
};
constexpr u32 MOST_IN_ROW = TILE / LANES + 1;

// Those from `left` to `right` that nothing nearer hides. Answers where they end.
inline s_Pixels* FindShown(const s_RasterState& state, const s_Row& row, const float* depth, i32 left, i32 right,
                           i32 origin, s_Pixels* out) {
  const t_Int untested = All(state.ztest ? 0 : -1);
  const t_Float pull = All(state.pull);
  for (i32 x = left & -LANES; x < right; x += LANES) {
    const t_Int pixel = RAMP + x;
    out->x = x;
    out->column = ToFloat(pixel - origin);
    out->inv_w = row.At(INV_W, out->column);
    const t_Int in_front = out->inv_w * pull >= *reinterpret_cast<const t_Float*>(depth + x);
    out->todo = (pixel >= left) & (pixel < right) & (in_front | untested);
    out += Any(out->todo);
  }
  return out;
}

// How many times smaller texels are than pixels, as a power of two; below 0 where they are larger.
inline t_Int TexelScale(const s_Slopes& s, t_Float w) {
  return (((t_Int)(All(s.texel_area) * w * w * w) >> 23 & 255) - 126) >> 1;
}

// One size of a texture for all pixels, T = i32, or one for each, T = t_Int.
template <class T>
struct s_TexSize {
  T scale = T{} - 1000;  // how it is seen, as TexelScale says; at first not at all
  T shift{};             // from the largest size to this one
  t_Int last_x{}, last_y{}, start{};
  t_Float width{}, height{};  // of the largest one, in 128ths of its texels
  t_Int sharper{};  // at a leaf's edge the texture fades over a whole texel, which near by is many pixels wide
  s_TexSize() = default;
  s_TexSize(const s_RasterState& state, T seen) : scale(seen), sharper(TwoTo(Within(t_Int{} - seen, All(7)))) {
    const s_TexLevels& t = *state.picture;
    width = All(static_cast<float>(t.w * 128));
    height = All(static_cast<float>(t.h * 128));
    const i32 smallest = state.sizes ? static_cast<i32>(t.count - 1) : 0;
    shift = scale < 0 ? T{} : scale > smallest ? T{} + smallest : scale;
    last_x = t_Int{} + ((T{} + static_cast<i32>(t.w - 1)) >> shift);
    last_y = t_Int{} + ((T{} + static_cast<i32>(t.h - 1)) >> shift);
    if constexpr (sizeof(T) == sizeof(i32))
      start = All(static_cast<i32>(t.start[shift]));
    else
      start = Look(t.start, shift);
  }
};

// The colours at these places, in 128ths of the largest size's texels, mixed from four neighbours.
template <class T>
[[gnu::always_inline]] inline s_Colours Sample(const s_RasterState& state, const u32* pix, const s_TexSize<T>& size,
                                               t_Int u, t_Int v) {
  // Unsigned: there may be anything where there is no triangle.
  const u32 half = state.filtered ? 64 : 0;
  u = (t_Int)((t_Word)(u >> size.shift) - half);
  v = (t_Int)((t_Word)(v >> size.shift) - half);
  if (!state.repeats) {
    u = Within(u, size.last_x << 7);
    v = Within(v, size.last_y << 7);
  }
  const t_Int pitch = size.last_x + 2;
  const t_Int place = MulSmall(v >> 7 & size.last_y, pitch) + (u >> 7 & size.last_x) + size.start;
  t_Word top_left, top_right, low_left, low_right;
  Fetch(pix, place, &top_left, &top_right);
  if (!state.filtered) return Split(top_left);
  if constexpr (sizeof(T) == sizeof(i32))
    Fetch(pix + pitch[0], place, &low_left, &low_right);
  else
    Fetch(pix, place + pitch, &low_left, &low_right);
  const t_Int share_u = Twice(u & 127), share_v = Twice(v & 127);
  const s_Colours a = Split(top_left), b = Split(top_right), c = Split(low_left), d = Split(low_right);
  return {Mix(Mix(a.br, c.br, share_v), Mix(b.br, d.br, share_v), share_u),
          Mix(Mix(a.ga, c.ga, share_v), Mix(b.ga, d.ga, share_v), share_u)};
}

constexpr i32 LEAST_COVERED = 32, WHOLE = 160;  // of 255: what little shows of a leaf, or through it, is left out

// The texture's colours, for pixels that see it at one scale, or for some with one of their own each. Leaves out where
// it has holes or is clear.
template <e_Blend BLEND, bool HOLES, class T>
[[gnu::always_inline]] inline void TakeTexels(const s_RasterState& state, const s_Row& row, const s_TexSize<T>& size,
                                              s_Pixels* from, const s_Pixels* end) {
  const u32* const pix = state.picture->pix.data();
  for (s_Pixels* p = from; p != end; p++) {
    const t_Float u = row.At(U_W, p->column) * p->w, v = row.At(V_W, p->column) * p->w;
    if (state.once) p->todo &= (u >= 0.0f) & (v >= 0.0f) & (u <= 1.0f) & (v <= 1.0f);
    p->texel = Sample(state, pix, size, Whole(u * size.width), Whole(v * size.height));
    const t_Int alpha = (t_Int)((t_Word)p->texel.ga >> 16);
    if constexpr (HOLES) {
      constexpr i32 HALF = 128;
      p->coverage = state.no_edges ? (alpha == 255) & WHOLE : MulSmall(alpha - HALF, size.sharper) + HALF;
      p->todo &= p->coverage > LEAST_COVERED;
    }
    if constexpr (BLEND != e_Blend::none) p->todo &= alpha > 0;  // most of a cloud's picture is clear sky
  }
}

template <e_Blend BLEND, bool HOLES>
[[gnu::always_inline]] inline void TakeTexels(const s_RasterState& state, const s_Slopes& s, const s_Row& row,
                                              s_Pixels* from, s_Pixels* end, s_TexSize<i32>* size) {
  const auto scale = [&](const s_Pixels& p) {
    const t_Int out = TexelScale(s, p.w);
    return HOLES ? out : AtLeast0(out);
  };
  // Ahead of the eye it only grows or only shrinks along a row.
  const auto have_one_scale = [&](const s_Pixels& first, const s_Pixels& last) {
    const t_Int at_first = scale(first), at_last = scale(last);
    return !Any((at_first != at_first[0]) | (at_last != at_first[0]) | (first.w < 0.0f) | (last.w < 0.0f));
  };
  for (s_Pixels* next; from != end; from = next) {
    next = have_one_scale(*from, end[-1]) ? end : from + 1;
    const t_Int seen = scale(*from);
    if (!have_one_scale(*from, next[-1])) {
      TakeTexels<BLEND, HOLES>(state, row, s_TexSize(state, seen), from, next);
      continue;
    }
    if (size->scale != seen[0]) *size = s_TexSize(state, seen[0]);
    TakeTexels<BLEND, HOLES>(state, row, *size, from, next);
  }
}

template <bool TEXTURED, e_Blend BLEND, bool HOLES = false>
void PaintRows(s_Tile* tile, const s_RasterState& state, const s_Slopes& s, const s_Spans& spans, i32 origin) {
  const s_Colours fog = Split(t_Word{} + (BLEND == e_Blend::add ? 0 : state.fog_argb));
  const t_Float fog_start = All(state.fog_start), fog_scale = All(state.fog_scale * 128), pull = All(state.pull);
  const t_Half white = t_Half{} + 255;
  s_Pixels pixels[MOST_IN_ROW];
  s_TexSize<i32> size;
  for (i32 y = spans.first; y < spans.last; y++) {
    const i32 left = spans.left[y - spans.first], right = spans.right[y - spans.first];
    if (left >= right) continue;
    const s_Row row{s.start + s.dy * (static_cast<float>(y) + 0.5f - s.y), s.dx};
    const i32 row_start = static_cast<i32>(tile->Place(0, y));
    s_Pixels* const end = FindShown(state, row, tile->depth + row_start, left, right, origin, pixels);
    for (s_Pixels* p = pixels; p != end; p++) p->w = All(1.0f) / p->inv_w;
    if constexpr (TEXTURED) TakeTexels<BLEND, HOLES>(state, s, row, pixels, end, &size);
    for (const s_Pixels* from = pixels; from != end; from++) {
      t_Int todo = from->todo;
      if ((HOLES || BLEND != e_Blend::none) && !Any(todo)) continue;
      const u32 place = static_cast<u32>(row_start + from->x);
      t_Float* const depth = reinterpret_cast<t_Float*>(tile->depth + place);
      t_Word* const colour = reinterpret_cast<t_Word*>(tile->colour + place);
      const t_Float here = from->inv_w * pull;
      const s_Colours texel = TEXTURED ? from->texel : s_Colours{white, white};
      // 16 bits of texel by 16 of light, so that plain colours come out exactly.
      const t_Float steps = from->w * All(LIGHT_STEPS);
      const auto light = [&](u32 which) {
        return Round(Min(Max(row.At(which, from->column) * steps, All(0.0f)), All(32700.0f)));
      };
      const t_Int alpha_light = BLEND == e_Blend::none ? All(16320) : light(ALPHA);
      const auto lit = [&](t_Half colours, t_Int first, t_Int second) {
        const t_Half full = MulHigh((t_Half)((t_Bits)colours * 257), (t_Half)(first | second << 16));
        return Least((full + 32) >> 6, white);
      };
      s_Colours p{lit(texel.br, light(BLUE), light(RED)), lit(texel.ga, light(GREEN), alpha_light)};
      const t_Int alpha = (t_Int)((t_Word)p.ga >> 16);
      const t_Float f = (from->w - fog_start) * fog_scale;
      if (Any(f >= 1.0f)) {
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
      if constexpr (HOLES) {
        const t_Int whole = from->coverage >= WHOLE;
        for (u32 bits = Bits(todo & ~whole); bits; bits &= bits - 1) {
          const int i = __builtin_ctz(bits);
          const u32 share = static_cast<u32>(from->coverage[i] * 255 / WHOLE);
          *tile->next_fringe++ = {place + static_cast<u32>(i), here[i], (argb[i] & 0xFFFFFF) | share << 24};
        }
        todo &= whole;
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
