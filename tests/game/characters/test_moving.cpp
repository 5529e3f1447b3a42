/*
 * Plays the local character through simulated keys on the course and compares his position, speed,
 * stance and animation with known numbers. Most tests put him at a place, start a key with `Do`,
 * which returns while the key is still down, and look at him before it is released; `Hold` is for
 * keys whose effect is checked afterwards. Frames advance only through the waiting calls, so
 * durations must fit together: a key that outlives its check would steer the next step. Heading 0
 * looks along +y and a positive pitch looks down.
 */
#include <cmath>

#include "engine/skeleton/bones.h"
#include "game/characters/anim/animation_numbers.h"
#include "game/level/level.h"
#include "game/players/who_plays.h"
#include "game/weapons/weapon.h"
#include "tests/game/characters/course.h"

class Moving : public c_Course {
 protected:
  void SetUp() override { ASSERT_TRUE(Enter()); }
  // Measured from the character's own position, so the result doesn't depend on the ground he
  // stands on.
  static float Height(u32 bone) {
    c_Vector3 at;
    EXPECT_TRUE(Me().GetWorldBonePos(bone, &at));
    return at.z - Me().pos.z;
  }
};

TEST_F(Moving, KeysGiveDirectionSpeedAndAnimation) {
  const struct {
    std::vector<const char*> keys;
    c_Vector3 velocity;  // looking east
    i32 animation;
    // Rows that name no weapon use the rifle. The machine gun slows him to 2.9 * 0.8 = 2.32
    // walking and 5 * 0.85 = 4.25 running.
    u32 weapon = RIFLE;
  } cases[] = {
      {{}, {}, 0},
      {{"W"}, {2.9f, 0, 0}, 30},
      {{"S"}, {-2, 0, 0}, 31},
      {{"D"}, {0, -2.2f, 0}, 32},
      {{"A"}, {0, 2.2f, 0}, 33},
      {{"W", "S"}, {}, 0},
      {{"W", "Left Shift"}, {5, 0, 0}, 70},
      {{"S", "Left Shift"}, {-2, 0, 0}, 31},
      {{"W", "C"}, {1.8f, 0, 0}, 230},
      {{"W"}, {2.9f * 0.8f, 0, 0}, 30, MACHINE_GUN},
      {{"W", "Left Shift"}, {5 * 0.85f, 0, 0}, 70, MACHINE_GUN},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.animation);
    if (Me().GetCurWeapon()->type->id != c.weapon) {
      Me().inventory.AddWeapon(c.weapon);
      Me().inventory.SelectWeapon(c.weapon);
      // The change of weapon has to be over before speed and animation are measured.
      Seconds(2);
    }
    Put({-10, 1, 0}, PI / 2);
    for (const char* key : c.keys) Do(std::string("key ") + key + " 1.4");
    // The keys are down for 1.4 seconds. Speed is read at 1.2, and a second later, with the keys
    // up for 0.8, he must stand completely still.
    Seconds(1.2f);
    EXPECT_LT(Me().vel.Dist(c.velocity), 0.05f);
    EXPECT_EQ(Shown(), c.animation);
    EXPECT_NEAR(Me().pos.z, 0, 0.03f);
    Seconds(1);
    EXPECT_EQ(Me().vel.Length2(), 0);
  }
}

TEST_F(Moving, WhoAppearsWhereAnotherStandsGetsAPlaceBeside) {
  const c_Vector3 point{-10, -5, 0};
  std::vector<c_GM_player*> there;
  for (u32 i = 0; i < 4; i++) {
    there.push_back(Add(point));
    ASSERT_TRUE(there.back());
    // Each newcomer is compared with all who came before him, so no two of the four may overlap.
    for (u32 k = 0; k < i; k++) EXPECT_GT(there[i]->pos.DistXY(there[k]->pos), 0.6f);
    EXPECT_LT(there[i]->pos.DistXY(point), 2);
    EXPECT_NEAR(there[i]->pos.z, 0, 0.05f);
  }
  // A character that is put into another all the same walks out of him.
  Put(there[0]->pos);
  Hold("W", 1);
  EXPECT_NEAR(Me().pos.z, 0, 0.05f);
  EXPECT_GT(Me().pos.Dist(there[0]->pos), 0.6f);
  EXPECT_LT(Me().pos.Dist(there[0]->pos), 3);
}

