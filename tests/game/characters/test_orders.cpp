/*
 * Checks orders to a comrade, once by the player's keys and mouse and once by a direct command.
 * Both tests add him, put him in joined mode before the order, run game time on and read his own
 * order record and place.
 */
#include "engine/scene/search.h"
#include "game/ai/agent.h"
#include "game/scene/entity_list.h"
#include "game/weapons/vehicles/vehicle.h"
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
  // These two taps come 0.8 s apart and give no order. The third follows the second by 0.2 s, and
  // that pair calls him.
  tap(0.8f);
  tap(0.2f);
  EXPECT_EQ(order.serial, 0u);
  tap(2.5f);
  EXPECT_EQ(order.type, TEAMCMD_FOLLOW);

  Put({0, 0, 0}, PI);
  // An eye 1.66 high over tan 0.15 gives about 11 m.
  Me().view.pitch = 0.15f;  // at the ground, 11 m away
  Do("key Left Alt 2");
  Seconds(1.5f);
  Do("button 1 0.1");
  Seconds(4);
  EXPECT_EQ(order.type, TEAMCMD_MOVE);
  EXPECT_LT(order.pos.Dist({0, -11, 0}), 1);
  EXPECT_LT(mate->pos.y, -5);
  ASSERT_TRUE(Me().GetCurWeapon());
  // The click that sent him must not have fired a round.
  EXPECT_EQ(Me().GetCurWeapon()->rounds[0], 20u);
}

TEST_F(Orders, NobodyGetsOutOfABoatOnALakeForOne) {
  ASSERT_TRUE(StartLevel("levels\\lakeside\\lakeside.sco"));
  ASSERT_TRUE(Until([] { return GNT_players->local_character != nullptr; }));
  c_GM_player* const mate = Add({3, -3, 0});
  ASSERT_TRUE(mate);
  mate->ai->team_cmd.SetMode(AI_TEAM_JOINED);
  mate->link.EnterVehicle(GM_vehicles.FindById(BES_GetNodEntity(ED_ent_list.root_nod, "boat")), 1, 1);
  Seconds(2);
  const c_Vector3 ashore{5, 5, 0};
  Me().team_cmd._Cmd(TEAMCMD_MOVE, &ashore, nullptr);
  EXPECT_EQ(mate->ai->team_cmd.type, TEAMCMD_MOVE);
  Seconds(4);
  EXPECT_EQ(mate->link.type, PL_LINK_VEHICLE) << "he would drown";
}
