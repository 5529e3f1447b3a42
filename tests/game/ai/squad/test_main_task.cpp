// What holds a main task back, and when it is done.
#include "engine/files/folders.h"
#include "engine/files/safe_file.h"
#include "engine/script/script.h"
#include "game/core/script/globals.h"
#include "game/frame/level_start.h"
#include "game/script/api.h"
#include "tests/game/ai/squad/drill.h"

namespace {

// Examines the rules that start, hold back and finish a main task. The first test hands a table of
// tasks straight to one man and asks after a single tick whether he steps; the others let the
// squad walk and watch how it catches up or reports. The last one writes a level script, restarts
// the level so that it is in force, and reads the script's global variables to learn which events
// it has heard.
TEST_F(Drill, EnemiesAndTheLeashDecideWhetherAStepIsTaken) {
  constexpr c_Vector3 NORTHWARDS{-20, 10, 0}, SOUTHWARDS{-20, -30, 0};
  // The distances decide the table below: ben is 20 metres from the northern goal, 30 from the
  // enemy and about 18 from the player.
  Put("ben", {-20, -10, 0});
  Put("enemy1", {-20, 20, 0});
  Put("player", {-21, 8, 0});
  Frames(2);
  c_GM_pl_ai& ben = Mind("ben");
  ben.situation.UpdateEnemy(Person("enemy1").gnt_player);
  ben.mode = AI_BATTLE;
  ben.props.flags &= ~AI_PROP_NO_FIRE;
  // With 20 metres to go, a limit of 11 for moves in battle forbids the whole way, but a step of 5
  // fits under it. The enemy at 30 metres is inside a hold distance of 31, which stops a task for
  // a place but not one that follows a player. An arrival distance of 20 finds the player, 18
  // metres away, already reached.
  const struct {
    s_SC_P_Ai_MainTask task;
    bool steps;
  } cases[] = {
      {{.pos = NORTHWARDS}, true},
      {{.flags = AI_MAIN_ONLY_CALM, .pos = NORTHWARDS}, false},
      {{.flags = AI_MAIN_AWAY, .pos = NORTHWARDS}, false},
      {{.pos = NORTHWARDS, .battleMoveDist = 11}, false},
      {{.pos = NORTHWARDS, .stepDist = 5, .battleMoveDist = 11}, true},
      {{.pos = NORTHWARDS, .battleHoldDist = 31}, false},
      {{.player = GM_LocalPlayer(), .battleHoldDist = 31}, true},
      {{.player = GM_LocalPlayer(), .arriveDist = 20}, false},
      {{.flags = AI_MAIN_TOWARDS_ENEMIES, .pos = NORTHWARDS}, true},
      {{.flags = AI_MAIN_TOWARDS_ENEMIES, .pos = SOUTHWARDS}, false},
      {{.pos = NORTHWARDS, .leashDist = 4}, true},
      {{.pos = NORTHWARDS, .stepDist = 5, .leashDist = 4}, false},
      {{.flags = AI_MAIN_LEASH_WAY, .pos = NORTHWARDS, .stepDist = 5, .leashDist = 4}, true},
      {{.flags = AI_MAIN_LEASH_WAY, .pos = SOUTHWARDS, .stepDist = 5, .leashDist = 4}, false},
  };
  for (const auto& row : cases) {
    s_SC_P_Ai_MainTask task = row.task;
    task.id = 7;
    task.radius = 1;
    task.percent = 100;
    // A walk left over from the previous row would otherwise mix with this one.
    ben.move.Stop(0, "next");
    ben.main_task.SetMainTask(&task);
    // The tick is called directly, so no game time passes and everybody stays where the distances
    // were measured.
    ben.main_task.DoTick(2);
    EXPECT_EQ(ben.main_task.state == AI_MAIN_STEPPING, row.steps) << &row - cases;
  }
}

TEST_F(Drill, FollowersRunToCatchUpButNotBehindALeaderWhoCreeps) {
  CallToFollow();
  for (const bool creeps : {false, true}) {
    if (creeps) Press(CTL_CROUCH);
    Wait(5);
    Put("player", {0, creeps ? -30.0f : -12.0f, 0});
    bool runs = false;
    EXPECT_TRUE(Within(25, [&runs] {
      // Collected over the whole way, as a sprint may be over by the time they arrive.
      runs |= !WholeSquad([](const c_GM_pl_ai& ai) { return ai.player->gait.sprinting < 0.5f; });
      return WholeSquad([](const c_GM_pl_ai& ai) { return ai.player->pos.Dist(Person("player").pos) < 6; });
    })) << creeps;
    // Both rounds in one line: somebody has to run behind the upright leader, and nobody behind
    // the creeping one.
    EXPECT_NE(runs, creeps);
  }
}

TEST_F(Drill, TheLevelsScriptRefusesOrdersAndHearsWhenTheLastOneIsDone) {
  constexpr const char* file = "levels\\drill\\data\\drill\\scripts\\level.c";
  // Event 13 is counted in global 0 and its p3 kept in global 1; event 18 is answered through p2,
  // which allows only places with a positive x.
  constexpr const char* script = R"(
    int OnEvent(s_GAM_LevelScriptEvent *e) {
      if (e->code == 13) {
        SC_sgi(0, SC_ggi(0) + 1);
        SC_sgi(1, e->p3);
      }
      if (e->code == 18) e->p2 = e->vec.x > 0;
      return 1;
    })";
  COM_CreateDirForFile(file);
  fwriteall_safe(file, script, strlen(script));
  Stop();
  SetUp();

  Send(&Person("ben"), {-3, -25, 0});
  Send(&Person("medic"), {2, -12, 0});
  // Ben is done first, and the count must still be 0, because the medic is on his way.
  ASSERT_TRUE(Within(5, [] { return !Mind("ben").main_task.id; }));
  EXPECT_EQ(SC_ggi(0), 0);
  ASSERT_TRUE(Within(10, [] { return !Mind("medic").main_task.id; }));
  EXPECT_TRUE(SC_ggi(0) == 1 && SC_ggi(1) == 7);

  // The script turns down x = -8 and accepts x = 8.
  for (const float x : {-8.0f, 8.0f}) {
    const c_Vector3 place{x, -14, 0};
    Person("player").team_cmd._Cmd(TEAMCMD_MOVE, &place, nullptr);
    EXPECT_EQ(HasOrder(TEAMCMD_MOVE), x > 0);
  }
  GAM_LeaveGame();
  EXPECT_EQ(SC_ggi(0), 1);  // those on their way have not arrived
}

}  // namespace
