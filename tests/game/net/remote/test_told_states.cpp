// What clients are told of others depends on their lines.
#include <gtest/gtest.h>

#include "game/net/core/replication.h"

// The player crouches while he walks, and stops after a while. On the second line that message may have got lost.
TEST(ToldStates, ChangesAreRepeatedToLinesThatLoseMessagesAndBeforeARest) {
  for (const int line_loses : {0, 1}) {
    s_GNT_ToldState told;
    s_GNT_PlayerSnapshot now;
    u32 walking = 0, resting = 0;
    const auto tell = [&] { return told.Update(now, line_loses) && (told.sent.mask & GNT_CHG_STANCE); };
    now.stance = PL_CROUCH;
    for (u32 turn = 0; turn < 10; turn++) {
      now.position.x += 0.3f;
      walking += tell();
    }
    EXPECT_EQ(walking > 1, line_loses);
    while (!told.IsSettled()) resting += tell();
    EXPECT_GT(resting, 0u);
  }
}

TEST(ToldStates, ACrowdSharesTheLine) {
  const struct {
    u32 moving;
    float least, most;
  } cases[] = {{10, 1, 1}, {63, 0.4f, 0.6f}};
  for (const auto& c : cases) {
    s_GNT_Line line;
    for (u32 i = 0; i < c.moving; i++) line.Share(1);
    line.Tick(0, 0.02f);
    EXPECT_TRUE(line.share >= c.least && line.share <= c.most) << c.moving << " get " << line.share;
  }
}
