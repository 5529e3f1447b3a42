/*
 * Paints the scene on the processor in square tiles. Calls that draw only collect shapes into
 * lists; Paint swaps these with the painted ones, sorts them into tiles and lets the workers run
 * PaintTile on each tile. A tile is copied out of the picture, painted in the order of the lists
 * and copied back, so workers never write to the same pixels. Cutout triangles leave fringes,
 * which wait per tile until something behind, over or after them forces the mixing. Finish must
 * come before anything reads the finished picture.
 */
#include "engine/render/raster.h"

#include <algorithm>
#include <bit>
#include <cfloat>
#include <cmath>

#include "base/sse2.h"

namespace {

// Four 16-bit channels, blue first, in the lower half.
__m128i Unpack(u32 argb) { return _mm_unpacklo_epi8(_mm_cvtsi32_si128(static_cast<int>(argb)), _mm_setzero_si128()); }
// Channels outside 0..255 are clamped here, not wrapped.
u32 Pack(__m128i channels) { return static_cast<u32>(_mm_cvtsi128_si32(_mm_packus_epi16(channels, channels))); }
// `over` with an alpha of 0..255 on top of `under`.
u32 Mix(u32 under, __m128i over, u32 alpha) {
  // Alpha 0..255 becomes a share of 0..128: 255 gives 128, a full replacement after the shift by
  // 7. With channels of 0..255 the largest product is 255 * 128 = 32640, which still fits into 16
  // signed bits.
  const __m128i a = Unpack(under), share = _mm_set1_epi16(static_cast<i16>((alpha + 1) >> 1));
  return Pack(_mm_add_epi16(a, _mm_srai_epi16(_mm_mullo_epi16(_mm_sub_epi16(over, a), share), 7))) | 0xFF000000;
}

// Areas that do not meet give left >= right or top >= bottom, which the painting loops take as
// nothing to do.
s_Area Common(const s_Area& a, const s_Area& b) {
  return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}

void PaintLine(s_Tile* tile, const s_Area& area, const s_RasterState& state, const s_RasterVtx& a,
               const s_RasterVtx& b) {
  const float dx = b.x - a.x, dy = b.y - a.y;
  // One step for each pixel along the longer axis: 7.2 across and 3 down make 8 steps. At least
  // one, as `part` divides by it.
  const i32 steps = std::max(1, static_cast<i32>(std::ceil(std::max(std::fabs(dx), std::fabs(dy)))));
  const float part = 1 / static_cast<float>(steps);
  // The steps that can lie in the area, with one more at each end.
  float from = 0, to = 1;
  const auto cut = [&](float start, float way, i32 low, i32 high) {
    // A line that hardly moves along this axis would divide by almost 0. It keeps its range, and
    // the test of each pixel below does the clipping.
    if (std::fabs(way) < 1) return;
    const float t1 = (static_cast<float>(low) - start) / way, t2 = (static_cast<float>(high) - start) / way;
    from = std::max(from, std::min(t1, t2) - part);
    to = std::min(to, std::max(t1, t2) + part);
  };
  cut(a.x, dx, area.left, area.right);
  cut(a.y, dy, area.top, area.bottom);
  for (i32 i = static_cast<i32>(from * static_cast<float>(steps)); i <= steps; i++) {
    const float t = static_cast<float>(i) * part;
    if (t > to) break;
    const i32 x = static_cast<i32>(std::floor(a.x + dx * t)), y = static_cast<i32>(std::floor(a.y + dy * t));
    if (x < area.left || x >= area.right || y < area.top || y >= area.bottom) continue;
    const u32 at = tile->Place(x, y);
    const float iw = a.iw + (b.iw - a.iw) * t;
    // Depths are inverse, so the larger one is nearer and a pixel is skipped when it lies behind
    // what is there. Lines test the depth but do not write it.
    if (state.ztest && iw * state.pull < tile->depth[at]) continue;
    float c[4];
    // Colours come multiplied by iw, so that they can be interpolated straight across the screen;
    // dividing by the iw of the pixel restores them. A stored 128 comes out as 255.
    for (int k = 0; k < 4; k++) c[k] = (a.bgra[k] + (b.bgra[k] - a.bgra[k]) * t) / iw * (255.0f / 128);
    const __m128i ink = _mm_cvtps_epi32(_mm_loadu_ps(c));
    const i32 alpha = std::clamp(static_cast<i32>(c[3]), 0, 255);
    tile->colour[at] = Mix(tile->colour[at], _mm_packs_epi32(ink, ink), static_cast<u32>(alpha));
  }
}

void PaintLetter(s_Tile* tile, const s_Letter& l) {
  const __m128i ink = Unpack(l.argb);
  const u32 alpha = l.argb >> 24;
  const s_Area area = Common(tile->area, {l.x, l.y, l.x + static_cast<i32>(l.w), l.y + static_cast<i32>(l.h)});
  for (i32 y = area.top; y < area.bottom; y++) {
    // Moved back by l.x so that the column on the screen serves as the index, even when the
    // letter's left part is cut off.
    const u8* from = l.coverage + static_cast<size_t>(y - l.y) * l.w - l.x;
    u32* to = &tile->colour[tile->Place(area.left, y)];
    for (i32 x = area.left; x < area.right; x++, to++)
      if (const u32 share = from[x] * alpha / 255) *to = Mix(*to, ink, share);
  }
}

void PaintClear(s_Tile* tile, const s_ClearArea& clear) {
  const s_Area area = Common(tile->area, clear.area);
  // The width is unsigned, so an empty area would turn into a huge one.
  if (area.left >= area.right) return;
  const size_t width = static_cast<size_t>(area.right - area.left);
  for (i32 y = area.top; y < area.bottom; y++) {
    const u32 at = tile->Place(area.left, y);
    if (clear.colour) std::fill_n(tile->colour + at, width, clear.argb | 0xFF000000);
    // Depth 0 is infinitely far, as depths are inverse, so whatever is painted next passes.
    if (clear.depth) std::fill_n(tile->depth + at, width, 0.0f);
  }
}

// From the last one painted to the first, which is nearer.
void MixFringes(s_Tile* tile, const s_Fringe* first, size_t count) {
  while (count--) {
    const s_Fringe& f = first[count];
    u32* const pixel = tile->colour + f.place;
    // A fringe that something nearer has covered since then is dropped by this test.
    if (f.depth >= tile->depth[f.place]) *pixel = Mix(*pixel, Unpack(f.argb), f.argb >> 24);
  }
}

// A tile's fringes by their pixels, so that a see-through triangle meets only those that it covers.
class c_FringesByPixel {
 public:
  // `all` is where they lie now; those that were not there before are added.
  void Follow(s_Fringe* all, size_t count) {
    // The array may have moved as it grew, so the pointer is taken anew each time. The chains hold
    // indices, which stay right after such a move.
    fringes = all;
    for (; known < count; known++) {
      const u32 place = all[known].place;
      u64& row = rows[place / TILE];
      const u64 bit = u64{1} << place % TILE;
      // `last` is not filled at the start; the bit in `rows` tells whether its entry means
      // anything. Reading it without the bit would follow a random chain.
      all[known].below = row & bit ? last[place] : NONE;
      last[place] = static_cast<u32>(known);
      row |= bit;
    }
  }
  void Clear() {
    std::ranges::fill(rows, 0);
    known = 0;
  }

