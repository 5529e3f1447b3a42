// How edges are found and smoothed. Goes with painting_lanes.h, whose pixels and mixing it uses, and like that calls
// nothing of the standard library.
#include "engine/render/smoothing.h"

namespace {

constexpr u32 MARKS = LANES * 4;
#if LANES == 8
using t_Group = u64;  // the marks of those pixels that are painted at a time
#else
using t_Group = u32;
#endif
typedef u8 t_Marks __attribute__((vector_size(MARKS), may_alias));     // of so many pixels
typedef u8 t_FewMarks __attribute__((vector_size(LANES), may_alias));  // of those that are painted at a time
static_assert(EDGE_MARGIN % MARKS == 0 && EDGE_MARGIN > EDGE_REACH + 1);

template <class T>
inline T Read(const void* from) {
  T out;
  __builtin_memcpy(&out, from, sizeof out);
  return out;
}

// Pack makes the marks of all pixels from what is known of four times LANES.
#if LANES == 8
inline u32 Bits(t_Marks marks) { return static_cast<u32>(_mm256_movemask_epi8((__m256i)marks)); }
inline t_Marks Pack(t_Int a, t_Int b, t_Int c, t_Int d) {
  const __m256i halves =
      _mm256_packs_epi16(_mm256_packs_epi32((__m256i)a, (__m256i)b), _mm256_packs_epi32((__m256i)c, (__m256i)d));
  return (t_Marks)_mm256_permutevar8x32_epi32(halves, _mm256_setr_epi32(0, 4, 1, 5, 2, 6, 3, 7));
}
inline t_Marks Apart(t_Marks a, t_Marks b) {
  return (t_Marks)_mm256_or_si256(_mm256_subs_epu8((__m256i)a, (__m256i)b), _mm256_subs_epu8((__m256i)b, (__m256i)a));
}
#else
inline u32 Bits(t_Marks marks) { return static_cast<u32>(_mm_movemask_epi8((__m128i)marks)); }
inline t_Marks Pack(t_Int a, t_Int b, t_Int c, t_Int d) {
  return (t_Marks)_mm_packs_epi16(_mm_packs_epi32((__m128i)a, (__m128i)b), _mm_packs_epi32((__m128i)c, (__m128i)d));
}
inline t_Marks Apart(t_Marks a, t_Marks b) {
  return (t_Marks)_mm_or_si128(_mm_subs_epu8((__m128i)a, (__m128i)b), _mm_subs_epu8((__m128i)b, (__m128i)a));
}
#endif

inline t_Int Differ(const u32* a, const u32* b) {
  constexpr u8 STEP = 24;  // of any colour: less is no edge
  return (t_Int)(Apart(Read<t_Marks>(a), Read<t_Marks>(b)) > STEP) != 0;
}

void FindEdges(const s_Smoothing& s, u32 first_row, u32 last_row) {
  const auto mark = [](u8* to, const u32* a, const u32* b) {
    const t_Marks marks = Pack(Differ(a, b), Differ(a + LANES, b + LANES), Differ(a + 2 * LANES, b + 2 * LANES),
                               Differ(a + 3 * LANES, b + 3 * LANES));
    __builtin_memcpy(to, &marks, sizeof marks);
  };
  for (u32 y = first_row; y < last_row; y++) {
    const u32* const row = s.from + size_t{y} * s.pitch;
    u8 *const below = s.below + y * s.edge_pitch, *const right = s.right + y * s.edge_pitch;
    for (u32 x = 0; x < s.width; x += MARKS) {
      if (y + 1 < s.height) mark(below + x, row + x, row + x + s.pitch);
      mark(right + x, row + x, row + x + 1);
    }
    for (u32 x = s.width; x < s.width + MARKS; x++) below[x] = right[x] = 0;
    right[s.width - 1] = 0;
  }
}

// What a line covers of a pixel that lies `near` pixels from the step where it enters and `far` from its other end; of
// 128. The line leaves the pixel's row in the middle between both.
struct s_Cover {
  u8 of[EDGE_REACH + 1][EDGE_REACH + 1];
  constexpr s_Cover() : of{} {
    for (u32 near = 0; near <= EDGE_REACH; near++)
      for (u32 far = 0; far <= EDGE_REACH; far++) {
        const float length = static_cast<float>(near + far + 1), from = static_cast<float>(near), middle = length / 2;
        const float to = from + 1 < middle ? from + 1 : middle;
        const float area = from < to ? (to - from) * (0.5f - (from + to) / 2 / length) : 0;
        of[near][far] = static_cast<u8>(area * 128 + 0.5f);
      }
  }
};
constexpr s_Cover COVER;

struct s_Run {
  t_Marks length = {}, steps = {};  // pixels that it goes on; whether it ends with a step
};

// Follows the edge between some pixels and those across it, up to the first other edge that meets it. That one is a
// step if it is one pixel high and on these pixels' side: more is a corner.
inline s_Run Follow(const u8* edge, const u8* meeting, iptr across, iptr way) {
  s_Run run;
  t_Marks going = Read<t_Marks>(edge);
  if (way < 0) meeting += way;
  for (u32 i = 0; i < EDGE_REACH && Bits(going); i++, meeting += way) {
    edge += way;
    const t_Marks here = Read<t_Marks>(meeting), there = Read<t_Marks>(meeting + across);
    run.steps |= going & here & ~there & ~Read<t_Marks>(meeting - across);
    going &= Read<t_Marks>(edge) & ~(here | there);
    run.length -= going;
  }
  return run;
}

// How much each of some pixels takes from the one across the edge, of 128.
inline bool FindShares(const u8* edge, const u8* meeting, iptr across, iptr along, u8 shares[MARKS]) {
  if (!Bits(Read<t_Marks>(edge))) return false;
  const s_Run ahead = Follow(edge, meeting, across, along), back = Follow(edge, meeting, across, -along);
  u32 todo = Bits(ahead.steps | back.steps);
  if (!todo) return false;
  u8 far[2][MARKS], steps[2][MARKS];
  __builtin_memcpy(far[0], &ahead.length, MARKS);
  __builtin_memcpy(far[1], &back.length, MARKS);
  __builtin_memcpy(steps[0], &ahead.steps, MARKS);
  __builtin_memcpy(steps[1], &back.steps, MARKS);
  __builtin_memset(shares, 0, MARKS);
  for (; todo; todo &= todo - 1) {
    const int i = __builtin_ctz(todo);
    const u32 a = far[0][i], b = far[1][i];
    shares[i] = static_cast<u8>((COVER.of[a][b] & steps[0][i]) + (COVER.of[b][a] & steps[1][i]));
  }
  return true;
}

void SmoothRows(const s_Smoothing& s, u32 first_row, u32 last_row) {
  const iptr down = static_cast<iptr>(s.edge_pitch), row_below = static_cast<iptr>(s.pitch);
  for (u32 y = first_row; y < last_row; y++)
    for (u32 left = 0; left < s.width; left += MARKS) {
      const u8 *const below = s.below + y * s.edge_pitch + left, *const right = s.right + y * s.edge_pitch + left;
      const iptr neighbour[4] = {row_below, -row_below, 1, -1};
      u8 shares[4][MARKS];
      const bool takes[4] = {
          FindShares(below, right, down, 1, shares[0]), FindShares(below - down, right, -down, 1, shares[1]),
          FindShares(right, below, 1, down, shares[2]), FindShares(right - 1, below, -1, down, shares[3])};
      const u32 end = left + MARKS < s.pitch ? left + MARKS : s.pitch;
      for (u32 x = left; x < end; x += LANES) {
        const u32* const from = s.from + size_t{y} * s.pitch + x;
        t_Word pixels = Read<t_Word>(from);
        for (u32 i = 0; i < 4; i++) {
          if (!takes[i] || !Read<t_Group>(shares[i] + x - left)) continue;
          const t_Int share = Twice(__builtin_convertvector(Read<t_FewMarks>(shares[i] + x - left), t_Int));
          const s_Colours own = Split(pixels), other = Split(Read<t_Word>(from + neighbour[i]));
          pixels = (t_Word)Mix(own.br, other.br, share) | (t_Word)Mix(own.ga, other.ga, share) << 8;
        }
        __builtin_memcpy(s.to + size_t{y} * s.pitch + x, &pixels, sizeof pixels);
      }
    }
}

}  // namespace