TEST_F(Moving, BonesFollowTheStancesAndTheFeetStayOnTheGround) {
  const struct {
    const char* key;
    u32 stance;
    float head;
  } steps[] = {{"C", PL_CROUCH, 1.15f}, {"X", PL_PRONE, 0.35f}, {"Space", PL_STAND, 1.6f}};
  // The order matters: each key starts from the stance that the one before has left, and Space
  // gets him up from lying.
  for (const auto& step : steps) {
    Hold(step.key, 0.1f);
    Seconds(1.5f);
    EXPECT_EQ(Me().stance.now, step.stance);
    EXPECT_NEAR(Height(SKE_HEAD), step.head, 0.2f);
    EXPECT_NEAR(Height(SKE_L_FOOT), 0.1f, 0.1f);
    EXPECT_NEAR(Me().pos.z, 0, 0.05f);
    float top = 0;
    // The top of a sphere is its centre plus its radius; the highest one must follow the stance as
    // the head bone does.
    for (const s_sphere& part : Me().collision.spheres) top = std::max(top, part.center.z + part.radius);
    EXPECT_NEAR(top, step.head, 0.35f) << "what others meet of him";
  }
}

TEST_F(Moving, AWallStopsHimAndALowRoofKeepsHimDown) {
  Hold("W", 4);
  // The wall is at y = 4 and his body keeps 0.33 away from it, so he stops at 3.67.
  EXPECT_NEAR(Me().pos.y, 4 - 0.33f, 0.05f);

  // Along it he gets as fast as his way leads along it, and no faster with time.
  Put({-1.2f, 3.5f, 0}, 10 * DEGREE);
  // At 10 degrees to the wall's normal only 2.9 * sin(10°), about 0.5, of his speed leads along
  // it. The key outlasts the 2 seconds, so he is still pushing when it is read.
  Do("key W 2.2");
  Seconds(2);
  EXPECT_NEAR(Me().vel.x, 2.9f * std::sin(10 * DEGREE), 0.1f);

  // Nor does it turn him who crawls.
  Put({-1.2f, 2.9f, 0}, 10 * DEGREE);
  Hold("X", 0.1f);
  Seconds(2);
  Hold("W", 3);
  EXPECT_LT(Me().view.yaw, 20 * DEGREE);

  // Upright he can't get past y = 4; crouched he gets under the roof.
  Put({5, 3, 0});
  Hold("W", 1.5f);
  EXPECT_LT(Me().pos.y, 4);
  Hold("C", 0.1f);
  Hold("W", 1.8f);
  ASSERT_GT(Me().pos.y, 4.8f);
  // Asks to stand where there is no room. He stays down, but the wish is kept: once he has walked
  // out he stands up without another key.
  Hold("C", 0.1f);
  Seconds(1);
  EXPECT_EQ(Me().stance.now, PL_CROUCH);
  Hold("W", 3);
  EXPECT_EQ(Me().stance.now, PL_STAND);

  // Across a passage nobody can lie.
  Put({15, -12, 0});
  Hold("X", 0.1f);
  Seconds(1.2f);
  Hold("D", 2);
  ASSERT_GT(Me().pos.x, 17);
  EXPECT_EQ(Me().stance.now, PL_STAND) << "he has given it up";
}