  // Mixes in those behind a triangle that one sees through: reed before the water is not below it. Answers how many
  // pixels it looked at.
  size_t MixBehind(s_Tile* tile, const s_RasterVtx& a, const s_RasterVtx& b, const s_RasterVtx& c, float pull) {
    // Twice the area, with a sign for the winding. The sign cancels in the weights below, so both
    // windings work, and 0 would make them divide by 0.
    const float area = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
    if (area == 0) return 0;
    const auto ends = [](float p, float q, float r, i32 first, i32* from, i32* to) {
      const auto inside = [first](float at) {
        return static_cast<i32>(std::clamp(at - static_cast<float>(first), 0.0f, static_cast<float>(TILE)));
      };
      *from = inside(std::min({p, q, r}));
      *to = inside(std::ceil(std::max({p, q, r})));
    };
    i32 left, right, top, bottom;
    ends(a.x, b.x, c.x, tile->area.left, &left, &right);
    ends(a.y, b.y, c.y, tile->area.top, &top, &bottom);
    // Besides saving work, this keeps the shift below from being as wide as the whole word.
    if (left >= right) return 0;
    // One bit for each column from left to right: 3 to 8 gives five ones moved up by 3, bits 3..7.
    // The first shift is right only while a row's TILE pixels fill all 64 bits.
    const u64 columns = ~u64{0} >> (static_cast<i32>(TILE) - (right - left)) << left;
    size_t looked_at = 0;
    for (i32 row = top; row < bottom; row++) {
      const float y = static_cast<float>(tile->area.top + row) + 0.5f - a.y;
      // Each round takes the lowest set bit and clears it, so pixels without fringes cost nothing.
      // `bits` is a copy, which lets the mixing below clear bits in `rows`.
      for (u64 bits = rows[row] & columns; bits; bits &= bits - 1, looked_at++) {
        const i32 column = std::countr_zero(bits);
        const float x = static_cast<float>(tile->area.left + column) + 0.5f - a.x;
        // Weights of b and c at the middle of the pixel; a has the rest. All three are at least 0
        // inside the triangle.
        const float to_b = (x * (c.y - a.y) - (c.x - a.x) * y) / area,
                    to_c = ((b.x - a.x) * y - x * (b.y - a.y)) / area;
        // Pixels on an edge may come out slightly negative and are still taken.
        constexpr float ROUNDING = 0.001f;
        if (std::min({to_b, to_c, 1 - to_b - to_c}) < -ROUNDING) continue;
        const float depth = (a.iw + to_b * (b.iw - a.iw) + to_c * (c.iw - a.iw)) * pull;
        MixBehind(tile, static_cast<u32>(row) * TILE + static_cast<u32>(column), depth);
      }
    }
    return looked_at;
  }

