// People among vehicles and crates, and what flies.
#include <bit>

#include "engine/physics/bodies.h"
#include "engine/scene/node.h"
#include "game/characters/record/creation.h"
#include "game/level/physics/doors.h"
#include "game/level/physics/physics_objects.h"
#include "game/script/functions/ai.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon_system.h"
#include "tests/game/ai/squad/drill.h"

namespace {

// Puts people next to, into, onto and in the way of vehicles, crates and perils, and checks that
// they get clear, arrive and stay unhurt. Body finds the part of a thing that has physics by going
// down its first children, and the helpers after it read or shift that part's state. Tests then
// place people relative to where the thing really is, let time run and compare positions and
// health. Most of these steps depend on order: a thing is moved first, its position is read next,
// and only then are people placed around it.
s_NOD* Body(const char* thing) {
  s_NOD* nod = Thing(thing);
  while (!nod->phs) nod = nod->children.at(0);
  return nod;
}
// Only x and y come from the thing; the height is set to 0, the level of the ground around it.
// Offsets added to the result are thus heights above the ground.
c_Vector3 GroundUnder(const char* thing) {
  const c_Vector3 at = GM_PartPos(Body(thing));
  return {at.x, at.y, 0};
}
// The whole state is read and written back with only the position changed, so the jeep keeps its
// turn and its speed. A zero way moves nothing but still sets the state anew, which some tests use
// on purpose.
void TakeJeep(const c_Vector3& way) {
  s_Tesmor_obj_state state;
  COM_Tesmor_GetState(Body("jeep"), &state);
  state.pos += way;
  COM_Tesmor_SetState(Body("jeep"), &state, 1);
}
bool IsUnhurt(const char* who) { return Person(who).health.Now() == Person(who).health.Full(); }

TEST_F(Drill, AnEngineThatRacesIsHeardFromFar) {
  const c_GM_pl_ai& guard = Mind("enemy1");
  Put("enemy1", {12, 5, 0});
  // The guard cannot see, so whatever he learns of the player has to come from hearing. The idling
  // engine comes first, to show that it is not enough.
  Mind("enemy1").props.flags = AI_PROP_NO_SIGHT;
  Person("player").link.EnterVehicle(GM_vehicles.FindById(Thing("jeep")), 0, 1);
  Wait(3);
  EXPECT_EQ(guard.situation.CountEnemies(), 0u);
  Press(CTL_FORWARD, 3);
  EXPECT_GT(guard.situation.CountEnemies(), 0u);
}

TEST_F(Drill, EverybodyStepsOutOfTheWayOfAJeep) {
  TakeJeep({-3, 0, 0});  // between the sandbags
  const c_Vector3 start = GroundUnder("jeep");
  // The four stand 14, 24, 34 and 44 metres ahead: one upright, one lying, one an enemy, and one
  // who crosses the way on a task of his own, from five metres on one side to eight on the other.
  Put("ben", start + c_Vector3{0, 14, 0});
  Put("medic", start + c_Vector3{-0.4f, 24, 0});
  Person("medic").stance.now = PL_PRONE;
  Put("enemy1", start + c_Vector3{0.4f, 34, 0});
  Put("enemy2", start + c_Vector3{5, 44, 0});
  const s_SC_P_Ai_MainTask across{.id = 7, .pos = start + c_Vector3{-8, 44, 0}, .radius = 1, .percent = 100};
  Mind("enemy2").main_task.SetMainTask(&across);
  Person("player").link.EnterVehicle(GM_vehicles.FindById(Thing("jeep")), 0, 1);
  Wait(2);
  Hold(CTL_FORWARD, 1);
  // Fifty metres is beyond the last of them at 44, so the jeep has passed everybody.
  EXPECT_TRUE(Within(10, [&] { return GroundUnder("jeep").y > start.y + 50; }));
  Hold(CTL_FORWARD, 0);
  for (const char* who : {"ben", "medic", "enemy1", "enemy2"}) EXPECT_TRUE(IsUnhurt(who)) << who;
}

TEST_F(Drill, WhoHurriesOnOrdersStepsOutOfTheWayOfAJeepAndGoesOn) {
  TakeJeep({-3, 0, 0});
  const c_Vector3 start = GroundUnder("jeep"), goal = start + c_Vector3{0, 35, 0};
  Put("player", start + c_Vector3{-6, 12, 0});
  // Gives x offsets of -0.8, 0 and 0.8: all three are in the jeep's way, with 19 metres left to
  // the goal.
  for (u32 i = 0; i < 3; i++) Put(SQUAD[i], start + c_Vector3{0.8f * static_cast<float>(i) - 0.8f, 16, 0});
  Wait(1);
  Order(CTL_AIM, goal);
  ASSERT_TRUE(HasOrder(TEAMCMD_SPRINT));
  Person("player").link.EnterVehicle(GM_vehicles.FindById(Thing("jeep")), 0, 1);
  // By now they are running, so the jeep comes up behind men who are busy with an order.
  Wait(1.2f);
  Press(CTL_FORWARD, 4.5f);
  EXPECT_TRUE(Within(15, [] { return HasOrder(TEAMCMD_HOLD); }));
  for (const char* member : SQUAD) {
    EXPECT_TRUE(IsUnhurt(member)) << member;
    EXPECT_LT(Person(member).pos.Dist(goal), 3) << member;
  }
}

TEST_F(Drill, WhoIsAboutToBoardAJeepDoesNotFearItWhenItRollsUp) {
  TakeJeep({-3, 0, 0});
  const c_Vector3 start = GroundUnder("jeep");
  // Both stand equally near to the jeep's way, but only ben is about to get in. The medic proves
  // that the approach does count as a peril.
  Put("ben", start + c_Vector3{-0.6f, 9, 0});
  Put("medic", start + c_Vector3{0.6f, 9, 0});
  c_GM_vehicle* const jeep = GM_vehicles.FindById(Thing("jeep"));
  Person("player").link.EnterVehicle(jeep, 0, 1);
  Wait(2);
  Mind("ben").errand.SpecTask_EnterVehicle(jeep, 1);
  Press(CTL_FORWARD, 0.7f);
  bool warned = false, fears = false;
  EXPECT_TRUE(Within(12, [&] {
    // Collected at every check, because a peril may be gone again before ben is seated.
    warned |= Mind("medic").move_peril.areas.count > 0;
    fears |= Mind("ben").move_peril.areas.count > 0;
    return Person("ben").link.vehicle == jeep;
  }));
  EXPECT_TRUE(warned);
  EXPECT_FALSE(fears);
  EXPECT_TRUE(IsUnhurt("ben"));
}

TEST_F(Drill, WhoCantGetInGivesUpAndComesAtOnceWhenHeIsCalled) {
  TakeJeep({33, 0, 0});  // into the river
  const s_GM_pl_ai_errand& errand = Mind("ben").errand;
  const auto get_in = [] { Mind("ben").errand.SpecTask_EnterVehicle(GM_vehicles.FindById(Thing("jeep")), 1); };
  get_in();
  Wait(4);
  // The errand must still be running here, or the call that follows would have nothing to
  // interrupt.
  ASSERT_TRUE(errand.task) << "it may still come";
  Put("player", {0, -5, 0});
  CallToFollow();
  EXPECT_TRUE(Within(10, [] { return Person("ben").pos.Dist(Person("player").pos) < 6; }));
  get_in();
  // This time nobody calls him, so he has to give up by himself.
  EXPECT_TRUE(Within(20, [&] { return !errand.task; }));
}

TEST_F(Drill, WhoIsCalledBackFromTheNorthWestWalksAroundTheDrums) {
  for (const float x : {-8.3f, -7.7f}) {
    Put("player", {x, -34, 0});
    Put("ben", {x, -18, 0});
    Wait(0.2f);
    CallToFollow();
    EXPECT_TRUE(Within(15, [] { return Person("ben").pos.y < -24; })) << x;
  }
}

TEST_F(Drill, AWalkerShovesACrateButNoVehicle) {
  const struct {
    const char* thing;
    float reach;  // from its middle to a man who stands against it
    bool gives_way;
  } cases[] = {{"crate", 0.73f, true}, {"jeep", 1.06f, false}, {"tank", 1.58f, false}};
  // The man starts 0.2 metres short of contact: 0.93 from the middle of the crate, 1.26 from the
  // jeep's.
  for (const auto& [thing, reach, gives_way] : cases) {
    const c_Vector3 start = GroundUnder(thing);
    Put("player", start - c_Vector3{reach + 0.2f, 0.2f, 0});  // a little beside its middle
    LookAt(start + c_Vector3{0, -0.2f, 1.5f});
    Press(CTL_FORWARD, 2.5f);
    const float moved = GroundUnder(thing).Dist(start);
    EXPECT_TRUE(gives_way ? moved > 0.8f : moved < 0.01f) << thing << ' ' << moved;
    // Measured from where the thing is now, so it holds for the crate that has moved too: he may
    // not have sunk into it.
    EXPECT_GT(Person("player").pos.DistXY(GroundUnder(thing)), reach - 0.1f) << thing;
    EXPECT_TRUE(IsUnhurt("player")) << thing;
  }
  const c_Vector3 crate = GroundUnder("crate");
  Put("player", crate - c_Vector3{0.75f, 0, 0});
  LookAt(crate + c_Vector3{0, 0, 1.5f});
  Hold(CTL_FORWARD, 1);
  // He pushes for a moment before he jumps, since the crate must carry him although it was just
  // being shoved.
  Wait(0.36f);
  Press(CTL_JUMP);
  Wait(0.35f);
  Hold(CTL_FORWARD, 0);
  Wait(0.5f);
  EXPECT_GT(Person("player").pos.z, crate.z + 0.7f) << "it gave way as he jumped onto it";
}

TEST_F(Drill, PeopleGetOutOfAHutPastTheWreckBeforeItsDoorUnhurt) {
  s_NOD* const jeep = GM_vehicles.FindById(Thing("jeep"))->root;
  for (int i = 0; i < 2; i++) {
    GM_weapons.AddEffect({.center = GM_PartPos(jeep) + c_Vector3(0, 2, 0), .radius = 1.5f, .damage = 1, .budget = 10});
    Wait(0.2f);
  }
  // Until it is destroyed, the node's dstr is the node itself; a different one is the wreck that
  // is moved below.
  ASSERT_NE(jeep->dstr, jeep);
  // Places the wreck in the same spot each time, without any speed left from the blast, and gives
  // it a second to settle.
  const auto put_wreck = [&] {
    s_Tesmor_obj_state state;
    COM_Tesmor_GetState(jeep->dstr, &state);
    state.pos = {-16.9f, -23.95f, 0.26f};
    state.lin_vel = state.ang_vel = {};
    COM_Tesmor_EulerXYZAnglesToQuaternion(0, 0, 1.86f, state.rot);
    COM_Tesmor_SetState(jeep->dstr, &state, 1);
    Wait(1);
  };
  put_wreck();

  // The wreck's middle is at x = -16.9 and he starts at -13, so at -18.5 he is past it.
  constexpr float OUT = -18.5f;
  Put("player", {-13, -24, 0.05f});
  LookAt({-20, -24, 1.5f});
  GNT_doors.doors.at(0).SetOpenState(1);
  Press(CTL_FORWARD, 8);
  EXPECT_LT(Person("player").pos.x, OUT);
  EXPECT_TRUE(IsUnhurt("player"));
  Put("player", {0, -40, 0});

  // Somebody else stands between it and the wall when it should become solid again.
  Mind("enemy1").SetScriptMode(true);
  // Small steps in y, because a tenth of a metre can decide whether he touches the wreck.
  for (const float y : {-24.7f, -24.6f, -24.5f}) {
    Put("enemy1", {-30, 0, 0.05f});
    put_wreck();
    GAM_phs_objects.AddSleeper(jeep->dstr);
    Put("enemy1", {-15.5f, y, 0.05f});
    Wait(4);
    EXPECT_TRUE(IsUnhurt("enemy1")) << y;
  }
}

TEST_F(Drill, WhoStandsBesideAJeepDoesNotKeepItPassable) {
  s_NOD* const jeep = GM_vehicles.FindById(Thing("jeep"))->root;
  s_Tesmor_obj_state state;
  COM_Tesmor_GetState(jeep, &state);
  // The jeep is turned by 45 degrees and the offset is turned with it: 1.7 metres to its side
  // become about 1.2 in x and 1.2 in y. He is beside the jeep, yet within an upright box drawn
  // around it.
  COM_Tesmor_EulerXYZAnglesToQuaternion(0, 0, PI / 4, state.rot);
  COM_Tesmor_SetState(jeep, &state, 1);
  Mind("enemy1").SetScriptMode(true);
  c_Vector3 beside{1.7f, 0, 0};
  COM_Tesmor_RotateVector(&beside, state.rot, &beside);
  Put("enemy1", GroundUnder("jeep") + beside);
  Wait(1);
  GAM_phs_objects.AddSleeper(jeep);
  Wait(4);
  COM_Tesmor_GetState(jeep, &state);
  // The state is read again, since the earlier copy dates from before the wait.
  EXPECT_TRUE(state.flags & TM_PUSHABLE);
}

TEST_F(Drill, WhoIsPutIntoAJeepComesOutOnTopLiesThereUnhurtAndFallsWhenItGoes) {
  const c_GM_player& me = Person("player");
  Put("player", GroundUnder("jeep") + c_Vector3{0, -1, 0.7f});
  // Nothing is moved here; the state is only set anew while he is inside.
  TakeJeep({});
  ASSERT_TRUE(Within(2, [&] { return me.pos.z > 1; }));
  Wait(0.5f);
  // The jeep goes five metres away from under him, so he has to come down to the ground.
  TakeJeep({0, -5, 0});
  EXPECT_TRUE(Within(1, [&] { return me.pos.z < 0.1f; }));

  Put("player", GroundUnder("jeep") + c_Vector3{0, -1, 1.2f});
  Wait(0.3f);
  Press(CTL_PRONE);
  Wait(1.5f);
  ASSERT_EQ(me.stance.now, PL_PRONE);
  TakeJeep({});
  Wait(1);
  EXPECT_TRUE(IsUnhurt("player"));
}

TEST_F(Drill, WhoAppearsWhereAVehicleIsParkedStandsOnIt) {
  s_GM_pl_spawn spawn;
  spawn.place.pos = GroundUnder("tank") + c_Vector3{1, 0, 0};
  Person("player").Respawn(&spawn);
  // A parked tank may be asleep in the physics, so it is woken to make it act on whoever appeared
  // in it.
  COM_Tesmor_WakeUp(Body("tank"));
  Wait(1);
  EXPECT_NEAR(Person("player").pos.z, 1.57f, 0.05f);
  EXPECT_TRUE(IsUnhurt("player"));
}

TEST_F(Drill, WhoStandsOnAVehicleGoesWhereHeIsSent) {
  for (const char* const thing : {"jeep", "tank"})
    for (const float side : {-6.0f, 6.0f}) {
      const c_Vector3 under = GroundUnder(thing), goal = under + c_Vector3{side, 0, 0};
      Put("enemy1", under + c_Vector3{0, 0.5f, 2});
      Wait(1);
      // Makes sure that he stands on the vehicle; from the ground the walk would prove nothing.
      ASSERT_GT(Person("enemy1").pos.z, 1) << thing;
      const s_SC_P_Ai_MainTask order{.id = 7, .pos = goal, .stepDist = 14, .radius = 0.7f, .percent = 100};
      Mind("enemy1").main_task.SetMainTask(&order);
      EXPECT_TRUE(Within(10, [&] { return Person("enemy1").pos.Dist(goal) < 0.7f; })) << thing << side;
    }
  EXPECT_TRUE(IsUnhurt("enemy1"));
}

TEST_F(Drill, WhoCantLeaveARoomAtOnceRunsToTheCornerThatIsFarthestFromAGrenade) {
  // The grenade is about 1.2 metres from him, and its radius of 8 is large beside the three metres
  // that he must put between them.
  const c_Vector3 grenade{-11.3f, -25.2f, 0.1f};
  Put("enemy1", {-12.5f, -25.5f, 0.05f});
  Wait(0.2f);
  // The values are stored as u32, so the float 4.0 is passed by its bits; a plain conversion would
  // store the integer 4.
  const s_SC_AI_MovingPeril thrown{
      .side = RED, .start = grenade, .radius = 8, .reach = {20, 5}, .values = {std::bit_cast<u32>(4.0f)}};
  SC_AI_MovingPeril_Create(&thrown);
  Wait(2);
  EXPECT_GT(Person("enemy1").pos.Dist(grenade), 3);
}

TEST_F(Drill, TheScriptOfAPosedManHearsOfAPerilAndWhetherHeSeesIt) {
  const c_Vector3 at = Person("ben").pos;
  Mind("ben").SetScriptMode(true);
  s_SC_AI_MovingPeril grenade{.flags = MOVING_PERIL_ONLY_IN_SIGHT,
                              .side = RED,
                              .start = {-12, -23, 0.2f},  // in the hut
                              .radius = 6,
                              .reach = {20, 15},
                              .values = {std::bit_cast<u32>(8.0f)}};
  const u32 id = SC_AI_MovingPeril_Create(&grenade);
  Wait(1);
  // The first peril is out of his sight in the hut, so he keeps his pose. The same peril, moved to
  // a metre from him, has to end it.
  EXPECT_TRUE(Mind("ben").IsScriptMode());
  grenade.start = at + c_Vector3{1, 0, 0.2f};
  SC_AI_MovingPeril_Update(id, &grenade);
  EXPECT_TRUE(Within(1, [] { return !Mind("ben").IsScriptMode(); }));
}

TEST_F(Drill, WhoRunsIntoSomebodyWhomHeHasNotSeenKnowsHimThen) {
  c_GM_player& enemy = Person("enemy1");
  const c_Vector3 goal = enemy.pos + c_Vector3{0, -12, 0};
  Send(&enemy, goal);
  ASSERT_TRUE(Within(10, [&] { return enemy.vel.Length() > 1; }));
  EXPECT_FALSE(Knows(&enemy, GM_LocalCharacter()));
  // His speed without its vertical part, brought to length one, gives his heading. The player thus
  // stands 1.1 metres straight ahead; the check for a speed above 1 makes sure that there is a
  // heading.
  Put("player", enemy.pos + AI_Unit(AI_Flat(enemy.vel)) * 1.1f);
  EXPECT_TRUE(Within(3, [&] { return Knows(&enemy, GM_LocalCharacter()); }));
}

TEST_F(Drill, WhoStopsWithinAComradePartsFromHim) {
  c_GM_player &me = Person("player"), &ben = Person("ben");
  // Ben stays put in script mode, so that the approach is the player's alone.
  ben.ai->SetScriptMode(true);
  Put("ben", {0, -18, 0});
  Put("player", {0, -20, 0});
  LookAt({0, 0, 1.6f});
  Hold(CTL_FORWARD, 1);
  EXPECT_TRUE(Within(5, [&] { return me.pos.DistXY(ben.pos) < 0.3f; })) << "he gets through";
  Hold(CTL_FORWARD, 0);
  Wait(2);
  // Nobody presses a key any more, so the distance has to grow by itself from under 0.3 to above
  // 0.6.
  EXPECT_GT(me.pos.DistXY(ben.pos), 0.6f);
}

}  // namespace
