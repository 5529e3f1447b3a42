// What one tick of a character on foot costs, without AI, and what posing its bones adds.
#include <chrono>
#include <cstdio>
#include <filesystem>

#include "engine/desktop/driver.h"
#include "game/characters/player.h"
#include "game/players/who_plays.h"
#include "host/session.h"

namespace {

// One frame at the rate of 50 that main asks for, so a round of 100 ticks is 2 s of game time.
constexpr float DT = 0.02f;
constexpr u32 TICKS = 100, ROUNDS = 200;  // each round starts at the same place

// Microseconds, of the quickest round: others may use the machine too.
double Measure(c_GM_player* player, const c_Vector3& start, auto&& work) {
  double best = 1e9;
  for (u32 round = 0; round < ROUNDS; round++) {
    // Outside the timed stretch. Without it a walking character would start each round where the
    // last one ended, and meet other surroundings.
    player->SetPos_FromScript(&start, nullptr, nullptr, 0);
    const auto begin = std::chrono::steady_clock::now();
    for (u32 i = 0; i < TICKS; i++) work();
    best = std::min(best, std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - begin).count());
  }
  return best / TICKS;
}

}  // namespace

int main() {
  const std::filesystem::path folder = std::filesystem::temp_directory_path() / "bench_characters";
  std::filesystem::create_directories(folder);
  s_OPTIONS options;
  std::string error;
  ReadOptions({"--write", folder, "--rate", "50", "--frames", "1000000", "--level", "levels\\course\\course.sco"},
              &options, &error);
  c_Session session(options);
  if (!session.Start()) return 1;
  session.Driver()->SetRaster(0);
  for (u32 i = 0; i < 200; i++) session.Frame();
  // Read only after the 200 frames, 4 s at this rate; without a local character there is nothing
  // to measure.
  c_GM_player* const player = GNT_players->local_character;
  if (!player) return 1;

  const auto tick = [&] { player->DoTick(DT, 0); };
  std::printf("standing:       %5.2f us\n", Measure(player, {0, -10, 0}, tick));
  desk::Key('W', true);
  // The rounds call DoTick directly and run no session frame, so this one gives the pressed key
  // its chance to reach the character. The key is not released, so it also holds for the
  // measurements below.
  session.Frame();
  std::printf("walking:        %5.2f us\n", Measure(player, {0, -10, 0}, tick));
  std::printf("against a wall: %5.2f us\n", Measure(player, {0, 3.6f, 0}, tick));
  // Times the skeleton alone, without a tick, so this figure comes on top of those above.
  std::printf("its pose:       %5.2f us\n", Measure(player, {0, -10, 0}, [&] { player->UpdateSkeleton(); }));
  const int code = session.Stop();
  std::filesystem::remove_all(folder);
  return code;
}
