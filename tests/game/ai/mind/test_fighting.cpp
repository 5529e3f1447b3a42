/*
 * Puts soldiers and dummies around the hut of the small field level and lets the game run until
 * the AI reaches an expected state. The tests go from noticing enemies through shooting, cover and
 * hideouts to fleeing from perils, and end with bad settings. Many of them write AI fields
 * directly to reach a situation quickly, then poll with Until. Positions are chosen against the
 * hut's walls, so moving a figure can change who sees or hides from whom.
 */
#include <bit>

#include "game/ai/alerts.h"
#include "game/ai/level_services.h"
#include "game/players/who_plays.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"
#include "tests/game/ai/mind/field.h"

TEST_F(Field, SeesWhatIsAheadAndInTheOpenTellsTheGroupAndForgets) {
  c_GM_player* const guard = Soldier(RED, {8, -4, 0}, SOUTH, AI_PROP_NO_FIRE);
  c_GM_player* const blind = Soldier(RED, {16, 2, 0}, NORTH, AI_PROP_NO_FIRE | AI_PROP_NO_SIGHT);
  c_GM_player* const untold = Soldier(RED, {14, 2, 0}, NORTH, AI_PROP_NO_SIGHT | AI_PROP_NO_RECEIVE);
  guard->ai->SetScriptMode(true);
  const c_GM_player* const behind = Dummy(BLUE, {8, 2, 0});
  // This one is inside the hut, while the one before stands 6 m behind the guard's back. Only the
  // third is both in front of him and in the open.
  const c_GM_player* const walled = Dummy(BLUE, {1, -5.5f, 0});
  const c_GM_player* const ahead = Dummy(BLUE, {8, -12, 0});

  ASSERT_TRUE(Until([&] { return Knows(guard, ahead); }));
  // News takes time to travel: in the poll in which the guard notices the enemy, his comrade does
  // not know of him yet.
  EXPECT_FALSE(Knows(blind, ahead));
  EXPECT_TRUE(Until([&] { return Knows(blind, ahead) && blind->ai->mode == AI_BATTLE; }));
  EXPECT_FALSE(Knows(untold, ahead) || Knows(guard, behind) || Knows(guard, walled));

  // The guard still sees the enemy and would keep refreshing his comrade's knowledge. Only when he
  // stops sharing can the shortened memory run out and bring back peace.
  guard->ai->props.flags |= AI_PROP_NO_SHARE;
  blind->ai->situation.known[0].memory = 1;
  EXPECT_TRUE(Until([&] { return blind->ai->mode == AI_PEACE; }, 4));
  ASSERT_TRUE(Knows(guard, ahead));
  // Once the sides are at peace the enemy must be gone from the guard's mind at once, with no
  // frame in between.
  GM_level.SetSideAlly(RED, BLUE, 0);
  EXPECT_FALSE(Knows(guard, ahead)) << "he would go on shooting";
}

