// Fighting from cover: when a soldier shows himself, whom he shoots at and with what.
#include <set>

#include "game/ai/alerts.h"
#include "game/characters/commands/team_commands.h"
#include "game/level/physics/line_collide.h"
#include "game/players/who_plays.h"
#include "game/script/functions/players.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"
#include "tests/game/ai/combat/village.h"

TEST_F(Village, BehindALowWallHeHidesRisesToFireAndIsDrivenDownByShotsThatPass) {
  c_GM_player* const soldier = Soldier(RED, {4, -26, 0}, SOUTH);
  c_GM_pl_ai& ai = *soldier->ai;
  const s_GM_pl_ai_shooting& shot = ai.battle.shooting;
  c_GM_player* const enemy = Target(BLUE, OPEN_GROUND);
  // The enemy's eyes serve twice: as the point from which the soldier must be out of sight, and as
  // the start of the shot that passes him.
  const c_Vector3 muzzle = enemy->ai->GetEye();
  const auto is_hidden = [&] { return soldier->GetVisibility(muzzle, nullptr, nullptr, soldier->stance.now, 0) == 0; };
  ai.situation.UpdateEnemy(enemy->gnt_player);
  ASSERT_TRUE(Until([&] { return ai.battle.state == AI_BATTLE_COVERED && is_hidden(); }));
  EXPECT_TRUE(ai.move.hideout->Line());

  // Health is filled up so that a later wound comes from fire given out of cover and not from
  // shots on his way there.
  enemy->health.Restore();
  // Waiting for the pause between two bursts shows that he stays up during it; only the near shot
  // below sends him down.
  ASSERT_TRUE(Until([&] { return IsHurt(enemy) && shot.fire_phase == AI_FIRE_PAUSE; }, 20));
  EXPECT_FALSE(is_hidden());
  // Doubled, so that the line goes on as far behind him as the muzzle is in front and passes him
  // instead of ending at him.
  const c_Vector3 way = (AI_Raised(soldier->pos, 1.3f) - muzzle) * 2;
  AlertNearShotLine(&muzzle, &way, enemy);
  Frames(2);
  EXPECT_EQ(shot.shoot_state, AI_SHOOT_CHOOSING);
  EXPECT_TRUE(Until(is_hidden, 1.5f));

  // The soldier has something to do meanwhile, every other time.
  std::set<long> seconds;
  // The lengths are rounded to whole seconds and gathered in a set, so repetitions fall together.
  // Twenty calls have to bring both 1 and 2 and nothing else.
  for (int i = 0; i < 20; i++) seconds.insert(std::lround(PlayHiddenIdle(soldier, 1.2f)));
  EXPECT_EQ(seconds, (std::set<long>{1, 2})) << "the one of 3 s is too long";
}

TEST_F(Village, NoShotFromTheGroundReachesWhoCrouchesBehindAWall) {
  c_GM_player* const hidden = Dummy(RED, BEHIND_WALL);
  hidden->ai->script_mode_props.stance = PL_CROUCH;
  // Both conditions are needed: the stance may already be the new one while the change to it is
  // still going on.
  ASSERT_TRUE(Until([&] { return hidden->stance.now == PL_CROUCH && !hidden->stance.change; }));
  const auto meets = [&](const c_Vector3& from, const c_Vector3& to) {
    // A tenth longer than the way to the point, so that a body just behind it is met as well.
    const c_Vector3 way = (to - from) * 1.1f;
    s_COM_COL_info_col hits[16];
    s_GAM_COL_LineCollide line;
    line.start = &from;
    line.segment = &way;
    line.flags = COLF_GEOMETRY | COLF_PLAYERS;
    line.capacity = std::size(hits);
    line.results = hits;
    // The first hit decides. When the wall comes before the man, the shot counts as stopped
    // although the line may go on to him.
    return GAM_COL_GetLineCollide(&line) && hits[0].kind == GAM_COL_HIT_PLAYER;
  };
  // Each look sweeps heights from 1 to 1.7 m and 0.2 m to either side, from a standing man's 1.6
  // m. From 80 m the line runs flatter over the wall than from 25 m, so both are tried.
  for (int look = 0; look < 5; look++) {
    Seconds(0.7f);  // he moves a little
    for (const float distance : {25.0f, 80.0f})
      for (float height = 1; height < 1.7f; height += 0.01f)
        for (const float beside : {-0.2f, -0.1f, 0.0f, 0.1f, 0.2f})
          ASSERT_FALSE(meets({0, -30 - distance, 1.6f}, hidden->pos + c_Vector3(beside, 0, height)))
              << height << " m up, from " << distance << " m";
  }
}

