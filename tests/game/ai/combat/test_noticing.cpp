// How soldiers come to know of enemies, and where they look.
#include "game/ai/alerts.h"
#include "game/characters/damage/hit.h"
#include "game/players/who_plays.h"
#include "tests/game/ai/combat/village.h"

TEST_F(Village, OneWhoSneaksUpIsNotHeardAndOneWhoRunsIsTurnedToAndSeen) {
  c_GM_player* const guard = Soldier(RED, OPEN_GROUND, SOUTH, AI_PROP_NO_FIRE);
  // The guard faces away from the enemy, and a chance glance would spoil the first half of the
  // test.
  guard->ai->peace.glance_timer = AI_NEVER;
  c_GM_player* const enemy = Dummy(BLUE, {-5, -41, 0});
  // The crouched walk ends less than 6 m from the guard, so it is the slow, low gait and not the
  // distance that keeps it unnoticed.
  Walk(enemy, {-3, -41, 0}, PL_CROUCH, AI_PACE_NORMAL);
  ASSERT_TRUE(Until([&] { return enemy->ai->move.IsIdle(); }));
  EXPECT_EQ(guard->ai->situation.CountEnemies(), 0u);

  Walk(enemy, {3, -41, 0}, PL_STAND, AI_PACE_SPRINT);
  // Hearing comes first and makes the runner a suspect. Turning towards him then brings him into
  // view, which makes him known.
  ASSERT_TRUE(Until([&] { return guard->ai->situation.FindSuspect(enemy); }, 3));
  EXPECT_TRUE(Until([&] { return Knows(guard, enemy) && Faces(guard, enemy->pos, 0.5f); }, 5));
  // Once the enemy is known, no place may be left over that the guard would still go on watching.
  EXPECT_EQ(guard->ai->watch_places.places.count, 0u);
}

TEST_F(Village, ABushHidesWhoCrouchesBehindItAndGrassWhoLies) {
  const c_Vector3 watcher{-57, -34, 1.7f};
  const struct {
    c_Vector3 plant;
    u32 hidden, seen;
  } cases[] = {{{-41, -54, 0}, PL_CROUCH, PL_STAND}, {{-50, -50, 0}, PL_PRONE, PL_CROUCH}};
  for (const auto& c : cases) {
    // The enemy stands 1.3 m beyond the plant on the watcher's line. For the grass the way is (7,
    // -16), its unit vector about (0.40, -0.92), and he stands at about (-49.5, -51.2). Clearing z
    // first keeps him on the ground.
    c_Vector3 way = c.plant - watcher;
    way.z = 0;
    c_GM_player* const enemy = Dummy(BLUE, c.plant + AI_Unit(way) * 1.3f);
    for (const u32 stance : {c.hidden, c.seen}) {
      enemy->ai->script_mode_props.stance = stance;
      // The new stance must be reached and no change be under way, or the body would be measured
      // halfway between two heights.
      ASSERT_TRUE(Until([&] { return enemy->stance.now == stance && !enemy->stance.change; }));
      const bool hides = stance == c.hidden;
      // Comparing with hides tests both directions. The hiding stance must give less than 0.3 here
      // and exactly 0 in the next call; the other stance must give at least 0.3 here and something
      // other than 0 there.
      EXPECT_EQ(enemy->GetVisibility(watcher, nullptr, nullptr, stance, false) < 0.3f, hides) << stance;
      EXPECT_EQ(enemy->GetVisibility(watcher, nullptr, nullptr, stance, true) == 0, hides) << stance;
    }
  }
}

TEST_F(Village, AFigureFarAwayIsGlimpsedFirstAndGivesItselfAwayByANoise) {
  c_GM_player* const guard = Soldier(RED, {-20, -46, 0}, EAST, AI_PROP_NO_FIRE);
  guard->ai->SetScriptMode(true);
  c_GM_player* const enemy = Dummy(BLUE, {20, -46, 0});
  const s_GM_pl_ai_glimpse* glimpse = nullptr;
  // The pointer is assigned inside the condition, so it is null until the glimpse exists and its
  // level is read only after that.
  ASSERT_TRUE(Until([&] { return (glimpse = guard->ai->situation.FindGlimpse(enemy)) && glimpse->level > 0.3f; }));
  // A mere glimpse gives 3 here, while an enemy who was only heard gives 2 in the tests on the
  // other level.
  EXPECT_EQ(guard->ai->situation.KnowsAbout(enemy->gnt_player), 3u);

  const s_sphere noise{enemy->pos, 50};
  AlertEnemiesInSphere(GNT_NOISE_SHOT, &noise, enemy, nullptr);
  // No frame runs in between: the noise turns the glimpse into full knowledge within the call
  // itself. Without a glimpse the same noise would make him only a suspect.
  EXPECT_TRUE(Knows(guard, enemy));
  EXPECT_GT(guard->speech.busy_time, 0) << "he calls it out";
}

