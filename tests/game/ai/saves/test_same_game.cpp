// A fight with the same seed and rate goes the same way, whatever the program has played before.
#include "base/random.h"
#include "game/players/who_plays.h"
#include "tests/game/ai/squad/drill.h"

namespace {

class SameGame : public Drill {
 protected:
  std::vector<float> Fight() {
    Put("enemy2", {0, -14, 0});
    Put("enemy3", {-5, -14, 0});
    for (const auto& side : {SQUAD, ENEMIES})
      for (const char* who : std::span(side, 3)) Mind(who).props.flags = 0;
    Wait(6);
    std::vector<float> state{GAM_FRand()};
    GNT_players->ForEachGMPlayer([&](const c_GM_player* who) {
      state.insert(state.end(), {who->pos.x, who->pos.y, who->view.yaw, who->health.Now()});
    });
    return state;
  }
};

TEST_F(SameGame, AfterAnotherOne) {
  const std::vector<float> first = Fight();
  ASSERT_EQ(Stop(), EXIT_GOOD);
  SetUp();
  EXPECT_EQ(Fight(), first);
}

}  // namespace
