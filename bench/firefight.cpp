// What a frame costs while 40 soldiers fight in the village and 24 more characters walk about (3 ms, without drawing).
// Run from the root of the checkout.
#include <algorithm>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <numeric>

#include "base/clock.h"
#include "base/random.h"
#include "bench/soldier.h"
#include "game/ai/agent.h"
#include "game/characters/player.h"
#include "game/frame/frame.h"
#include "game/level/level.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "host/session.h"

enum : u32 { BYSTANDERS = 0, SOUTH = 1, NORTH = 2 };
constexpr u32 FRAMES_A_SECOND = 50, GROUPS = 4;

// Two lines of 20 soldiers, 2 m apart from x = -19 to 19, face each other across 72 m, with five
// of each side in each group. The bystanders stand 10 m behind the southern line.
static void Populate() {
  GM_level.SetSideAlly(BYSTANDERS, SOUTH, 0);
  GM_level.SetSideAlly(SOUTH, NORTH, 1);
  for (u32 i = 0; i < 20; i++) {
    const float x = 2 * static_cast<float>(i) - 19;
    BEN_AddSoldier(SOUTH, i % GROUPS, {x, -36, 0}, 0);
    BEN_AddSoldier(NORTH, i % GROUPS, {x, 36, 0}, PI);
  }
  for (u32 i = 0; i < 23; i++) BEN_AddSoldier(BYSTANDERS, i % GROUPS, {static_cast<float>(i) * 1.5f - 17, -46, 0}, 0);
}

static void GiveOrders(c_GM_player* one) {
  if (!one->ai) return;
  if (one->GetSide() == BYSTANDERS) return one->ai->SetScriptMode(1);
  // Each soldier is sent straight ahead to a third of his distance from the middle: from y = -36
  // to -12, or from 36 to 12. The two sides' goals are thus 24 m apart.
  const s_SC_P_Ai_MainTask advance{.id = 1,
                                   .flags = AI_MAIN_ANY_COVER | AI_MAIN_APPROACH | AI_MAIN_TOWARDS_ENEMIES,
                                   .pos = {one->pos.x, one->pos.y / 3, 0},
                                   .stepDist = 12,
                                   .radius = 8,
                                   .percent = 100};
  one->ai->main_task.SetMainTask(&advance);
}

struct s_Tally {
  u32 fighting = 0, covered = 0, firing = 0;  // soldiers, summed over the frames
};

static void Watch(c_GM_player* one, s_Tally* tally) {
  c_GM_pl_ai* const ai = one->ai.get();
  if (!ai) return;
  // A bystander gets a new goal as soon as he is idle, within x = -20 to 20 and y = -49 to -43, so
  // that he keeps walking in the strip where he was placed. Braces evaluate from left to right, so
  // x is always drawn before y.
  if (ai->IsScriptMode() && ai->move.IsIdle()) ai->MoveTo("stroll", {GAM_FRandSym(20), GAM_FRandSym(3) - 46, 0});
  if (!ai->IsFighting()) return;
  tally->fighting++;
  tally->covered += ai->battle.state == AI_BATTLE_COVERED;
  // A request that only looks at something does not count as firing.
  tally->firing += ai->shoot_req.kind != AI_REQ_NONE && !(ai->shoot_req.flags & AI_REQ_LOOK_ONLY);
}

static void Fight(u32 seconds) {
  // Needs at least one second, since the report reads the last element.
  std::vector<double> times(seconds * FRAMES_A_SECOND);
  s_Tally tally;
  for (double& milliseconds : times) {
    // Comes before the clock is read, so the counting and the new goals for bystanders are not
    // part of the measured time.
    GNT_players->ForEachGMPlayer([&](c_GM_player* one) { Watch(one, &tally); });
    // Processor time of the whole process, not time on the wall: waiting costs nothing, and the
    // work of several threads adds up.
    const std::clock_t start = std::clock();
    // 20,000,000 ns, or 20 ms, for each frame, however long the computing takes.
    clk::Advance(1'000'000'000 / FRAMES_A_SECOND);
    GAM_FrameTime_Update();
    GAM_Simulation_DoTick();
    milliseconds = 1000.0 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
  }
  // Sorted for the report: of 1000 frames, element 990 is the 99% mark and the last one is the
  // longest.
  std::ranges::sort(times);
  const double frames = static_cast<double>(times.size());
  printf("%4.1f fight, %4.1f in cover, %4.1f fire: a frame %.2f ms, 99%% below %.2f ms, the longest %.2f ms\n",
         tally.fighting / frames, tally.covered / frames, tally.firing / frames,
         std::reduce(times.begin(), times.end()) / frames, times[times.size() * 99 / 100], times.back());
}

int main() {
  char folder[] = "/tmp/game_bench_XXXXXX";
  s_OPTIONS options;
  std::string error;
  // mkdtemp writes the real name into the array, which is therefore the right path for remove_all
  // at the end.
  ReadOptions({"--write", mkdtemp(folder), "--rate", "50", "--seed", "1", "--level", "levels\\village\\village.sco"},
              &options, &error);
  c_Session session(options);
  if (!session.Start()) return 1;
  session.Driver()->SetRaster(0);
  while (!session.Shows() && session.Frame()) continue;
  Populate();
  for (u32 i = 0; i < FRAMES_A_SECOND; i++) session.Frame();
  GNT_players->ForEachGMPlayer(GiveOrders);
  // Six reports of 1000 frames each, so that a change in cost shows as the fight goes on.
  for (int part = 0; part < 6; part++) Fight(20);
  session.Stop();
  std::filesystem::remove_all(folder);
}
