// Soldiers find and walk their ways in a running level.
#include <fstream>

#include "engine/core/log.h"
#include "engine/files/block_fields.h"
#include "engine/physics/bodies.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/level_arrays.h"
#include "game/ai/navigation/way_queries.h"
#include "game/core/run.h"
#include "game/level/physics/doors.h"
#include "game/net/core/network_game.h"
#include "game/players/objects.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/entity_list.h"
#include "tests/game/ai/movement/outpost.h"

// Sends soldiers through whole levels and checks how their moves end. A test places its men, gives
// orders with Send or MoveTo, lets the level run with Until, Seconds, Frames or Outcome, and
// compares the reported outcome with positions, doors, stances and hideouts. An order that is
// replaced or stopped reports too, so the expected text has to name it. Several tests alter the
// ground or add obstacles after loading, so that the navigation arrays and the solid world
// disagree and the soldiers have to cope with it.
static c_GNT_Door& Door() { return GNT_doors.doors.at(0); }

// Door and move go through one buffer and have to be read in the order in which they were written.
// With cut, the last bytes are missing: loading the move must then report failure, yet leave
// nothing unread. The callback is returned so that the caller can see whether it came through.
static t_GM_MoveCallback Reload(c_GM_player* soldier, size_t cut = 0) {
  c_GM_pl_ai& ai = *soldier->ai;
  s_ByteWriter written;
  ai.door.Save(s_SAV_Writer{written});
  ai.move.Save(s_SAV_Writer{written});
  // Both are emptied first, or state left over from before could pass for loaded state.
  ai.door = {};
  ai.move.Init(&ai);
  s_ByteReader bytes(written.bytes.data(), written.bytes.size() - cut);
  const s_SAV_Reader in{bytes};
  ai.door.Load(in);
  EXPECT_EQ(ai.move.Load(in), cut == 0);
  EXPECT_EQ(in.Left(), 0u);
  return ai.move.way_callback;
}

TEST_F(Outpost, WalksAroundWallsThroughAClosedDoorAndUpALadder) {
  c_GM_player* const soldier = Soldier({8, -5, 0});
  // The door has to start shut, or finding it open later would not prove that the soldier opened
  // it.
  ASSERT_LT(Door().open, 0.05f);
  // The hut needs the door, the tower the way out and the ladder up, and the last station the
  // ladder down. The door is expected to be still open after each of them.
  const c_Vector3 stations[] = {IN_THE_HUT, ON_THE_TOWER, {6, 0, 0}};
  for (const c_Vector3& station : stations) {
    Send(soldier, station);
    EXPECT_EQ(Outcome(), "arrived");
    ASSERT_LT(soldier->pos.Dist(station), 0.5f) << soldier->pos.x << " " << soldier->pos.y << " " << soldier->pos.z;
    EXPECT_GT(Door().open, 0.8f);
    EXPECT_EQ(soldier->ai->move.stuck_count, 0u);
  }
}

TEST_F(Outpost, LeavesTheTopOfTheLadderAlsoFromInsideAComradeAndFromTheRail) {
  // The second man is put 0.15 and then 0.3 from the spot where the first one stands, so in the
  // first round their bodies overlap at the top of the ladder.
  constexpr c_Vector3 LANDING{12, 4.75f, 4}, BESIDE{12.15f, 4.75f, 4}, AT_THE_RAIL{12.3f, 4.75f, 4}, FAR_OFF{8, -8, 0};
  c_GM_player *const first = Soldier(FAR_OFF), *const second = Soldier(BEFORE_THE_HUT);
  first->SetPos_FromScript(&LANDING, nullptr, nullptr, 0);
  for (const c_Vector3& place : {BESIDE, AT_THE_RAIL}) {
    second->SetPos_FromScript(&place, nullptr, nullptr, 0);
    Seconds(0.5f);
    Send(second, {13, 0, 0});
    EXPECT_EQ(Outcome(), "arrived") << place.x;
  }
}

TEST_F(Outpost, GoesRoundCratesAndThoseWhoStandAndWhatIsPutInItsWay) {
  const c_GM_player* const idler = Soldier({4, -12, 0});
  c_GM_player* const soldier = Soldier({-5, -12, 0});
  Seconds(1);
  const c_Vector3 idles_at = idler->pos, crate{0, -12, 0}, later{9, -12, 0};
  Send(soldier, {15, -12, 0});
  // The soldier is already under way when the barricade appears, so a way planned at the start has
  // to be changed while he walks it.
  Seconds(0.2f);
  const c_Vector3 corners[] = {{8, -13.5f, 0}, {10, -13.5f, 0}, {10, -10.5f, 0}, {8, -10.5f, 0}};
  s_GM_AiObstaclePoly barricade(corners);
  barricade.AddToBoth();
  float to_crate = 99, to_idler = 99, to_barricade = 99;
  // The closest approaches are gathered while he walks, since his final position would not show
  // that he went through something. The barricade's centre is 1 from its nearer sides, so more
  // than 1.1 means that he stayed outside.
  Until(
      [&] {
        to_crate = std::min(to_crate, soldier->pos.DistXY(crate));
        to_idler = std::min(to_idler, soldier->pos.DistXY(idles_at));
        to_barricade = std::min(to_barricade, soldier->pos.DistXY(later));
        return !heard.empty();
      },
      30);
  EXPECT_EQ(Outcome(), "arrived");
  EXPECT_GT(to_crate, 0.4f);
  EXPECT_GT(to_idler, 0.3f);
  EXPECT_GT(to_barricade, 1.1f);

  // A crate that can be moved blocks only the dynamic array. Once the kick has shoved it away, the
  // same spot must become walkable there again without a rebuild by hand.
  EXPECT_FALSE(AIGA_DynamicArray->SetStart(crate));
  EXPECT_TRUE(AIGA_StaticArray->SetStart(crate));
  const c_Vector3 kick{0, -300, 100}, middle = crate + c_Vector3(0, 0, 0.4f);
  COM_Tesmor_ApplyExternalImpulse(BES_GetNodEntity(ED_ent_list.root_nod, "crate")->children.at(0), &kick, &middle);
  EXPECT_TRUE(Until([&] { return AIGA_DynamicArray->SetStart(crate); }, 1));
}

