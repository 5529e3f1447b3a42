// What 200 sounds at once cost while one walks among them: under a tenth of a core, mixing and all.
#include <sys/resource.h>

#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "base/clock.h"
#include "engine/files/paths.h"
#include "engine/sound/players.h"
#include "engine/sound/wave_file.h"
#include "host/loudspeaker.h"

namespace {

// Measures the processor time of 200 looping sounds while the listener moves for 1200 frames, once
// with 30 channels and once with 200. The clock is set by hand: in each frame Measure places the
// listener, advances the time, renders the players and lets the loudspeaker follow, in that order.
// The sound files must be written before the file system and the players start.
constexpr u32 SOUNDS = 200, RATE = 44100, FRAMES_A_SECOND = 60, SECONDS = 20;
constexpr u64 SECOND = 1000000000;

// Numbers 0 to 199 fall on a grid of 20 by 10: 47 stands at x 7, y 2. The place is filled in only
// when the query asks for it.
bool Callback(u32 query, void*, uintptr_t number, s_SNDS_CBOut* out) {
  if (query & SNDS_ASK_POS) {
    out->pos[0] = static_cast<float>(number % 20);
    out->pos[1] = static_cast<float>(number / 20);
  }
  return true;
}

std::string Recording() {
  s_ByteWriter out;
  SND_WriteWaveHead(&out, RATE, 1, 16, RATE * 2);
  // The product wraps at 32 bits and the shift keeps its top 12, so samples lie between 0 and 4095
  // and are the same in each run; i = 1 gives 2531.
  for (u32 i = 0; i < RATE; i++) out.U16(static_cast<u16>(i * 2654435761u >> 20));
  return {out.bytes.begin(), out.bytes.end()};
}

double Used() {
  rusage use = {};
  getrusage(RUSAGE_SELF, &use);
  return static_cast<double>(use.ru_utime.tv_sec + use.ru_stime.tv_sec) +
         static_cast<double>(use.ru_utime.tv_usec + use.ru_stime.tv_usec) * 1e-6;
}

bool Measure(const std::string& folder, u32 channels) {
  const s_SNDS_InitData init = {0, 0, 0, channels};
  SNDS_Restart(&init);
  c_Loudspeaker loudspeaker;
  std::string why;
  // Looked for beside the program itself, so the working directory does not matter.
  const auto library = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "libsound.so";
  if (!loudspeaker.Open(library, folder + "/heard.wav", &why)) {
    fprintf(stderr, "%s\n", why.c_str());
    return false;
  }
  for (u32 i = 0; i < SOUNDS; i++) SNDS_PlaySound(nullptr, 1, nullptr, i, nullptr, SNDS_PLACED, nullptr, 0);
  // Read after the sounds were started, so starting them is not counted.
  const double before = Used();
  for (u32 i = 0; i < SECONDS * FRAMES_A_SECOND; i++) {
    // Seconds that serve as radians too: the listener turns about three times while x goes from 10
    // to 30, passing the last column after 9 seconds.
    const float turn = static_cast<float>(i) / FRAMES_A_SECOND;
    const c_Vector3 pos(10 + turn, 5, 0), dir(std::sin(turn), std::cos(turn), 0), up(0, 0, 1);
    COM_SndExt_SetPlayersListener(&pos, &dir, &up, nullptr);
    clk::Advance(SECOND / FRAMES_A_SECOND);
    COM_SndExt_RenderFramePlayers(1.0f / FRAMES_A_SECOND);
    loudspeaker.Follow();
  }
  printf("%u sounds on %3u channels: %.1f %% of a core\n", SOUNDS, channels, (Used() - before) / SECONDS * 100);
  return true;
}

}  // namespace

int main() {
  char name[] = "/tmp/bench_sound_XXXXXX";
  const std::string folder = mkdtemp(name);
  std::filesystem::create_directories(folder + "/data/snd2");
  std::ofstream(folder + "/data/snd2/sounds.txt") << "1 noise.wav dist=100 loop vol=10\n";
  std::ofstream(folder + "/data/snd2/noise.wav") << Recording();
  FS_Init((folder + "/data").c_str(), (folder + "/write").c_str());
  clk::Manual(1);
  COM_SndExt_CreatePlayers(Callback);
  // The second run is skipped when the first cannot open its loudspeaker; the measured load does
  // not affect the exit code.
  const bool done = Measure(folder, 30) && Measure(folder, SOUNDS);
  PLT_SND_Release();
  std::filesystem::remove_all(folder);
  return done ? 0 : 1;
}
