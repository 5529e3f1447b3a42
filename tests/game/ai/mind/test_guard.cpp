// The guard whom designers put into their first level: data/levels/meadow/meadow.scene has two of them.
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/ai/navigation/level_arrays.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/entity_list.h"
#include "tests/game/ai/mind/field.h"

// Players turn up some time after the level has started, so SetUp waits for the local character
// and a list of three. The two with an ai become guards, and the tests rely on both being there.
class Guard : public c_Field {
 protected:
  void SetUp() override {
    ASSERT_TRUE(StartLevel("levels\\meadow\\meadow.sco"));
    ASSERT_TRUE(Until([] { return GNT_players->local_character && GNT_players->players.size() == 3; }));
    Seconds(1);
    GNT_players->ForEachGMPlayer([&](c_GM_player* p) {
      if (p->ai) guards.push_back(p);
    });
    ASSERT_EQ(guards.size(), 2u);
  }
  static c_GM_player& Me() { return *GNT_players->local_character; }
  static void Put(const c_Vector3& at) {
    const u32 stance = PL_STAND;
    const float heading = 0;
    Me().SetPos_FromScript(&at, &stance, &heading, 0);
  }

  std::vector<c_GM_player*> guards;
};

TEST_F(Guard, SeesWhoShootsAtHimFromAfar) {
  const auto knows = [&] { return Knows(guards[0], &Me()) || Knows(guards[1], &Me()); };
  // Ends as soon as either guard knows him, after ten bursts at the latest. Health is refilled
  // before each burst so that he lives through return fire.
  for (int burst = 0; burst < 10 && !knows(); burst++) {
    Me().health.Set(Me().health.Full());
    Do("face 30.7,40,1.4");  // beside him
    Do("hold fire 0.3");
    Seconds(2);
  }
  EXPECT_TRUE(knows());
  EXPECT_TRUE(Until([&] { return IsHurt(&Me()); }, 20));
}

TEST_F(Guard, LooksForWhomHeHasLostWhereHeSawHimLast) {
  const c_Vector3 seen{10, 10, 0};
  Put(seen);
  Me().health.Set(100000);
  ASSERT_TRUE(Until([&] { return Knows(guards[0], &Me()) && Knows(guards[1], &Me()); }, 20));
  Seconds(2);
  Put({-85, -85, 0});  // farther than he sees
  for (const c_GM_player* guard : guards)
    EXPECT_TRUE(Until([&] { return guard->pos.Dist(seen) < 4; }, 60))
        << "he was at " << guard->pos.x << ' ' << guard->pos.y;
}

TEST_F(Guard, LeavesOutPlacesOfHisRoundThatAreMissingOrOutOfReach) {
  Put({-85, -85, 0});
  s_NOD *const first = BES_GetNodEntity(ED_ent_list.root_nod, "guard way"), *const second = BES_GetNodEntity(
                                                                                ED_ent_list.root_nod, "guard way#1");
  // Moves the node, then waits for the first guard alone. Places tried in turn are at least 10
  // apart, so within 2 of one he is still 8 or more from the next and has to walk.
  const auto comes_to = [&](s_NOD* way, const c_Vector3& place) {
    way->pos->SetPos(place.x, place.y, place.z);
    return Until([&] { return guards[0]->pos.Dist(place) < 2; }, 40);
  };
  second->pos->SetPos(30, 40, 50);
  EXPECT_TRUE(comes_to(first, {40, 35, 0}));
  EXPECT_TRUE(comes_to(first, {40, 45, 0})) << "he can't get to the second";
  // From here a lookup by the old name finds nothing, so the first place is missing and the second
  // has to be reached without it.
  NOD_SetName(first, "gone");
  EXPECT_TRUE(comes_to(second, {30, 35, 0}));
  EXPECT_TRUE(comes_to(second, {30, 45, 0}));
}

TEST_F(Guard, LeavesOutAPlaceOfHisRoundThatLiesInAWall) {
  constexpr c_Vector3 IN_THE_WALL{-2, 12.5f, 0}, BEYOND{-2, 20, 0};
  Put({-85, -85, 0});
  for (const u32 vertex : ED_AIARRAY_GetPoly(BES_GetNodEntity(ED_ent_list.root_nod, "wall"))->vertices) {
    c_POS& pos = *ED_ent_list.GetNod(vertex)->pos;
    pos.SetPos(pos.transform->position.x, pos.transform->position.y - 50, 0);
  }
  // Moves under way were planned on the old ground, so they end before GM_AIGA_Init builds it
  // anew.
  for (c_GM_player* const guard : guards) guard->ai->move.Stop(0, "the ground changes");
  ASSERT_TRUE(GM_AIGA_Init());
  BES_GetNodEntity(ED_ent_list.root_nod, "guard way")->pos->SetPos(IN_THE_WALL.x, IN_THE_WALL.y, 0);
  BES_GetNodEntity(ED_ent_list.root_nod, "guard way#1")->pos->SetPos(BEYOND.x, BEYOND.y, 0);
  // The two places are 7.5 apart, so within 1 of the first he is at least 6.5 from the second and
  // can pass the next check only by walking on.
  ASSERT_TRUE(Until([&] { return guards[0]->pos.Dist(IN_THE_WALL) < 1; }, 90));
  EXPECT_TRUE(Until([&] { return guards[0]->pos.Dist(BEYOND) < 2; }, 60));
}
