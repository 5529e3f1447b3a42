// A dedicated server on the sample map with 64 players who walk about close to each other and shoot twice a second:
// what a frame costs it, and what it sends to each.
#include <algorithm>
#include <chrono>
#include <map>
#include <thread>
#include <utility>

#include "tests/drive/machine.h"
#include "tests/drive/multiplayer.h"
#include "tests/drive/network_client.h"

namespace {

// Steps a server and 64 test clients together, one frame each 20 ms, and turns processor time and
// traffic into an exit code. The clients live in `players`, which is touched only inside
// others.Do, while the server's side is stepped and read directly. Clients join one a frame, and
// the measurement of 500 frames begins once all are in play or the wait has run out.
constexpr u32 PLAYERS = 64, RATE = 50, SECONDS = 10;
constexpr float FRAME = 1.f / RATE;
constexpr double MOST_MS = 4, MOST_KB = 13;

std::vector<std::unique_ptr<c_TestClient>> players;  // on their machine

// Answers the number of players in the game.
u32 TickPlayers(u32 frame, s_MSG_SideClassRequest request) {
  u32 in_play = 0;
  for (u32 i = 0; i < players.size(); i++) {
    c_TestClient& p = *players[i];
    // Kept from before Receive, so that each request goes out once, in the frame where the id or
    // the player turns from zero to nonzero.
    const u32 had_id = p.id, had_player = p.player;
    p.Receive();
    request.player = static_cast<u16>(p.player);
    if (p.id && !had_id) p.CreatePlayer(GNT_SIDE_NONE);
    if (p.player && !had_player) p.Send(CLN_SIDECLASSCHANGE, request);
    p.Walk(p.place + c_Vector3(static_cast<float>(i % 8), -4, 0), FRAME);
    // Adding i staggers the shots: each player's turn comes every 25 frames, so two or three of
    // the 64 are due in a frame instead of all at once.
    if (p.in_play && (frame + i) % (RATE / 2) == 0) p.Shoot();
    in_play += p.in_play;
  }
  return in_play;
}

// Processor time of all threads.
double UsedMs() {
  timespec now;
  clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &now);
  return static_cast<double>(now.tv_sec) * 1e3 + static_cast<double>(now.tv_nsec) / 1e6;
}

u32 MostBytesSent() {
  // Holds each client's total from the previous call, so a call answers what was sent since then;
  // a client seen for the first time counts from zero.
  static std::map<u32, u32> before;
  u32 most = 0;
  for (const auto& client : GNT_main.server->clients) {
    s_NET_Stats stats;
    if (client->local || !GNT_main.server->GetClientQos(client->id, &stats)) continue;
    most = std::max(most, stats.sent_bytes - std::exchange(before[client->id], stats.sent_bytes));
  }
  return most;
}

}  // namespace

int main() {
  c_TST_Machine others;
  const u32 address = TST_OwnAddress();
  c_TST_Program server;
  if (!server.Serve(address, "dm", "srv.maxclns = 64", RATE)) {
    puts("the server does not start");
    return 2;
  }
  const s_MSG_SideClassRequest request = TST_SideRequest(0, 0);

  u32 frame = 0, in_play = 0;
  auto due = std::chrono::steady_clock::now();
  const auto play = [&] {
    in_play = others.Do([=] { return TickPlayers(frame, request); });
    server.session->Frame();
    frame++;
    // A late frame moves the schedule to now, so no burst of hurried frames follows to catch up.
    due = std::max(due + std::chrono::milliseconds(1000 / RATE), std::chrono::steady_clock::now());
    std::this_thread::sleep_until(due);
  };
  others.Do([] {
    const s_NET_InitData init{PLAYERS, true};
    NET_Init(&init);
  });
  while (frame < RATE) play();
  for (u32 i = 0; i < PLAYERS; i++, play())
    others.Do(
        [=] { players.emplace_back(new c_TestClient("player" + std::to_string(i)))->Join(address, TST_GAME_PORT); });
  while (in_play < PLAYERS && frame < 30 * RATE) play();

  // The answer is dropped: the call only sets the starting totals, so that the traffic of joining
  // is not counted.
  MostBytesSent();
  const u32 dropped = GNT_main.server->dropped_messages;
  const double before = UsedMs();
  for (u32 i = 0; i < SECONDS * RATE; i++) play();
  // 130000 bytes in the 10 seconds make 13 KB/s, which already fails, as the limit itself is
  // excluded.
  const double ms = (UsedMs() - before) / (SECONDS * RATE), kb = MostBytesSent() / 1000.0 / SECONDS;
  printf("%u players: %.2f ms a frame (at most %.0f), %.1f KB/s to a client (at most %.0f), %u messages dropped\n",
         in_play, ms, MOST_MS, kb, MOST_KB, GNT_main.server->dropped_messages - dropped);

  // The clients go before the network they use is closed.
  others.Do([] {
    players.clear();
    NET_Exit();
  });
  server.Stop();
  return in_play == PLAYERS && ms < MOST_MS && kb < MOST_KB ? 0 : 1;
}