TEST_F(Village, WhoLiesIsSeenLaterAndNobodyHearsFurtherThanHisRange) {
  c_GM_player* const stands = Dummy(BLUE, {8, -43, 0});
  c_GM_player* const lies = Dummy(BLUE, {8, -49, 0});
  lies->ai->script_mode_props.stance = PL_PRONE;
  ASSERT_TRUE(Until([&] { return lies->stance.now == PL_PRONE && !lies->stance.change; }));
  // Both enemies are about 23.2 m from the guard, 3 m to either side of his line of sight, so only
  // their stance can make the difference.
  c_GM_player* const guard = Soldier(RED, {-15, -46, 0}, EAST, AI_PROP_NO_FIRE | AI_PROP_DEAF);
  guard->ai->SetScriptMode(true);
  ASSERT_TRUE(Until([&] { return Knows(guard, stands); }));
  EXPECT_FALSE(Knows(guard, lies)) << "who lies is seen later";
  EXPECT_TRUE(Until([&] { return Knows(guard, lies); }));

  c_GM_player* const listener = Soldier(RED, {40, -46, 0}, EAST, AI_PROP_NO_FIRE | AI_PROP_NO_SIGHT);
  s_SC_P_AI_props props = listener->ai->props;
  props.hearRange = 30;
  listener->ai->SetProps(&props);
  // The noise reaches 50 m and covers the listener both times, so his own range of 30 decides. The
  // unheard case has to come first, because nothing makes him forget the enemy between the rounds.
  for (const auto& [distance, heard] : {std::pair{31.0f, false}, {29.0f, true}}) {
    const s_sphere noise{listener->pos - c_Vector3{distance, 0, 0}, 50};
    AlertEnemiesInSphere(GNT_NOISE_SHOT, &noise, stands, nullptr);
    EXPECT_EQ(listener->ai->situation.CountEnemies() != 0, heard) << "he hears 30 m far, the noise is at " << distance;
  }
}

TEST_F(Village, ANoiseBeyondTheWallIsLookedIntoOnceAllIsQuiet) {
  c_GM_player* const guard = Soldier(RED, BEHIND_WALL, SOUTH, AI_PROP_NO_SIGHT);
  c_GM_pl_ai& ai = *guard->ai;
  ai.wish.stance = PL_CROUCH;
  ai.peace.peace_time = 10;
  ai.peace.stand_up_timer = 0;
  // Glances also fill the watch places, so they are off and the place looked at below can only
  // stem from the noise.
  ai.peace.glance_timer = AI_NEVER;
  c_GM_player* const enemy = Dummy(BLUE, OPEN_GROUND);
  Seconds(1);
  ai.situation.Suspect(AI_SUSPECT_HEARD, enemy, AI_Raised(enemy->pos, 1.5f));
  // With the alarm put off for good, the suspicion has to end in a look over the wall.
  ai.situation.suspects[0].alarm = AI_NEVER;
  // This refers to the first slot of the array before it is filled, and each poll below reads its
  // current content.
  const s_GM_pl_ai_watchplace& place = ai.watch_places.places[0];
  ASSERT_TRUE(Until([&] { return place.kind == AI_PLACE_CHECK; }, 1));
  Seconds(0.5f);
  EXPECT_EQ(guard->stance.now, PL_CROUCH);
  // He has to stand up for the look; crouched, as he still is half a second after the place was
  // made, he stays behind the wall.
  EXPECT_TRUE(Until([&] { return place.kind == AI_PLACE_LOOK && guard->stance.now == PL_STAND; }, 4));
  EXPECT_TRUE(Until([&] { return !ai.watch_places.places.count; }, 4));
}

TEST_F(Village, AWoundTurnsItsVictimAndHisFallMakesThoseBesideHimSuspicious) {
  // Neither seeing nor hearing the enemy, these soldiers can learn of him only through the hit and
  // the fall.
  const u32 senseless = AI_PROP_NO_SIGHT | AI_PROP_DEAF;
  c_GM_player* const victim = Soldier(RED, OPEN_GROUND, NORTH, senseless);
  c_GM_player* const beside = Soldier(RED, {3, -46, 0}, NORTH, senseless);
  c_GM_player* const away = Soldier(RED, {12, -46, 0}, NORTH, senseless);
  c_GM_player* const enemy = Dummy(BLUE, {-15, -46, 0});
  // The direction is that of the flight, eastwards from the attacker to the victim. The victim has
  // to turn against it, to the west.
  s_GM_pl_hit hit{.attacker = enemy, .dir = {1, 0, 0}, .weapon = RIFLE, .damage = 5};
  victim->ApplyDamage(&hit, PL_DAMAGE_WEAPON);
  EXPECT_TRUE(Until([&] { return Faces(victim, enemy->pos, 0.35f); }, 3));

  // An unnoticeable attacker raises no suspicion beside the victim. The flag must be cleared again
  // before the deadly hit, which is meant to raise it.
  enemy->ai->props.flags |= AI_PROP_UNNOTICEABLE;
  AlertNearPlayerHit(victim, enemy, &enemy->pos);
  EXPECT_EQ(beside->ai->situation.CountEnemies(), 0u);
  enemy->ai->props.flags &= ~AI_PROP_UNNOTICEABLE;
  hit.damage = 1000;
  victim->ApplyDamage(&hit, PL_DAMAGE_WEAPON);
  // The man 3 m away suspects the attacker at once, with no frame in between; the one 12 m away
  // learns nothing.
  EXPECT_TRUE(beside->ai->situation.FindSuspect(enemy));
  EXPECT_EQ(away->ai->situation.CountEnemies(), 0u);
  EXPECT_TRUE(Until([&] { return Faces(beside, enemy->pos); }, 3));
}

