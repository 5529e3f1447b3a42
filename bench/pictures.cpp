// How long a frame takes, painted and unseen: in the camp (4 ms and 0.3 ms at 1280x720 on 8 cores), in the village and
// in a fight by the lake. The size is the argument, 1920x1080 unless told. Run from the root of the checkout.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <filesystem>

#include "bench/soldier.h"
#include "game/characters/player.h"
#include "game/level/level.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "host/session.h"

// Two lines of soldiers before the player's eyes, who only watches.
static void StartFight() {
  enum : u32 { WATCHER, SOUTH, NORTH };
  GM_level.SetSideAlly(WATCHER, SOUTH, 0);
  GM_level.SetSideAlly(WATCHER, NORTH, 0);
  GM_level.SetSideAlly(SOUTH, NORTH, 1);
  const c_Vector3 at = GNT_players->local_character->pos;
  for (u32 i = 0; i < 12; i++) {
    const float x = at.x + 2.5f * static_cast<float>(i) - 14;
    BEN_AddSoldier(SOUTH, 0, {x, at.y + 8, at.z}, 0);
    BEN_AddSoldier(NORTH, 0, {x, at.y + 32, at.z}, PI);
  }
}

static void Measure(c_Session* session, const char* what, int painted) {
  session->Driver()->SetRaster(painted);
  std::vector<double> times(100);
  for (double& time : times) {
    const auto start = std::chrono::steady_clock::now();
    session->Frame();
    time = std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
  }
  const double first = times[0];
  std::ranges::sort(times);
  printf("%s %.1f ms, half of them below %.1f, the first %.1f; ", what, times[0], times[times.size() / 2], first);
}

static void Play(const char* level, const std::string& size) {
  char folder[] = "/tmp/game_bench_XXXXXX";
  const std::string file = std::string("levels\\") + level + "\\" + level + ".sco";
  s_OPTIONS options;
  std::string error;
  ReadOptions({"--write", mkdtemp(folder), "--rate", "50", "--seed", "1", "--size", size, "--level", file}, &options,
              &error);
  c_Session session(options);
  if (!session.Start()) return;
  while (!session.Shows() && session.Frame()) continue;
  session.Driver()->SetRaster(0);
  for (int i = 0; i < 5; i++) session.Frame();
  if (!strcmp(level, "lakeside")) StartFight();
  for (int i = 0; i < 150; i++) session.Frame();
  printf("%s: ", level);
  Measure(&session, "painted", 1);
  Measure(&session, "unseen", 0);
  printf("\n");
  session.Stop();
  std::filesystem::remove_all(folder);
}

int main(int argc, char** argv) {
  for (const char* level : {"camp", "village", "lakeside"}) Play(level, argc > 1 ? argv[1] : "1920x1080");
}