TEST_F(Outpost, CallerHearsWhyAMoveEnded) {
  // The number tells the cause: 2 when there is no ground at the target, 3 when there is ground
  // but no way to it, and 1 when the soldier himself stands off the ground.
  c_GM_player* const soldier = Soldier(BEFORE_THE_HUT);
  Send(soldier, {0, 15, 0});
  EXPECT_EQ(Outcome(), "failed 2");
  Send(soldier, {-14, 14, 0});
  EXPECT_EQ(Outcome(), "failed 3");
  Send(soldier, soldier->pos);
  // He is already there, so the arrival has to be reported almost at once, within 0.04.
  EXPECT_EQ(Outcome(1, 0.04f), "arrived");

  // No frame passes between these calls. The first move ends because the second replaces it, the
  // second through Stop with its own reason, and Finish on the stopped move must not add an
  // arrival.
  Send(soldier, {-8, -10, 0});
  Send(soldier, {-8, -12, 0});
  soldier->ai->move.Stop(0, "enough");
  soldier->ai->move.Finish();
  EXPECT_EQ(Outcome(), "Go - errand, enough");

  const c_Vector3 against_the_wall{-3.33f, -6.1f, 0};
  soldier->SetPos_FromScript(&against_the_wall, nullptr, nullptr, 0);
  Frames(2);
  Send(soldier, {-3.3f, -5.3f, 0});
  EXPECT_EQ(Outcome(), "arrived") << "both ends lie just off the ground";

  // A locked door counts as no way at all, so the move fails with the same number as the one to
  // the unconnected island.
  Door().SetState(DOOR_LOCKED);
  Send(soldier, IN_THE_HUT);
  EXPECT_EQ(Outcome(), "failed 3");
  Door().SetState(DOOR_FREE);

  // The same spot failed with 2 as a target; as a start it has to fail with 1.
  const c_Vector3 far_off{0, 15, 0};
  soldier->SetPos_FromScript(&far_off, nullptr, nullptr, 0);
  Send(soldier, IN_THE_HUT);
  EXPECT_EQ(Outcome(), "failed 1");
}

TEST_F(Outpost, WhoCrawlsToAnExactPlaceStaysDown) {
  constexpr s_GM_pl_ai_moveparams CRAWLS{.stance = PL_PRONE};
  // In the second case the wall of the hut is too near for a lying body, so he has to report his
  // arrival although he ends more than 0.02 short, instead of getting up to reach the exact place.
  constexpr struct {
    c_Vector3 from, to;
    bool has_room;
  } cases[] = {{{-8, -14, 0}, {-6, -14, 0}, true}, {{0, -9, 0}, {0, -7.35f, 0}, false}};  // right before the hut
  c_GM_player* const soldier = Soldier({-8, -14, 0});
  soldier->ai->script_mode_props.stance = PL_PRONE;
  for (const auto& c : cases) {
    soldier->SetPos_FromScript(&c.from, nullptr, nullptr, false);
    soldier->ai->MoveTo("crawl", c.to, {.flags = AI_MOVE_EXACT, .params = &CRAWLS, .callback = Listen});
    ASSERT_EQ(Outcome(), "arrived");
    bool rises = false;
    // The condition keeps what it has seen and ends the wait at the first rise, so a short rise
    // that is over before the second has passed is caught as well.
    Until([&] { return rises |= soldier->stance.now != PL_PRONE; }, 1);
    EXPECT_FALSE(rises) << c.to.y;
    EXPECT_EQ(soldier->pos.DistXY(c.to) < 0.02f, c.has_room) << soldier->pos.x << " " << soldier->pos.y;
  }
}

static s_AIA_PolyData& Area(const char* name) {
  return *static_cast<s_AIA_PolyData*>(BES_GetNodEntity(ED_ent_list.root_nod, name)->data);
}

// Moves only the corner nodes of the polygon and builds the arrays again; the solid world stays
// where it was, so the two differ in height from then on. A failing ASSERT leaves this function
// only, and the calling test runs on.
static void SetHeight(const char* area, float height) {
  for (const u32 vertex : Area(area).vertices) {
    c_POS& pos = *ED_ent_list.GetNod(vertex)->pos;
    pos.SetPos(pos.transform->position.x, pos.transform->position.y, height);
  }
  ASSERT_TRUE(GM_AIGA_Init());
}

constexpr c_Vector3 BEFORE_ITS_DOOR[] = {{-18, 12, 0}, {-17, 12, 0}, {-17, 16, 0}, {-18, 16, 0}};  // of the shed

