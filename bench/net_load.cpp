// 64 clients at 30 messages a second each way on loopback: the server's share of one core.
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <thread>
#include <vector>

#include "engine/net/connections.h"

namespace {

constexpr u32 CLIENTS = 64, RATE = 30, SECONDS = 10, DATA_SIZE = 120;
constexpr u16 PORT = 29900;

// One buffer for everything a process receives. Each message overwrites the last, as only their
// number matters.
alignas(8) u8 buf[NET_MAX_MESSAGE];

struct s_Count {
  u32 joined = 0, messages = 0;
};

template <class End>
void Read(End* end, s_Count* count) {
  u32 kind = 1, size = sizeof(buf);
  while (end->Receive(&kind, buf, &size) == NET_OK) {
    ++(kind == NET_KIND_EVENT ? count->joined : count->messages);
    // Receive gets both by pointer and may change them, so they are set anew before each call, the
    // size to the whole buffer.
    kind = 1;
    size = sizeof(buf);
  }
}

void Frame(const std::chrono::steady_clock::time_point& start, u32 number) {
  // The time is reckoned from the start, so a late frame doesn't delay those after it. Multiplying
  // before dividing keeps the rounding from adding up: frame 1 is due at 33,333 us, frame 3 at
  // 100,000.
  std::this_thread::sleep_until(start + std::chrono::microseconds(number * 1000000ull / RATE));
}

double UsedSeconds() {
  // User and system time of this process alone: neither the clients in the child nor the time
  // spent asleep counts.
  rusage use{};
  getrusage(RUSAGE_SELF, &use);
  return (double)(use.ru_utime.tv_sec + use.ru_stime.tv_sec) + (use.ru_utime.tv_usec + use.ru_stime.tv_usec) / 1e6;
}

int RunClients() {
  const s_NET_InitData init{CLIENTS, true};
  NET_Init(&init);
  const s_NET_Address server{NET_ADR_IPV4, 0x7F000001, PORT};
  const u8 data[DATA_SIZE] = {};
  const s_NET_Msg msg{data, sizeof(data), NET_ORDERED, 0, 0};
  std::vector<c_NET_Client*> clients;
  for (u32 i = 0; i < CLIENTS; ++i) {
    clients.push_back(NET_NewClient());
    u32 handle;
    const s_NET_Msg join{data, 4, NET_ORDERED, 0, 0};
    clients.back()->Connect(&server, &join, &handle);
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }
  s_Count count;
  const auto start = std::chrono::steady_clock::now();
  // Two seconds more than the server measures, as the two processes don't begin their frames at
  // the same moment.
  for (u32 f = 0; f < RATE * (SECONDS + 2); ++f) {
    Frame(start, f);
    for (c_NET_Client* c : clients) {
      Read(c, &count);
      c->Send(&msg);
      c->DoTick();
    }
  }
  std::printf("clients: %u joined, %u messages received\n", count.joined, count.messages);
  std::fflush(stdout);
  NET_Exit();
  return 0;
}

}  // namespace

int main() {
  // Forks before NET_Init, so that each process sets up its own net layer. The child then waits
  // 200 ms to let the server open its port.
  const pid_t child = fork();
  if (child == 0) {
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    return RunClients();
  }
  const s_NET_InitData init{1, true};
  NET_Init(&init);
  c_NET_Server* server = NET_NewServer();
  const s_NET_Address address{NET_ADR_IPV4, 0x7F000001, PORT};
  const s_NET_SrvInit srv{nullptr, nullptr, &address, 1};
  if (server->Init(&srv) != 0) {
    std::puts("port is taken");
    return 1;
  }

  const u8 data[DATA_SIZE] = {};
  const s_NET_Msg msg{data, sizeof(data), NET_UNRELIABLE, 0, 0};
  s_Count count;
  while (count.joined < CLIENTS) {
    Read(server, &count);
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }
  // What came in while the clients were joining is left out of the measurement.
  count.messages = 0;
  const double used = UsedSeconds();
  const auto start = std::chrono::steady_clock::now();
  for (u32 f = 0; f < RATE * SECONDS; ++f) {
    Frame(start, f);
    Read(server, &count);
    server->Send(&msg, NET_TARGET_ALL);
    server->DoTick();
  }
  // Seconds of processor time per second that passed: 0.5 s used in 10 s is 5 %. From 10 % on the
  // program returns 1.
  const double share = (UsedSeconds() - used) / SECONDS * 100;
  s_NET_Stats stats{};
  server->GetClientStats(3, &stats);
  std::printf("server: %u messages received, ping %u ms, %.1f %% of one core\n", count.messages, stats.ping_ms, share);
  waitpid(child, nullptr, 0);
  NET_Exit();
  return share < 10 ? 0 : 1;
}