TEST_F(Village, BehindAWallHeLeavesRoomToAFallenComrade) {
  c_GM_player* const enemy = Target(BLUE, OPEN_GROUND);
  c_Vector3 place[2];
  // Both soldiers start at the same point with the same enemy, so without regard to the body the
  // second would take the first one's place. AI_PROP_NO_FIRE keeps them from killing the enemy
  // that they hide from.
  for (c_Vector3& taken : place) {
    c_GM_player* const soldier = Soldier(RED, {0, -26, 0}, SOUTH, AI_PROP_NO_FIRE);
    soldier->ai->props.coverSearchMax = 5;  // there is only the wall
    soldier->ai->situation.UpdateEnemy(enemy->gnt_player);
    ASSERT_TRUE(Until([&] { return soldier->ai->battle.state == AI_BATTLE_COVERED; }));
    EXPECT_TRUE(soldier->ai->move.hideout->Line());
    // Noted before he is killed, because the fall may move him.
    taken = soldier->pos;
    soldier->Kill(nullptr, 0, 10000);
    Seconds(2);
  }
  EXPECT_GT(place[0].Dist(place[1]), 1);
}

TEST_F(Village, HisRestBehindCoverEndsWhenHeRuns) {
  c_GM_player* const soldier = Soldier(RED, BEHIND_WALL, EAST, AI_PROP_NO_SIGHT);
  ASSERT_TRUE(Until([&] {
    soldier->stance.now = PL_CROUCH;
    // An idle does not come with each call, so it is asked for again until an overlay runs. The
    // stance is set anew each time because these idles belong to one who crouches.
    PlayHiddenIdle(soldier, 60);
    return soldier->anims.overlay_count > 0;
  }));
  Walk(soldier, BEHIND_WALL + c_Vector3(12, 0, 0), PL_STAND, 1);
  // Walking speed is reached first; only then is it certain that he runs, and the rest must have
  // ended by that time.
  ASSERT_TRUE(Until([&] { return soldier->vel.Length() > 3; }, 2));
  EXPECT_EQ(soldier->anims.overlay_count, 0u);
}

TEST_F(Village, OneWhoIsOutflankedGoesRoundToTheOtherSide) {
  c_GM_player* const soldier = Soldier(RED, BEHIND_WALL, SOUTH, AI_PROP_NO_FIRE);
  c_GM_pl_ai& ai = *soldier->ai;
  // The short search leaves him the wall and little else, so the new cover has to be its other
  // side.
  ai.props.coverSearchMax = 4;
  c_GM_player* const enemy = Target(BLUE, OPEN_GROUND);
  ASSERT_TRUE(Until([&] { return ai.battle.state == AI_BATTLE_COVERED; }));
  const c_Vector3 behind_him{1, -17, 0};
  enemy->SetPos_FromScript(&behind_him, nullptr, nullptr, 0);
  Frames(2);
  // Moving the enemy is not enough, since the soldier acts on the place that he knows; this tells
  // him the new one.
  ai.situation.UpdateEnemy(enemy->gnt_player);
  EXPECT_TRUE(Until([&] { return ai.battle.state == AI_BATTLE_OPEN; }, 2));
  // The wall is north of y = -30 and the enemy now stands at y = -17, so a place further south has
  // the wall between them.
  EXPECT_TRUE(Until([&] { return ai.battle.state == AI_BATTLE_COVERED && soldier->pos.y < -30; }, 25));
}