TEST_F(Village, TheHumanWhoBumpsIntoASoldierIsLookedAtAndKnownWhenHostile) {
  c_GM_player* const human = GM_LocalCharacter();
  for (const u32 hostile : {0, 1}) {
    GM_level.SetSideAlly(0, RED, hostile);
    // The second round takes place 10 m further east, away from the soldier left over from the
    // first.
    const c_Vector3 start{10.0f * static_cast<float>(hostile), -46, 0};
    // He stands 1.5 m in front of the human and faces away, blind and deaf, so he can notice him
    // only by the touch.
    c_GM_player* const soldier = Soldier(RED, start + c_Vector3{0.2f, 1.5f, 0}, NORTH, AI_PROP_NO_SIGHT | AI_PROP_DEAF);
    human->SetPos_FromScript(&start, nullptr, nullptr, 0);
    Do("key W 0.8");
    EXPECT_TRUE(Until([&] { return std::fabs(COM_hlp_GetAnglesDiff(soldier->view.yaw, NORTH)) > 0.5f; }, 2)) << hostile;
    EXPECT_EQ(Knows(soldier, human), hostile);
    Seconds(0.8f);
  }
}

TEST_F(Village, OnlyTheSixteenNearestEnemiesAreKeptInMind) {
  c_GM_pl_ai_situation& situation = Dummy(RED, OPEN_GROUND)->ai->situation;
  // These characters are never put into the level; their addresses merely tell the entries apart.
  c_GM_player enemies[18];
  const auto at = [](int metres) { return OPEN_GROUND + c_Vector3{static_cast<float>(metres), 0, 0}; };
  // The distances run from 10 to 26 m. The seventeenth enemy is the farthest, so he finds no room
  // among the sixteen.
  for (int i = 0; i < 17; i++) situation.UpdateEntry(&enemies[i], at(10 + i), false);
  EXPECT_FALSE(situation.FindEntry(&enemies[16]));
  situation.UpdateEntry(&enemies[17], at(5), false);
  // The entries are sorted with the nearest first: the newcomer at 5 m takes slot 0, and the one
  // at 25 m, the farthest until then, drops out.
  EXPECT_EQ(situation.known[0].player, &enemies[17]);
  EXPECT_FALSE(situation.FindEntry(&enemies[15]));
  // The entries point into the local array, which ends with this test while their owner lives on
  // in the level, so they have to be dropped here.
  situation.Forget(1);
}

TEST_F(Village, AnIdleSoldierGlancesAtThePointOfInterestNearHim) {
  const c_Vector3 flag{-45, -40, 4};
  c_GM_player* const near = Soldier(RED, {-45, -46, 0}, EAST);
  const c_GM_player* const far = Soldier(RED, {-45, -52, 0}, EAST);
  const auto glances_at_flag = [&](c_GM_pl_ai* ai) {
    u32 count = 0;
    for (int i = 0; i < 200; i++) {
      ai->peace.glance_timer = 0;
      ai->DoTick(0.001f);
      // The exchange reads the count and clears it, so the next tick starts with no places. The
      // slot itself keeps its content, and its point can still be compared.
      count += std::exchange(ai->watch_places.places.count, 0) && ai->watch_places.places[0].point.Dist(flag) < 0.01f;
    }
    return count;
  };
  // The target of a glance varies, so it takes 200 forced ones. The flag is 6 m from the near
  // soldier and 12 m from the far one, who must not pick it even once.
  EXPECT_GT(glances_at_flag(near->ai.get()), 30u);
  EXPECT_EQ(glances_at_flag(far->ai.get()), 0u);
  EXPECT_TRUE(Until([&] {
    near->ai->peace.glance_timer = 0;
    // A negative pitch looks up, here to the flag at a height of 4 m.
    return Faces(near, flag) && near->view.pitch < -0.2f;
  }));
}
