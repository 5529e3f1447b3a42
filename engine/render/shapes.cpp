/*
 * Projects view-space triangles and lines, cuts them where needed, and lists them with letters and
 * cleared areas for each screen tile. Begin empties the lists, Use sets the state for what
 * follows, the drawing methods append, and SortIntoTiles runs last. Shapes hold indices into
 * corners, letters, clears and states rather than pointers, so those lists may grow during filling
 * but must be emptied together. Triangles need a call of Use first, because culling reads the last
 * state.
 */
#include "engine/render/shapes.h"

#include <algorithm>
#include <cmath>

namespace {

// Bit n belongs to plane n in PlaneSide. Clipped shifts by the plane's number to find which cuts
// to make, so both orders must change together.
constexpr u32 BEYOND_NEAR = 1, BEYOND_FAR = 2, BEYOND_LEFT = 4, BEYOND_RIGHT = 8, BEYOND_TOP = 16, BEYOND_BOTTOM = 32;
// Triangles are cut at the sides only where they reach far beyond the screen; nearer parts are simply not drawn.
constexpr float GUARD = 8;
constexpr int PLANES = 6;

// Answers 0 or more for the inner side. The screen's sides are multiplied by depth instead of
// dividing by it, so the test also holds for points at or behind the eye.
float PlaneSide(const c_Vector3& p, int plane, const s_RasterView& view) {
  const float half_w = view.centre_x * GUARD, half_h = view.centre_y * GUARD;
  switch (plane) {
    case 0:
      return p.z - view.near_z;
    case 1:
      return view.far_z - p.z;
    case 2:
      return p.z * half_w + p.x * view.focal;
    case 3:
      return p.z * half_w - p.x * view.focal;
    case 4:
      return p.z * half_h - p.y * view.focal;
    default:
      return p.z * half_h + p.y * view.focal;
  }
}

s_ViewVtx Between(const s_ViewVtx& a, const s_ViewVtx& b, float t) {
  s_ViewVtx v;
  v.p = a.p + (b.p - a.p) * t;
  v.u = a.u + (b.u - a.u) * t;
  v.v = a.v + (b.v - a.v) * t;
  for (int i = 0; i < 4; i++) v.bgra[i] = a.bgra[i] + (b.bgra[i] - a.bgra[i]) * t;
  return v;
}

// Depth must not be 0 here: Project calls this only for corners past the near plane, while Clipped
// and Line raise z to near_z first. The inverse depth and the values multiplied by it run linearly
// across the screen, so they can be interpolated there in correct perspective.
s_RasterVtx OnScreen(const s_RasterView& view, const s_ViewVtx& v) {
  s_RasterVtx s;
  s.iw = 1 / v.p.z;
  s.x = view.centre_x + v.p.x * view.focal * s.iw;
  s.y = view.centre_y - v.p.y * view.focal * s.iw;
  s.uw = v.u * s.iw;
  s.vw = v.v * s.iw;
  for (int i = 0; i < 4; i++) s.bgra[i] = v.bgra[i] * s.iw;
  return s;
}

}  // namespace

void s_RasterView::Project(s_ViewVtx* v, s_RasterVtx* on_screen) const {
  const float side = v->p.z * centre_x * GUARD, up = v->p.z * centre_y * GUARD;
  const float x = v->p.x * focal, y = v->p.y * focal;
  // Written so that NaN lies outside.
  v->outside = BEYOND_NEAR * !(v->p.z >= near_z) | BEYOND_FAR * !(v->p.z <= far_z) | BEYOND_LEFT * !(side + x >= 0) |
               BEYOND_RIGHT * !(side - x >= 0) | BEYOND_TOP * !(up - y >= 0) | BEYOND_BOTTOM * !(up + y >= 0);
  // A corner beyond the far plane alone is still projected, because triangles are not cut there.
  if (!(v->outside & ~BEYOND_FAR)) *on_screen = OnScreen(*this, *v);
}

void c_Shapes::Begin(const s_RasterView& from, u32 width, u32 height) {
  view = from;
  screen = {0, 0, static_cast<i32>(width), static_cast<i32>(height)};
  columns = (width + TILE - 1) / TILE;
  rows = (height + TILE - 1) / TILE;
  states.clear();
  corners.clear();
  letters.clear();
  clears.clear();
  shapes.clear();
  places.clear();
  triangles = 0;
  sorted = false;
}

