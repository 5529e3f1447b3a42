// A dedicated server through a day: players come, play and go, and the rotation goes round. What it holds at the end of
// each hour must not grow. The console goes to standard output, the measurements to standard error. It runs for about
// an hour; Ctrl+C ends it.
#include <malloc.h>

#include <array>
#include <csignal>

#include "base/random.h"
#include "engine/console/console.h"
#include "game/core/running_game.h"
#include "game/frame/manager.h"
#include "tests/drive/multiplayer.h"
#include "tests/drive/network_client.h"

namespace {

constexpr u32 RATE = 10, MINUTE = 60 * RATE, HOUR = 60 * MINUTE;
constexpr u32 HOURS = 24, SEATS = 4, MINUTES_OF_A_MAP = 5;
constexpr size_t MOST_GROWTH = 4096;  // bytes an hour in the second half, when the console has all the lines it keeps

struct s_Use {
  size_t heap = 0;
  ptrdiff_t files = 0, threads = 0;
};

s_Use Measure() {
  const auto count = [](const char* folder) {
    return std::distance(std::filesystem::directory_iterator(folder), std::filesystem::directory_iterator());
  };
  const struct mallinfo2 heap = mallinfo2();
  return {heap.uordblks + heap.hblkhd, count("/proc/self/fd"), count("/proc/self/task")};
}

void Play(c_TestClient* p, u32 side, u32 frame) {
  bool map_runs = false;
  const u32 had_player = p->player;
  p->Receive([&](const u8* message, u32) {
    if (*message == SRV_RELEASEFORNEXTMAP) {
      p->player = 0;
      p->in_play = false;
    }
    map_runs |= *message == SRV_LOADFINISHED;
  });
  if (map_runs) p->CreatePlayer(GNT_SIDE_NONE);
  if (p->player && p->player != had_player)
    p->Send(CLN_SIDECLASSCHANGE, TST_SideRequest(p->player, GNT_game.mp_props.team_game ? side : 0));
  p->Walk(p->place, 1.f / RATE);
  if (p->in_play && frame % RATE == 0) p->Shoot();
  if (p->in_play && crt_rand() % MINUTE == 0) p->Send(CLN_DAMAGEBYDROPSPEED, s_MSG_Player{static_cast<u16>(p->player)});
}

}  // namespace

int main() {
  fputs("plays a server's day; that takes about an hour\n", stderr);
  const u32 address = TST_OwnAddress();
  c_TST_Program server;
  if (!server.Serve(address, "dm", "srv.adminpassword = key\n[Map 0]\nmap = lakeside.ini, dm", RATE)) {
    puts("the server does not start");
    return 2;
  }
  std::signal(SIGINT, SIG_DFL);  // the server has taken it for an end in order
  NET_SimClock();

  std::array<std::unique_ptr<c_TestClient>, SEATS> seats;
  std::vector<s_Use> used;
  used.reserve(HOURS);
  u32 visits = 0, played = 0;
  for (u32 frame = 1; frame <= HOURS * HOUR; frame++) {
    if (frame % (MINUTE / 2) == 0) {
      std::unique_ptr<c_TestClient>& seat = seats[visits % SEATS];
      played += seat && seat->in_play;
      seat = std::make_unique<c_TestClient>("player" + std::to_string(visits++));
      seat->Join(address, TST_GAME_PORT);
    }
    if (frame % (MINUTES_OF_A_MAP * MINUTE) == MINUTE) CNS_AddCmdTxt("mrot.next", 0, nullptr);
    if (frame % HOUR == 3 * MINUTE) CNS_AddCmdTxt("mrot.restartmap", 0, nullptr);
    for (u32 i = 0; i < SEATS; i++)
      if (seats[i]) Play(seats[i].get(), i % 2, frame);
    NET_SimStep(500 / RATE);
    if (!server.session->Frame()) {
      puts("the server has ended");
      return 2;
    }
    NET_SimStep(500 / RATE);
    if (frame % HOUR) continue;
    const s_Use& now = used.emplace_back(Measure());
    fprintf(stderr, "hour %2u: %zu KB, %td files, %td threads; %u of %u visitors played\n", frame / HOUR,
            now.heap / 1024, now.files, now.threads, played, visits);
  }

  seats = {};
  server.Stop();
  const s_Use &half = used[HOURS / 2 - 1], &end = used.back();
  const bool steady = end.heap < half.heap + MOST_GROWTH * (HOURS - HOURS / 2) && end.files <= half.files &&
                      end.threads <= half.threads;
  return steady && played > visits / 2 ? 0 : 1;
}