 private:
  static constexpr u32 NONE = ~0u;

  void MixBehind(s_Tile* tile, u32 place, float depth) {
    constexpr float MIXED = -1;  // a depth
    // `next` points at the link that led here, so a fringe can be taken out of the chain from its
    // head or its middle alike. The walk goes from the last one painted to the first.
    for (u32* next = &last[place]; *next != NONE;) {
      s_Fringe& f = fringes[*next];
      // Not behind the triangle: it stays in the chain and is mixed later, on top of it.
      if (f.depth >= depth) {
        next = &f.below;
        continue;
      }
      MixFringes(tile, &f, 1);
      // The fringe stays in the array, and this depth makes the later MixFringes over the whole
      // array pass over it.
      f.depth = MIXED;
      *next = f.below;
    }
    // Follow reads the cleared bit as an empty chain and starts a new one.
    if (last[place] == NONE) rows[place / TILE] &= ~(u64{1} << place % TILE);
  }

  s_Fringe* fringes = nullptr;
  size_t known = 0;
  u64 rows[TILE] = {};    // a bit for each pixel that has some
  u32 last[TILE * TILE];  // painted there; where there are some
};

}  // namespace

c_Raster::c_Raster(u32 w, u32 h, const s_Painter& used) : painter(used) { Resize(w, h); }