void c_Shapes::Use(const s_RasterState& state) {
  states.push_back(state);
  states.back().clip = view.clip;
}

// Appends to places and shapes together, which keeps entry i of both about the same shape. A box
// outside the clip area, or with NaN in it, adds neither. Both ends are included: from 70 to 130
// covers tiles 1 and 2. Tile numbers are kept in a byte, which is enough for 16384 pixels a side.
void c_Shapes::Put(s_Shape::e_Kind kind, const s_Area& clip, const s_Box& box, u32 a, u32 b, u32 c) {
  const auto tile = [](float at, i32 low, i32 high) {
    return static_cast<u8>(static_cast<u32>(std::clamp(at, static_cast<float>(low), static_cast<float>(high - 1))) /
                           TILE);
  };
  if (!(box.right >= static_cast<float>(clip.left) && box.left < static_cast<float>(clip.right) &&
        box.bottom >= static_cast<float>(clip.top) && box.top < static_cast<float>(clip.bottom)))
    return;
  places.push_back({tile(box.left, clip.left, clip.right), tile(box.top, clip.top, clip.bottom),
                    tile(box.right, clip.left, clip.right), tile(box.bottom, clip.top, clip.bottom)});
  shapes.push_back({kind, static_cast<u32>(states.size() - 1) & 0x3FFFFFFF, {a, b, c}});
}

u32 c_Shapes::Add(std::span<s_ViewVtx> v) {
  const size_t first = corners.size();
  corners.resize(first + v.size());
  for (size_t i = 0; i < v.size(); i++) view.Project(&v[i], &corners[first + i]);
  return static_cast<u32>(first);
}

// A bit shared by all three corners means that they lie beyond the same plane and nothing shows.
// Bits 4, 8 and 0 share none, so that triangle is cut.
void c_Shapes::Triangle(const s_ViewVtx* v, u32 first, u32 a, u32 b, u32 c) {
  if (v[a].outside & v[b].outside & v[c].outside) return;
  if ((v[a].outside | v[b].outside | v[c].outside) & ~BEYOND_FAR) return Clipped(v[a], v[b], v[c]);
  ScreenTriangle(first + a, first + b, first + c);
}

void c_Shapes::Clipped(const s_ViewVtx& a, const s_ViewVtx& b, const s_ViewVtx& c) {
  s_ViewVtx poly[2][3 + PLANES] = {{a, b, c}};
  int n = 3, now = 0;
  const u32 planes = (a.outside | b.outside | c.outside) & ~BEYOND_FAR;
  for (int plane = 0; plane < PLANES && n >= 3; plane++) {
    if (!(planes >> plane & 1)) continue;
    const s_ViewVtx* from = poly[now];
    now ^= 1;
    s_ViewVtx* to = poly[now];
    int made = 0;
    for (int i = 0; i < n; i++) {
      const s_ViewVtx &p = from[i], &q = from[(i + 1) % n];
      const float side_p = PlaneSide(p.p, plane, view), side_q = PlaneSide(q.p, plane, view);
      if (side_p >= 0) to[made++] = p;
      // The cut is measured from the inner end, so both triangles at an edge get the same new corner.
      if (side_p >= 0 && side_q < 0) to[made++] = Between(p, q, side_p / (side_p - side_q));
      if (side_p < 0 && side_q >= 0) to[made++] = Between(q, p, side_q / (side_q - side_p));
      if (made >= 3 + PLANES) break;
    }
    n = made;
  }
  if (n < 3) return;
  u32 place[3 + PLANES];
  for (int i = 0; i < n; i++) {
    s_ViewVtx& v = poly[now][i];
    v.p.z = std::max(v.p.z, view.near_z);  // rounding must not leave a corner behind the plane
    place[i] = Add(OnScreen(view, v));
  }
  for (int i = 2; i < n; i++) ScreenTriangle(place[0], place[i - 1], place[i]);
}

