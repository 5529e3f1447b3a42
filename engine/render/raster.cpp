#include "engine/render/raster.h"

#include <emmintrin.h>

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

enum : u32 { BEYOND_NEAR = 1, BEYOND_FAR = 2, BEYOND_LEFT = 4, BEYOND_RIGHT = 8, BEYOND_TOP = 16, BEYOND_BOTTOM = 32 };
// Triangles are cut at the sides only where they reach far beyond the screen; nearer parts are simply not drawn.
constexpr float k_guard = 8;
constexpr int k_planes = 6;
constexpr float k_light_steps = 16320.25f / 128;  // of once the texture's brightness

__m128 Load(const float v[4]) { return _mm_loadu_ps(v); }

// Four 16-bit channels, blue first, in the lower half.
__m128i Unpack(u32 argb) { return _mm_unpacklo_epi8(_mm_cvtsi32_si128(static_cast<int>(argb)), _mm_setzero_si128()); }
u32 Pack(__m128i channels) { return static_cast<u32>(_mm_cvtsi128_si32(_mm_packus_epi16(channels, channels))); }
// a + (b - a) * share, share 0..128
__m128i Mix(__m128i a, __m128i b, __m128i share) {
  return _mm_add_epi16(a, _mm_srai_epi16(_mm_mullo_epi16(_mm_sub_epi16(b, a), share), 7));
}

struct s_Texels {  // one level, ready to be read
  const u32* pix = nullptr;
  u32 mask_x = 0, mask_y = 0;
};

// The texel at u, v in 1/128 texels, mixed from its four neighbours. The innermost step of all drawing.
[[gnu::always_inline]] inline __m128i Sample(const s_Texels& t, i32 u, i32 v) {
  const u32 pitch = t.mask_x + 2;
  const u32 x = static_cast<u32>(u >> 7) & t.mask_x;
  const u32 y = static_cast<u32>(v >> 7) & t.mask_y;
  const u32 y2 = (y + 1) & t.mask_y;
  const __m128i zero = _mm_setzero_si128();
  const u32* row = t.pix + x;
  const __m128i upper = _mm_unpacklo_epi8(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(row + y * pitch)), zero);
  const __m128i lower = _mm_unpacklo_epi8(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(row + y2 * pitch)), zero);
  const __m128i column = Mix(upper, lower, _mm_set1_epi16(static_cast<i16>(v & 127)));
  return Mix(column, _mm_srli_si128(column, 8), _mm_set1_epi16(static_cast<i16>(u & 127)));
}