TEST_F(Village, AtACornerHeOnlyLooksOutForANoiseUntilAScriptTakesHimAway) {
  c_GM_player* const soldier = Soldier(RED, {-26, -19, 0}, EAST, AI_PROP_NO_SIGHT);
  c_GM_pl_ai& ai = *soldier->ai;
  ai.props.coverSearchMax = 3;
  // A value left over from an earlier corner would make him behave as if he had already been
  // driven out of this one, so taking a corner has to set it to 0.
  ai.hide_pose.uncovered_time = 1;  // it was driven from another corner before
  c_GM_player* const enemy = Target(BLUE, {-8, -22, 0});
  // A mere suspicion, at the height of the enemy's chest: enough for him to take the corner and
  // look, but not to fire, which the check for wounds confirms below.
  ai.situation.Suspect(AI_SUSPECT_HEARD, enemy, AI_Raised(enemy->pos, 1.5f));
  ASSERT_TRUE(Until([&] { return ai.hide_pose.hideout; }, 15));
  EXPECT_EQ(ai.hide_pose.uncovered_time, 0);
  // The free line is tested from the eyes, so the change from blocked to free shows that he really
  // leans out and does not just change his phase.
  EXPECT_FALSE(AI_IsLineFree(ai.GetEye(), enemy->ai->GetEye()));
  EXPECT_TRUE(Until([&] { return AI_IsLineFree(ai.GetEye(), enemy->ai->GetEye()); }));
  EXPECT_EQ(ai.hide_pose.phase, AI_CORNER_LOOK_OUT);
  EXPECT_TRUE(Until([&] { return ai.hide_pose.phase == AI_CORNER_REST; }, 3));
  EXPECT_FALSE(IsHurt(enemy));

  // The corner pose shifts his eyes away from his feet. After a script has moved him, a shift kept
  // from the corner would leave him seeing from the old place.
  soldier->SetPos_FromScript(&OPEN_GROUND, nullptr, nullptr, 0);
  Frames(2);
  EXPECT_LT(ai.GetEye().DistXY(OPEN_GROUND), 1) << "his eyes come along";
}

TEST_F(Village, CoverFireIsLongBurstsMostlyAtTheMarkedEnemy) {
  c_GM_pl_ai& ai = *Soldier(RED, BEHIND_WALL, SOUTH)->ai;
  c_GM_player* const marked = Target(BLUE, {-6, -46, 0});
  const c_GM_player* const other = Target(BLUE, {6, -46, 0});
  ai.situation.UpdateEnemy(marked->gnt_player);
  ai.situation.UpdateEnemy(other->gnt_player);
  ai.team_cmd.SetMode(AI_TEAM_JOINED);
  ai.team_cmd.SetTask(TEAMCMD_COVER_FIRE, nullptr, marked, 1, nullptr);

  u32 at_marked = 0;
  for (int i = 0; i < 400; i++) {
    s_GM_pl_ai_targetreq request{.stances = AI_MAY_BOTH, .max_targets = 3};
    at_marked += ai.spots.FindShootTarget(&request) && request.player == marked;
  }
  // Three of four choices should fall on the marked enemy: 400 * 0.75 = 300. Chance alone spreads
  // this by about 9, so 35 leaves room for four times that.
  EXPECT_NEAR(at_marked, 300, 35);
  const s_GM_pl_ai_shooting& shot = ai.battle.shooting;
  // The burst must still have more than 1.4 s to go, so that the 0.3 s waited below cannot reach
  // its natural end.
  ASSERT_TRUE(Until([&] { return shot.fire_phase == AI_FIRE_FIRING && ai.battle.GetFireTime(nullptr) > 1.4f; }, 20));
  // Half as much again as the limit at which he would cease fire; only the order to give cover
  // fire keeps him shooting.
  ai.situation.suppression = 1.5f * ai.props.suppressionNoFire;  // which would stop anybody else
  Seconds(0.3f);
  EXPECT_EQ(shot.shoot_state, AI_SHOOT_ENEMY);
}