TEST_F(Moving, LiesDownOnSlopesInEveryHeadingAndStaysThere) {
  for (const float x : {25, 32, 39, 46})
    for (int turn = 0; turn < 8; turn++) {
      SCOPED_TRACE(testing::Message() << "x " << x << ", heading " << turn * 45);
      Put({x, 0, 0.1f}, static_cast<float>(turn) * 45 * DEGREE);
      Hold("X", 0.1f);
      Seconds(1.5f);
      ASSERT_TRUE(Me().lying.body);
      c_Vector3 head, later;
      Me().GetWorldBonePos(SKE_HEAD, &head);
      const c_Vector3 place = Me().pos;
      Seconds(2);
      // Lying on a slope he must not slide, not even 1 cm in 2 seconds.
      EXPECT_LT(Me().pos.Dist(place), 0.01f);
      Me().GetWorldBonePos(SKE_HEAD, &later);
      EXPECT_LT(head.Dist(later), 0.06f) << "others see him lie along the ground at once";
      const float heading = Me().view.yaw;
      for (int i = 0; i < 75; i++) Do("look 20 0");
      // The remainder brings the difference into -π to π: from 6.2 to 0.5 it gives about 0.58 and
      // not -5.7.
      EXPECT_GT(std::remainder(Me().view.yaw - heading, TWO_PI), 0.5f);
      EXPECT_LT(Me().pos.Dist(place), 0.05f) << "nor does turning take him down";
    }
}

TEST_F(Moving, EndsAChangeOfStanceThatAScriptForbidsMeanwhile) {
  s_SC_PC_Control without;
  GM_level.FillPcControlAllOn(&without);
  // Copied before the stance is taken out, so `all` still allows it and can restore control after
  // each pair.
  const s_SC_PC_Control all = without;
  without.allowed[PC_STANCE] = 0;
  for (const auto& [from, to] : {std::pair{PL_STAND, PL_CROUCH}, {PL_CROUCH, PL_STAND}, {PL_PRONE, PL_STAND}}) {
    Me().stance.wanted = from;
    Seconds(1.5f);
    Me().stance.wanted = to;
    // Two frames, so that the change is under way but not finished when it is forbidden.
    Frames(2);
    ASSERT_NE(Me().stance.change, 0u);
    GM_level.SetPcControl(&without);
    Seconds(1.5f);
    // The phase must reach the wanted stance and not stop between two.
    EXPECT_EQ(Me().stance._Get_CurPhaseFloat(), static_cast<float>(to)) << "from " << from;
    GM_level.SetPcControl(&all);
  }
}

TEST_F(Moving, GetsUpUprightAfterARunAskew) {
  Do("key W 1");
  Do("key D 1");
  // Both keys are still down for 0.2 seconds, so he leans when the change to lying begins; the
  // lean must not stay with him.
  Seconds(0.8f);
  ASSERT_EQ(Me().gait.lean, -1);
  Me().stance.wanted = PL_PRONE;
  Seconds(1.5f);
  EXPECT_EQ(Me().gait.lean, 0);
}

TEST_F(Moving, JumpsOntoAStepCrossesAFenceAndClimbsATower) {
  Put({10, 2, 0});
  // Held for 2.3 seconds: after 1.5 he is stopped by the step, and the rest carries him forward
  // during the jump.
  Do("key W 2.3");
  Seconds(1.5f);
  ASSERT_LT(Me().vel.Length(), 0.1f) << "stands against the step";
  Do("key Space");
  Seconds(0.2f);
  EXPECT_EQ(Shown(), 790);
  Seconds(1.5f);
  EXPECT_NEAR(Me().pos.z, 0.6f, 0.03f);

  Put({-7, 3.4f, 0});
  Hold("Space", 0.1f);
  EXPECT_TRUE(Me().bar_move.active);
  Seconds(2);
  EXPECT_LT(Me().pos.Dist({-7, 4.7f, 0}), 0.05f);

  // A level look and one key take him up, over the edge, and down again.
  for (const auto& [from, heading, step, ends_at] : {std::tuple{c_Vector3{-14, 3, 0}, 0.0f, "key W 8", 4.0f},
                                                     {{-14, 6, 4}, PI, "key W 8", 0.0f},
                                                     {{-14, 6, 4}, 0.0f, "key S 8", 0.0f}}) {
    // First up from the ground to 4, then down from the top, once turned round with W and once
    // backwards with S.
    Put(from, heading);
    Do(step);
    ASSERT_TRUE(Until([] { return Me().ladder.ladder != nullptr; }, 2));
    ASSERT_TRUE(Until([] { return !Me().ladder.ladder; }, 7));
    Seconds(0.5f);
    EXPECT_NEAR(Me().pos.z, ends_at, 0.05f);
    Seconds(8);  // until the key is up
  }
}