void c_Raster::Resize(u32 w, u32 h) {
  if (w == width && h == height) return;
  // Workers may still be painting into the buffers that are replaced below.
  Finish();
  width = w;
  height = h;
  // Rows are rounded up to whole groups of lanes, so each row starts on a group. The pitch can
  // therefore be larger than the width, and rows must be stepped by it.
  const u32 groups = (w + MAX_LANES - 1) / MAX_LANES;
  canvas.pitch = groups * MAX_LANES;
  // One spare group lies in front, which is why the picture begins at colour[1], and a margin
  // follows the last row.
  colour.assign(1 + size_t{groups} * h + EDGE_MARGIN / MAX_LANES, {});
  // Its size no longer fits; being empty tells SmoothEdges to make its buffers again and Scene
  // that there is nothing to show.
  smoothed.clear();
  depth.assign(size_t{groups} * h, {});
  canvas.colour = colour[1].pixel;
  canvas.depth = reinterpret_cast<float*>(depth.data()->pixel);
  std::fill_n(canvas.colour, size_t{canvas.pitch} * h, 0xFF000000);
  tile_columns = (w + TILE - 1) / TILE;
  tile_rows = (h + TILE - 1) / TILE;
  fringes.assign(size_t{tile_columns} * tile_rows, {});
  // The viewport goes first, because SetView takes the focal length from its width.
  SetViewport(0, 0, w, h);
  SetView({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, 0.785398f, 1, 100);
}

void c_Raster::SetViewport(u32 x, u32 y, u32 w, u32 h) {
  // The sum is made in 64 bits, so that a very large width is cut to the picture and does not wrap
  // round to a small one.
  view.clip = {static_cast<i32>(std::min(x, width)), static_cast<i32>(std::min(y, height)),
               static_cast<i32>(std::min<u64>(u64{x} + w, width)), static_cast<i32>(std::min<u64>(u64{y} + h, height))};
  view.centre_x = static_cast<float>(view.clip.left + view.clip.right) * 0.5f;
  view.centre_y = static_cast<float>(view.clip.top + view.clip.bottom) * 0.5f;
  // A list takes over the view when it begins, so shapes under a new viewport or view need a new
  // list. The focal length is not updated here; call SetView after a change of width.
  list_open = false;
}

void c_Raster::SetView(const c_Vector3& pos, const c_Vector3& dir, const c_Vector3& up, float fov, float near_plane,
                       float far_plane) {
  c_Vector3 ahead = dir;
  ahead.Normalize();
  c_Vector3 right = ahead.Cross(up);
  right.Normalize();
  const c_Vector3 above = right.Cross(ahead);
  const c_Vector3 axis[3] = {right, above, ahead};
  // The axes go into the columns and the fourth row carries the shift, as the matrix is applied to
  // row vectors.
  for (int i = 0; i < 3; i++) {
    view.matrix.m[0][i] = axis[i].x;
    view.matrix.m[1][i] = axis[i].y;
    view.matrix.m[2][i] = axis[i].z;
    view.matrix.m[3][i] = -axis[i].Dot(pos);
  }
  view.matrix.m[3][3] = 1;
  view.near_z = std::max(near_plane, 0.001f);
  view.far_z = std::max(far_plane, view.near_z * 1.001f);
  const float half = std::tan(std::clamp(fov, 0.01f, 3.1f) * 0.5f);
  // The angle spans the width: 45 degrees over 800 pixels give 400 / 0.4142, about 966.
  view.focal = static_cast<float>(view.clip.right - view.clip.left) * 0.5f / half;
  list_open = false;
}

c_Shapes& c_Raster::NewList() {
  // Lists are kept and used again; only the first `ncollected` hold shapes of this round. They are
  // held by pointer, so a reference stays good when the vector grows.
  if (ncollected == collected.size()) collected.push_back(std::make_unique<c_Shapes>());
  c_Shapes& list = *collected[ncollected++];
  list.Begin(view, width, height);
  return list;
}

c_Shapes& c_Raster::Shapes() {
  if (list_open) return *collected[ncollected - 1];
  list_open = true;
  return NewList();
}

void c_Raster::MakeShapes(u32 lists, u32 longest, const std::function<void(u32, c_Shapes&)>& make) {
  const u32 first = ncollected;
  // All lists are made before the workers begin, since making one changes the vector that they
  // read.
  for (u32 i = 0; i < lists; i++) NewList();
  list_open = false;
  workers.ForEach(lists, [&](u32 n) {
    // The longest list is taken up first, so that it is not left to run alone at the end: with 8
    // lists and longest at 5 the order is 5, 6, 7, 0 and on. Painting still follows the lists' own
    // numbers.
    const u32 i = (n + longest) % lists;
    make(i, *collected[first + i]);
    collected[first + i]->SortIntoTiles();
  });
}

void c_Raster::Clear(u32 x, u32 y, u32 w, u32 h, bool with_colour, u32 argb, bool with_depth) {
  const s_Area area{static_cast<i32>(std::min(x, width)), static_cast<i32>(std::min(y, height)),
                    static_cast<i32>(std::min<u64>(u64{x} + w, width)),
                    static_cast<i32>(std::min<u64>(u64{y} + h, height))};
  // A clear of the whole picture and its depths covers all that was collected but not yet painted,
  // so those lists are dropped.
  if (with_colour && with_depth && !area.left && !area.top && area.right == static_cast<i32>(width) &&
      area.bottom == static_cast<i32>(height)) {  // nobody will see it
    ncollected = 0;
    list_open = false;
  }
  triangles = 0;
  // The clear is itself a shape and keeps its place among the others.
  if (area.left < area.right && area.top < area.bottom) Shapes().Clear({area, argb, with_colour, with_depth});
}

u32 c_Raster::Triangles() const {
  // Paint adds the waiting lists to `triangles` before it swaps them away, so none is counted
  // twice or lost.
  u32 sum = triangles;
  for (u32 i = 0; i < ncollected; i++) sum += collected[i]->triangles;
  return sum;
}

// Between the whole picture and a tile's own copy.
void c_Raster::CopyTile(s_Tile* tile, bool to_tile) {
  const s_Area& area = tile->area;
  const size_t width = static_cast<size_t>(area.right - area.left);
  for (i32 y = area.top; y < area.bottom; y++) {
    const size_t there = static_cast<size_t>(y) * canvas.pitch + static_cast<size_t>(area.left);
    const u32 here = tile->Place(area.left, y);
    if (to_tile) {
      std::copy_n(canvas.colour + there, width, tile->colour + here);
      std::copy_n(canvas.depth + there, width, tile->depth + here);
    } else {
      std::copy_n(tile->colour + here, width, canvas.colour + there);
      std::copy_n(tile->depth + here, width, canvas.depth + there);
    }
  }
}

void c_Raster::PaintTile(u32 number, bool all) {
  s_Fringes& fringe = fringes[number];
  const auto has_shapes = [&](const std::unique_ptr<c_Shapes>& list) {
    return list->tile_start[number] != list->tile_start[number + 1];
  };
  const auto first_list = std::find_if(painted.begin(), painted.begin() + npainted, has_shapes);
  const bool empty = first_list == painted.begin() + npainted;
  // Without shapes there is still work if this is the final paint and fringes were left by an
  // earlier one.
  if (empty && !(all && fringe.count)) return;
  const i32 left = static_cast<i32>(number % tile_columns * TILE), top = static_cast<i32>(number / tile_columns * TILE);
  s_Tile tile;
  tile.area = {left, top, std::min(left + static_cast<i32>(TILE), static_cast<i32>(width)),
               std::min(top + static_cast<i32>(TILE), static_cast<i32>(height))};
  // If the tile's first shape clears all of its colours and depths, the old contents need not be
  // copied in.
  const auto is_cleared = [&] {
    const c_Shapes& list = **first_list;
    const s_Shape& shape = list.shapes[list.tile_shape[list.tile_start[number]]];
    if (shape.kind != s_Shape::clear) return false;
    const s_ClearArea& clear = list.clears[shape.corner[0]];
    return clear.colour && clear.depth && Common(tile.area, clear.area) == tile.area;
  };
  if (empty || !is_cleared()) CopyTile(&tile, true);
  constexpr size_t MOST_LOOKS = 8 * TILE * TILE;  // at fringes: behind dense smoke nobody sees the difference
  size_t looked_at = 0;
  c_FringesByPixel by_pixel;
  // The chains refer to places in the array that is emptied here, so they must be forgotten with
  // it.
  const auto mix_fringes = [&] {
    if (!fringe.count) return;
    MixFringes(&tile, fringe.room.data(), fringe.count);
    fringe.count = 0;
    by_pixel.Clear();
  };
  for (auto next = first_list; next != painted.begin() + npainted; ++next) {
    const c_Shapes& list = **next;
    for (u32 i = list.tile_start[number]; i < list.tile_start[number + 1]; i++) {
      const s_Shape& shape = list.shapes[list.tile_shape[i]];
      if (shape.kind == s_Shape::clear) {
        // Fringes belong under what is painted after them, so they go in before a clear or a
        // letter.
        mix_fringes();
        PaintClear(&tile, list.clears[shape.corner[0]]);
        tile.changed = ~u64{0};
      } else if (shape.kind == s_Shape::letter) {
        mix_fringes();
        PaintLetter(&tile, list.letters[shape.corner[0]]);
      } else {
        const s_RasterState& state = list.states[shape.state];
        const s_Area area = Common(tile.area, state.clip);
        const s_RasterVtx &a = list.corners[shape.corner[0]], &b = list.corners[shape.corner[1]];
        // A see-through triangle writes no depth, so fringes behind it would later be mixed on top
        // of it. Those are mixed in first, and the nearer ones go on waiting.
        if (state.blend != e_Blend::none && !state.zwrite && state.pull > 0 && fringe.count) {  // no sky
          // No order by depth can be worked out for these, or it has become too costly, so all
          // fringes go in at once.
          if (shape.kind == s_Shape::line || !state.ztest || looked_at > MOST_LOOKS) {
            mix_fringes();
          } else {
            by_pixel.Follow(fringe.room.data(), fringe.count);
            looked_at += by_pixel.MixBehind(&tile, a, b, list.corners[shape.corner[2]], state.pull);
          }
        }
        if (shape.kind == s_Shape::line) {
          PaintLine(&tile, area, state, a, b);
          continue;
        }
        if (state.cutout) {
          // The painter writes through a bare pointer, so there must be room for a fringe on each
          // pixel of the tile. Growing has to come before the pointer is taken.
          if (fringe.count + TILE * TILE > fringe.room.size()) fringe.room.resize(fringe.room.size() * 2 + TILE * TILE);
          tile.next_fringe = fringe.room.data() + fringe.count;
        }
        painter.triangle(&tile, area, state, a, b, list.corners[shape.corner[2]]);
        if (state.cutout) fringe.count = static_cast<size_t>(tile.next_fringe - fringe.room.data());
      }
    }
  }
  // Otherwise the fringes stay with the tile's number until the next paint.
  if (all) mix_fringes();
  CopyTile(&tile, false);
}

// Only sets the workers going; Finish also waits for them.
void c_Raster::Start() { Paint(true); }

void c_Raster::Paint(bool all) {
  if (!ncollected && !(all && has_fringes)) return;
  // The workers read `painted` and must be done with it before the swap.
  workers.Finish();
  has_fringes = !all;
  triangles = Triangles();
  // From here new shapes can be collected while the workers paint the old ones.
  std::swap(collected, painted);
  npainted = ncollected;
  ncollected = 0;
  list_open = false;
  for (u32 i = 0; i < npainted; i++) painted[i]->SortIntoTiles();
  workers.Start(tile_columns * tile_rows, [this, all](u32 tile) { PaintTile(tile, all); });
}

void c_Raster::Finish() {
  Start();
  workers.Finish();
}

void c_Raster::SmoothEdges() {
  Finish();
  constexpr size_t ROWS_AROUND = EDGE_REACH + 1;
  // Leaves a margin on both sides of each row and spare rows above and below; `first` is the place
  // of pixel (0, 0). Neighbours beyond the picture can then be read without a test and count as no
  // edge.
  const size_t pitch = (width / EDGE_MARGIN + 3) * EDGE_MARGIN, first = ROWS_AROUND * pitch + EDGE_MARGIN;
  if (smoothed.empty()) {
    smoothed.resize(colour.size());
    edges_below.assign(pitch * (height + 2 * ROWS_AROUND), 0);
    edges_right = edges_below;
  }
  const s_Smoothing smoothing{canvas.colour, smoothed[1].pixel,   canvas.pitch,        width,
                              height,        &edges_below[first], &edges_right[first], pitch};
  // Edges are found for the picture first, because the second pass works from what this one has
  // written.
  ForRows([&](u32 from, u32 to) { painter.find_edges(smoothing, from, to); });
  ForRows([&](u32 from, u32 to) { painter.smooth(smoothing, from, to); });
  // The smoothed picture becomes the current one and the unsmoothed one is kept for Scene. The
  // canvas has to follow the swap.
  std::swap(colour, smoothed);
  canvas.colour = colour[1].pixel;
}

const u32* c_Raster::Scene() const { return smoothed.empty() ? nullptr : smoothed[1].pixel; }

void c_Raster::NoteFront() {
  // Fringes are left waiting, as more may still be painted behind them.
  Paint(false);
  workers.Finish();
  const u32 blocks = canvas.pitch / BLOCK, rows = (height + BLOCK - 1) / BLOCK;
  front.resize(size_t{blocks} * rows);
  workers.ForEach(rows, [&](u32 row) {
    const u32 top = row * BLOCK, bottom = std::min(top + BLOCK, height);
    for (u32 block = 0; block < blocks; block++) {
      __m128 least = _mm_set1_ps(FLT_MAX);
      for (u32 y = top; y < bottom; y++) {
        const float* const at = canvas.depth + size_t{y} * canvas.pitch + block * BLOCK;
        // Two aligned loads of four depths cover a block's width. Rows begin on a whole group,
        // which keeps the addresses aligned.
        least = _mm_min_ps(least, _mm_min_ps(_mm_load_ps(at), _mm_load_ps(at + 4)));
      }
      // The smallest inverse depth is the farthest point of the block; whatever lies behind it is
      // hidden in the whole block.
      front[size_t{row} * blocks + block] = std::min({least[0], least[1], least[2], least[3]});
    }
  });
}

// Needs a NoteFront for the same view. It errs towards false: a box around the ball is tested, at
// the depth of its nearest point.
bool c_Raster::Hides(const c_Vector3& centre, float radius) const {
  const c_Vector3 at = view.ToView(centre);
  const float nearest = at.z - radius, farthest = at.z + radius;
  // A ball that reaches the near plane or lies behind it has no usable outline. Written this way,
  // the test also refuses values that are not numbers.
  if (!(nearest > view.near_z)) return false;
  // The ends of the box around the ball, each where it reaches farthest out.
  const auto low = [&](float v) { return (v - radius) * view.focal / (v < radius ? nearest : farthest); };
  const auto block = [](float pixel, i32 from, i32 to) {
    return static_cast<u32>(std::clamp(pixel, static_cast<float>(from), static_cast<float>(to))) / BLOCK;
  };
  const s_Area& clip = view.clip;
  if (clip.left >= clip.right || clip.top >= clip.bottom) return true;
  // The right end is the left end of the mirrored ball. Rows run downwards while the view's y runs
  // up, hence the turned signs for top and bottom.
  const u32 left = block(view.centre_x + low(at.x), clip.left, clip.right - 1),
            right = block(view.centre_x - low(-at.x), clip.left, clip.right - 1),
            top = block(view.centre_y + low(-at.y), clip.top, clip.bottom - 1),
            bottom = block(view.centre_y - low(at.y), clip.top, clip.bottom - 1);
  // A ball 12 m away with a radius of 2 gives about 0.1. Behind a wall at 5 m, noted as 0.2, it is
  // hidden.
  const float depth_of_ball = 1.0001f / nearest;  // a little more, for rounding
  for (u32 y = top; y <= bottom; y++)
    for (u32 x = left; x <= right; x++)
      if (!(depth_of_ball < front[size_t{y} * (canvas.pitch / BLOCK) + x])) return false;
  return true;
}

void c_Raster::ForRows(const std::function<void(u32, u32)>& f) {
  constexpr u32 ROWS = 16;
  // The last band may be shorter: 100 rows make 7 bands, the last from 96 to 100.
  workers.ForEach((height + ROWS - 1) / ROWS, [&](u32 i) { f(i * ROWS, std::min((i + 1) * ROWS, height)); });
}