TEST_F(Field, NoisesAlarmAndShotsThatPassSuppress) {
  c_GM_pl_ai& guard = *Soldier(RED, {8, -4, 0}, NORTH, AI_PROP_NO_SIGHT)->ai;
  c_GM_player* const enemy = Dummy(BLUE, {8, -16, 0});
  const s_sphere noise{enemy->pos, 50};
  // A noise without a source and one made by the human, whose side is at peace with RED, both have
  // to be ignored.
  AlertEnemiesInSphere(GNT_NOISE_SHOT, &noise, nullptr, nullptr);
  AlertEnemiesInSphere(GNT_NOISE_SHOT, &noise, GM_LocalCharacter(), nullptr);
  EXPECT_EQ(guard.situation.CountEnemies(), 0u);

  s_GM_explosion blast{
      .player = enemy->GetNetID(), .center = guard.player->pos + c_Vector3{0, 150, 0}, .radius = 8, .budget = 10};
  blast.ComputeDirs();
  GM_weapons.AddEffect(blast);
  Frames(1);
  EXPECT_EQ(guard.situation.KnowsAbout(enemy->gnt_player), 2u) << "a blast is heard from far away";
  // The blast has already made the enemy a suspect; without forgetting him, the next check would
  // pass even if the shot went unheard.
  guard.situation.Forget(0xFF);

  AlertEnemiesInSphere(GNT_NOISE_SHOT, &noise, enemy, nullptr);
  EXPECT_EQ(guard.situation.KnowsAbout(enemy->gnt_player), 2u);
  EXPECT_TRUE(Until([&] { return guard.mode == AI_ALERT; }, 5));
  // A shot heard from right beside him turns the suspect into a known enemy. He must move from one
  // list to the other and not be in both.
  const s_sphere underfoot{guard.player->pos, 5};
  AlertEnemiesInSphere(GNT_NOISE_SHOT, &underfoot, enemy, nullptr);
  Frames(2);
  EXPECT_EQ(guard.situation.known.count, 1u);
  EXPECT_EQ(guard.situation.suspects.count, 0u);

  Group(RED).stealth_mode = 1;
  // The line starts 10 m south of the guard and runs 20 m north, so it passes half a metre beside
  // him at its middle. Such a shot suppresses him and also ends the group's stealth.
  const c_Vector3 from = guard.player->pos + c_Vector3{0.5f, -10, 1.2f}, way{0, 20, 0};
  AlertNearShotLine(&from, &way, enemy);
  EXPECT_NEAR(guard.situation.GetSuppression(), 4, 0.01);
  EXPECT_EQ(Group(RED).stealth_mode, 0u);
}

TEST_F(Field, HoldsFireInStealthAndPastAFriendThenKillsOneEnemyAfterTheOther) {
  c_GM_player* const shooter = Soldier(RED, {16, -14, 0}, WEST);
  // Without a search for cover he stays on the line y = -14, on which the comrade is put between
  // him and the enemy below.
  shooter->ai->props.coverSearchMax = 0;
  Group(RED).stealth_mode = 1;
  c_GM_player* const first = Dummy(BLUE, {8, -14, 0});
  // In stealth he gets as far as the firing phase, yet the enemy must still be unhurt.
  ASSERT_TRUE(Until([&] { return shooter->ai->battle.shooting.fire_phase == AI_FIRE_FIRING; }));
  EXPECT_FALSE(IsHurt(first));

  c_GM_player* const comrade = Dummy(RED, {12, -14, 0});
  Group(RED).stealth_mode = 0;
  const u32 loaded = shooter->GetCurWeapon()->rounds[0];
  Seconds(4);
  EXPECT_EQ(shooter->GetCurWeapon()->rounds[0], loaded) << "a comrade is in the line of fire";
  // This shot is sent past the AI, which holds its fire. It flies west through the comrade at x =
  // 12 and has to hurt the enemy behind him at x = 8.
  GM_weapons.SendShot({2, shooter, shooter->pos + c_Vector3(0, 0, 1.2f), {-1, 0, 0}});
  EXPECT_FALSE(IsHurt(comrade)) << "a stray shot of his spares his comrade";
  EXPECT_TRUE(IsHurt(first));
  // The comrade has to go, or he would go on blocking the line of fire.
  comrade->gnt_player->Derespawn();

  const c_GM_player* const second = Dummy(BLUE, {7, -12, 0});
  EXPECT_TRUE(Until([&] { return IsDead(first) && IsDead(second); }, 40));
  EXPECT_TRUE(Until([&] { return shooter->ai->mode == AI_PEACE; }, 20));
  EXPECT_TRUE(Until([&] { return shooter->ai->errand.task == AI_TASK_SEARCH_BODY; }, 20));
  EXPECT_TRUE(Until([&] { return shooter->ai->errand.stage == AI_STAGE_PREPARING; }, 20));
}

