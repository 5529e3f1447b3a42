/*
 * Holds the base layer to fixed answers: formatting and number parsing, bytes written and read
 * back, hashes, the random sequence, the clock and guarded float arithmetic. The tests share no
 * variables, but the random seed and the clock's manual mode outlive a test. The random test
 * therefore seeds first, and the clock test switches the mode back at its end.
 */
#include <gtest/gtest.h>

#include <cfloat>
#include <limits>

#include "base/bytes.h"
#include "base/clock.h"
#include "base/format.h"
#include "base/hash.h"
#include "base/numbers.h"
#include "base/random.h"

namespace {

// An argument of the wrong kind prints as ?, a missing one as nothing. With 5, "text", 1, "end"
// for "%s %d %n%s" the first two mismatch, %n uses up the 1 and prints nothing, and the last %s
// still gets "end".
TEST(Format, PrintsLikeTheCLibraryButNeverTrustsTheFormat) {
  const struct {
    std::string got;
    const char* wanted;
  } cases[] = {
      {FMT_Text("%d|%5d|%-5d|%05d|%+d", -1, 42, 42, 42, 42), "-1|   42|42   |00042|+42"},
      {FMT_Text("%u %x %X %#x", 7u, 255, 255, 255), "7 ff FF 0xff"},
      {FMT_Text("%x", -1), "ffffffff"},
      {FMT_Text("%.2f %g %*.*f", 1.005f, 0.5, 7, 1, 2.25), "1.00 0.5     2.2"},
      {FMT_Text("%s %S %.2s|%6s|%-6s|", "a", u"b\u20ac", "cdef", "x", "x"), "a b\x80 cd|     x|x     |"},
      {FMT_Text("%s", static_cast<const char*>(nullptr)), "(null)"},
      {FMT_Text("%s %d %n%s", 5, "text", 1, "end"), "? ? end"},
      {FMT_Text("%s %s", "one"), "one "},
      {FMT_Text("%s%\\%s 100%% %k %", "a", "b"), "a\\b 100% k "},
      {FMT_Text("%lld %I64d %hd", i64{1} << 40, i64{5}, 3), "1099511627776 5 3"},
      {FMT_Text("%d %u %.1f %s", s_FMT_Arg::Raw32(0xFFFFFFFF), s_FMT_Arg::Raw32(0xFFFFFFFF),
                s_FMT_Arg::Raw32(0x3FC00000), s_FMT_Arg::Raw32(64)),
       "-1 4294967295 1.5 ?"},
  };
  for (auto& c : cases) EXPECT_EQ(c.got, c.wanted);
  // Width and precision are capped: DBL_MAX alone has 309 digits before the point, so fewer than
  // 190 decimals may follow.
  EXPECT_EQ(FMT_Text("%99999999d", 1).size(), 1000u);
  EXPECT_LT(FMT_Text("%.99999999f", DBL_MAX).size(), 500u);
}

TEST(Format, CutsToTheBuffer) {
  char text[6];
  // The result counts what was stored, not the 16 characters wanted: five and the closing zero
  // fill the buffer.
  EXPECT_EQ(FMT_8(text, sizeof text, "%s", "longer than that"), 5);
  EXPECT_STREQ(text, "longe");
  char16_t wide[8];
  FMT_16(wide, 8, u"%d %s", 12, "\x80");
  EXPECT_EQ(std::u16string(wide), u"12 \u20ac");
}

TEST(Format, ReadsOnlyDecimalNumbers) {
  // `whole` tells whether the entire text was a number, `number` what is stored even if not: "1-2"
  // fails yet stores 1. Too large a value fails with 0, too small a one succeeds with 0.
  const struct {
    const char* text;
    int whole;
    float number;
  } cases[] = {{"1.5", 1, 1.5f}, {" -2e2 ", 1, -200}, {".5", 1, 0.5f}, {"+3", 1, 3},
               {"7 men", 0, 7},  {"nan", 0, 0},       {"-inf", 0, 0},  {"0x1F", 0, 0},
               {"", 0, 0},       {"1e-99", 1, 0},     {"1e99", 0, 0},  {"1e999", 0, 0},
               {"1e-999", 1, 0}, {"-", 0, 0},         {"1-2", 0, 1},   {nullptr, 0, 0}};
  for (auto& c : cases) {
    float v = 9;
    EXPECT_EQ(FMT_ReadFloat(c.text, &v), c.whole) << (c.text ? c.text : "null");
    EXPECT_EQ(v, c.number) << (c.text ? c.text : "null");
  }
  i32 i;
  EXPECT_TRUE(FMT_ReadInt("99999999999999999999999", &i));
  EXPECT_EQ(i, INT32_MAX);
  EXPECT_TRUE(FMT_ReadInt("-2147483649", &i));
  EXPECT_EQ(i, INT32_MIN);
  EXPECT_FALSE(FMT_ReadInt("12.5", &i));
  EXPECT_EQ(i, 12);
}

TEST(Bytes, WhatIsWrittenReadsBackAndTheEndIsSafe) {
  s_ByteWriter w;
  w.U16(0x1234);
  w.Vec3({1, 2, 3});
  w.TextZ("zero");
  w.Text("field", 8);
  w.U32(1000);
  s_ByteReader r(w.bytes);
  EXPECT_EQ(r.U16(), 0x1234);
  EXPECT_EQ(r.Vec3(), c_Vector3(1, 2, 3));
  EXPECT_EQ(r.TextZ(), "zero");
  std::string field;
  r.Text(field, 8);
  EXPECT_EQ(field, "field");
  EXPECT_FALSE(r.failed);
  // 1000 entries of 4 bytes need 4000 and none are left, so the count becomes 0. Later reads give
  // zeros too.
  EXPECT_EQ(r.Count(4), 0u) << "1000 entries cannot follow";
  EXPECT_TRUE(r.failed);
  EXPECT_EQ(r.U64(), 0u);
  s_ByteReader endless("abc", 3);
  EXPECT_EQ(endless.TextZ(), "");
  EXPECT_TRUE(endless.failed);
}

TEST(Hash, KnownAnswers) {
  const auto hex = [](const auto& bytes) {
    std::string s;
    for (u8 b : bytes) s += FMT_Text("%02x", b);
    return s;
  };
  EXPECT_EQ(COM_HashString("foobar"), 0x85944171f73967e8u);
  EXPECT_EQ(hex(Sha256("abc", 3)), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
  const std::string long_text(1000, 'a');
  c_Sha256 parts;
  // 70 bytes are one 64-byte block and 6 over, which must be carried into the second Add.
  parts.Add(long_text.data(), 70);
  parts.Add(long_text.data(), 930);
  EXPECT_EQ(parts.Finish(), Sha256(long_text.data(), 1000));
  EXPECT_EQ(hex(Md5("message digest", 14)), "f96b697d7cb7938d525a2f31aaf161d0");
  std::array<u8, 16> key;
  u8 text[15];
  for (u8 i = 0; i < 16; i++) key[i] = i;
  for (u8 i = 0; i < 15; i++) text[i] = i;
  EXPECT_EQ(SipHash(text, 15, key), 0xa129ca6149be45e5u);
}

TEST(Random, DrawsTheKnownSequence) {
  crt_srand(1);
  const int wanted[] = {41, 18467, 6334, 26500, 19169};
  for (int w : wanted) EXPECT_EQ(crt_rand(), w);
}

TEST(Clock, MovesByHandAndNeverBack) {
  const u64 before = clk::Now();
  clk::Manual(true);
  const u64 a = clk::Now();
  clk::Advance(1000000000);
  const u64 b = clk::Now();
  EXPECT_GE(a, before);
  EXPECT_EQ(b - a, 1000010000u);
  clk::Manual(false);
  // The manual clock has run a second ahead of real time; switching back must not fall behind b.
  EXPECT_GE(clk::Now(), b);
}

TEST(Numbers, WhatIsNoNumberIsCaught) {
  const float nan = std::numeric_limits<float>::quiet_NaN();
  EXPECT_EQ(Ratio(1, 0, 7), 7);
  EXPECT_EQ(Ratio(FLT_MAX, 1e-9f, 7), 7);
  EXPECT_EQ(Wrap(-0.5f, 2), 1.5f);
  EXPECT_EQ(Wrap(nan, 2), 0);
  EXPECT_EQ(Wrap(1, 0), 0);
  // In float, 2 - 1e-9 rounds to 2, which is the length itself.
  EXPECT_EQ(Wrap(-1e-9f, 2), 0) << "must stay below the length";
}

}  // namespace