TEST_F(Outpost, GetsRoundAHouseWhoseWallsTheGroundDoesNotKnow) {
  // To the arrays the way straight through the wall is free. He has to run into it, find that he
  // can't get on and look for another way, which leads round to the door at about x -17.
  Send(Soldier({-14, 17.3f, 0}), {-14, 14, 0});
  EXPECT_EQ(Outcome(), "arrived") << "through the door on its other side";
}

TEST_F(Outpost, GivesUpAtAWallThatTheGroundDoesNotKnow) {
  // The strip before the door is closed in both arrays, so after the wall has stopped him there is
  // no second way left to try.
  s_GM_AiObstaclePoly barricade(BEFORE_ITS_DOOR);
  barricade.AddToBoth();
  c_GM_player* const soldier = Soldier({-14, 17.3f, 0});
  const c_Vector3 behind_it{-14, 14, 0};
  GM_run.kind = GM_RUN_TEST;
  Send(soldier, behind_it);
  EXPECT_EQ(Outcome(), "failed 4");
  EXPECT_TRUE(strstr(LOG_F_GetLogText(0), "can't get on: the walkable area needs a hole")) << "his designer wonders";

  // With the island's polygon 1.8 higher than he stands, the move has to fail with 3 within 0.5,
  // before he walks against the wall.
  SetHeight("island", 1.8f);
  Send(soldier, behind_it);
  EXPECT_EQ(Outcome(1, 0.5f), "failed 3") << "in a trench he doesn't even try";
}

TEST_F(Outpost, WhereSomebodyGetsStuckIsClosedForAWhileAlsoBehindADoorAndNotWithoutEnd) {
  constexpr c_Vector3 BEFORE_THE_SHED{-14, 17.3f, 0}, IN_THE_SHED{-14, 14, 0};
  c_GM_player* const soldier = Soldier(BEFORE_THE_SHED);
  // This is a reference to the live list, so the checks below see each area that is added or that
  // runs out.
  const auto& closed = soldier->ai->move.closed.areas;
  s_GM_AiObstaclePoly barricade(BEFORE_ITS_DOOR);
  barricade.AddToBoth();
  // Eight failures in the same place must not pile up closed areas without limit.
  for (int i = 0; i < 8; i++) {
    Send(soldier, IN_THE_SHED);
    EXPECT_EQ(Outcome(), "failed 4");
  }
  EXPECT_LT(closed.size(), 10);
  // The closed areas still exist during this errand and must not keep him from another place. Only
  // with time does the list become empty, without any further call.
  soldier->SetPos_FromScript(&BEFORE_THE_HUT, nullptr, nullptr, 0);
  Send(soldier, IN_THE_HUT);
  EXPECT_EQ(Outcome(), "arrived");
  EXPECT_FALSE(closed.empty()) << "or he would run there again";
  EXPECT_TRUE(Until([&] { return closed.empty(); }, 30));
}

TEST_F(Outpost, WhoIsOnATowerWithoutGroundOfItsOwnStaysThereAndNobodyGetsUp) {
  // A vertex that doesn't exist gets a polygon left out of the arrays. SetHeight then builds them
  // again, so from there on neither platform nor ladder is known.
  Area("platform").vertices[0] = Area("ladder").vertices[0] = 999999;
  SetHeight("ground", 0.2f);
  constexpr c_Vector3 BELOW_IT{12, 3, 0};
  // The ground below the tower must not be taken for the ground of the man on top: he fails for
  // want of a start, and the one below for want of a target.
  c_GM_player *const up = Soldier(ON_THE_TOWER), *const below = Soldier(BELOW_IT);
  Send(up, BELOW_IT);
  EXPECT_EQ(Outcome(), "failed 1");
  Send(below, ON_THE_TOWER);
  EXPECT_EQ(Outcome(), "failed 2");
}

TEST_F(Outpost, WaysAreOnlyAsLongAsAMoveGets) {
  c_GM_player* const soldier = Soldier(BEFORE_THE_HUT);
  constexpr c_Vector3 BESIDE_THE_GROUND{2, 5, 0}, FAR_OFF_IT{2, 12, 0};
  for (const c_Vector3& place : {BESIDE_THE_GROUND, FAR_OFF_IT}) {
    // The query decides what is expected of the move, so the two have to agree on how far off the
    // ground a target may lie, whatever that distance is.
    const bool has_way = GM_AIGA_GetWayLength(soldier->pos, place, 99, nullptr, soldier, true);
    Send(soldier, place);
    EXPECT_EQ(Outcome(), has_way ? "arrived" : "failed 2") << place.y;
  }
}

TEST_F(Outpost, GivesUpWhenThereIsNoPlaceToPushTheDoorFrom) {
  c_GM_player* const soldier = Soldier({-6.5f, -4, 0});
  // The porch covers the whole approach to the door, x -6 to -3.1, but only in the dynamic array.
  // The static one still promises a way, so he comes near and finds out there that he can't stand
  // anywhere to push.
  const c_Vector3 porch[] = {{-6, -7, 0}, {-3.1f, -7, 0}, {-3.1f, -1, 0}, {-6, -1, 0}};
  s_GM_AiObstaclePoly crowd(porch);
  crowd.AddToDynamic();
  Send(soldier, IN_THE_HUT);
  EXPECT_TRUE(Until([&] { return soldier->ai->door.ignored != nullptr; }));
  EXPECT_TRUE(soldier->ai->move.pushed.empty());
  EXPECT_TRUE(Outcome().starts_with("failed"));
  EXPECT_EQ(Door().open, 0) << "it is latched from the level's start on";
  // The outside of the hut is at x below -3, so he hasn't slipped in past the shut door.
  EXPECT_LT(soldier->pos.x, -3);
}