TEST_F(Moving, JumpsOutBetweenSidesThatAreTooSteepToWalk) {
  // The run-up varies by hundredths of a second, so that the jump starts at different points of
  // the slope.
  for (const float run_up : {0.0f, 0.2f, 0.24f, 0.28f}) {
    Put({54, 0, -0.5f}, PI / 2);
    ASSERT_LT(Me().pos.z, -0.5f);
    // Forward stays down for 0.8 seconds after Space is released, which carries him over the edge.
    Do("key W " + std::to_string(run_up + 0.9f));
    Seconds(run_up);
    Hold("Space", 0.1f);
    Seconds(1.4f);
    EXPECT_NEAR(Me().pos.z, 0, 0.03f) << run_up;
  }
}

TEST_F(Moving, OnlyAHighFallHurts) {
  for (const auto& [height, hurts] : {std::pair{3.0f, false}, {6.0f, true}}) {
    Put({0, -10, height});
    Seconds(1);
    EXPECT_NEAR(Me().pos.z, 0, 0.03f);
    EXPECT_EQ(Me().health.Now() < Me().health.Full(), hurts) << height;
  }
  const c_GNT_player* const own = GNT_players->GetLocalNetPlayer();
  Put({60, 0, 0});  // beside the world
  EXPECT_TRUE(Until([&] { return own->character->GetPhase() == e_GM_pl_phase::dead; }, 3));
}

TEST_F(Moving, SwimsAtHalfSpeedAndRunsOutOfBreath) {
  Put({0, -30, -3.5f});
  EXPECT_TRUE(Me().state_flags & PL_SWIMMING);
  EXPECT_EQ(Shown(), 772);
  Do("key W 1.5");
  Seconds(1.2f);
  // 1.45 is half of the walking speed of 2.9.
  EXPECT_NEAR(Me().vel.y, 1.45f, 0.05f);
  Seconds(0.5f);
  // Points the view steeply down before it returns the command, so W takes him deeper.
  const auto dive = [](float seconds) {
    Me().view.pitch = 80 * DEGREE;
    return "key W " + std::to_string(seconds);
  };
  Do(dive(9));
  EXPECT_TRUE(Until([] { return Me().health.Now() < Me().health.Full(); }, 9));
  Me().view.pitch = -80 * DEGREE;
  Hold("Space", 4);
  EXPECT_FALSE(Me().breath.under);

  Put({0, -30, -3.5f});
  Do(dive(17));
  const c_GM_player& diver = Me();
  EXPECT_TRUE(Until([&] { return diver.GetPhase() == e_GM_pl_phase::dead; }, 16)) << "who stays below drowns";
}

TEST_F(Moving, WhoPressesNothingInWaterRisesUntilHisEyesAreOut) {
  constexpr float SURFACE = -0.3f;
  // Starts deep, just below the surface and above the water, so he has to rise from two of them
  // and fall in from the third.
  for (const float z : {-3.5f, -1.95f, 0.5f}) {
    SCOPED_TRACE(z);
    Put({0, -30, z});
    Seconds(6);
    // Looks at 100 frames and not just one, so that bobbing under would be noticed.
    for (int i = 0; i < 100; i++) {
      c_Vector3 eye;
      Me().GetWorldViewPos(&eye);
      EXPECT_GT(eye.z, SURFACE);
      EXPECT_LT(eye.z, SURFACE + 0.25f);
      Frames(1);
    }
    EXPECT_FALSE(Me().breath.under);
  }
}

TEST_F(Moving, AFrameWithoutTimeChangesNothing) {
  Do("key W 2");
  Seconds(1);
  const c_Vector3 pos = Me().pos, vel = Me().vel;
  // A step of zero length must not divide by its time; that would spoil position and speed.
  Me().DoTick(0, 0);
  EXPECT_EQ(Me().pos, pos);
  EXPECT_LT(Me().vel.Dist(vel), 1e-5f);
}

