/*
 * Draws into a software picture of 160 x 120 and checks both the pixels and the log of what was
 * drawn. The fixture's camera stands at the origin and looks along +y, so depth grows with y and
 * the picture's middle shows what lies straight ahead. Texture tests write files into the data
 * folder first and then load them by name, while releases have to match loads. Inflate is a small
 * reader of its own, so that the PNG writer is not checked with its own code.
 */
#include <cmath>
#include <set>

#include "engine/core/log.h"
#include "engine/files/archive.h"
#include "engine/files/foreign_room.h"
#include "engine/files/images.h"
#include "engine/render/glyphs.h"
#include "engine/render/lighting.h"
#include "engine/render/picture_files.h"
#include "tests/engine/render/render_fixture.h"

namespace {

class DriverTest : public c_RenderTest {};

// Takes one block of fixed codes apart: enough for our own pictures.
std::string Inflate(const u8* in, size_t size) {
  static constexpr u16 LENGTH[] = {3,  4,  5,  6,  7,  8,  9,  10, 11,  13,  15,  17,  19,  23, 27,
                                   31, 35, 43, 51, 59, 67, 83, 99, 115, 131, 163, 195, 227, 258};
  size_t at = 16;  // bits: after the two bytes of the head
  // Plain numbers come lowest bit first. Past the end it gives zeros, and seven zero bits are the
  // end code, so data that is cut short still ends the loop.
  const auto bits = [&](u32 n) {
    u32 v = 0;
    for (u32 i = 0; i < n && at / 8 < size; i++, at++) v |= static_cast<u32>(in[at / 8] >> (at % 8) & 1) << i;
    return v;
  };
  // Huffman codes come highest bit first, the other way round from bits(). before holds the bits
  // already read, so a code can be lengthened by one without going back.
  const auto code = [&](u32 n, u32 before) {
    for (u32 i = 0; i < n; i++) before = before << 1 | bits(1);
    return before;
  };
  std::string out;
  // The lowest bit says that this is the last block, the next two that it uses the fixed codes: 1
  // + (1 << 1) = 3.
  EXPECT_EQ(bits(3), 3u);
  for (;;) {
    // Seven bits below 24 are symbols 256 to 279. Otherwise an eighth bit is read: 0x30 to 0xBF
    // are the bytes 0 to 143 and 0xC0 to 0xC7 the symbols 280 to 287. From 0xC8 on a ninth bit
    // follows, and 0x190 is byte 144.
    u32 symbol = code(7, 0);
    if (symbol < 24) {
      symbol += 256;
    } else {
      symbol = code(1, symbol);
      symbol = symbol < 0xC0 ? symbol - 0x30 : symbol < 0xC8 ? symbol - 0xC0 + 280 : code(1, symbol) - 0x190 + 144;
    }
    if (symbol == 256) return out;
    if (symbol < 256) {
      out += static_cast<char>(symbol);
      continue;
    }
    const u32 i = symbol - 257;
    // The table gives the shortest length of a symbol and extra bits add to it: i = 8 starts at 11
    // and has 8 / 4 - 1 = 1 extra bit, so it covers 11 and 12.
    const u32 length = LENGTH[i] + bits(i < 8 || i == 28 ? 0 : i / 4 - 1);
    const u32 d = code(5, 0);
    const u32 extra = d < 4 ? 0 : d / 2 - 1;
    // From d = 4 on two codes share a number of extra bits: d = 4 starts at (2 << 1) + 1 = 5 and d
    // = 5 at (3 << 1) + 1 = 7, each with one bit more to add.
    const u32 distance = (d < 4 ? d + 1 : ((2 + (d & 1)) << extra) + 1) + bits(extra);
    if (distance > out.size()) return "broken";
    // Copied byte by byte because the source may overlap what is being written: distance 1 and
    // length 5 repeat the last byte five times.
    for (u32 k = 0; k < length; k++) out += out[out.size() - distance];
  }
}

TEST_F(DriverTest, TextsHavePlacesThatCanBeComputed) {
  driver.Text(10, 20, 5, 1, 1, 0xFF00FF00, u"Health 100");
  ASSERT_EQ(driver.Log().size(), 1u);
  const s_DrawRec& rec = driver.Log()[0];
  EXPECT_EQ(rec.text, "Health 100");
  EXPECT_EQ(rec.argb, 0xFF00FF00);
  EXPECT_EQ(rec.right, 10 + driver.TextWidth(5, 1, u"Health 100"));
  EXPECT_EQ(rec.bottom, 20 + driver.FontHeight(5));
  EXPECT_EQ(driver.TextWidth(1, 2, "Điện Biên Phủ"), driver.TextWidth(1, 2, u"Điện Biên Phủ"));
  // 50 / 16 leaves room for three whole letters; a part of a fourth does not count.
  EXPECT_EQ(driver.FitChars(1, 2, 50, u"abcdef"), 3u);  // 16 pixels each
  EXPECT_EQ(driver.FitChars(1, 2, 5000, u"abcdef"), 6u);
  u32 green = 0;
  for (u32 y = 20; y < 38; y++)
    for (u32 x = 10; x < 110; x++) green += driver.Pixel(x, y) == 0xFF00FF00;
  EXPECT_GT(green, 60u);
  EXPECT_TRUE(driver.HasText("lth 1"));
  Clear();
  EXPECT_FALSE(driver.HasText("lth 1"));
}

// Such a file has two bytes for 128 pixels.
TEST_F(DriverTest, AUserMapsPicturesHaveAnEnd) {
  const auto grey = [](u16 side) {
    std::string file = {0, 0, 11, 0, 0, 0, 0, 0, 0, 0, 0, 0};
    for (int i = 0; i < 2; i++) file.append(reinterpret_cast<const char*>(&side), 2);
    file.append({8, 0x20});
    for (u32 pixels = 0; pixels < u32{side} * side; pixels += 128) file.append({-1, 99});
    return file;
  };
  const auto entry = [](const char* name, const std::string& text) {
    return s_BF_PackEntry{name, {text.begin(), text.end()}};
  };
  std::vector<u8> bytes;
  std::string error;
  // The large one has 4100 * 4100 pixels, about 67 MB at four bytes each, out of a file of some
  // 263 KB. The size of the file therefore says nothing about the room it needs.
  ASSERT_TRUE(BF_Pack(
      {entry("g\\large.tga", grey(4100)), entry("g\\usual.tga", grey(512)), entry("g\\one_of_many.tga", grey(1024))},
      &bytes, &error));
  Put(Data("map.jt2m"), {bytes.begin(), bytes.end()});
  ASSERT_EQ(BF_LoadBF("map.jt2m", BF_MOUNT_USER_MAP), BF_DONE);
  EXPECT_FALSE(driver.LoadTexture("g\\large"));
  c_FS_ForeignRoom others;
  // Takes the shared room in pieces of 1 MB until none is given, so that the next picture finds
  // nothing left.
  while (others.Take(1 << 20)) {}
  EXPECT_FALSE(driver.LoadTexture("g\\usual")) << "all that the map has shares one room";
  others.Give();
  EXPECT_TRUE(others.Take(126 << 20) && driver.LoadTexture("g\\one_of_many")) << "it is less sharp";
  EXPECT_TRUE(others.Take(40 << 20)) << "pictures leave something for the rest";
  others.Give();
  // This name was refused above for want of room. The refusal must not be remembered, as the same
  // picture has to load once room is back.
  const I3D_TEX usual = driver.LoadTexture("g\\usual");
  ASSERT_TRUE(usual);
  s_I3D_Lock lock;
  lock.tex = usual;
  const u32* const pixels = static_cast<const u32*>(driver.LockTexture(&lock));
  ASSERT_TRUE(pixels) << "they are read again";
  // The files repeat the grey value 99, which is 0x63 in each of the three colours.
  EXPECT_EQ(*pixels, 0xFF636363);
}

TEST(Glyphs, LettersOfOneAlphabetLookDifferent) {
  constexpr s_GlyphSize SIZE = {14, 22};
  struct s_Range {
    u32 first, last;
  };
  struct s_Alphabet {
    std::vector<s_Range> codes;
    size_t twins;
  };
  // Put into every alphabet as the picture of the box. A letter that is drawn as the same box
  // becomes its twin, and the count of different looks falls short.
  constexpr s_Range A_BOX = {0x5D0, 0x5D0};
  const s_Alphabet ALPHABETS[] = {
      {{{0x20, 0x7E}, {0xA0, 0x17F}, {0x2013, 0x2013}, {0x201E, 0x201E}, {0x2026, 0x2026}, A_BOX},
       4},  // blanks, hyphens, zero and O, two letters with a bar
      {{{'A', 'Z'},
        {'a', 'z'},
        {0xC0, 0xD6},
        {0xD9, 0xF6},
        {0x1A0, 0x1A1},
        {0x1AF, 0x1B0},
        {0x218, 0x21B},
        {0x1EA0, 0x1EF9},
        A_BOX},
       0},
      {{{0x384, 0x38A}, {0x38E, 0x3A1}, {0x3A3, 0x3CE}, A_BOX}, 0},
      {{{0x400, 0x45F}, {0x490, 0x491}, {0x2116, 0x2116}, A_BOX}, 0}};
  c_Glyphs glyphs;
  for (const s_Alphabet& alphabet : ALPHABETS) {
    std::set<std::vector<u8>> looks;
    size_t letters = 0;
    for (const s_Range& range : alphabet.codes)
      for (u32 code = range.first; code <= range.last; code++, letters++) {
        const u8* const cell = glyphs.Get(SIZE, code);
        looks.emplace(cell, cell + SIZE.w * SIZE.h);
      }
    EXPECT_EQ(looks.size(), letters - alphabet.twins) << "from " << alphabet.codes[0].first;
  }
}

TEST_F(DriverTest, PicturesOnTheScreenKeepEveryPixel) {
  constexpr u32 W = 37, H = 21;  // no powers of two
  const I3D_TEX t = driver.CreateRenderTexture(W, H);
  s_I3D_Lock lock;
  lock.tex = t;
  auto* pixels = static_cast<u32*>(driver.LockTexture(&lock));
  ASSERT_EQ(lock.pitch, W * 4);
  // The pitch is exactly W * 4, so one running index reaches all pixels. Alpha is forced to full,
  // which keeps the drawing from mixing in the background.
  for (u32 i = 0; i < W * H; i++) pixels[i] = 0xFF000000 | i * 0x1234567;
  driver.UnlockTexture(t);
  const float l = 50, r = l + W, o = 30, u = o + H;
  const s_I3D_VtxS quad[4] = {
      {l, o, 0, 1, ~0u, 0, 0}, {r, o, 0, 1, ~0u, 1, 0}, {l, u, 0, 1, ~0u, 0, 1}, {r, u, 0, 1, ~0u, 1, 1}};
  for (int filtered : {0, 1}) {
    Clear();
    driver.Switch(filtered);
    driver.Draw(quad, 2, I3D_FMT_SCREEN_TEX | 0x80000000, I3D_TRISTRIP, t, 3);
    u32 wrong = 0;
    for (u32 y = 0; y < H; y++)
      for (u32 x = 0; x < W; x++)
        for (u32 shift = 0; shift < 24; shift += 8) {
          const i32 want = pixels[y * W + x] >> shift & 255, got = driver.Pixel(50 + x, 30 + y) >> shift & 255;
          wrong += std::abs(want - got) > 2;
        }
    EXPECT_EQ(wrong, 0u) << "filtered " << filtered;
    // The pixels just outside the left, right and lower edges must stay black: the quad covers W x
    // H pixels and not one more.
    EXPECT_EQ(driver.Pixel(49, 30), 0xFF000000u);
    EXPECT_EQ(driver.Pixel(50 + W, 30), 0xFF000000u);
    EXPECT_EQ(driver.Pixel(50, 30 + H), 0xFF000000u);
  }
  driver.ReleaseRenderTexture(t);
  EXPECT_EQ(driver.LockTexture(&lock), nullptr);
}

TEST_F(DriverTest, NearerTrianglesCoverFartherOnesWhateverTheOrder) {
  const auto wall = [&](float y, u32 argb) {
    const s_I3D_VtxW v[4] = {{{-50, y, -50}, argb}, {{50, y, -50}, argb}, {{-50, y, 50}, argb}, {{50, y, 50}, argb}};
    driver.Draw(v, 2, I3D_FMT_WORLD, I3D_TRISTRIP, 0, 3);
  };
  wall(5, 0xFFFF0000);
  wall(9, 0xFF00FF00);
  EXPECT_EQ(Middle(), 0xFFFF0000u);
  // Half blue over red leaves 255 * (1 - 128 / 255) = 127 of the red. It must not store its depth
  // either, or the white wall at 4, behind it but before the red one at 5, would be lost.
  wall(3, 0x800000FF);  // mixes, and what is behind it may still be drawn over
  EXPECT_NEAR(Middle() >> 16 & 255, 127, 2);
  wall(4, 0xFFFFFFFF);
  EXPECT_EQ(Middle(), 0xFFFFFFFFu);
}

TEST_F(DriverTest, AWallHidesWhatLiesWhollyBehindIt) {
  const u32 c = 0xFF808080;
  const s_I3D_VtxW wall[4] = {{{-4, 8, -4}, c}, {{4, 8, -4}, c}, {{-4, 8, 4}, c}, {{4, 8, 4}, c}};
  driver.Draw(wall, 2, I3D_FMT_WORLD, I3D_TRISTRIP, 0, 3);
  // Hides answers from what is noted here, so the wall has to be drawn before this call and the
  // questions come after it.
  driver.NoteFront();
  for (const s_sphere& ball : {s_sphere{{0, 12, 0}, 2}, {{4, 12, 0}, 1}, {{0, 12, -2}, 1}, {{0, 60, 0}, 15}})
    EXPECT_TRUE(driver.Hides(ball)) << ball.center.x << " " << ball.center.y;
  // At y = 12 the wall's shadow reaches 12 * 4 / 8 = 6 to each side. The first ball ends at 7 and
  // peeks out, the third reaches forward to y = 7, before the wall, and a place that is no number
  // must never count as hidden.
  for (const s_sphere& ball : {s_sphere{{5, 12, 0}, 2},
                               {{0, 12, 6}, 2},
                               {{0, 9, 0}, 2},
                               {{0, 5, 0}, 1},
                               {{0, 0, 0}, 1},
                               {{-50, 60, 0}, 5},
                               {{0, NAN, 0}, 1}})
    EXPECT_FALSE(driver.Hides(ball)) << ball.center.x << " " << ball.center.y;
}

// A floor that begins behind the camera is cut, not turned inside out.
TEST_F(DriverTest, FloorsRunThroughTheCamera) {
  const u32 c = 0xFF808080;
  const s_I3D_VtxW v[3] = {{{-500, -300, -1.5f}, c}, {{500, -300, -1.5f}, c}, {{0, 500, -1.5f}, c}};
  driver.Draw(v, 1, I3D_FMT_WORLD, I3D_TRIS, 0, 3);
  // The horizon is at row 60 and a slope of 1 makes 80 pixels. Row 70 therefore shows the floor at
  // 1.5 * 80 / 10 = 12 m, and row 50 lies above the horizon where no floor can be.
  EXPECT_EQ(driver.Pixel(80, 119), 0xFF808080u);
  EXPECT_EQ(driver.Pixel(80, 70), 0xFF808080u);
  EXPECT_EQ(driver.Pixel(80, 50), 0xFF000000u);
  const s_I3D_VtxW wild[3] = {{{NAN, 5, 0}, c}, {{INFINITY, 5, 0}, c}, {{1e30f, 1e30f, -1e30f}, c}};
  driver.Draw(wild, 1, I3D_FMT_WORLD, I3D_TRIS, 0, 3);
  EXPECT_EQ(driver.Pixel(80, 50), 0xFF000000u);
}

TEST_F(DriverTest, PointsProjectWhereTheyAreDrawn) {
  float x, y;
  // From the middle (80, 60) this is 80 * 4 / 8 = 40 pixels to the right and 80 * 2 / 8 = 20 up,
  // as rows count downwards.
  ASSERT_TRUE(driver.ProjectPoint({4, 8, 2}, &x, &y));  // 90 degrees wide: half the width lies at 45 degrees
  EXPECT_FLOAT_EQ(x, 120);
  EXPECT_FLOAT_EQ(y, 40);
  EXPECT_FALSE(driver.ProjectPoint({0, -1, 0}, &x, &y));
}

TEST_F(DriverTest, ClearingDepthAloneStillHidesTheLastFrame) {
  COM_REN_SetBackgroudFogColor(0xFF123456);
  driver.Clear(0, 0, 160, 120, I3D_CLEAR_DEPTH, 0, 1);
  EXPECT_EQ(Middle(), 0xFF123456u);
}

TEST_F(DriverTest, WithoutPixelsTheLogStays) {
  driver.SetRaster(0);
  driver.Text(0, 0, 1, 1, 1, ~0u, "still here");
  const s_I3D_VtxSC line[2] = {{0, 0, 0, 1, ~0u}, {160, 120, 0, 1, ~0u}};
  driver.Draw(line, 1, I3D_FMT_SCREEN, I3D_LINES, 0, 3);
  EXPECT_EQ(driver.Log().size(), 2u);
  EXPECT_EQ(driver.Log()[1].right, 160);
  EXPECT_EQ(Middle(), 0xFF000000u);
}

TEST_F(DriverTest, TexturesAreFoundByPathThenInTheLevelThenBelowG) {
  Put(Data("g/tex/wall.tga"), Tga(4, 4, 0xFF0000FF));
  Put(Data("levels/hut/tex/Wall.tga"), Tga(8, 2, 0xFFFF0000));
  EXPECT_STREQ(driver.FindTextureFile("wall"), "g\\tex\\wall.tga");
  driver.SetLevelFolder("levels\\hut");
  EXPECT_STREQ(driver.FindTextureFile("WALL.dds"), "levels\\hut\\tex\\wall.tga");
  EXPECT_STREQ(driver.FindTextureFile("g/tex/wall.psd"), "g\\tex\\wall.tga");

  const I3D_TEX t = driver.LoadTexture("wall");
  u32 w = 0, h = 0;
  driver.TextureSize(t, &w, &h);
  // Width and height in one number: 802 is 8 x 2, the level's picture, where the one below g would
  // give 404.
  EXPECT_EQ(w * 100 + h, 802u);
  // The same picture under another spelling gives the same handle and counts as a second holder,
  // so it takes two releases to free it.
  EXPECT_EQ(driver.LoadTexture("Wall.tga"), t);
  driver.ReleaseTexture(t);
  driver.TextureSize(t, &w, &h);
  EXPECT_EQ(w, 8u);  // the second load still holds it
  driver.ReleaseTexture(t);
  driver.TextureSize(t, &w, &h);
  EXPECT_EQ(w * 100 + h, 101u);  // callers divide by it
  EXPECT_EQ(driver.LoadTexture("g\\tex\\missing"), 0u);
}

TEST_F(DriverTest, ABrokenTextureIsToldOnceAndGivesNone) {
  Put(Data("g/tex/broken.tga"), Tga(200, 200, 0).substr(0, 300));
  LOG_F_GetLogText(1);
  EXPECT_EQ(driver.LoadTexture("broken"), 0u);
  // The second try must fail as well, but without another line in the log; a texture asked for in
  // each frame would otherwise fill it.
  EXPECT_EQ(driver.LoadTexture("broken"), 0u);
  const std::string log = LOG_F_GetLogText(0);
  size_t told = 0;
  for (size_t at = log.find("broken.tga"); at != std::string::npos; at = log.find("broken.tga", at + 1)) told++;
  EXPECT_EQ(told, 1u) << log;
}

TEST_F(DriverTest, ScreenshotsHoldThePicture) {
  const u32 c = 0xFFC08040;
  const s_I3D_VtxSC bar[4] = {{0, 0, 0, 1, c}, {160, 0, 0, 1, c}, {0, 30, 0, 1, c}, {160, 30, 0, 1, c}};
  driver.Draw(bar, 2, I3D_FMT_SCREEN, I3D_TRISTRIP, 0, 3);
  ASSERT_TRUE(driver.SaveScreenshot("shots\\a.bmp"));
  std::vector<u32> pixels;
  u32 w, h;
  ASSERT_TRUE(IMG_LoadARGB("shots\\a.bmp", &pixels, &w, &h));
  ASSERT_EQ(w * 1000 + h, 160120u);
  for (u32 i = 0; i < w * h; i++) ASSERT_EQ(pixels[i] | 0xFF000000, driver.Pixel(i % w, i / w)) << i;

  u8 small[4 * 4 * 3];
  // Each of the 4 x 4 cells stands for 40 x 30 pixels. The bar is 30 rows high and fills exactly
  // the first row of cells, so the second row, from byte 12 on, is black.
  driver.GrabPicture(4, 4, small);  // blue first: menus copy it as it is
  EXPECT_EQ(small[0] * 65536 + small[1] * 256 + small[2], 0x4080C0);
  EXPECT_EQ(small[4 * 3], 0);
  EXPECT_FALSE(driver.SaveScreenshot("..\\..\\outside.bmp"));
}

TEST_F(DriverTest, PngRowsComeBack) {
  std::vector<u32> pixels(97 * 50);
  // The left 40 columns are flat and the rest is noise, so the packer has to handle long repeats
  // as well as bytes that hardly ever repeat.
  for (u32 i = 0; i < pixels.size(); i++) pixels[i] = i % 97 < 40 ? 0x204060 : i * i * 2654435761u & 0xFFFFFF;
  const std::vector<u8> png = PIC_EncodePng(pixels.data(), 97, 50);
  // The signature takes 8 bytes and the header chunk 25. After the 4 bytes of the next length the
  // name stands at 37, and its data begins at 41.
  ASSERT_EQ(memcmp(png.data() + 12 + 25, "IDAT", 4), 0);
  const std::string rows = Inflate(png.data() + 12 + 29, png.size() - 41);
  ASSERT_EQ(rows.size(), 50u * (97 * 3 + 1));
  for (u32 y = 0; y < 50; y++) {
    u8 rgb[3] = {};
    for (u32 x = 0; x < 97; x++) {
      // Rows hold the difference from the pixel to the left, so the sum, wrapped to a byte, gives
      // the colour back. It starts from 0 in each row, and the + 1 skips the byte that names the
      // row's filter.
      for (u32 k = 0; k < 3; k++) rgb[k] = static_cast<u8>(rgb[k] + rows[y * 292 + 1 + x * 3 + k]);
      ASSERT_EQ(u32{rgb[0]} << 16 | u32{rgb[1]} << 8 | rgb[2], pixels[y * 97 + x]) << x << " " << y;
    }
  }
}

}  // namespace