TEST_F(Outpost, DoorThatAScriptLocksWhileItStandsOpenIsShutUntilItIsFree) {
  c_GM_player* const soldier = Soldier(BEFORE_THE_HUT);
  const c_Vector3 in_the_doorway{-3.1f, -4, 0};
  soldier->SetPos_FromScript(&in_the_doorway, nullptr, nullptr, 0);
  // The door is opened over a man who stands in the doorway, and locking shuts it at once, with
  // him in the way. He must still be able to walk out, and without losing health.
  Door().SetOpenState(0.95f);
  Seconds(0.5f);
  Door().SetState(DOOR_LOCKED);
  EXPECT_EQ(Door().open, 0);
  Seconds(0.5f);
  Send(soldier, BEFORE_THE_HUT);
  EXPECT_EQ(Outcome(), "arrived") << "the leaf lets go of who stood there";
  EXPECT_EQ(soldier->health.Now(), soldier->health.Full());
  Send(soldier, IN_THE_HUT);
  EXPECT_EQ(Outcome(), "failed 3");
  Door().SetState(DOOR_FREE);
  Send(soldier, IN_THE_HUT);
  EXPECT_EQ(Outcome(), "arrived");
}

TEST_F(Outpost, DoorThatAScriptLocksBeforeHisNoseStaysShut) {
  // The lock has to work both while he walks up to the door and while he pushes it. Each round
  // frees the door again, or the next soldier would find no way from the start.
  for (const u32 step : {AI_DOOR_WALK, AI_DOOR_PUSH}) {
    c_GM_player* const soldier = Soldier(BEFORE_THE_HUT);
    Send(soldier, IN_THE_HUT);
    ASSERT_TRUE(Until([&] { return soldier->ai->door.active && soldier->ai->door.state == step; }));
    Door().SetState(DOOR_LOCKED);
    EXPECT_EQ(Outcome(), "failed 3") << step;
    EXPECT_EQ(Door().open, 0) << step;
    Door().SetState(DOOR_FREE);
  }
}

TEST_F(Outpost, JammedDoorIsForcedInTheEnd) {
  c_GM_player* const soldier = Soldier({-5, -4, 0});
  const s_GM_pl_ai_door& task = soldier->ai->door;
  Send(soldier, IN_THE_HUT);
  // The condition has a side effect: each check presses the leaf shut again. It lets go only late
  // in the fifth push, with the timer past 4.9.
  const auto holds_it_shut = [&] {
    Door().SetOpenState(0);
    return task.push == 5 && task.timer > 4.9f;
  };
  EXPECT_TRUE(Until(holds_it_shut, 15));
  // Just 0.3 is allowed for opening to 0.9, so the door has to be thrown open.
  EXPECT_TRUE(Until([&] { return Door().open > 0.9f; }, 0.3f));
  EXPECT_EQ(Outcome(), "arrived");
}

TEST_F(Outpost, TwoWhoMeetInADoorwayGetPastEachOther) {
  c_GM_player *const comes = Soldier({-8, -4, 0}), *const leaves = Soldier({-6, -4, 0});
  Door().SetOpenState(0.95f);
  // They stand about 0.66 apart on either side of the door's line, and each has his target behind
  // the other.
  const c_Vector3 outer{-2.94f, -4.28f, 0}, inner{-2.66f, -3.68f, 0};
  comes->SetPos_FromScript(&outer, nullptr, nullptr, 0);
  leaves->SetPos_FromScript(&inner, nullptr, nullptr, 0);
  Send(comes, {1, -5.2f, 0});
  Send(leaves, {-9, -8, 0});
  EXPECT_EQ(Outcome(2), "arrived, arrived");
}

TEST_F(Outpost, KeepsFacingAnEnemyWhileItWalks) {
  // The enemy stands to the south and the way leads east, so he can't face both. Aiming at the
  // enemy while x grows past 8.2 shows that view and walk are independent.
  c_GM_player *const enemy = Soldier({8, -16, 0}), *const soldier = Soldier({8, -8, 0});
  Send(soldier, {16, -8, 0});
  soldier->ai->situation.known.Add({enemy, enemy->pos + c_Vector3(0, 0, 1.3f), 20});
  soldier->ai->move.Watch_Battle(0, true);
  ASSERT_EQ(soldier->ai->move.watch.player, enemy);
  soldier->ai->move.watch.alert = 0;  // unarmed, it would look away from a fresh contact
  Seconds(0.9f);                      // it turns round first
  EXPECT_EQ(soldier->ai->shoot_req.player, enemy);
  EXPECT_GT(soldier->pos.x, 8.2f);
}