TEST_F(Village, HisAimFollowsWhatHeLearnsOfAnEnemyBehindAHut) {
  // Neither seeing nor hearing, he knows of the enemy just what UpdateEnemy tells him, so the test
  // decides when he learns of the move.
  c_GM_player* const soldier = Soldier(RED, OPEN_GROUND, EAST, AI_PROP_NO_SIGHT | AI_PROP_DEAF);
  c_GM_pl_ai& ai = *soldier->ai;
  ai.props.coverSearchMax = 0;
  c_GM_player* const enemy = Target(BLUE, {9, -46, 0});
  ai.situation.UpdateEnemy(enemy->gnt_player);
  ASSERT_TRUE(Until([&] { return ai.battle.shooting.fire_phase == AI_FIRE_FIRING && ai.shoot_req.player == enemy; }));
  const c_Vector3 behind_hut{30.4f, -1, 0};
  enemy->SetPos_FromScript(&behind_hut, nullptr, nullptr, 0);
  Frames(1);
  // The news comes while he is firing at the old place. He has to turn within 0.3 s instead of
  // finishing the burst there.
  ai.situation.UpdateEnemy(enemy->gnt_player);
  EXPECT_TRUE(Until([&] { return Faces(soldier, behind_hut); }, 0.3f));
}

TEST_F(Village, ANewFightDoesNotBeginWithTheBurstsThatWereLeftOfTheLast) {
  c_GM_pl_ai& ai = *Soldier(RED, OPEN_GROUND, EAST, AI_PROP_NO_SIGHT | AI_PROP_DEAF)->ai;
  ai.props.coverSearchMax = 0;
  const c_GM_player *const first = Target(BLUE, {9, -46, 0}), *const second = Target(BLUE, {-9, -46, 0});
  ai.situation.UpdateEnemy(first->gnt_player);
  // Forgetting the enemy while he fires leaves bursts over, which is the state that must not pass
  // into the next fight.
  ASSERT_TRUE(Until([&] { return ai.battle.shooting.fire_phase == AI_FIRE_FIRING; }));
  ai.situation.Forget(1);
  // Two frames without an enemy, so that the old fight can end before the new one is announced.
  Frames(2);
  ai.situation.UpdateEnemy(second->gnt_player);
  // The second enemy stands on the other side of him. Within 0.8 s the aim has to be at that one,
  // too soon for old bursts to be fired off first.
  EXPECT_TRUE(Until([&] { return ai.shoot_req.player == second; }, 0.8f));
}

TEST_F(Village, TheHumanIsWarnedByWeakFirstShots) {
  GM_level.SetSideAlly(0, RED, 1);
  c_GM_player* const human = GM_LocalCharacter();
  human->gnt_player->info.flags |= GNT_INFO_WATCHED;
  // The new maximum has to be set first, as Restore fills the health up to it. With this much he
  // outlives the fire for as long as the test watches.
  human->health.SetFull(1e5f);
  human->health.Restore();
  human->SetPos_FromScript(&OPEN_GROUND, nullptr, nullptr, 0);
  c_GM_pl_ai& ai = *Soldier(RED, {11, -46, 0}, WEST)->ai;
  ai.props.coverSearchMax = 0;
  ASSERT_TRUE(Until([&] { return ai.situation.fire_started; }));
  // The first fire begins while the reaction is still pending, which marks the shots meant as a
  // warning. Later, within 4 s, he fires with the reaction over.
  EXPECT_TRUE(ai.situation.reaction_pending);
  EXPECT_TRUE(Until([&] { return ai.situation.fire_started && !ai.situation.reaction_pending; }, 4));
}