TEST_F(Moving, RunningTiresUntilHeHasRested) {
  constexpr float walks = 2.9f, runs = 5;
  Put({-10, -5, 0}, PI / 2);
  // An argument of 1/3 for one second empties the whole store. With a most of 100 this passes 0.3,
  // which takes 90.
  Me().stamina.DrainStamina((1 - 10 / Me().stamina.Most()) / 3, 1);  // 10 are left
  // Shift stays down through the whole test, so the drop to walking speed comes from tiredness and
  // not from the key.
  Do("key Left Shift 20");
  Do("key W 3.5");
  Seconds(0.8f);
  EXPECT_NEAR(Me().vel.x, runs, 0.05f);
  Seconds(2.5f);
  EXPECT_NEAR(Me().vel.x, walks, 0.05f) << "running tires";
  Put({-10, -5, 0}, PI / 2);
  Do("key W 1.5");
  Seconds(1);
  EXPECT_NEAR(Me().vel.x, runs, 0.05f);
}

TEST_F(Moving, PushesAsideOnlyWhomHeMeets) {
  // He is 0.3 off the player's line, so a push through the wall would show as a change of x.
  c_GM_player* const other = Add({0.3f, 10, 0});  // behind the wall
  ASSERT_TRUE(other);
  Hold("W", 3.5f);
  EXPECT_FLOAT_EQ(other->pos.x, 0.3f);
  Put({0, 8, 0});
  Hold("W", 2);
  EXPECT_GT(other->pos.x, 0.31f);  // friction takes most of a nudge
  EXPECT_GT(Me().pos.y, 10);
}

TEST_F(Moving, WhoLiesIsNotShovedAlongByAComradeWhoGetsThroughHim) {
  c_GM_player* const other = Add({0, 9, 0});
  ASSERT_TRUE(other);
  other->stance.wanted = PL_PRONE;
  ASSERT_TRUE(Until([&] { return other->stance.now == PL_PRONE; }));
  Seconds(0.5f);
  const c_Vector3 lies = other->pos;
  // Starts 2.5 before him and slightly to one side, so the way leads over him.
  Put(lies - c_Vector3(0.1f, 2.5f, 0));
  Do("key W 6");
  EXPECT_TRUE(Until([&] { return Me().pos.y > lies.y + 2; }, 6));
  EXPECT_LT(other->pos.Dist(lies), 0.1f);
}

TEST_F(Moving, NobodyIsHurledAwayWhenTimeOrHeHimselfMovesOn) {
  c_GM_player* const other = Add({0, 9.5f, 0});
  ASSERT_TRUE(other);
  Put({0.05f, 8, 0});
  Do("key W 4");
  ASSERT_TRUE(Until([] { return (Me().state_flags & PL_CONTACT) != 0; }));
  // 56 ticks make only 5.6 ms in all, so a push given per tick and not per time would hurl the
  // other away.
  for (int frame = 0; frame < 56; frame++) Me().DoTick(0.0001f, 0);  // a saved game waits for its picture
  EXPECT_LT(other->vel.Length(), 2);
  // Lets the key run out before the next part.
  Seconds(4);

  Put({0, 5, 0});
  other->stance.wanted = PL_PRONE;
  ASSERT_TRUE(Until([&] { return other->stance.now == PL_PRONE; }));
  Put(other->pos - c_Vector3(0.1f, 1.2f, 0));
  Do("key W 2");
  // `Until` must run its full 2 seconds in vain: a single frame with any speed ends it and fails
  // the test.
  EXPECT_FALSE(Until([&] { return other->vel.Length2() > 0; }, 2)) << "what he doesn't use adds up";

  const c_Vector3 ahead{0, 12, 0};
  Put({0, 8, 0});
  // A strong sideways push is waiting when the dive starts. It must neither bend the move nor act
  // after it, so he has to end within 0.1 of the target.
  Me().contacts.QueuePush({9, 0, 0});
  ASSERT_TRUE(Me().StartSpecialMove(0, ANIM_DIVE, 0, ahead, PL_STAND, {}));
  ASSERT_TRUE(Until([] { return !Me().spec_move.active; }));
  Seconds(0.3f);
  EXPECT_LT(Me().pos.DistXY(ahead), 0.1f);
}