TEST_F(Outpost, TurnsOnTheSpotBeforeItWalksBack) {
  c_GM_player* const soldier = Soldier({8, -8, 0});
  // A quarter turn is made while walking, without an animation. For larger turns the sign selects
  // the side and the size selects between two pairs, so 130 and 170 have different ones.
  const struct {
    float degrees;
    u32 animation;
  } turns[] = {{90, 0}, {130, 137}, {-130, 134}, {170, 138}, {-170, 139}};
  for (const auto& turn : turns) {
    const c_Vector3 from = soldier->pos;
    // Yaw 0 looks along +y and grows towards +x, which is why x takes the sine. It is read anew
    // each round, since the last move has turned him.
    const float heading = soldier->view.yaw + turn.degrees * PI / 180;
    Send(soldier, from + c_Vector3(std::sin(heading), std::cos(heading), 0) * 2);
    Frames(3);
    EXPECT_EQ(soldier->ai->turn_anim.id, turn.animation);
    if (turn.animation) {
      ASSERT_TRUE(Until([&] { return !soldier->ai->turn_anim.id; }, 1));
      // The remainder folds the difference into -PI to PI, so headings a full turn apart count as
      // equal.
      EXPECT_NEAR(std::remainder(soldier->view.yaw - heading, 2 * PI), 0, 0.05f);
      EXPECT_LT(soldier->pos.Dist(from), 0.05f);
    }
    EXPECT_EQ(Outcome(), "arrived");
    Seconds(0.5f);
  }
}

// A hut whose door opens to its inside.
class Hut : public Outpost {
  // This replaces the setup of Outpost and doesn't call it, so it has to empty heard and register
  // Listen itself.
  void SetUp() override {
    heard.clear();
    ASSERT_TRUE(StartLevel("levels\\drill\\drill.sco"));
    c_GM_CallbackDB::Set(c_GM_CallbackDB::TESTER_SLOT, Listen);
  }
};

TEST_F(Hut, WhoWaitsStepsOutOfTheWayOfTheOneWhoOpensTheDoor) {
  // Both want to go west through the same door and start 1 apart. The leaf swings to their side,
  // so the one who waits may stand where it has to pass.
  c_GM_player *const waits = Soldier({-13.7f, -24.5f, 0}), *const opens = Soldier({-13.8f, -25.5f, 0});
  Send(waits, {-20, -24.5f, 0});
  Send(opens, {-20, -25.5f, 0});
  EXPECT_EQ(Outcome(2), "arrived, arrived");
}

TEST_F(Outpost, ForcesADoorThatHasNoHandle) {
  // Without a handle the door gives no spot to reach for; he must get through all the same, and
  // has up to 40 for it.
  Door().handle = nullptr;
  Send(Soldier(BEFORE_THE_HUT), IN_THE_HUT);
  EXPECT_EQ(Outcome(1, 40), "arrived");
}

// The first hut's door slides instead.
class SlideDoor : public Outpost {
  void SetUp() override {
    // The door's file has to be on disk before Outpost::SetUp starts the level, which then loads
    // it in place of the swinging one. The leaf is 1.3 wide and slides 1.25 along y.
    std::filesystem::create_directories(written + "/levels/camp");
    std::ofstream(written + "/levels/camp/hut_door.bes") << R"(bes 1
material 0 "g\textures\planks" WO
node object "door"
  use 0
  box 0.05 1.3 2   0 0.65 1
  phs mass 25 group 1 sync
  shape box 0.05 1.3 2  0 0.65 1
  door slide 0 1 0 1.25 friction 0.5
  node dummy "?handle" at 0 0.65 1
  end
end
)";
    Outpost::SetUp();
  }
};

TEST_F(SlideDoor, IsOpenedBySoldiersWhereverTheirWayCrossesIt) {
  c_GM_player* const soldier = Soldier(BEFORE_THE_HUT);
  ASSERT_EQ(Door().nod->phs->door->kind, DOOR_SLIDING);
  Send(soldier, IN_THE_HUT);
  EXPECT_EQ(Outcome(), "arrived");
  // The segment crosses the leaf near its end, from x -3.9 to -1.9, and not at the handle in its
  // middle. The soldier has left the door open, so it is shut first.
  const c_Vector3 far_end{-2.9f, -3.5f, 0}, out{-1, 0, 0};
  Door().SetOpenState(0);
  Seconds(0.1f);
  EXPECT_EQ(GNT_doors.FindDoorOnSegment(far_end + out, far_end - out), &Door());
}

// The level's ground knows neither the fence nor the low roof.
class Course : public Outpost {
  void SetUp() override {
    heard.clear();
    ASSERT_TRUE(StartLevel("levels\\course\\course.sco"));
  }
};

TEST_F(Course, ClimbsAFenceBothWaysAndDucksUnderARoof) {
  c_GM_player* const soldier = Soldier({-7, 1, 0});
  // He goes to the far side of the fence and back, so both directions of the climb are tried. The
  // climb is awaited before the outcome, since an arrival alone could mean a way round.
  for (const float y : {7.0f, 1.0f}) {
    Send(soldier, {-7, y, 0});
    EXPECT_TRUE(Until([&] { return soldier->bar_move.active != 0; })) << y;
    EXPECT_EQ(Outcome(), "arrived");
  }
  Send(soldier, {5, 1, 0});
  EXPECT_EQ(Outcome(), "arrived");
  Send(soldier, {5, 9, 0});
  // Position and stance are checked in the same moment: he has to be crouching under the roof, not
  // just somewhere on the way, and to stand up again after it.
  EXPECT_TRUE(Until([&] { return soldier->pos.y > 5 && soldier->stance.now == PL_CROUCH; })) << soldier->pos.y;
  EXPECT_EQ(Outcome(), "arrived");
  EXPECT_TRUE(Until([&] { return soldier->stance.now == PL_STAND; }));
}