TEST_F(Village, TheWeaponInHandFitsTheDistanceAndStealth) {
  c_GM_player* const soldier = Soldier(RED, OPEN_GROUND, NORTH, AI_PROP_NO_SIGHT | AI_PROP_NO_FIRE);
  c_GM_player* const enemy = Dummy(BLUE, {10, -46, 0});
  c_tweap& pistol = *GM_weapons.GetTweap(PISTOL);
  // The pistol and its first batch both carry a mark for loudness, and both are cleared to make it
  // a weapon for stealth.
  pistol.flags &= ~WTF_LOUD;
  pistol.batches[0].flags &= ~WBF_LOUD;
  // The rifle is meant for 15 m and more. So 10 m calls for the pistol and 20 m for the rifle,
  // while at 40 m stealth outweighs the distance and brings the pistol back.
  GM_weapons.GetTweap(RIFLE)->ai_near = 15;
  const struct {
    float distance;
    u32 stealth, weapon;
  } cases[] = {{10, 0, PISTOL}, {20, 0, RIFLE}, {40, 1, PISTOL}};
  for (const auto& each : cases) {
    // The enemy himself stays where he is. Only the place the soldier believes him to be at
    // changes, and as he sees nothing, nothing corrects it.
    soldier->ai->situation.Notice(enemy, soldier->pos + c_Vector3{each.distance, 0, 0});
    soldier->ai->props.coverSearchMax = 0;
    Group(RED).stealth_mode = each.stealth;
    // Lets the next choice of weapon come at once instead of after the rest of the waiting time.
    soldier->ai->weapon_choice.period_timer = 0;
    EXPECT_TRUE(Until([&] { return soldier->GetCurWeapon()->type->id == each.weapon; }, 3)) << each.distance;
    Seconds(1);
  }
}

TEST_F(Village, WithNothingButAKnifeLeftHeRunsAfterHisEnemyAndStabsHim) {
  constexpr u32 KNIFE = 41;
  c_GM_player* const soldier = Soldier(RED, OPEN_GROUND, EAST);
  soldier->inventory.GiveWeapon(KNIFE, false);
  // The rounds in the guns and the ammunition carried have to go together; with either left he
  // would shoot or reload instead of using the knife.
  for (const u32 gun : {PISTOL, RIFLE}) std::ranges::fill(soldier->inventory.GetWeapon(gun)->rounds, 0u);
  for (const u32 rounds : {1, 2}) soldier->inventory.SetAmmo(rounds, 0, false);
  c_GM_player* const enemy = Target(BLUE, {25, -46, 0});
  soldier->ai->situation.UpdateEnemy(enemy->gnt_player);
  // From 25 m he has come closer than 12 m without a wound given, so he is running and not
  // shooting. The enemy is then moved, and the stab shows that he follows.
  ASSERT_TRUE(Until([&] { return soldier->pos.Dist(enemy->pos) < 12; }));
  EXPECT_FALSE(IsHurt(enemy));
  const c_Vector3 elsewhere{20, -36, 0};
  enemy->SetPos_FromScript(&elsewhere, nullptr, nullptr, 0);
  EXPECT_TRUE(Until([&] { return IsHurt(enemy); }));
}

TEST_F(Village, BelowAnEnemyWhomNoKnifeReachesHeDoesNotStandAndWait) {
  constexpr u32 KNIFE = 41;
  c_GM_player* const soldier = Soldier(RED, OPEN_GROUND, EAST);
  soldier->inventory.GiveWeapon(KNIFE, false);
  for (const u32 gun : {PISTOL, RIFLE}) std::ranges::fill(soldier->inventory.GetWeapon(gun)->rounds, 0u);
  for (const u32 rounds : {1, 2}) soldier->inventory.SetAmmo(rounds, 0, false);
  c_GM_player* const enemy = Target(BLUE, {3, -38, 0});
  // Wraps a test of the distance so that each check first updates the scene: once the soldier is
  // within 3 m the enemy is lifted to 2.4 m, otherwise his height is left alone. The soldier is
  // told of the place each time. `test` is captured by copy because the returned lambda outlives
  // this call.
  const auto climbs_and = [&](auto test) {
    return [=] {
      const c_Vector3 roof{3, -38, soldier->pos.DistXY(enemy->pos) < 3 ? 2.4f : enemy->pos.z};
      enemy->SetPos_FromScript(&roof, nullptr, nullptr, 0);
      soldier->ai->situation.UpdateEnemy(enemy->gnt_player);
      return test(soldier->pos.DistXY(roof));
    };
  };
  ASSERT_TRUE(Until(climbs_and([](float distance) { return distance < 2; }), 40));
  // Having come within 2 m he must go away again, further than 6 m, although he still knows where
  // the enemy is.
  EXPECT_TRUE(Until(climbs_and([](float distance) { return distance > 6; }), 12));
}