void c_Shapes::ScreenTriangle(u32 a, u32 b, u32 c) {
  const s_RasterVtx &p = corners[a], &q = corners[b], &r = corners[c];
  const float area = (q.x - p.x) * (r.y - p.y) - (r.x - p.x) * (q.y - p.y);
  // The screen's y points down, so a front side turns clockwise here and its area is negative.
  if (!(std::fabs(area) > 1e-6f) || (states.back().cull && area > 0)) return;
  const float top = std::min({p.y, q.y, r.y}), bottom = std::max({p.y, q.y, r.y});
  const float left = std::min({p.x, q.x, r.x}), right = std::max({p.x, q.x, r.x});
  // A triangle between two rows or columns of pixels paints nothing.
  if (std::ceil(top - 0.5f) >= std::ceil(bottom - 0.5f)) return;
  // Pixel centres lie at .5: for a triangle from 10.6 to 11.4 both sides round to 11, and no
  // centre is in between.
  if (std::ceil(left - 0.5f) >= std::ceil(right - 0.5f)) return;
  const size_t before = shapes.size();
  Put(s_Shape::triangle, view.clip, {left, top, right, bottom}, a, b, c);
  triangles += static_cast<u32>(shapes.size() - before);
}

void c_Shapes::Line(const s_ViewVtx& a, const s_ViewVtx& b) {
  if (a.outside & b.outside) return;
  s_ViewVtx p = a, q = b;
  for (int plane = 0; plane < PLANES; plane++) {
    const float side_p = PlaneSide(p.p, plane, view), side_q = PlaneSide(q.p, plane, view);
    if (!(side_p >= 0) && !(side_q >= 0)) return;
    if (side_p < 0) p = Between(p, q, side_p / (side_p - side_q));
    if (side_q < 0) q = Between(p, q, side_p / (side_p - side_q));
  }
  for (s_ViewVtx* v : {&p, &q}) v->p.z = std::max(v->p.z, view.near_z);
  ScreenLine(OnScreen(view, p), OnScreen(view, q));
}

void c_Shapes::ScreenLine(const s_RasterVtx& a, const s_RasterVtx& b) {
  if (!(std::max(std::fabs(b.x - a.x), std::fabs(b.y - a.y)) < 65536.0f)) return;
  Put(s_Shape::line, view.clip, {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)},
      Add(a), Add(b));
}

// Placed against the whole screen, not the view's clip area. Only the pointer to the coverage is
// copied, so the pixels must stay in place as long as the letter is used.
void c_Shapes::Letter(const s_Letter& l) {
  letters.push_back(l);
  const float x = static_cast<float>(l.x), y = static_cast<float>(l.y);
  Put(s_Shape::letter, screen, {x, y, x + static_cast<float>(l.w), y + static_cast<float>(l.h)},
      static_cast<u32>(letters.size() - 1));
}

// Put includes the far end of a box, so the last pixel is passed instead of the border: an area
// that ends at 64 stays in tile 0.
void c_Shapes::Clear(const s_ClearArea& clear) {
  clears.push_back(clear);
  const s_Area& a = clear.area;
  Put(s_Shape::clear, screen,
      {static_cast<float>(a.left), static_cast<float>(a.top), static_cast<float>(a.right - 1),
       static_cast<float>(a.bottom - 1)},
      static_cast<u32>(clears.size() - 1));
}

// A counting sort: counts per tile, then running sums, then each shape is put in its place. Counts
// 2, 0, 1 become 2, 2, 3, 3 and finally 0, 2, 2, 3, so tile 0 owns entries 0 and 1. Walking
// backwards keeps the drawing order within each tile. Further calls do nothing until Begin, so
// shapes added later are left out.
void c_Shapes::SortIntoTiles() {
  if (sorted) return;
  sorted = true;
  tile_start.assign(size_t{columns} * rows + 1, 0);
  const auto for_tiles = [&](const s_Tiles& t, auto f) {
    for (u32 y = t.top; y <= t.bottom; y++)
      for (u32 x = t.left; x <= t.right; x++) f(y * columns + x);
  };
  for (const s_Tiles& t : places) for_tiles(t, [&](u32 tile) { tile_start[tile]++; });
  u32 sum = 0;
  for (u32& start : tile_start) {
    sum += start;
    start = sum;
  }
  // Going from the last shape to the first moves each start down to its place.
  tile_shape.resize(sum);
  for (size_t i = places.size(); i-- > 0;)
    for_tiles(places[i], [&](u32 tile) { tile_shape[--tile_start[tile]] = static_cast<u32>(i); });
}