TEST_F(Course, JumpsWhatLiesAcrossTheLastMetresAndInBattleDivesButNotThroughAHighWall) {
  constexpr u32 JUMP = 51, DIVE = 80;
  c_GM_player* const soldier = Soldier({15, -14.4f, 0});
  const c_Vector3 start = soldier->pos, beyond{15, -12, 0}, before_the_high_wall{0, 5.5f, 0};
  for (const u32 motion : {JUMP, DIVE}) {
    soldier->SetPos_FromScript(&start, nullptr, nullptr, 0);
    soldier->anims.SetSystemAnim('X', JUMP, "g\\anims\\system\\a051_jump.stg");
    Send(soldier, beyond);
    // Set after Send, on the move that Send has started; setting it earlier would touch the move
    // before.
    soldier->ai->move.careful = motion == DIVE;
    // For the dive, each check switches him to battle for one tick of the move and then back to
    // script mode, so the errand itself goes on as a scripted one.
    const auto leaps = [&] {
      if (motion == DIVE) {
        soldier->ai->mode = AI_ALERT;
        soldier->ai->move.DoTick(0);
        soldier->ai->SetScriptMode(true);
      }
      return soldier->spec_move.active != 0;
    };
    ASSERT_TRUE(Until(leaps, 3)) << motion;
    EXPECT_EQ(soldier->spec_move.anim, motion);
    // The animation is taken away during the leap, which must still end exactly at the target.
    soldier->anims.SetSystemAnim('X', JUMP, nullptr);  // in mid-air
    EXPECT_EQ(Outcome(1, 5), "arrived");
    EXPECT_LT(soldier->pos.Dist(beyond), 0.1f);
    const s_GM_pl_stance& stance = soldier->stance;  // he may rise at once
    // While a change of stance is running, its low 16 bits hold the stance he is changing to, and
    // this counts rather than the present one.
    EXPECT_EQ(stance.change ? stance.change & 0xFFFF : stance.now, motion == DIVE ? PL_CROUCH : PL_STAND);
  }
  // The distance is 2.4, as in the leaps above, so it is the wall that has to keep him from
  // jumping and not the length.
  soldier->SetPos_FromScript(&before_the_high_wall, nullptr, nullptr, 0);
  Send(soldier, {0, 3.1f, 0});
  EXPECT_FALSE(Until([&] { return soldier->spec_move.active != 0; }, 2));
}

TEST_F(Course, WhoHasFallenOffABridgeGetsOutBesideIt) {
  constexpr c_Vector3 BEYOND{-32, 0, 0};
  c_GM_player* const soldier = Soldier(BEYOND);
  // Each start lies 1.3 to 2 below the bridge. A height near 0 on arrival shows that he climbed
  // out and wasn't just reported as there.
  for (const c_Vector3& fallen : {c_Vector3{-43, -1.4f, -1.3f}, {-42, 1.2f, -2}, {-40, -1.2f, -2}, {-39, 0, -2}}) {
    soldier->SetPos_FromScript(&fallen, nullptr, nullptr, 0);
    Seconds(0.2f);
    Send(soldier, BEYOND);
    EXPECT_EQ(Outcome(), "arrived") << fallen.x;
    EXPECT_NEAR(soldier->pos.z, 0, 0.1f) << fallen.x;
  }
}

class House : public Outpost {
  void SetUp() override {
    heard.clear();
    ASSERT_TRUE(StartLevel("levels\\house\\house.sco"));
  }
};

TEST_F(House, WhoIsPutOnStairsOrBesideAWallHasRoomToDuck) {
  // The spots are tight, so he may be moved a little on being placed, by less than 0.3, but must
  // end where he can crouch.
  for (const c_Vector3& place : {c_Vector3{3.6f, 5.4f, 1}, {8.8f, 2, 0}, {0.2f, 2, 3}, {4, -0.4f, 0}}) {
    c_GM_player* const soldier = Soldier(place);
    EXPECT_TRUE(soldier->CanStandAt(soldier->pos, 0, PL_CROUCH, PL_STAND_CHARACTERS)) << place.x;
    EXPECT_LT(soldier->pos.Dist(place), 0.3f);
  }
}

TEST_F(House, FourGoUpstairsAndDownAgain) {
  constexpr c_Vector3 BEFORE_IT[] = {{0, -2, 0}, {2, -2, 0}, {4, -2, 0}, {6, -2, 0}};
  constexpr c_Vector3 UPSTAIRS[] = {{1, 1, 3}, {3, 1, 3}, {5, 1, 3}, {7, 1, 3}};
  std::vector<c_GM_player*> men;
  for (const c_Vector3& place : BEFORE_IT) men.push_back(Soldier(place));
  // In this list the two arrays become plain pointers without a length, so the inner loops count
  // by men. All are sent before any outcome is awaited, which makes them share the stairs.
  for (const auto& places : {UPSTAIRS, BEFORE_IT}) {
    for (size_t i = 0; i < men.size(); i++) Send(men[i], places[i]);
    EXPECT_EQ(Outcome(men.size()), "arrived, arrived, arrived, arrived");
    for (size_t i = 0; i < men.size(); i++) EXPECT_LT(men[i]->pos.Dist(places[i]), 0.6f) << i;
  }
}