TEST_F(Field, TakesCoverAtACornerPeeksAroundItAndHits) {
  c_GM_pl_ai& ai = *Soldier(RED, {-6, -7.5f, 0}, EAST, AI_PROP_NO_FIRE)->ai;
  ai.props.coverSearchMax = 5;
  c_GM_player* const enemy = Dummy(BLUE, {10, -8, 0});
  // The enemy is made known directly, since the test is about cover and not about noticing.
  ai.situation.UpdateEnemy(enemy->gnt_player);
  ASSERT_TRUE(Until([&] { return ai.hide_pose.hideout && ai.battle.state == AI_BATTLE_COVERED; }, 15));
  c_Vector3 chest;
  enemy->GetSightPos(&chest);
  // Seen from the enemy's chest, even a standing figure at this spot must be wholly hidden.
  EXPECT_EQ(ai.player->GetVisibility(chest, nullptr, nullptr, PL_STAND, 0), 0);

  // Clearing the flags lifts the ban on firing. To shoot he has to lean out, and from then on the
  // same measurement must be above 0.
  ai.props.flags = 0;
  ASSERT_TRUE(Until([&] { return ai.hide_pose.IsPeeking(); }));
  EXPECT_GT(ai.player->GetVisibility(chest, nullptr, nullptr, PL_STAND, 0), 0);
  EXPECT_TRUE(Until([&] { return IsHurt(enemy); }, 30));
}

TEST_F(Field, FindsSpotsThatHideOnAllShapesButNoneThatIsTakenOrExposed) {
  c_GM_pl_ai& ai = *Dummy(RED, {8, 0, 0})->ai;
  const auto search = [&](c_Vector3 around, c_Vector3 threat) {
    s_GM_pl_ai_coverreq request;
    request.flags = AI_COVER_ELSE_HIDE;
    request.centre = around;
    request.radius = 1;
    // The threat also serves as the target. Both views point to the parameter, so they hold only
    // during this call; the hideout that is returned outlives it.
    request.threats = request.targets = {&threat, 1};
    ai.spots.FindHideout(&request, 0, false);
    return request.hideout;
  };
  // East of the hut, the walls between x = -3 and 3 cover him against a threat from the west. The
  // same place must be refused below when the threat comes from the east.
  c_GM_Hideout* const point = search({3.6f, -4, 0}, {-15, -4.2f, 1.5f});
  ASSERT_TRUE(point && point->Point());
  EXPECT_FALSE(search({3.6f, -4, 0}, {15, -4, 1.5f}));
  const c_GM_Hideout* const line = search({1, -0.9f, 0}, {2, -17, 1.5f});
  EXPECT_TRUE(line && line->Line());
  const c_GM_Hideout* const circle = search({-10, 0, 0}, {10, -8, 1.5f});  // the hut is between
  EXPECT_TRUE(circle && circle->Circle());
  // An occupied hideout must not be offered, so the search that succeeded before now fails. The
  // occupant is cleared at the end, as he never really took the place.
  point->SetOccupant(GM_LocalCharacter());
  EXPECT_FALSE(search({3.6f, -4, 0}, {-15, -4.2f, 1.5f}));
  point->SetOccupant(nullptr);
}

TEST_F(Field, RunsFromAGrenadeAndOutOfAPerilAndGoesOnWhenThatIsGone) {
  c_GM_player* const soldier = Soldier(RED, {10, -10, 0}, WEST);
  const c_Vector3 grenade{9, -10, 0.1f};
  // The grenade lies 1 m from him with a radius of 4. He has to get more than 5.5 m away, which
  // leaves some margin.
  const s_SC_AI_MovingPeril thrown{
      .side = BLUE, .start = grenade, .radius = 4, .reach = {20, 5}, .values = {std::bit_cast<u32>(6.0f)}};
  GM_level.MovingPeril_Create(&thrown);
  EXPECT_TRUE(Until([&] { return soldier->pos.Dist(grenade) > 5.5f; }, 6));
  // The next peril is laid around the place where he stands, so he must have stopped running
  // first.
  ASSERT_TRUE(Until([&] { return soldier->ai->move.IsIdle(); }));

  const s_sphere around{soldier->pos, 2};
  const s_SC_Area area{1, &around};
  const s_SC_AI_Peril peril{.area = &area};
  Group(RED).Peril_Add(&peril);
  ASSERT_TRUE(Until([&] { return soldier->ai->peril.state == AI_PERIL_HOLDING; }));
  EXPECT_GT(soldier->pos.Dist(around.center), 2);

  Seconds(1);
  // He is put by hand into a crouched wait for the peril to pass. When it is released he must come
  // out of that state, or he would not carry out the task below.
  soldier->ai->peril.state = AI_PERIL_HOLDING;
  soldier->ai->peril.stance = PL_CROUCH;  // kept down
  Group(RED).Peril_ReleaseAll();
  Send(soldier, {8, 0, 0});
  EXPECT_TRUE(Until([&] { return !soldier->ai->main_task.id; }, 30));
}

