// What scripts and grenades make soldiers keep away from, or watch.
#include <bit>
#include <utility>

#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/ai/navigation/way_queries.h"
#include "game/scene/entity_list.h"
#include "game/weapons/weapon.h"
#include "tests/game/ai/combat/village.h"

// The waits follow one another, starting from the state the one before left behind: danger mode on
// the march, a view from cover, the check running out, the task finished and, once the danger is
// removed, peace.
TEST_F(Village, ASuspiciousSquareIsWatchedOnTheWayAndFromCoverBeforeHeGoesOn) {
  const s_SC_AI_FakeDanger square{.name = "square", .time = 3}, unknown{.name = "nowhere"};
  c_GM_player* const soldier = Soldier(RED, {-6, -24, 0}, EAST);
  c_GM_pl_ai& ai = *soldier->ai;
  // An unknown node name has to yield 0 and leave nothing in the group's list, so that at(0) below
  // is the danger made from the square.
  EXPECT_FALSE(SC_AI_FakeDanger_Add(RED, 0, &unknown));
  const u32 id = SC_AI_FakeDanger_Add(RED, 0, &square);
  const s_GM_AiFakeDanger& danger = *Group(RED).fake_dangers.at(0);
  EXPECT_TRUE(GAM_VEC_IsNear(danger.pos, {0, 0, 1.3f}, 0.01f));
  // The activating area has an inner edge on the south side: a point 7 m from the danger is in it,
  // one 5 m away is not.
  EXPECT_TRUE(danger.activation.IsInside({0, -7, 0}) && !danger.activation.IsInside({0, -5, 0}));

  const s_SC_P_Ai_MainTask task{
      .id = 7, .pos = {0, -4, 0}, .stepDist = 11, .radius = 4, .percent = 100, .waitMin = 0.5f};
  ai.main_task.SetMainTask(&task);
  ASSERT_TRUE(Until([&] { return ai.mode == AI_DANGER; }));
  // All three conditions must hold in the same poll, which proves that he looks at the point while
  // walking and not after a stop.
  EXPECT_TRUE(Until([&] {
    return ai.move.IsFollowingWay() && ai.move.watch.status == AI_WATCH_POINT && Faces(soldier, danger.pos);
  }));
  ASSERT_TRUE(Until([&] { return ai.danger.kind == AI_DANGER_HIDDEN_VIEW; }, 20));
  const c_Vector3 cover = soldier->pos;
  // check_left starts from the danger's time and runs down, so with 3 s given this waits for it to
  // fall below 2.7, when the check is well under way.
  EXPECT_TRUE(Until([&] { return danger.check_left < square.time - 0.3f; }));
  // During the check the line from his eye to the point has to be broken at least once: he does
  // not stay in view for the whole time.
  EXPECT_TRUE(Until([&] { return !AI_IsLineFree(ai.GetEye(), danger.pos); }));
  ASSERT_TRUE(Until([&] { return danger.IsDone(); }, 20));
  // The place was noted when he first had his hidden view, so this shows that he did the whole
  // check from that one spot.
  EXPECT_LT(soldier->pos.Dist(cover), 0.5f);
  EXPECT_TRUE(Until([&] { return !ai.main_task.id; }, 30));

  // A danger that is done can still be removed by its id, and the soldier is back in peace mode
  // half a second later.
  EXPECT_TRUE(SC_AI_FakeDanger_Remove(RED, 0, id));
  Seconds(0.5f);
  EXPECT_EQ(ai.mode, AI_PEACE);

  // On the ground; in a window, which has a sill.
  for (const auto& [at, watched] : {std::pair<c_Vector3, float>{{0, 0, 0}, 1.3f}, {{-22, -16.4f, 1.4f}, 1.4f}}) {
    // The node is moved before the danger is added. On the ground the watched height is 0 + 1.3;
    // in the window it stays at the node's own 1.4, with nothing added.
    BES_GetNod(ED_ent_list.root_nod, "square")->pos->SetPos(at);
    SC_AI_FakeDanger_Add(RED, 0, &square);
    // The dangers of earlier rounds stay in the list, so the new one is read from the back.
    EXPECT_NEAR(Group(RED).fake_dangers.back()->pos.z, watched, 0.01f);
  }
}

TEST_F(Village, OneWithoutAViewOfHisDangerMovesToWhereHeHasOne) {
  const s_SC_AI_FakeDanger square{.name = "square", .time = 3};
  c_GM_player* const soldier = Soldier(RED, {-7, -13.5f, 0}, NORTH);  // behind a hut
  SC_AI_FakeDanger_Add(RED, 0, &square);
  // The meeting with the danger is set up by hand: the character and his AI must point to the same
  // danger, and the kind set next starts the handling from its first step.
  soldier->fake_danger = soldier->ai->danger.watched = Group(RED).fake_dangers.at(0).get();
  soldier->ai->danger.kind = AI_DANGER_NEW;
  ASSERT_TRUE(Until([&] { return soldier->ai->danger.kind == AI_DANGER_MOVING; }));
  EXPECT_TRUE(Until([&] { return soldier->ai->danger.HasView(); }));
  ASSERT_TRUE(Until([&] { return soldier->fake_danger->IsChecking(); }));
  EXPECT_EQ(soldier->ai->mode, AI_DANGER);

  // The danger belongs to group 0 of his side. Moving him to group 1 has to make him drop it
  // within 2 s, although the danger itself still exists.
  soldier->gnt_player->ChangeSideGroupMember(RED, 1, GNT_MEMBER_ANY);
  EXPECT_TRUE(Until([&] { return soldier->ai->mode == AI_PEACE; }, 2)) << "another group's danger is none of his";
}

