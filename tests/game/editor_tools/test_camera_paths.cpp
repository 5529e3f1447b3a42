/*
 * Checks the data of camera paths and their file format without a window or a running game. Flight
 * builds a path in memory and At evaluates it at a time in seconds; the tests in between edit its
 * keys, or write it to bytes and read it back. The file tests change or build those bytes by hand,
 * so they depend on the exact order and size of the fields.
 */
#include <gtest/gtest.h>

#include <cstring>

#include "base/bytes.h"
#include "game/scene/camera_paths/camera_file.h"

namespace {

// The path starts at (100, 0, 5) and the keys' places are added to that, so a key at x 8 is found
// at 108.
c_CAM_Anim Flight(e_CAM_AnimMode mode, std::initializer_list<s_CAM_PosKey> relative_keys) {
  c_CAM_Anim anim;
  anim.Init("a flight with a long name", {0, {100, 0, 5}, {0, 1, 0}, {0, 0, 1}, 1}, mode);
  for (const s_CAM_PosKey& key : relative_keys) anim.AddPosKey(key, nullptr);
  return anim;
}

// A refused time is reported with its value but does not end the test, so the caller still gets a
// sample back.
s_CAM_AnmSample At(c_CAM_Anim& anim, float time) {
  s_CAM_AnmSample sample;
  EXPECT_TRUE(CAM_ANM_Eval(&anim, time, &sample, nullptr)) << time;
  return sample;
}

// The way is 8 units in 30 frames, or one second. An ease of 2 at half time gives 8 * 0.5^2 = 2,
// and -2 mirrors it to 8 * (1 - 0.5^2) = 6. Times outside the path hold its first or last place.
// The keys are added last frame first, so adding has to sort them.
TEST(CameraPaths, KeysAreTravelledAtEvenSpeedUnlessEased) {
  const struct {
    float ease, time, x;
  } cases[] = {{1, -1, 100},   {1, 0.25f, 102}, {1, 0.5f, 104}, {1, 2, 108},
               {2, 0.5f, 102}, {-2, 0.5f, 106}, {1, 1e30f, 108}};
  for (const auto& c : cases) {
    c_CAM_Anim anim = Flight(CAM_MODE_KEYS, {{.frame = 30, .pos = {8, 0, 0}}, {.frame = 0, .ease = c.ease}});
    EXPECT_NEAR(At(anim, c.time).pos.x, c.x, 0.02f) << c.ease << " at " << c.time;
  }
}

// Tries every place to insert and every key to remove for up to four keys. Each key has the same
// number in its point's x and its tangent's y, so the two lists cannot drift apart unnoticed.
TEST(CameraPaths, InsertingAndRemovingAnywhereKeepsPointsAndTangents) {
  for (u32 count = 0; count < 5; count++)
    for (u32 place = 0; place <= count; place++)
      for (u32 removed = 0; removed <= count; removed++) {
        c_CAM_KeyList path;
        std::vector<float> expected;
        const auto insert = [&](u32 index, float x) {
          const c_Vector3 tangent{0, x, 0};
          ASSERT_TRUE(path.InsertKey(index, {x, 0, 0}, &tangent));
          expected.insert(expected.begin() + index, x);
        };
        for (u32 i = 0; i < count; i++) insert(i, i + 1.0f);
        insert(place, 9);
        ASSERT_TRUE(path.RemoveKey(removed));
        expected.erase(expected.begin() + removed);
        ASSERT_EQ(path.Count(), expected.size());
        c_Vector3 v;
        for (u32 i = 0; i < count; i++) {
          EXPECT_TRUE(path.GetKeyPoint(i, v) && v.x == expected[i]);
          EXPECT_TRUE(path.GetKeyTangent(i, v) && v.y == expected[i]);
          // Whole parameters hit the keys, but the last key's own parameter is outside the range
          // that Eval accepts.
          EXPECT_TRUE(i + 1 == count || (path.Eval(i, v, 0) && v.x == expected[i]));
        }
        // Raising the count to 2 keeps the subtraction from wrapping around for an empty path.
        // With no key or one key, the parameter 1 is tested.
        EXPECT_FALSE(path.Eval(-0.1f, v, 1) || path.Eval(std::max(count, 2u) - 1, v, 1));
      }
}

TEST(CameraPaths, TheBendIsTheSecondDerivative) {
  c_CAM_Anim anim = Flight(CAM_MODE_KEYS, {{0}, {10, {4, 1, 0}}, {20, {5, 6, 2}}});
  c_Vector3 before, at, after, bend;
  ASSERT_TRUE(anim.pos_path.Eval(1.2f, before, 0) && anim.pos_path.Eval(1.3f, at, 0) &&
              anim.pos_path.Eval(1.4f, after, 0));
  ASSERT_TRUE(anim.pos_path.EvalSecondDerivative(1.3f, bend));
  // This is the central difference over a step of 0.1, so dividing by its square means multiplying
  // by 100. All three parameters lie between the same two keys, because the bend may jump at a
  // key.
  EXPECT_TRUE(GAM_VEC_IsNear(bend, (before + after - at * 2) * 100, 0.01f));
}

// Done one after the other, the first move would overwrite the key at 20 and the second would
// carry the wrong key on to 30. All moves have to start from the old frames; only the unmoved key
// at 30 is replaced.
TEST(CameraPaths, KeysMovedOntoEachOthersFramesAllSurvive) {
  c_CAM_Anim anim = Flight(CAM_MODE_KEYS, {{10, {1, 0, 0}}, {20, {2, 0, 0}}, {30, {3, 0, 0}}});
  const s_CAM_KeyMove moves[] = {{10, 20}, {20, 30}};
  EXPECT_EQ(anim.MoveKeys(moves), 1);
  ASSERT_EQ(anim.pos_keys.size(), 2u);
  EXPECT_EQ(anim.GetPosAtFrame(20).pos.x, 101);
  EXPECT_EQ(anim.GetPosAtFrame(30).pos.x, 102);
}

// The path starts out looking along +y and ends looking along -y. The up direction must not flip
// or roll on the way to that opposite view.
TEST(CameraPaths, ATargetBehindIsSeenUprightToTheLastMoment) {
  c_CAM_Anim anim = Flight(CAM_MODE_TARGET, {{}});
  anim.AddTargetKey({0, {0, -11, 0}}, nullptr);
  const s_CAM_AnmSample sample = At(anim, anim.GetLength() - 0.001f);
  EXPECT_NEAR(sample.dir.y, -1, 1e-5f);
  EXPECT_NEAR(sample.up.z, 1, 1e-5f);
  // With a target, a time before the start is refused, while a path of plain keys holds its first
  // place.
  s_CAM_AnmSample none;
  EXPECT_FALSE(CAM_ANM_Eval(&anim, -0.01f, &none, nullptr));
}

TEST(CameraPaths, WhatIsSavedPlaysAsItWasEdited) {
  c_CAM_Anim anim = Flight(CAM_MODE_TARGET, {{.frame = 0, .ease = 2},
                                             {.frame = 90, .pos = {9, 9, 0}},
                                             {.frame = 60, .pos = {5, 1, 0}, .ease = 0.7f},
                                             {.frame = 30, .pos = {2, 4, 1}, .ease = 1.5f}});
  // The key at 60 is added and taken out again, so that the file is written from a list that has
  // been edited and not just filled.
  anim.RemoveKeyAtFrame(60, CAM_SET_CAMERA);
  anim.AddTargetKey({0, {0, 20, 0}}, nullptr);
  anim.AddTargetKey({50, {30, 20, 0}}, nullptr);
  const std::vector<u8> file = CAM_ANM_Write(anim);
  // A head of 200 bytes, 60 for each of the three camera keys and 32 for each of the two target
  // keys make 444.
  EXPECT_EQ(file.size(), 200 + 3 * 60 + 2 * 32u);
  const auto read = CAM_ANM_Read(file, false);
  ASSERT_TRUE(read);
  // The name's field has 16 bytes and one is kept for the closing zero, so 15 characters are left.
  EXPECT_EQ(read->name, "a flight with a");
  for (float time = 0; time < 3.3f; time += 0.21f) {
    EXPECT_EQ(At(*read, time).pos, At(anim, time).pos) << time;
    EXPECT_EQ(At(*read, time).dir, At(anim, time).dir) << time;
  }
}

// Each case spoils one 32-bit word of an otherwise good file with a single key. Offsets below 200
// lie in the head and 204 lies in the key, so both parts have to be checked on reading.
TEST(CameraPaths, DamagedFilesAreRefused) {
  constexpr u32 NOT_A_NUMBER = 0x7FC00000;
  const struct {
    size_t place;
    u32 word;
  } damages[] = {{0, 7},      {4, 180},           {28, 0xFFFFFFFF}, {32, 101},
                 {36, 40000}, {44, NOT_A_NUMBER}, {152, 3},         {204, NOT_A_NUMBER}};
  for (const auto& damage : damages) {
    std::vector<u8> file = CAM_ANM_Write(Flight(CAM_MODE_KEYS, {{}}));
    memcpy(&file[damage.place], &damage.word, 4);
    EXPECT_FALSE(CAM_ANM_Read(file, false)) << damage.place;
  }
}

// This layout has a head of 180 bytes and keys of 44. The shift moves the start from x 1 to 11 and
// leaves the keys alone, as they are relative to it. Frames 10 to 40 last a second at 30 a second,
// so 0.5 is halfway: 11 + 6 / 2 = 14.
TEST(CameraPaths, TheOldVersionIsReadAndShifted) {
  s_ByteWriter out;
  const auto key = [&](i32 frame, c_Vector3 pos) {
    out.I32(frame);
    out.Vec3(pos);
    out.Text("", 28);
  };
  out.Text("BAnm", 4);
  out.U32(180);
  out.Text("old", 16);
  out.U32(2);
  out.I32(10);
  out.I32(40);
  key(10, {1, 2, 3});
  key(10, {1, 2, 3});
  // No frame rate, no tangents.
  out.Text("", 16);
  out.U32(CAM_MODE_KEYS);
  out.Text("", 36);
  key(10, {});
  key(40, {6, 0, 0});
  ASSERT_TRUE(CAM_ANM_Shift(&out.bytes, {10, 0, 0}));
  const auto anim = CAM_ANM_Read(out.bytes, false);
  ASSERT_TRUE(anim);
  EXPECT_NEAR(At(*anim, 0.5f).pos.x, 14, 0.01f);
  EXPECT_EQ(anim->current.pos, c_Vector3(11, 2, 3));
}

}  // namespace