// The player stands upstairs, and the men follow him.
static void FollowUp(const std::vector<c_GM_player*>& men, const c_Vector3& leader) {
  const s_SC_P_Ai_MainTask follow{.id = 7,
                                  .flags = AI_MAIN_KEEP,
                                  .player = GM_LocalPlayer(),
                                  .stepDist = 20,
                                  .arriveDist = 5,
                                  .arriveHeight = 2,
                                  .percent = 100};
  // The leader is placed before the tasks are given, so the men follow him to his new place from
  // the start. Script mode is switched off because otherwise they would wait for orders.
  GM_CharacterOf(GM_LocalPlayer())->SetPos_FromScript(&leader, nullptr, nullptr, 0);
  for (c_GM_player* man : men) {
    man->ai->SetScriptMode(false);
    man->ai->main_task.SetMainTask(&follow);
  }
}

TEST_F(House, TheSquadFollowsFromTheRoomBelow) {
  // The first man stands 3 below the leader and so already within arriveDist of 5. He has to come
  // up all the same, because 3 is more than arriveHeight.
  const c_Vector3 leader{4, 2, 3};
  const std::vector<c_GM_player*> men{Soldier({4, 2, 0}), Soldier({5.5f, 3, 0}), Soldier({7.5f, 1, 0})};
  FollowUp(men, leader);
  const auto is_up = [](const c_GM_player* man) { return man->pos.z > 2.9f && man->ai->move.IsIdle(); };
  EXPECT_TRUE(Until([&] { return std::ranges::all_of(men, is_up); }, 30));
  // Having arrived, they must leave the leader room.
  for (const c_GM_player* man : men) EXPECT_GT(man->pos.Dist(leader), 0.9f);
}

TEST_F(Outpost, TheSquadFollowsFromTheFootOfTheTower) {
  const std::vector<c_GM_player*> men{Soldier({11, 1, 0}), Soldier({13, 1, 0})};
  FollowUp(men, ON_THE_TOWER);
  EXPECT_TRUE(Until([&] { return men[0]->pos.z > 3.9f && men[1]->pos.z > 3.9f; }, 40));
}

TEST_F(Outpost, OneFlatAreaLeadsOverADitchAndThroughAHill) {
  c_GM_player* const soldier = Soldier({-8, -15, 0});
  // The ground of the arrays is put 1.8 above and then 1.8 below the soil he walks on. Orders and
  // following must both work with his real height so far from the computed one.
  for (const float off : {1.8f, -1.8f}) {
    SetHeight("ground", off);
    const c_Vector3 there{8, -15, 0};
    Send(soldier, there);
    EXPECT_EQ(Outcome(), "arrived") << off;
    EXPECT_LT(soldier->pos.Dist(there), 0.5f);

    const c_Vector3 leader{-10, -15, 0};
    FollowUp({soldier}, leader);
    EXPECT_TRUE(Until([&] { return soldier->pos.Dist(leader) < 5; }, 30)) << off;
    // The task has to go and script mode to return, or the errand of the second round would
    // compete with following.
    soldier->ai->main_task.Drop();
    soldier->ai->SetScriptMode(true);
  }
}

TEST_F(Outpost, OrderAtADoorReplacesTheMoveThatWaits) {
  c_GM_player* const soldier = Soldier(BEFORE_THE_HUT);
  // The second order comes at each step of the work at the door in turn. The waiting move must
  // report its end once, and the door must not hold him back from the new target.
  for (const u32 state : {AI_DOOR_FIND_PLACE, AI_DOOR_WALK, AI_DOOR_PUSH}) {
    Send(soldier, IN_THE_HUT);
    ASSERT_TRUE(Until([&] { return soldier->ai->door.active && soldier->ai->door.state == state; }));
    Send(soldier, BEFORE_THE_HUT);
    EXPECT_EQ(Outcome(2), "Go - errand, arrived");
    EXPECT_LT(soldier->pos.Dist(BEFORE_THE_HUT), 0.5f);
  }
}

TEST_F(Outpost, SecondOneWaitsAtTheDoorAndSavedMovesGoOn) {
  c_GM_player *const first = Soldier({-6, -4, 0}), *const second = Soldier({-8, -4, 0});
  Send(first, {1, -5, 0});
  Send(second, {-1, -3, 0});
  Seconds(0.1f);
  EXPECT_EQ(Reload(second), Listen);
  ASSERT_TRUE(Until([&] { return second->ai->door.active; }));
  // The first man is busy with the door, so the second one waits. Both are then saved and loaded
  // in this state and have to finish in turn.
  EXPECT_EQ(second->ai->door.state, AI_DOOR_WAIT);
  ASSERT_TRUE(first->ai->door.active);
  Reload(first);
  Reload(second);
  EXPECT_EQ(Outcome(2), "arrived, arrived");

  Send(first, IN_THE_HUT);
  // A move cut short by 5 bytes is refused, and no callback may remain from it.
  EXPECT_EQ(Reload(first, 5), nullptr);
}

