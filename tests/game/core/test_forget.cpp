#include <gtest/gtest.h>

#include "game/core/forget.h"
#include "game/core/in_use.h"

namespace {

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
  s_GM_InUse in_use;
  int* releases;
  void Release() {
    if (in_use.depth) return void(in_use.gone = true);
    ++*releases;
    delete this;
  }
};

TEST(InUse, ReleaseWaitsForTheOutermostOperation) {
  int releases = 0;
  auto* door = new s_Door{{}, &releases};
  {
    const c_GM_Using outer(door);
    {
      const c_GM_Using inner(door);
      door->Release();
    }
    EXPECT_EQ(releases, 0);
    EXPECT_TRUE(outer.IsGone());
  }
  EXPECT_EQ(releases, 1);
}

}  // namespace