TEST_F(Field, LeavesAWidePerilInTheOpenUnlessHeIsToHoldHisPlace) {
  const s_sphere wide{{8, 0, 0}, 22};  // all hideouts lie inside
  const s_SC_Area area{1, &wide};
  const s_SC_AI_Peril peril{.area = &area};
  c_GM_player *const free = Soldier(RED, {8, 0, 0}, WEST), *const holding = Soldier(RED, {10, 0, 0}, WEST);
  const auto is_out = [&](const c_GM_player* one) { return one->pos.Dist(wide.center) > wide.radius; };
  holding->ai->team_cmd.SetMode(AI_TEAM_JOINED);
  // Holding his place also counts as a main task, and it has to be marked done before the peril
  // comes.
  ASSERT_TRUE(Until([&] { return holding->ai->main_task.flags & AI_MAIN_DONE; }));
  Group(RED).Peril_Add(&peril);
  EXPECT_TRUE(Until([&] { return is_out(free); }, 15));
  // He is still inside at the moment the free one has left.
  EXPECT_FALSE(is_out(holding));
  // The goal is 24 m from the centre and so just outside the radius of 22. An order that leads out
  // is obeyed even by one who holds his place.
  Send(holding, {-16, 0, 0});
  EXPECT_TRUE(Until([&] { return is_out(holding); }, 20)) << "he would refuse each order";
  Send(free, wide.center);
  // The wait is meant to run out: for the full 5 s he must not step back in, though his task lies
  // at the very centre.
  EXPECT_FALSE(Until([&] { return !is_out(free); }, 5)) << "a task waits before it";
}

TEST_F(Field, RefusesPropertiesAndRatesThatWouldStopAllThinking) {
  c_GM_pl_ai& ai = *Dummy(RED, {8, 0, 0})->ai;
  s_SC_P_AI_props props = ai.props;
  // Two cones at the same distance leave a span of 0 between them, and dividing by it would give
  // no finite width. The distances tried below lie before, around and beyond the cones.
  props.viewCone[1].distance = props.viewCone[0].distance;
  props.closeRange = 3;
  ai.SetProps(&props);
  // SetProps also keeps the square of the close range, here 3 * 3 = 9.
  EXPECT_EQ(ai.props.closeRange2, 9);
  for (const float distance : {0.0f, 2.0f, 20.0f, 99.0f})
    EXPECT_TRUE(std::isfinite(ai.situation.GetViewCone(distance)));
  // NaN fails every ordinary comparison, so a plain range check can let it through. It has to be
  // replaced by 100.
  props.sightRange = NAN;
  ai.SetProps(&props);
  EXPECT_EQ(ai.props.sightRange, 100);

  // Zero, negative, NaN and infinite rates all have to end in the same usable pace of 0.03.
  for (const float rate : {0.0f, -1.0f, NAN, INFINITY}) {
    const s_SC_AI_props rates{rate, rate};
    s_GM_AiTickets::SetRates(&rates);
    EXPECT_EQ(GM_ai_pace.sight, 0.03f) << rate;
  }

  // The last yaw is just short of a full turn and the new one just past north. The real turn is
  // 0.02 rad, while a plain subtraction would give about 6.26 and make him unsteady.
  ai.steadiness = {0, TWO_PI - 0.01f};
  ai.player->view.yaw = 0.01f;
  ai.steadiness.DoTick(ai, 0);
  EXPECT_LT(ai.steadiness.value, ai.props.unsteadyFire);  // it has turned across north, not all the way round
}