float PlaneSide(const s_ViewVtx& v, int plane, const c_Raster& r, float half_w, float half_h) {
  switch (plane) {
    case 0:
      return v.p.z - r.near_z;
    case 1:
      return r.far_z - v.p.z;
    case 2:
      return v.p.z * half_w + v.p.x * r.focal;
    case 3:
      return v.p.z * half_w - v.p.x * r.focal;
    case 4:
      return v.p.z * half_h - v.p.y * r.focal;
    default:
      return v.p.z * half_h + v.p.y * r.focal;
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

}  // namespace

// How the values of a triangle change across the screen, and where they start.
struct c_Raster::s_Gradients {
  float x0, y0;
  float start[4], dx[4], dy[4];  // 1/w, u/w, v/w
  float c_start[4], c_dx[4], c_dy[4];
  float texel_area;  // texels for a pixel at depth 1, by the cube of the depth
};

c_Raster::c_Raster(u32 w, u32 h)
    : width(w), height(h), colour(size_t{w} * h + 4, 0xFF000000), depth(size_t{w} * h + 4) {
  SetViewport(0, 0, w, h);
  SetView({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, 0.785398f, 1, 100);
}

void c_Raster::SetViewport(u32 x, u32 y, u32 w, u32 h) {
  clip_left = static_cast<i32>(std::min(x, width));
  clip_top = static_cast<i32>(std::min(y, height));
  clip_right = static_cast<i32>(std::min<u64>(u64{x} + w, width));
  clip_bottom = static_cast<i32>(std::min<u64>(u64{y} + h, height));
  centre_x = static_cast<float>(clip_left + clip_right) * 0.5f;
  centre_y = static_cast<float>(clip_top + clip_bottom) * 0.5f;
}

void c_Raster::SetView(const c_Vector3& pos, const c_Vector3& dir, const c_Vector3& up, float fov, float near_plane,
                       float far_plane) {
  c_Vector3 ahead = dir;
  ahead.Normalize();
  c_Vector3 right = ahead.Cross(up);
  right.Normalize();
  const c_Vector3 above = right.Cross(ahead);
  const c_Vector3 axis[3] = {right, above, ahead};
  for (int i = 0; i < 3; i++) {
    view.m[0][i] = axis[i].x, view.m[1][i] = axis[i].y, view.m[2][i] = axis[i].z;
    view.m[3][i] = -axis[i].Dot(pos);
  }
  view.m[3][3] = 1;
  near_z = std::max(near_plane, 0.001f);
  far_z = std::max(far_plane, near_z * 1.001f);
  const float half = std::tan(std::clamp(fov, 0.01f, 3.1f) * 0.5f);
  focal = static_cast<float>(clip_right - clip_left) * 0.5f / half;
}

void c_Raster::Clear(u32 x, u32 y, u32 w, u32 h, bool with_colour, u32 argb, bool with_depth) {
  const u32 right = static_cast<u32>(std::min<u64>(u64{x} + w, width));
  const u32 bottom = static_cast<u32>(std::min<u64>(u64{y} + h, height));
  if (x >= right) return;
  for (u32 row = y; row < bottom; row++) {
    const size_t at = size_t{row} * width + x;
    if (with_colour) std::fill_n(colour.begin() + static_cast<iptr>(at), right - x, argb | 0xFF000000);
    if (with_depth) std::fill_n(depth.begin() + static_cast<iptr>(at), right - x, 0.0f);
  }
  triangles = 0;
}

c_Vector3 c_Raster::ToView(const c_Vector3& p) const { return GAM_MAT_TransformVector(p, view) + view.Row(3); }

void c_Raster::Project(s_ViewVtx* v) const {
  const float half_w = centre_x * k_guard, half_h = centre_y * k_guard;
  v->outside = 0;
  for (int i = 0; i < k_planes; i++)
    if (!(PlaneSide(*v, i, *this, half_w, half_h) >= 0)) v->outside |= 1u << i;
  if (v->outside & ~BEYOND_FAR) return;
  s_RasterVtx& s = v->on_screen;
  s.iw = 1 / v->p.z;
  s.x = centre_x + v->p.x * focal * s.iw;
  s.y = centre_y - v->p.y * focal * s.iw;
  s.uw = v->u * s.iw;
  s.vw = v->v * s.iw;
  for (int i = 0; i < 4; i++) s.bgra[i] = v->bgra[i] * s.iw;
}

void c_Raster::Triangle(const s_ViewVtx& a, const s_ViewVtx& b, const s_ViewVtx& c, const s_RasterState& state) {
  if (a.outside & b.outside & c.outside) return;
  if ((a.outside | b.outside | c.outside) & ~BEYOND_FAR) return Clipped(a, b, c, state);
  ScreenTriangle(a.on_screen, b.on_screen, c.on_screen, state);
}

void c_Raster::Clipped(const s_ViewVtx& a, const s_ViewVtx& b, const s_ViewVtx& c, const s_RasterState& state) {
  const float half_w = centre_x * k_guard, half_h = centre_y * k_guard;
  s_ViewVtx poly[2][3 + k_planes] = {{a, b, c}};
  int n = 3, now = 0;
  const u32 planes = (a.outside | b.outside | c.outside) & ~BEYOND_FAR;
  for (int plane = 0; plane < k_planes && n >= 3; plane++) {
    if (!(planes >> plane & 1)) continue;
    const s_ViewVtx* from = poly[now];
    s_ViewVtx* to = poly[now ^= 1];
    int made = 0;
    for (int i = 0; i < n; i++) {
      const s_ViewVtx &p = from[i], &q = from[(i + 1) % n];
      const float side_p = PlaneSide(p, plane, *this, half_w, half_h);
      const float side_q = PlaneSide(q, plane, *this, half_w, half_h);
      if (side_p >= 0) to[made++] = p;
      // Always from the inner end: both triangles at an edge get the same new corner.
      if (side_p >= 0 && side_q < 0) to[made++] = Between(p, q, side_p / (side_p - side_q));
      if (side_p < 0 && side_q >= 0) to[made++] = Between(q, p, side_q / (side_q - side_p));
      if (made >= 3 + k_planes) break;
    }
    n = made;
  }
  if (n < 3) return;
  s_ViewVtx* v = poly[now];
  for (int i = 0; i < n; i++) {
    v[i].p.z = std::max(v[i].p.z, near_z);  // rounding must not leave a corner behind the plane
    Project(&v[i]);
    s_RasterVtx& s = v[i].on_screen;
    s.iw = 1 / v[i].p.z;
    s.x = centre_x + v[i].p.x * focal * s.iw;
    s.y = centre_y - v[i].p.y * focal * s.iw;
    s.uw = v[i].u * s.iw;
    s.vw = v[i].v * s.iw;
    for (int k = 0; k < 4; k++) s.bgra[k] = v[i].bgra[k] * s.iw;
  }
  for (int i = 2; i < n; i++) ScreenTriangle(v[0].on_screen, v[i - 1].on_screen, v[i].on_screen, state);
}

template <bool kTextured, e_Blend kBlend>
void c_Raster::Span(const s_Gradients& g, const s_RasterState& state, i32 x, i32 y, i32 n) {
  const float dx = static_cast<float>(x) + 0.5f - g.x0, dy = static_cast<float>(y) + 0.5f - g.y0;
  const __m128 ramp = _mm_setr_ps(0, 1, 2, 3);
  __m128 value[3], step[3];
  for (int i = 0; i < 3; i++) {
    value[i] =
        _mm_add_ps(_mm_set1_ps(g.start[i] + g.dx[i] * dx + g.dy[i] * dy), _mm_mul_ps(ramp, _mm_set1_ps(g.dx[i])));
    step[i] = _mm_set1_ps(g.dx[i] * 4);
  }
  const __m128 c_dx = Load(g.c_dx);
  __m128 light = _mm_add_ps(Load(g.c_start),
                            _mm_add_ps(_mm_mul_ps(c_dx, _mm_set1_ps(dx)), _mm_mul_ps(Load(g.c_dy), _mm_set1_ps(dy))));
  const __m128i fog_colour = kBlend == e_Blend::add ? _mm_setzero_si128() : Unpack(state.fog_argb);
  const __m128i only_rgb = _mm_setr_epi16(-1, -1, -1, 0, 0, 0, 0, 0);
  const __m128i white = _mm_set1_epi16(255);
  const __m128 pull = _mm_set1_ps(state.pull);
  u32* out = colour.data() + size_t(y) * width + x;
  float* far_out = depth.data() + size_t(y) * width + x;

  for (; n > 0; n -= 4, out += 4, far_out += 4) {
    const __m128 here = _mm_mul_ps(value[0], pull);
    int todo = n < 4 ? (1 << n) - 1 : 15;
    if (state.ztest) todo &= _mm_movemask_ps(_mm_cmpge_ps(here, _mm_loadu_ps(far_out)));
    if (todo) {
      const __m128 w = _mm_div_ps(_mm_set1_ps(1), value[0]);
      if (kTextured && state.once) {
        const __m128 u = _mm_mul_ps(value[1], w), v = _mm_mul_ps(value[2], w);
        const __m128 low = _mm_cmpge_ps(_mm_min_ps(u, v), _mm_setzero_ps());
        todo &= _mm_movemask_ps(_mm_and_ps(low, _mm_cmple_ps(_mm_max_ps(u, v), _mm_set1_ps(1))));
      }
      alignas(16) float w4[4], iw4[4];
      alignas(16) i32 u4[4], v4[4], fog4[4];
      _mm_store_ps(w4, w);
      _mm_store_ps(iw4, here);
      const s_TexLevel* level = state.level;
      s_Texels texels;
      if constexpr (kTextured) {
        if (state.nlevel > 1) {
          const float area = g.texel_area * w4[0] * w4[0] * w4[0];
          const i32 power = static_cast<i32>(std::bit_cast<u32>(area) >> 23 & 255) - 127;
          level += std::clamp((power + 1) >> 1, 0, static_cast<i32>(state.nlevel) - 1);
        }
        texels = {level->pix.data(), level->w - 1, level->h - 1};
        const float half = state.filtered ? 64.0f : 0.0f;
        const auto place = [&](__m128 t, u32 size) {
          const __m128 scaled = _mm_mul_ps(_mm_mul_ps(t, w), _mm_set1_ps(static_cast<float>(size) * 128));
          return _mm_cvttps_epi32(_mm_sub_ps(scaled, _mm_set1_ps(half)));
        };
        __m128i u = place(value[1], level->w), v = place(value[2], level->h);
        if (!state.filtered) {
          u = _mm_andnot_si128(_mm_set1_epi32(127), u);
          v = _mm_andnot_si128(_mm_set1_epi32(127), v);
        }
        _mm_store_si128(reinterpret_cast<__m128i*>(u4), u);
        _mm_store_si128(reinterpret_cast<__m128i*>(v4), v);
      }
      if (state.fog_scale > 0) {
        __m128 f = _mm_mul_ps(_mm_sub_ps(w, _mm_set1_ps(state.fog_start)), _mm_set1_ps(state.fog_scale * 128));
        f = _mm_min_ps(_mm_max_ps(f, _mm_setzero_ps()), _mm_set1_ps(128));
        _mm_store_si128(reinterpret_cast<__m128i*>(fog4), _mm_cvttps_epi32(f));
      }
      __m128 c = light;
      for (int i = 0; i < 4; i++, c = _mm_add_ps(c, c_dx)) {
        if (!(todo >> i & 1)) continue;
        // 16 bits of texel by 16 of light, so that plain colours come out exactly.
        const __m128i lit = _mm_cvtps_epi32(_mm_mul_ps(c, _mm_set1_ps(w4[i] * k_light_steps)));
        const __m128i texel = _mm_mullo_epi16(kTextured ? Sample(texels, u4[i], v4[i]) : white, _mm_set1_epi16(257));
        __m128i p = _mm_mulhi_epu16(texel, _mm_packs_epi32(lit, lit));
        p = _mm_min_epi16(_mm_srli_epi16(_mm_add_epi16(p, _mm_set1_epi16(32)), 6), white);
        const i32 alpha = _mm_extract_epi16(p, 3);
        if (state.cutout && alpha < 112) continue;
        if (state.fog_scale > 0)
          p = Mix(p, fog_colour, _mm_and_si128(_mm_set1_epi16(static_cast<i16>(fog4[i])), only_rgb));
        if constexpr (kBlend != e_Blend::none) {
          if (alpha <= 0) continue;
          const __m128i share = _mm_set1_epi16(static_cast<i16>((alpha + 1) >> 1));
          const __m128i behind = Unpack(out[i]);
          p = kBlend == e_Blend::add ? _mm_add_epi16(behind, _mm_srli_epi16(_mm_mullo_epi16(p, share), 7))
                                     : Mix(behind, p, share);
        }
        out[i] = Pack(p) | 0xFF000000;
        if (state.zwrite) far_out[i] = iw4[i];
      }
    }
    for (int i = 0; i < 3; i++) value[i] = _mm_add_ps(value[i], step[i]);
    light = _mm_add_ps(light, _mm_mul_ps(c_dx, _mm_set1_ps(4)));
  }
}

void c_Raster::ScreenTriangle(const s_RasterVtx& a, const s_RasterVtx& b, const s_RasterVtx& c,
                              const s_RasterState& state) {
  const float bx = b.x - a.x, by = b.y - a.y, cx = c.x - a.x, cy = c.y - a.y;
  const float area = bx * cy - cx * by;
  // The screen's y points down, so a front side turns clockwise here and its area is negative.
  if (!(std::fabs(area) > 1e-6f) || (state.cull && area > 0)) return;

  const s_RasterVtx *top = &a, *mid = &b, *low = &c;
  if (mid->y < top->y) std::swap(top, mid);
  if (low->y < mid->y) std::swap(mid, low);
  if (mid->y < top->y) std::swap(top, mid);
  const i32 first = std::max(clip_top, static_cast<i32>(std::ceil(std::max(top->y, -1.0f) - 0.5f)));
  const i32 last = std::min(clip_bottom, static_cast<i32>(std::ceil(std::min(low->y, 65536.0f) - 0.5f)));
  if (first >= last) return;
  triangles++;

  s_Gradients g;
  g.x0 = a.x, g.y0 = a.y;
  const float inverse = 1 / area;
  const auto slope = [&](float va, float vb, float vc, float* dx, float* dy) {
    *dx = ((vb - va) * cy - (vc - va) * by) * inverse;
    *dy = ((vc - va) * bx - (vb - va) * cx) * inverse;
  };
  const float from_a[3] = {a.iw, a.uw, a.vw}, from_b[3] = {b.iw, b.uw, b.vw}, from_c[3] = {c.iw, c.uw, c.vw};
  for (int i = 0; i < 3; i++) {
    g.start[i] = from_a[i];
    slope(from_a[i], from_b[i], from_c[i], &g.dx[i], &g.dy[i]);
  }
  for (int i = 0; i < 4; i++) {
    g.c_start[i] = a.bgra[i];
    slope(a.bgra[i], b.bgra[i], c.bgra[i], &g.c_dx[i], &g.c_dy[i]);
  }
  g.texel_area = 0;
  if (state.level) {
    const float turn = a.uw * (g.dx[2] * g.dy[0] - g.dx[0] * g.dy[2]) - a.vw * (g.dx[1] * g.dy[0] - g.dx[0] * g.dy[1]) +
                       a.iw * (g.dx[1] * g.dy[2] - g.dx[2] * g.dy[1]);
    g.texel_area = std::fabs(turn) * static_cast<float>(state.level->w * state.level->h);
  }

  using t_Span = void (c_Raster::*)(const s_Gradients&, const s_RasterState&, i32, i32, i32);
  static constexpr t_Span k_span[2][3] = {
      {&c_Raster::Span<false, e_Blend::none>, &c_Raster::Span<false, e_Blend::alpha>,
       &c_Raster::Span<false, e_Blend::add>},
      {&c_Raster::Span<true, e_Blend::none>, &c_Raster::Span<true, e_Blend::alpha>,
       &c_Raster::Span<true, e_Blend::add>},
  };
  const t_Span span = k_span[state.level != nullptr][static_cast<int>(state.blend)];
  const auto edge = [](const s_RasterVtx& p, const s_RasterVtx& q, float y) {
    return p.x + (q.x - p.x) * std::clamp((y - p.y) / (q.y - p.y), 0.0f, 1.0f);
  };
  for (i32 y = first; y < last; y++) {
    const float at = static_cast<float>(y) + 0.5f;
    const float x1 = edge(*top, *low, at);
    const float x2 = at < mid->y ? edge(*top, *mid, at) : edge(*mid, *low, at);
    const float from = std::max(std::min(x1, x2), static_cast<float>(clip_left));
    const float to = std::min(std::max(x1, x2), static_cast<float>(clip_right));
    const i32 left = static_cast<i32>(std::ceil(from - 0.5f)), right = static_cast<i32>(std::ceil(to - 0.5f));
    if (left < right) (this->*span)(g, state, left, y, right - left);
  }
}

void c_Raster::Line(const s_ViewVtx& a, const s_ViewVtx& b, const s_RasterState& state) {
  if (a.outside & b.outside) return;
  s_ViewVtx p = a, q = b;
  const float half_w = centre_x * k_guard, half_h = centre_y * k_guard;
  for (int plane = 0; plane < k_planes; plane++) {
    const float side_p = PlaneSide(p, plane, *this, half_w, half_h),
                side_q = PlaneSide(q, plane, *this, half_w, half_h);
    if (!(side_p >= 0) && !(side_q >= 0)) return;
    if (side_p < 0) p = Between(p, q, side_p / (side_p - side_q));
    if (side_q < 0) q = Between(p, q, side_p / (side_p - side_q));
  }
  for (s_ViewVtx* v : {&p, &q}) {
    v->on_screen.iw = 1 / std::max(v->p.z, near_z);
    v->on_screen.x = centre_x + v->p.x * focal * v->on_screen.iw;
    v->on_screen.y = centre_y - v->p.y * focal * v->on_screen.iw;
    for (int i = 0; i < 4; i++) v->on_screen.bgra[i] = v->bgra[i] * v->on_screen.iw;
  }
  ScreenLine(p.on_screen, q.on_screen, state);
}

void c_Raster::ScreenLine(const s_RasterVtx& a, const s_RasterVtx& b, const s_RasterState& state) {
  const float dx = b.x - a.x, dy = b.y - a.y;
  const float length = std::max(std::fabs(dx), std::fabs(dy));
  if (!(length < 65536.0f)) return;
  const i32 steps = std::max(1, static_cast<i32>(std::ceil(length)));
  const float part = 1 / static_cast<float>(steps);
  for (i32 i = 0; i <= steps; i++) {
    const float t = static_cast<float>(i) * part;
    const i32 x = static_cast<i32>(std::floor(a.x + dx * t)), y = static_cast<i32>(std::floor(a.y + dy * t));
    if (x < clip_left || x >= clip_right || y < clip_top || y >= clip_bottom) continue;
    const size_t at = size_t(y) * width + size_t(x);
    const float iw = a.iw + (b.iw - a.iw) * t;
    if (state.ztest && iw * state.pull < depth[at]) continue;
    float c[4];
    for (int k = 0; k < 4; k++) c[k] = (a.bgra[k] + (b.bgra[k] - a.bgra[k]) * t) / iw * (255.0f / 128);
    const __m128i ink = _mm_cvtps_epi32(Load(c));
    const __m128i share = _mm_set1_epi16(static_cast<i16>(std::clamp((static_cast<i32>(c[3]) + 1) >> 1, 0, 128)));
    colour[at] = Pack(Mix(Unpack(colour[at]), _mm_packs_epi32(ink, ink), share)) | 0xFF000000;
  }
}

void c_Raster::Glyph(i32 x, i32 y, u32 w, u32 h, const u8* coverage, u32 argb) {
  const __m128i ink = Unpack(argb);
  const u32 alpha = argb >> 24;
  const i32 left = std::max(x, 0), right = std::min(x + static_cast<i32>(w), static_cast<i32>(width));
  const i32 top = std::max(y, 0), bottom = std::min(y + static_cast<i32>(h), static_cast<i32>(height));
  for (i32 row = top; row < bottom; row++) {
    const u8* from = coverage + size_t(row - y) * w - x;
    u32* to = colour.data() + size_t(row) * width;
    for (i32 col = left; col < right; col++) {
      const u32 share = from[col] * alpha / 255;
      if (share)
        to[col] = Pack(Mix(Unpack(to[col]), ink, _mm_set1_epi16(static_cast<i16>((share + 1) >> 1)))) | 0xFF000000;
    }
  }
}