TEST_F(Village, FromASniperHeDucksWhereThatHidesHimAndRunsWhereItDoesNot) {
  const c_GM_player* const sheltered = Soldier(RED, BEHIND_WALL, NORTH);
  const c_GM_player* const exposed = Soldier(RED, {7, -33, 0}, NORTH);
  const c_Vector3 sniper = AI_Raised(OPEN_GROUND, 1.5f);
  // This peril is given by a point, not by an area. Both men are well within its radius of 40: one
  // is 16.8 m from the point, the other about 14.8 m.
  const s_SC_AI_Peril peril{.point = &sniper, .radius = 40, .time = 8};
  SC_AI_Peril_Add(RED, 0, &peril);
  ASSERT_TRUE(Until([&] { return exposed->ai->peril.state == AI_PERIL_HOLDING; }, 6));
  Seconds(1);
  for (const c_GM_player* const one : {sheltered, exposed}) EXPECT_FALSE(AI_IsLineFree(sniper, one->ai->GetEye()));
  // Both men's eyes are hidden by now. This one has moved less than 0.2 m, so he got there by
  // lowering himself and not by running.
  EXPECT_LT(sheltered->pos.Dist(BEHIND_WALL), 0.2f);
  // Nothing removes the peril, so the return to idle has to come from its 8 s running out.
  EXPECT_TRUE(Until([&] { return sheltered->ai->peril.state == AI_PERIL_IDLE; }));
}

TEST_F(Village, AThrownGrenadeDrivesHimOutOfHisCoverUnhurt) {
  // Without sight he cannot react to the thrower himself, who stands 15 m to the south; what moves
  // him is the grenade.
  c_GM_player* const soldier = Soldier(RED, {1, -30.9f, 0}, SOUTH, AI_PROP_NO_FIRE | AI_PROP_NO_SIGHT);
  c_GM_player* const thrower = Dummy(BLUE, {0, -46, 0});
  thrower->inventory.GetWeapon(GRENADE)->ScrWeap_DefaultShoot();
  ASSERT_TRUE(Until([&] { return soldier->ai->move_peril.known.count; }));
  EXPECT_GT(soldier->speech.busy_time, 0) << "he warns the others";
  c_Vector3 grenade;
  // The predicate also records: while a moving peril exists it copies the position and returns
  // false. When the list is empty, grenade keeps the last position seen before the peril ended.
  ASSERT_TRUE(Until([&] {
    if (GM_level.moving_perils.empty()) return true;
    grenade = GM_level.moving_perils[0].start;
    return false;
  }));
  // Had the grenade landed far from where he first stood, his being unhurt would prove nothing.
  EXPECT_LT(grenade.Dist({1, -30.9f, 0}), 5);
  Seconds(0.2f);
  EXPECT_FALSE(IsHurt(soldier));
}

TEST_F(Village, WhatFliesAtHimFromBehindIsTurnedToFirstAndThenAvoidedAlongItsFlight) {
  c_GM_player* const soldier = Soldier(RED, {0, -36, 0}, NORTH);
  // Idle glances could turn him by chance, so they are switched off.
  soldier->ai->peace.glance_timer = AI_NEVER;
  // He faces north and the shell starts 8 m south of him. After 0.8 s it has moved by (6, 8) and
  // is right above him at (0, -36).
  const s_SC_AI_MovingPeril shell{.flags = MOVING_PERIL_ONLY_AHEAD,
                                  .side = BLUE,
                                  .start = {-6, -44, 3},
                                  .velocity = {7.5f, 10, 0},
                                  .radius = 2,
                                  .reach = {30, 15},
                                  .values = {std::bit_cast<u32>(8.0f)}};
  SC_AI_MovingPeril_Create(&shell);
  // First he gets a point to look at, while the shell is not yet among the perils he knows.
  // Getting away comes after that, and 3 m is more than the shell's radius of 2.
  ASSERT_TRUE(Until([&] { return soldier->ai->situation.look_points.count; }, 1));
  EXPECT_EQ(soldier->ai->move_peril.known.count, 0u);
  EXPECT_TRUE(Until([&] { return soldier->pos.Dist({0, -36, 0}) > 3; }, 6));
}