TEST_F(Outpost, HoldsTheHideoutItGoesToAndTheOneItLeaves) {
  c_GM_Hideout* const point = GM_entities.FindNearestHideout({3.6f, -4, 0}, 0.3f);
  c_GM_Hideout* const bush = GM_entities.FindHideout(HIDE_CIRCLE, {-10, 0, 0});
  ASSERT_TRUE(point && bush);
  c_GM_player *const soldier = Soldier({6, -4, 0}), *const other = Soldier({10, -10, 0});
  Send(soldier, point->Point()->pos, point);
  // The hideout is taken with the order, not on arrival, so nobody else heads for it meanwhile.
  EXPECT_EQ(point->occupant, soldier);
  EXPECT_EQ(Outcome(), "arrived");
  Seconds(0.4f);
  EXPECT_LT(soldier->pos.DistXY(point->Point()->pos), 0.02f);

  Send(soldier, {-14, 14, 0}, bush);
  EXPECT_EQ(Outcome(), "failed 3");
  // A failed move gives back the hideout it was to reach and keeps the one he is in.
  EXPECT_EQ(bush->occupant, nullptr);
  EXPECT_EQ(soldier->ai->move.hideout, point);

  Send(soldier, {-8.5f, 0, 0}, bush);
  Frames(3);
  // On leaving he keeps the old place at first and frees it about 1.5 away from it.
  EXPECT_EQ(point->occupant, soldier);
  EXPECT_TRUE(Until([&] { return !point->occupant; }));
  EXPECT_NEAR(soldier->pos.Dist(point->Point()->pos), 1.5f, 0.3f);

  Send(other, {-8.5f, 0, 0}, bush);
  // By now the bush belongs to the other man, so the reloaded move comes back without a hideout,
  // and stopping it must not release what the other holds.
  Reload(soldier);
  EXPECT_EQ(soldier->ai->move.hideout, nullptr);
  soldier->ai->move.Stop(0, "");
  EXPECT_EQ(bush->occupant, other);
}

TEST_F(Outpost, TakesItsPlaceAtACorner) {
  c_GM_Hideout* const corner = &GM_entities.hideouts.at(0);
  c_GM_player* const soldier = Soldier({-2, -10, 0});
  c_Vector3 place;
  corner->Extended()->GetEndPos(1, 0.5f, &place);
  Send(soldier, place, corner, 0.5f);
  EXPECT_EQ(Outcome(), "arrived");
  EXPECT_EQ(soldier->ai->hide_pose.hideout, corner);
  EXPECT_EQ(soldier->ai->hide_pose.end, 1u);
  EXPECT_LT(soldier->pos.Dist(place), 0.4f);

  corner->Extended()->GetEndPos(1, 0.2f, &place);
  Send(soldier, place, corner, 0.2f);
  // No frame passes after Send: a new spot on the same arm starts the step at once, and an order
  // to go elsewhere drops the pose just as promptly.
  EXPECT_EQ(soldier->ai->hide_pose.phase, AI_CORNER_STEP_IN);
  Send(soldier, {-2, -10, 0});
  EXPECT_EQ(soldier->ai->hide_pose.hideout, nullptr);
}

TEST_F(Outpost, StaysWhereItIsPutWhenItsArrivalIsHeardOf) {
  static constexpr c_Vector3 ELSEWHERE{-2, -10, 0};
  c_GM_Hideout* const corner = &GM_entities.hideouts.at(0);
  c_GM_player* const soldier = Soldier(ELSEWHERE + c_Vector3(2, 0, 0));
  c_Vector3 place;
  corner->Extended()->GetEndPos(1, 0.5f, &place);
  // The callback is a plain function pointer and can't capture, so the flag is static, and is
  // reset below because it would keep its value if the test ran twice.
  static bool arrived;
  arrived = false;
  const t_GM_MoveCallback put_away = [](c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata&) {
    if (event != AI_MOVE_FINISHED) return true;
    // He is moved from within the report of his arrival, so whatever still follows it in that
    // frame must not draw him back into the corner.
    ai->player->SetPos_FromScript(&ELSEWHERE, nullptr, nullptr, 0);
    arrived = true;
    return true;
  };
  soldier->ai->MoveTo("test", place, {.callback = put_away, .hideout = corner, .on_arm = 0.5f});
  ASSERT_TRUE(Until([] { return arrived; }, 20));
  Frames(5);
  EXPECT_LT(soldier->pos.DistXY(ELSEWHERE), 0.5f);
}

TEST(MoveStyle, CrouchingIsDecidedAfterLyingDown) {
  const struct {
    s_SC_AI_ModeStyle style;
    // Pace starts at 2 in each row and changes only in the two rows that begin with 7. The row
    // that begins with 0 leaves both values alone, and a stance of -1 stays -1 even where a style
    // is set.
    i32 stance, pace_after, stance_after;
  } cases[] = {
      {{0, 1, 1, 1}, 2, 2, 2}, {{7, 2, 2, 2}, 0, 1, 1}, {{7, 0, 2, 0}, 1, 0, 2},
      {{2, 0, 0, 0}, 1, 2, 1}, {{6, 0, 0, 0}, 2, 2, 0}, {{6, 0, 2, 2}, -1, 2, -1},
  };
  c_GM_pl_ai ai;
  for (const auto& each : cases) {
    ai.move_style.mode[AI_ALERT] = each.style;
    i32 pace = 2, stance = each.stance;
    // The style belongs to AI_ALERT only. The call in script mode comes first and works on the
    // same variables, so a change made there would carry over into the result.
    ai.mode = AI_SCRIPT;
    ai.MoveStyle_Apply(&pace, &stance);
    ai.mode = AI_ALERT;
    ai.MoveStyle_Apply(&pace, &stance);
    EXPECT_EQ(std::pair(pace, stance), std::pair(each.pace_after, each.stance_after)) << &each - cases;
  }
}
