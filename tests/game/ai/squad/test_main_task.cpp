// What holds a main task back, and when it is done.
#include "tests/game/ai/squad/drill.h"

namespace {

TEST_F(Drill, EnemiesAndTheLeashDecideWhetherAStepIsTaken) {
  constexpr c_Vector3 NORTHWARDS{-20, 10, 0}, SOUTHWARDS{-20, -30, 0};
  Put("ben", {-20, -10, 0}), Put("enemy1", {-20, 20, 0}), Put("player", {-21, 8, 0}), Frames(2);
  c_GM_pl_ai& ben = Mind("ben");
  ben.situation.UpdateEnemy(Person("enemy1").gntPlayer);
  ben.mode = AI_BATTLE;
  const struct {
    s_SC_P_Ai_MainTask task;
    bool steps;
  } cases[] = {
      {{.pos = NORTHWARDS}, true},
      {{.flags = AI_MAIN_ONLY_CALM, .pos = NORTHWARDS}, false},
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
    task.id = 7, task.radius = 1, task.percent = 100;
    ben.StopMove("next"), ben.SetMainTask(&task), ben._DoTick_MainTask(2);
    EXPECT_EQ(ben.taskState == AI_MAIN_STEPPING, row.steps) << &row - cases;
  }
}

}  // namespace
