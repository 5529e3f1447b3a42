#include "game/net/core/network_game.h"
#include "tests/drive/played_game.h"

using Module = c_PlayedGame;

TEST_F(Module, StartsAgainAfterItsRelease) {
  for (int run = 0; run < 2; run++) {
    ASSERT_TRUE(StartLevel());
    Seconds(1);
    EXPECT_NE(GNT_main.GetLocalNetPlayer(), nullptr);
    EXPECT_EQ(Stop(), EXIT_GOOD);
  }
}
