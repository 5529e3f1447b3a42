// Files with a few bytes changed at random: whatever comes of them, the game lives. --gtest_random_seed=N tries others.
#include <random>

#include "game/frame/save_and_load.h"
#include "game/level/save_format.h"
#include "tests/game/scene/yard.h"

class MutatedFiles : public c_Yard {
 protected:
  static constexpr int ROUNDS = 25;

  void SetUp() override { ASSERT_TRUE(StartLevel(YARD)); }

  // Changes one bit or one whole word within [begin, end), which must not be empty. A word is
  // written only where all four of its bytes fit before the end; nearer to it a bit is flipped
  // instead.
  void Mutate(t_Bytes* bytes, size_t begin, size_t end) {
    static constexpr u32 words[] = {0,   1,          2,          7,          13,         255,
                                    264, 0x7FFFFFFF, 0xFFFFFFFF, 0x7FC00000, 0x7F7FFFFF, 0x4F000000};
    const size_t at = begin + random() % (end - begin);
    if (random() % 2 || at + 4 > end)
      (*bytes)[at] ^= static_cast<u8>(1 << random() % 8);
    else
      *bytes = WithWord(*bytes, at, words[random() % std::size(words)]);
  }

  // Uses the seed of the test run, so a failing run can be repeated with the same changes.
  std::mt19937 random{static_cast<u32>(GTEST_FLAG_GET(random_seed))};
};

TEST_F(MutatedFiles, Scenes) {
  const char* const path = "levels\\test\\mutated.sco";
  GAM_ChangeEditor_Game(1, 1, 1, 0);
  ASSERT_TRUE(ED_SCN2_Save(path, 0));
  const t_Bytes good = Read(path);
  const size_t picture = Word(good, good.size() - 96);
  for (int round = 0; round < ROUNDS; round++) {
    t_Bytes bytes = good;
    // One to three changes hit the part before the picture, and one more always hits the last 112
    // bytes.
    for (int i = 0; i <= round % 3; i++) Mutate(&bytes, 0, picture);
    Mutate(&bytes, bytes.size() - 112, bytes.size());
    Write(path, bytes);
    // The result is ignored on purpose: refusing the file is as good as loading it, as long as the
    // frames after it run.
    ED_SCN_Init(path, 1, 0);
    Frames(15);
  }
}

TEST_F(MutatedFiles, SavedGames) {
  const char* const path = "Saves\\mutated.k3g";
  Seconds(1);
  AskToOpenDoor();
  HitPane();
  Throw(Body("crate"), {8, 8, 5});
  Frames(5);
  ASSERT_TRUE(GAM_SAV_Save(path, nullptr));
  const t_Bytes good = Read(path);
  std::vector<size_t> blocks;  // each is as likely as the other, however large
  // A block's second word is its whole length with the 8 bytes of its head. A block of 8 has
  // nothing to change and would give Mutate() an empty range.
  for (size_t at = SAV_HEADER_SIZE + SAV_PICTURE_SIZE; at < good.size(); at += Word(good, at + 4))
    if (Word(good, at + 4) > 8) blocks.push_back(at);
  for (int round = 0; round < ROUNDS; round++) {
    t_Bytes bytes = good;
    for (int i = 0; i < 4; i++) {
      const size_t at = blocks[random() % blocks.size()];
      // The script globals at the start of the level's block are left out, so the changes hit what
      // follows them.
      const size_t variables = Word(good, at) == SAV_LEVEL ? sizeof GAM_script_globals : 0;
      Mutate(&bytes, at + 8 + variables, at + Word(good, at + 4));
    }
    Write(path, bytes);
    GAM_SAV_Load(path);
    Frames(15);
  }
}
