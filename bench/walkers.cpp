// What 40 soldiers who walk about the outpost add to a frame (1 ms): thinking, ways, collisions and animation.
// Run from the root of the checkout.
#include <chrono>
#include <cstdio>
#include <filesystem>

#include "base/clock.h"
#include "base/random.h"
#include "game/ai/agent.h"
#include "game/characters/player.h"
#include "game/frame/frame.h"

#include "game/players/who_plays.h"
#include "game/script/functions/players.h"
#include "host/session.h"

// Compares the wall-clock time of a simulated frame in a level before and after 40 soldiers are
// added. They start in rows of 20, so number 25 stands at x -6.5, y -15. After the session has
// started, MillisecondsPerFrame drives the clock and the simulation itself instead of calling
// session.Frame, and gives idle soldiers a new goal. Count is told how their walks end.
static void AddSoldier(u32 number) {
  constexpr u32 NEXT_FREE_MEMBER = 256, OTHERS_WALK_AROUND = 2;
  s_SC_P_RespawnPos start{};
  start.pos = {static_cast<float>(number % 20) * 1.5f - 14, static_cast<float>(number / 20) * 2 - 17, 0};
  s_SC_P_Create who{};
  who.kind = static_cast<u32>(e_GM_pl_control::local_ai);
  who.flags = OTHERS_WALK_AROUND;
  who.group = number % 8;
  who.member = NEXT_FREE_MEMBER;
  who.definition = "default_AIUS";
  who.start = &start;
  SC_P_Create(&who);
}

// Never reset, so the printed sums include the walks of the warm-up frames.
static u32 arrivals = 0, failures = 0;

static bool Count(c_GM_pl_ai*, u32 event, const s_GM_pl_ai_movedata&) {
  arrivals += event == AI_MOVE_FINISHED;
  failures += event == AI_MOVE_FAILED;
  return true;
}

// Nothing is drawn. Whoever stands is sent somewhere on the other side of the hut.
static double MillisecondsPerFrame(int frames) {
  const auto start = std::chrono::steady_clock::now();
  for (int i = 0; i < frames; i++) {
    GNT_players->ForEachGMPlayer([](c_GM_player* soldier) {
      if (!soldier->ai || !soldier->ai->move.IsIdle()) return;
      // The sign is the opposite of the soldier's own x, so one who stands at x 9 is sent to the
      // negative side.
      const c_Vector3 to{std::copysign(6 + GAM_FRand() * 10, -soldier->pos.x), GAM_FRandSym(9) - 7, 0};
      soldier->ai->MoveTo("stroll", to, {.callback = Count});
    });
    // 20 ms, one frame at the rate of 50 that main asks for. The clock moves first, so that the
    // frame time is updated from the new moment.
    clk::Advance(20'000'000);
    GAM_FrameTime_Update();
    GAM_Simulation_DoTick();
  }
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count() / frames;
}

int main() {
  char folder[] = "/tmp/game_bench_XXXXXX";
  s_OPTIONS options;
  std::string error;
  ReadOptions({"--write", mkdtemp(folder), "--rate", "50", "--seed", "1", "--level", "levels\\outpost\\outpost.sco"},
              &options, &error);
  c_Session session(options);
  if (!session.Start()) return 1;
  while (!session.Shows() && session.Frame()) continue;
  session.Driver()->SetRaster(0);
  for (int i = 0; i < 50; i++) session.Frame();

  // Warm-up, whose result is dropped.
  MillisecondsPerFrame(50);
  const double empty = MillisecondsPerFrame(500);
  for (u32 i = 0; i < 40; i++) AddSoldier(i);
  // Lets the newcomers set out before the measurement begins.
  MillisecondsPerFrame(100);
  double best = 1e9;
  // The quickest of ten stretches counts, since other programs can only lengthen wall-clock time;
  // the empty frame is a single mean of 500.
  for (int part = 0; part < 10; part++) best = std::min(best, MillisecondsPerFrame(300));
  printf("a frame: %.3f ms, with 40 who walk %.3f ms; %u arrived, %u failed\n", empty, best, arrivals, failures);
  session.Stop();
  std::filesystem::remove_all(folder);
}