TEST_F(Village, ACarIsAPerilOnceItComesNearer) {
  c_GM_player* const soldier = Soldier(RED, {0, -36, 0}, NORTH);
  // The car starts 20 m north of him and drives north, so the distance only grows.
  s_SC_AI_MovingPeril car{.flags = MOVING_PERIL_PASSES,
                          .side = BLUE,
                          .start = {0, -16, 1},
                          .velocity = {0, 10, 0},
                          .radius = 2,
                          .reach = {60, 15},
                          .values = {std::bit_cast<u32>(30.0f)}};
  const u32 id = SC_AI_MovingPeril_Create(&car);
  Seconds(2);
  EXPECT_EQ(soldier->ai->move_peril.known.count, 0u) << "it drives away";
  // The start stays at (0, -16) in the update. Heading south-east from there, the car's line
  // passes about 14 m from him, far outside its radius of 2.
  car.velocity = {10, -10, 0};
  SC_AI_MovingPeril_Update(id, &car);
  Seconds(1);
  EXPECT_EQ(soldier->ai->move_peril.known.count, 0u) << "it passes far from him";
  // Now it heads straight at him and would need 2 s for the 20 m, so he has to know of it within
  // that time.
  car.velocity = {0, -10, 0};
  SC_AI_MovingPeril_Update(id, &car);
  EXPECT_TRUE(Until([&] { return soldier->ai->move_peril.known.count; }, 2));
}

TEST_F(Village, AGateThatAScriptClosesIsWalkedAround) {
  const auto way = [] {
    float length = 0;
    // The straight way between the two points is 4 m long, so a length of 4 means that nothing
    // stands in between.
    GM_AIGA_GetWayLength({-2, -12, 0}, {-2, -8, 0}, 50, &length, nullptr, false);
    return length;
  };
  // A refused blocker returns 0 and uses up no id: the next one still gets 1.
  EXPECT_FALSE(SC_AI_Blocker_Add("hut1_hole", nullptr));
  const c_Vector3 elsewhere{0, -30, 0};
  // With a position given, the blocker lies there and the lane stays open. With null, below, it
  // closes the lane, and the way grows beyond 6 m.
  EXPECT_EQ(SC_AI_Blocker_Add("lane", &elsewhere), 1u);
  EXPECT_NEAR(way(), 4, 0.01f);
  EXPECT_EQ(SC_AI_Blocker_Add("lane", nullptr), 2u);
  EXPECT_GT(way(), 6);
  SC_AI_Blocker_ReleaseAll();
  EXPECT_NEAR(way(), 4, 0.01f);
}

// There is no SetUp here, so the tests have to open their level themselves before anything else.
class Jeep : public c_Field {};

TEST_F(Jeep, WhoIsRunOverIsHurtByTheDriver) {
  Open("levels\\range\\range.sco");
  ASSERT_TRUE(Until([] { return GM_CharacterInPlay(GM_LocalPlayer()); }));
  const c_GM_player* const victim = Dummy(BLUE, {14, 18, 0});
  SC_P_Vehicle_Link(GM_LocalPlayer(), BES_GetNod(ED_ent_list.root_nod, "jeep"), 0);
  Seconds(1.5f);
  Do("key W 6");
  ASSERT_TRUE(Until([&] { return IsHurt(victim); }, 7));
  // The damage comes from the moving jeep, yet it has to be credited to the character who drives
  // it.
  EXPECT_EQ(victim->last_attacker, GM_LocalCharacter());
}

TEST_F(Jeep, AKnifeReachesItsDriverAgainAndAgain) {
  constexpr u32 KNIFE = 41;
  Open("levels\\range\\range.sco");
  ASSERT_TRUE(Until([] { return GM_CharacterInPlay(GM_LocalPlayer()); }));
  // Open makes only RED and BLUE enemies. The value 1 makes two sides hostile, despite the
  // function's name, and without it the soldier would have no reason to attack the human.
  GM_level.SetSideAlly(0, BLUE, 1);
  c_GM_player* const driver = GM_LocalCharacter();
  SC_P_Vehicle_Link(GM_LocalPlayer(), BES_GetNod(ED_ent_list.root_nod, "jeep"), 0);
  c_GM_player* const soldier = Soldier(BLUE, {14, 9, 0}, NORTH);
  soldier->inventory.GiveWeapon(KNIFE, false);
  // Both guns are emptied, first the loaded rounds and then the reserves of ammo types 1 and 2,
  // which Soldier filled with 24 and 300. Otherwise he could shoot the driver and no stab would be
  // needed.
  for (const u32 gun : {PISTOL, RIFLE}) std::ranges::fill(soldier->inventory.GetWeapon(gun)->rounds, 0u);
  for (const u32 rounds : {1, 2}) soldier->inventory.SetAmmo(rounds, 0, false);
  // He is told of the driver directly, so the test does not depend on his noticing him.
  soldier->ai->situation.UpdateEnemy(GM_LocalPlayer());
  for (int stab = 0; stab < 3; stab++) {
    // Full health before each round makes a wound proof of a new stab. The first round allows 25 s
    // because he still has to reach the jeep, the later ones 8 s.
    driver->health.Restore();
    EXPECT_TRUE(Until([&] { return IsHurt(driver); }, stab ? 8 : 25)) << stab;
  }
}
