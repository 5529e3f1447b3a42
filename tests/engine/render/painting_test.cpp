/*
 * Draws triangles into rasters held in memory and reads the pixels back. One test paints 3000
 * pseudo-random triangles on a single core, with each painter the processor can run, and wants the
 * same pixels as a raster left to its defaults. The others paint a few known shapes and check how
 * thin leaves mix with what is painted behind them and how much of a pixel an edge covers. Pixels
 * are read only after Finish or SmoothEdges.
 */
#include <sched.h>

#include <algorithm>

#include "base/random.h"
#include "engine/render/painting.h"
#include "engine/render/raster.h"
#include "tests/engine/render/render_fixture.h"

namespace {

constexpr u32 W = 203, H = 133;  // neither whole tiles nor whole blocks

// A level holds one row and one column more than its size: the first takes 65 * 33 = 2145 texels,
// so the second starts at 2145. The fixed seed gives the same texels in every run.
s_TexLevels Leaves() {
  s_TexLevels t{.w = 64, .h = 32};
  s_CRT_Rand dice{7};
  for (u32 w = t.w, h = t.h; t.count < TEX_LEVELS; w = std::max(w / 2, 1u), h = std::max(h / 2, 1u)) {
    t.start[t.count++] = static_cast<u32>(t.pix.size());
    for (u32 i = 0; i < (w + 1) * (h + 1); i++) t.pix.push_back(static_cast<u32>(dice.Next()) * 0x30021 + i * 0x1030507);
  }
  return t;
}

// Large and small, near and far, before and behind each other, in every way of painting.
void DrawEverything(c_Raster* raster, const s_TexLevels& leaves) {
  s_CRT_Rand dice{3};
  const auto roll = [&](float most) { return static_cast<float>(dice.Next()) / 32767 * most; };
  raster->Clear(0, 0, W, H, true, 0x204060, true);
  // The settings hang on remainders of i by different divisors, so they meet in changing
  // combinations, yet two calls paint the very same triangles in the same order.
  for (u32 i = 0; i < 3000; i++) {
    s_RasterState s;
    s.picture = i % 4 ? &leaves : nullptr;
    // Remainders 0 to 2 give 0, 3 gives 1 and 4 gives 2, so three triangles in five have the value
    // 0.
    s.blend = static_cast<e_Blend>(i % 5 < 3 ? 0 : i % 5 - 2);
    s.zwrite = s.blend == e_Blend::none;
    s.ztest = i % 7 != 0;
    s.cutout = i % 3 == 0 && s.blend == e_Blend::none;
    s.filtered = i % 11 != 0;
    s.once = i % 13 == 0;
    s.repeats = i % 17 != 0;
    s.fog_argb = 0x8090A0;
    s.fog_start = 5;
    s.fog_scale = i % 2 ? 0.02f : 0;
    c_Shapes& shapes = raster->Shapes();
    shapes.Use(s);
    const float size = i % 50 ? 20 : 400, x = roll(W), y = roll(H);
    u32 corner[3];
    for (u32& c : corner) {
      // Between 1/61 and 1. What varies over the face is multiplied by it, as interpolation in
      // perspective needs.
      const float iw = 1 / (1 + roll(60));
      s_RasterVtx v{x + roll(size) - size / 2, y + roll(size) - size / 2, iw, roll(9) * iw, roll(9) * iw};
      for (float& colour : v.bgra) colour = roll(255) * iw;
      c = shapes.Add(v);
    }
    shapes.ScreenTriangle(corner[0], corner[1], corner[2]);
  }
  raster->SmoothEdges();
}

std::vector<u32> Picture(c_Raster* raster) {
  std::vector<u32> out;
  for (u32 y = 0; y < H; y++) out.insert(out.end(), raster->Row(y), raster->Row(y) + W);
  return out;
}

TEST(PaintingTest, EveryMachinePaintsTheSamePicture) {
  const s_TexLevels leaves = Leaves();
  c_Raster all(W, H);
  DrawEverything(&all, leaves);
  const std::vector<u32> picture = Picture(&all);
  // Guards against two empty pictures agreeing: over nine tenths of the pixels must differ from
  // the cleared colour.
  EXPECT_GT(std::count_if(picture.begin(), picture.end(), [](u32 p) { return p != 0xFF204060; }), W * H * 9 / 10);

  cpu_set_t before, one;
  ASSERT_EQ(sched_getaffinity(0, sizeof before, &before), 0);
  CPU_ZERO(&one);
  // With one processor allowed, the rasters made below run on one core; the old mask is put back
  // at the end.
  CPU_SET(sched_getcpu(), &one);
  sched_setaffinity(0, sizeof one, &one);
  std::vector<const s_Painter*> painters{&PNT_SSE2};
#ifdef PNT_WIDER
  if (__builtin_cpu_supports("avx2")) painters.push_back(&PNT_AVX2);
#endif
  for (const s_Painter* painter : painters) {
    c_Raster alone(W, H, *painter);
    DrawEverything(&alone, leaves);
    EXPECT_EQ(alone.Cores(), 1u);
    const std::vector<u32> by_one = Picture(&alone);
    for (u32 i = 0; i < W * H; i++) ASSERT_EQ(by_one[i], picture[i]) << i % W << " " << i / W;
  }
  sched_setaffinity(0, sizeof before, &before);
}

// White leaves whose texture covers half of each pixel, then black, which stands behind the upper ones alone.
TEST(PaintingTest, WhatIsPaintedLaterShowsThroughTheThinLeavesBeforeIt) {
  s_TexLevels half{.w = 1, .h = 1, .count = 1};
  // Even a picture of 1 by 1 takes (1 + 1) * (1 + 1) texels.
  half.pix.assign(4, 0x50FFFFFF);
  c_Raster raster(W, H);
  raster.Clear(0, 0, W, H, true, 0x00FF00, true);
  const auto fill = [&](const s_RasterState& state, u32 from, u32 to, float iw, float light) {
    c_Shapes& shapes = raster.Shapes();
    shapes.Use(state);
    const auto corner = [&](u32 x, u32 y) {
      const float right = static_cast<float>(x), down = static_cast<float>(y), lit = light * iw;
      return shapes.Add({right, down, iw, right * iw, down * iw, {lit, lit, lit, 128 * iw}});
    };
    const u32 a = corner(0, from), b = corner(W, from), c = corner(W, to), d = corner(0, to);
    shapes.ScreenTriangle(a, b, c);
    shapes.ScreenTriangle(a, c, d);
  };
  // The leaves lie at distance 1 / 0.5 = 2, the next two bands at 4 and the last at 1, so only the
  // last hides the leaves.
  fill({.picture = &half, .cutout = true}, 0, H, 0.5f, 128);
  raster.NoteFront();
  fill({}, 0, H / 4, 0.25f, 0);
  for (u32 y = H / 4; y < H / 2; y++)
    fill({.zwrite = false, .blend = e_Blend::alpha}, y, y + 1, 0.25f, 0);  // as the many faces of a river do
  fill({}, H / 2, H, 1, 0);
  raster.Finish();
  // Row 20 lies in the solid band (0 to 32), row 50 in the blended strips (33 to 65).
  for (const u32 y : {20u, 50u}) {
    EXPECT_NEAR(raster.Row(y)[50] & 255, 128, 3) << y;
    EXPECT_EQ(raster.Row(y)[50] & 255, raster.Row(y)[50] >> 8 & 255) << "the green before all was painted is gone";
  }
  EXPECT_EQ(raster.Row(H - 20)[50], 0xFF000000);

  raster.Clear(0, 0, W, H, true, 0, true);
  fill({.picture = &half, .cutout = true}, 0, H, 0.5f, 128);
  raster.NoteFront();
  raster.Finish();
  EXPECT_NEAR(raster.Row(50)[50] & 255, 128, 3) << "nothing stands behind them";
}

// A white face on black: how bright a pixel is says how much of it the face covers.
TEST(PaintingTest, SlantedEdgesAreSmoothAndStraightOnesStaySharp) {
  c_Raster raster(W, H);
  raster.Clear(0, 0, W, H, true, 0, true);
  c_Shapes& shapes = raster.Shapes();
  shapes.Use({});
  const auto corner = [&](float x, float y) { return shapes.Add({x, y, 1, 0, 0, {128, 128, 128, 128}}); };
  const u32 top = corner(40, 20), low = corner(40, 100), tip = corner(120, 100);  // half a square ...
  shapes.ScreenTriangle(top, low, tip);
  const u32 flat = corner(0, 110), ramp = corner(200, 110), end = corner(200, 130);  // ... and a gentle slope
  shapes.ScreenTriangle(flat, ramp, end);
  raster.SmoothEdges();
  const auto covered = [&](u32 x, u32 y) { return static_cast<float>(raster.Row(y)[x] & 255) / 255; };
  // The slope runs along x = y + 20, and column 40 is the first inside the straight edge.
  for (u32 y = 30; y < 90; y++) {
    EXPECT_EQ(covered(39, y), 0);
    EXPECT_EQ(covered(40, y), 1);
    EXPECT_NEAR(covered(y + 20, y), 0.5f, 0.3f) << y;  // a pixel that the slope cuts in halves
  }
  EXPECT_EQ(covered(40, 99), 1) << "the corner is whole";
  for (u32 x = 20; x < 180; x++) {
    // The slope falls 20 rows in 200 columns, so column 20 is covered for 20.5 / 10 = 2.05 pixels.
    float sum = 0;
    for (u32 y = 110; y < H; y++) sum += covered(x, y);
    EXPECT_NEAR(sum, (static_cast<float>(x) + 0.5f) / 10, 0.1f) << x;
  }
}

}  // namespace
