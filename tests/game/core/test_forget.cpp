/*
 * Tests how objects leave the game: GM_Forget tells registered callbacks that an object is gone
 * and ends its script handles, while GM_Retire keeps the memory until GM_FreeRetired.
 */
#include <gtest/gtest.h>

#include "engine/script/handles.h"
#include "game/core/forget.h"
#include "game/core/retire.h"

namespace {

// A global, because the callback captures nothing.
const void* kept = nullptr;

TEST(Forget, KeepersLoseTheObject) {
  int object = 0, other = 0;
  GM_OnForget([](e_GM_Gone kind, const void* gone) {
    if (kind == e_GM_Gone::vehicle && kept == gone) kept = nullptr;
  });
  kept = &object;
  GM_Forget(e_GM_Gone::vehicle, &other);
  GM_Forget(e_GM_Gone::item, &object);
  EXPECT_EQ(kept, &object);
  GM_Forget(e_GM_Gone::vehicle, &object);
  EXPECT_EQ(kept, nullptr);
}

struct s_Door {
  int* freed = nullptr;
  s_Door* next = nullptr;
  // Retires another object while the retired ones are being freed; a single GM_FreeRetired must
  // free that one too, hence the count of 2.
  ~s_Door() {
    ++*freed;
    if (next) GM_Retire(next);
  }
};

TEST(Retire, MemoryStaysUntilTheFrameIsOverAndHandlesGoAtOnce) {
  int freed = 0;
  auto* const second = new s_Door{&freed};
  auto* const first = new s_Door{&freed, second};
  const u32 handle = SCR_H(first);
  EXPECT_TRUE(GM_Retire(first));
  EXPECT_FALSE(GM_Retire(first)) << "its last script orders it once more";
  EXPECT_EQ(SCR_P<s_Door>(handle), first) << "that script may still use it";
  GM_Forget(e_GM_Gone::item, first);
  EXPECT_EQ(SCR_P<s_Door>(handle), nullptr);
  EXPECT_EQ(SCR_H(first), 0u);
  EXPECT_EQ(freed, 0);
  GM_FreeRetired();
  EXPECT_EQ(freed, 2);
  EXPECT_FALSE(GM_IsRetired(first));
}

}  // namespace
