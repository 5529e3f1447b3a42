#include "game/ai/agent.h"
#include "game/weapons/weapon.h"
#include "tests/game/characters/course.h"

class Orders : public c_Course {};

TEST_F(Orders, ADoubleTapCallsHimAndPointingSendsHim) {
  ASSERT_TRUE(Enter());
  c_GM_player* const mate = Add({3, -3, 0});
  ASSERT_TRUE(mate);
  c_GM_pl_ai_teamcmd& order = mate->ai->team_cmd;
  order.SetMode(AI_TEAM_JOINED);
  const auto tap = [&](float pause) {
    Hold("Left Alt", 0.06f);
    Seconds(pause);
  };
  tap(0.8f);
  tap(0.2f);
  EXPECT_EQ(order.serial, 0u);
  tap(2.5f);
  EXPECT_EQ(order.type, TEAMCMD_FOLLOW);

  Put({0, 0, 0}, PI);
  Me().view.pitch = 0.15f;  // at the ground, 11 m away
  Do("key Left Alt 2");
  Seconds(1.5f);
  Do("button 1 0.1");
  Seconds(4);
  EXPECT_EQ(order.type, TEAMCMD_MOVE);
  EXPECT_LT(order.pos.Dist({0, -11, 0}), 1);
  EXPECT_LT(mate->pos.y, -5);
  ASSERT_TRUE(Me().GetCurWeapon());
  EXPECT_EQ(Me().GetCurWeapon()->rounds[0], 20u);
}
