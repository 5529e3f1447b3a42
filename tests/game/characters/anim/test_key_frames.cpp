/*
 * Builds animation files in memory, loads them through the game's file system and compares what
 * comes out with values worked out by hand. Tracks of the new format are asked by tick, those of
 * the old one by seconds. The last test damages single words of a good track and expects the
 * loader to drop that track and keep its neighbour.
 */
#include "game/characters/anim/manm.h"
#include "tests/game/characters/anim/key_frame_files.h"
#include "tests/temporary_game.h"

namespace {

// A key with handles that moves along x only.
s_Key Hybrid(i32 tick, u32 in_type, u32 out_type, float x, float in, float out, float length) {
  // Both types share one word of bits, which travels as a float because a key in these tests holds
  // floats only.
  const float flags = std::bit_cast<float>(in_type << HYBRID_IN_TYPE | out_type << HYBRID_OUT_TYPE);
  // After the flags come five triples: the position, the handle in, the handle out and the two
  // lengths. Only x is used in each.
  return {tick, {flags, x, 0, 0, in, 0, 0, out, 0, 0, length, 0, 0, length, 0, 0}};
}

class KeyFrames : public c_TemporaryGame {
 protected:
  // The counter gives each load a file of its own, so no load reads the bytes of an earlier one.
  c_MANM_Animation Load(const std::string& bytes) {
    const std::string name = std::to_string(files++) + ".manm";
    Put(Data(name), bytes);
    FS_Init(Data("").c_str(), Written("").c_str());
    return c_MANM_Animation(name.c_str());
  }
  int files = 0;
};

TEST_F(KeyFrames, PositionsFollowTheirKindOfKeys) {
  // The last two of the five values after the position are the eases.
  const auto tcb = [](i32 tick, float x, float ease = 0) { return s_Key{tick, {x, 0, 0, 0, 0, 0, ease, ease}}; };
  // Flat handles give 32 * (3 * 0.25² - 2 * 0.25³) = 5 at a quarter of the way. Eases of 0.6 and
  // 0.6 exceed one together and count as 0.5 each, so a quarter of the way gives 2 * 0.25² =
  // 0.125, and 0.125 * 8 = 1.
  const struct {
    const char* what;
    u32 kind;
    std::vector<s_Key> keys;
    i32 tick;
    float x;
  } cases[] = {
      {"straight", MANM_POS_LINEAR, {{100, {1, 0, 0}}, {300, {5, 0, 0}}}, 150, 2},
      {"before the first key", MANM_POS_LINEAR, {{100, {1, 0, 0}}, {300, {5, 0, 0}}}, -7, 1},
      {"after the last key", MANM_POS_LINEAR, {{100, {1, 0, 0}}, {300, {5, 0, 0}}}, 5000, 5},
      {"the later of two at one tick", MANM_POS_LINEAR, {{100, {1, 0, 0}}, {100, {5, 0, 0}}}, 100, 5},
      {"uneven keys keep an even speed", MANM_POS_TCB, {tcb(0, 0), tcb(100, 1), tcb(400, 4)}, 250, 2.5f},
      {"eases above one are shared", MANM_POS_TCB, {tcb(0, 0, 0.6f), tcb(400, 8, 0.6f)}, 100, 1},
      {"three keys at one tick", MANM_POS_TCB, {tcb(9, 3), tcb(9, 3), tcb(9, 3)}, 9, 3},
      {"step", MANM_POS_HYBRID, {Hybrid(0, 0, 2, 1, 0, 0, 0), Hybrid(400, 0, 0, 9, 0, 0, 0)}, 399, 1},
      {"flat handles", MANM_POS_HYBRID, {Hybrid(0, 0, 0, 0, 0, 0, 0), Hybrid(400, 0, 0, 32, 0, 0, 0)}, 100, 5},
      {"default length", MANM_POS_HYBRID, {Hybrid(0, 6, 6, 0, 0, 0, 0), Hybrid(400, 6, 6, 32, 0, 0, 0)}, 100, 5},
      {"handles of any length along a line",
       MANM_POS_HYBRID,
       {Hybrid(0, 5, 5, 0, 0, 0.01f, 0.6f), Hybrid(400, 5, 5, 4, -0.01f, 0, 0.1f)},
       100,
       1},
  };
  for (const auto& c : cases) {
    c_Vector3 position;
    EXPECT_EQ(Load(Head(2, 1) + Track("a", 0, c.kind, c.keys)).GetPos(0, c.tick, &position), 1) << c.what;
    EXPECT_NEAR(position.x, c.x, 1e-3) << c.what;
  }
}

TEST_F(KeyFrames, EveryKindOfRotationTurnsTheSameWay) {
  const float r = std::sqrt(0.5f);
  // The axis has length 2 on purpose of the case: the turn must depend on the angle alone. With 3
  // * PI the middle lies at 1.5 * PI, which the short way between the two end positions need not
  // give.
  const auto turn = [](i32 tick, float angle) { return s_Key{tick, {angle, 0, 0, 2, 0, 0, 0, 0, 0}}; };
  const struct {
    u32 kind;
    std::vector<s_Key> keys;
    float heading;  // half way
  } cases[] = {
      {MANM_ROT_SLERP, {{0, {0, 0, 0, 1}}, {400, {0, 0, r, r}}}, PI / 4},
      {MANM_ROT_HYBRID, {{0, {0, 0, 0, 0, 1}}, {400, {0, 0, 0, r, r}}}, PI / 4},
      {MANM_ROT_BASIS, {{0, {0, 1, 0, 0, 0, 1}}, {400, {1, 0, 0, 0, 0, 1}}}, PI / 4},
      {MANM_ROT_TCB, {turn(0, 0), turn(400, PI / 2)}, PI / 4},
      {MANM_ROT_TCB, {turn(0, 0), turn(400, -PI / 2)}, -PI / 4},
      {MANM_ROT_TCB, {turn(0, 0), turn(400, 3 * PI)}, 1.5f * PI},
  };
  for (const auto& c : cases) {
    c_Matrix m;
    ASSERT_EQ(Load(Head(2, 1) + Track("a", 1, c.kind, c.keys)).GetMatrix(0, 200, &m, nullptr, MANM_MATRIX_ALL), 1);
    EXPECT_TRUE(GAM_VEC_IsNear(m.Row(1), {std::sin(c.heading), std::cos(c.heading), 0}, 1e-3f)) << &c - cases;
  }
}

TEST_F(KeyFrames, OldFilesCountFrames) {
  s_ByteWriter out;
  // The size counts 32 bytes of head, 2 of name and two keys of 20 bytes each.
  for (const u32 word : {1, 32 + 2 + 40, 2, 0, 0, 0, 10, 20}) out.U32(word);
  out.TextZ("a");
  out.U32(0);
  out.I32(0);
  out.Vec3({0, 0, 0});
  out.U32(0);
  out.I32(10);
  out.Vec3({0, 8, 0});
  c_MANM_Animation animation = Load(Head(1, 1) + std::string(out.bytes.begin(), out.bytes.end()));
  c_Matrix m;
  float fov = 0;
  ASSERT_TRUE(animation.SetMatrixAtTime(0, 0.25f, &m, &fov, MANM_MATRIX_ALL));
  EXPECT_FLOAT_EQ(m.Row(3).y, 4);
  EXPECT_FLOAT_EQ(fov, PI / 10);
  // Ten frames of 160 ticks and the last tick itself make 1601 ticks, at 20 * 160 = 3200 a second.
  EXPECT_FLOAT_EQ(animation.GetLength(0), 1601.0f / 3200);
}

TEST_F(KeyFrames, BrokenTracksAreLeftOut) {
  const std::string good = Track("good", 0, MANM_POS_LINEAR, {{0, {1, 2, 3}}});
  // Offsets count from the start of the track: its size stands at 4, the number of keys in its
  // first group at 8.
  const auto changed = [&](size_t at, u32 word) {
    return std::string(good).replace(at, 4, reinterpret_cast<const char*>(&word), 4);
  };
  // A count of 0x10000001 keys of 16 bytes wraps to 16 in 32 bits, just the size of one key, so a
  // check by a 32-bit product would let it pass. The cut at 60 bytes falls inside the only key.
  const std::string files_with_one_good_track[] = {
      Head(2, 0xFFFFFFFF) + good,
      Head(2, 0xFFFFFFFF) + good + changed(4, 0),
      Head(2, 2) + good + good.substr(0, 60),
      Head(2, 2) + changed(8, 0x10000001) + good,
      Head(2, 2) + Track("a", 0, MANM_POS_LINEAR, {{0, {NAN, 0, 0}}}) + good,
      Head(2, 2) + Track("a", 1, MANM_ROT_TCB, {{0, {1e9f, 0, 0, 1, 0, 0, 0, 0, 0}}}) + good,
  };
  for (const std::string& file : files_with_one_good_track) {
    const c_MANM_Animation animation = Load(file);
    EXPECT_EQ(animation.GetCount(), 1u) << &file - files_with_one_good_track;
    EXPECT_EQ(animation.FindTrack("good"), 0);
  }
}

}  // namespace
