/*
 * Packs values, texts and whole message records into bits, reads them back and compares the two.
 * The first tests cover the bit stream on its own, which the later ones build on: its end, its
 * floats and its texts. After them the list of messages is expanded so that the record type of
 * each handler goes through the same check with random bits. The last tests take single cases: the
 * longest permitted list, a map's name with accents, and a join request that is cut off at each
 * possible length.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <random>

#include "game/level/ladders.h"
#include "game/level/physics/doors.h"
#include "game/level/physics/tesmor.h"
#include "game/net/core/network_game.h"
#include "game/net/core/player_hash.h"
#include "game/net/records/all.h"
#include "game/net/rules/map_info.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/rules.h"
#include "game/net/rules/voting.h"
#include "game/players/classes.h"

// 3 + 64 + 5 bits fill the 9 bytes exactly, and the 64 bits in the middle do not start at a byte's
// edge. One more bit must set failed.
TEST(BitStream, KeepsValuesAtAnyPlaceAndStopsAtItsEnd) {
  u8 bytes[9] = {};
  s_GNT_BitStream out(bytes, sizeof bytes);
  const u64 id = 0x123456789ABCDEF0;
  EXPECT_EQ(out.WriteBits(5, 3), 1u);
  out.WriteData(&id, 64);
  // Only the lowest five bits are taken, so 31 comes back.
  out.WriteBits(0xFFFFFFFF, 5);
  EXPECT_EQ(out.GetByteLength(), 9u);
  EXPECT_FALSE(out.failed);
  out.WriteBits(1, 1);
  EXPECT_TRUE(out.failed);

  s_GNT_BitStream in(static_cast<const void*>(bytes), sizeof bytes);
  u64 read = 0;
  EXPECT_EQ(in.ReadBits(3), 5u);
  in.ReadData(&read, 64);
  EXPECT_EQ(read, id);
  EXPECT_EQ(in.ReadBits(5), 31u);
  EXPECT_FALSE(in.failed);
  // Reading beyond the end gives 0 rather than whatever lies behind the buffer.
  EXPECT_EQ(in.ReadBits(8), 0u);
  EXPECT_TRUE(in.failed);
}

TEST(BitStream, PacksFloatsWithinTheirPrecision) {
  for (const float value : {0.f, 1.f, -1.f, 0.00004f, 131071.f, -3.1415927f, 1e-9f}) {
    u8 bytes[4] = {};
    s_GNT_BitStream out(bytes, sizeof bytes);
    out.WritePackedFloat(value);
    EXPECT_EQ(out.position, GNT_PACKED_FLOAT_BITS);
    s_GNT_BitStream in(static_cast<const void*>(bytes), sizeof bytes);
    const float read = in.ReadPackedFloat();
    // The first part of the tolerance grows with the value, about 2.6 at 131071. The second is for
    // values near zero: 1e-9 may well come back as 0.
    EXPECT_NEAR(read, value, std::fabs(value) * 0.00002f + 0.00004f);
  }
  // The exact patterns are fixed here, since another rounding could pass the test above and still
  // give other bits. Both zeros share 35, while 1 and -1 differ in the lowest bit only, 62 and 63.
  for (const auto& [value, pattern] : {std::pair{0.f, 35u}, {-0.f, 35u}, {1.f, 62u}, {-1.f, 63u}, {100.f, 2359306u}}) {
    u32 packed = 0;
    GNT_BITS_PackFloat(value, 5, 16, &packed);
    EXPECT_EQ(packed, pattern) << value;
  }
}

TEST(BitStream, TextsThatAreTooLongAreCutAndSkipped) {
  u8 bytes[64] = {};
  s_GNT_BitStream out(bytes, sizeof bytes);
  out.WriteString("M\xCD\x8A\x41, a long name");  // two letters that would be one in UTF-8
  out.WriteBits(9, 4);
  s_GNT_BitStream in(static_cast<const void*>(bytes), sizeof bytes);
  // Room for four letters and the closing zero. The 9 behind the text is found only if the reader
  // also passes over the letters that it could not keep.
  char text[5];
  in.ReadString(text, sizeof text);
  EXPECT_STREQ(text, "MISA");
  EXPECT_EQ(in.ReadBits(4), 9u);

  memset(bytes, 0xFF, sizeof bytes);  // no end
  s_GNT_BitStream endless(static_cast<const void*>(bytes), sizeof bytes);
  endless.ReadString(text, sizeof text);
  EXPECT_TRUE(endless.failed);
  EXPECT_EQ(text[4], 0);
}

namespace {

// A record as it arrives with arbitrary bits must leave as the same bits, and no cut-off form of it may pass.
template <class T>
void CheckRecord(const char* name) {
  // A fixed seed, so a failure comes back in the next run.
  std::mt19937 random(1);
  u32 whole = 0;
  // Large records, and those that own memory, get fewer rounds.
  const int rounds = sizeof(T) < 2048 && std::is_trivially_copyable_v<T> ? 300 : 45;
  for (int round = 0; round < rounds; round++) {
    u8 sent[2048], again[2048] = {};
    // The rounds take turns: any bytes, then bytes below 64, then mostly zeros with a few values
    // up to 3.
    const bool sparse = round % 3 == 2;  // so that lists are short
    for (u8& b : sent)
      b = sparse && random() % 4 ? 0 : static_cast<u8>(random() & (sparse ? 3 : round % 3 ? 0x3F : 0xFF));
    s_GNT_BitStream in(static_cast<const void*>(sent), sizeof sent), out(again, sizeof again);
    T record;
    if (!GNT_Read(&in, &record)) continue;  // what no machine sends
    whole++;
    GNT_Write(&out, record);
    ASSERT_LE(out.position, in.position) << name;  // less where a text was too long
    // The arbitrary bits may hold more than a record keeps, such as the end of a long text. So
    // what was written is read and written once more, and these two outputs have to be equal.
    s_GNT_BitStream second(static_cast<const void*>(again), sizeof again);
    T same;
    ASSERT_TRUE(GNT_Read(&second, &same)) << name;
    u8 third[2048] = {};
    s_GNT_BitStream out_again(third, sizeof third);
    GNT_Write(&out_again, same);
    ASSERT_EQ(memcmp(again, third, sizeof third), 0) << name;
    // The steps grow, 1, 2, 4, 7, 11 bytes and so on, which tries the short cuts closely without
    // taking every length of a large record.
    for (u32 missing = 1; missing <= out.GetByteLength(); missing += 1 + missing / 2) {
      const u32 cut = out.GetByteLength() - missing;
      s_GNT_BitStream part(static_cast<const void*>(again), cut);
      T rest;
      ASSERT_FALSE(GNT_Read(&part, &rest)) << name << " cut to " << cut;
    }
  }
  constexpr bool by_chance = !std::is_same_v<T, s_MSG_Announced>;  // has a length that must fit its content
  EXPECT_TRUE(whole || !by_chance) << name;
}

// The record's type is deduced from the handler's parameter, so a new message is checked as soon
// as it is in the list. The second form takes handlers that get a number before the record.
template <class C, class R, class T>
void Check(R (C::*)(const T&), const char* name) {
  CheckRecord<T>(name);
}
template <class C, class R, class T>
void Check(R (C::*)(u32, const T&), const char* name) {
  CheckRecord<T>(name);
}

}  // namespace

TEST(Messages, RecordsAreReadAsTheyAreWritten) {
#define SRV_MSG(number, name, delivery, replay, handler) Check(&handler, "SRV_" #name);
#define CLN_MSG(number, name, delivery, player, rule, handler) Check(&handler, "CLN_" #name);
#include "game/core/messages/messages.def"
#undef SRV_MSG
#undef CLN_MSG
}

// A small message of a hostile server would cost its clients a lot of memory.
TEST(Messages, NoListOfObjectsIsLongerThanThoseOfAServer) {
  // A list of exactly MOST entries must pass, and one entry more must be refused.
  for (const size_t more : {0, 1}) {
    s_MSG_Objects list{std::vector<s_GNT_TesmorObjEntry>(s_MSG_Objects::MOST + more, {.id = 1})}, read;
    s_GNT_BitStream message = GNT_Pack(SRV_TESMORLIST, list);
    s_GNT_BitStream in(message.buffer, message.GetByteLength());
    // The message's type comes first and is no part of the record.
    in.ReadBits(8);
    EXPECT_EQ(GNT_Read(&in, &read), more == 0);
  }
}

TEST(Messages, AMapsNameArrivesWithItsAccents) {
  // Besides the accents, the percent sign and the question mark in the mode and the highest
  // positive 32-bit number have to survive the way through a line of text.
  const s_GM_MP_PlayedMap told{"h\xFCgel.ini", 0x7FFFFFFF, "100%ig?", "h\xFCgel"};
  const std::string line = told.Write();
  EXPECT_TRUE(std::ranges::none_of(line, [](char c) { return c & 0x80; })) << line;
  const s_GM_MP_PlayedMap heard = s_GM_MP_PlayedMap::Read(line);
  EXPECT_EQ(std::tie(heard.file, heard.scene, heard.mode, heard.name),
            std::tie(told.file, told.scene, told.mode, told.name));
}

TEST(Messages, JoinRequestsAreReadWholeOrNotAtAll) {
  s_GNT_JoinRequest request;
  FMT_8(request.name, sizeof request.name, "Some Player");
  request.head[0] = 3;
  request.head[1] = 7;
  GNT_ScrambleText("secret", request.password);
  EXPECT_STRNE(request.password, "secret");
  u8 bytes[200];
  s_GNT_BitStream out(bytes, sizeof bytes);
  request.Write(&out);
  const u32 length = out.GetByteLength();

  s_GNT_JoinRequest read;
  ASSERT_TRUE(read.Read(bytes, length, GNT_GAME_VERSION));
  EXPECT_STREQ(read.name, request.name);
  EXPECT_EQ(read.head[1], 7u);
  char password[GNT_PASSWORD_SIZE];
  // Scrambling a second time gives the plain text back, so the same function serves both
  // directions.
  GNT_ScrambleText(read.password, password);
  EXPECT_STREQ(password, "secret");
  EXPECT_FALSE(read.Read(bytes, length, GNT_GAME_VERSION + 1));
  // A cut request may still be read far enough to tell that it is from another build. What must
  // not happen is that it is read and counts as one of the same build.
  for (u32 cut = 0; cut < length; cut++)
    EXPECT_FALSE(read.Read(bytes, cut, GNT_GAME_VERSION) && read.same_build) << cut;
}