TEST_F(Village, NobodyRunsWithAKnifeWhoHasOrdersOrSomethingBetter) {
  constexpr u32 KNIFE = 41;
  const c_Vector3 there{25, -46, 0};
  const struct {
    const char* why;
    std::function<void(c_GM_player*)> forbid;
  } cases[] = {
      {"he holds his fire", [](c_GM_player* s) { s->ai->props.flags |= AI_PROP_NO_FIRE; }},
      {"his group waits in ambush", [](c_GM_player*) { Group(RED).stealth_mode = 1; }},
      {"he was told to hold",
       [](c_GM_player* s) {
         s->ai->team_cmd.SetMode(2);
         s->ai->team_cmd.SetTask(TEAMCMD_HOLD, nullptr, nullptr, 1, nullptr);
       }},
      {"his pistol is loaded",
       [](c_GM_player* s) {
         // The knife is in his hand and the next choice of weapon is put off, so that nothing but
         // the five rounds in the pistol can keep him from charging.
         s->inventory.GetWeapon(PISTOL)->rounds[0] = 5;
         s->ai->weapon_choice.TakeItemInHand(KNIFE);
         s->ai->weapon_choice.period_timer = 100;
       }},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.why);
    c_GM_player* const soldier = Soldier(RED, OPEN_GROUND, EAST);
    soldier->inventory.GiveWeapon(KNIFE, false);
    for (const u32 gun : {PISTOL, RIFLE}) std::ranges::fill(soldier->inventory.GetWeapon(gun)->rounds, 0u);
    for (const u32 rounds : {1, 2}) soldier->inventory.SetAmmo(rounds, 0, false);
    soldier->ai->props.coverSearchMax = 0;
    // Comes after the guns have been emptied, since one case loads the pistol again.
    each.forbid(soldier);
    c_GM_player* const enemy = Target(BLUE, there);
    soldier->ai->situation.UpdateEnemy(enemy->gnt_player);
    // Here Until has to run out: at no check during 8 s may he be charging.
    EXPECT_FALSE(Until([&] { return soldier->ai->battle.state == AI_BATTLE_CHARGING; }, 8));
    // The group's mode outlives the soldier and would forbid the charge in the following cases for
    // the wrong reason. Both men are removed too, so that the next pair meets nobody else.
    Group(RED).stealth_mode = 0;
    for (c_GM_player* const gone : {soldier, enemy}) SC_P_Release(gone->gnt_player);
    Frames(2);
  }
}

TEST_F(Village, TwoSquadsAdvanceFromCoverToCoverAndFightItOut) {
  std::vector<c_GM_player*> soldiers;
  for (const float x : {-4.0f, 0.0f, 4.0f})
    for (const u32 side : {RED, BLUE}) {
      // Mirrors the two squads: red starts at y = -22 and goes north to -12, blue starts at 22 and
      // goes south to 12.
      const float south = side == RED ? 1 : -1;
      soldiers.push_back(Soldier(side, {x, -22 * south, 0}, side == RED ? NORTH : SOUTH));
      Send(soldiers.back(), {x, -12 * south, 0}, 6);
    }
  const auto count = [&](auto test) { return std::ranges::count_if(soldiers, test); };
  // At least three of the six have to be in cover at the same moment, and afterwards at least two
  // have to fall, so that cover does not bring the fight to a standstill.
  EXPECT_TRUE(
      Until([&] { return count([](c_GM_player* s) { return s->ai->battle.state == AI_BATTLE_COVERED; }) > 2; }, 30));
  EXPECT_TRUE(Until([&] { return count(IsDead) > 1; }, 60));
}
