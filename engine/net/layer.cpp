/*
 * Holds the state that servers and clients share, and runs the thread that ticks them. The worker
 * polls their sockets and an eventfd, then ticks those that are not abandoned, under
 * `NET_layer.lock`. NET_WakeWorker writes to the eventfd, so that the worker ticks at once and
 * collects the sockets anew. When time is simulated, NET_SimStep takes the thread's place and
 * ticks on the caller's thread.
 */
#include "engine/net/layer.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <thread>

#include "base/random.h"

s_NET_Layer NET_layer;

namespace {

constexpr u64 ABANDONED = 120 * NET_SECOND;
constexpr int POLL_MS = 5;                  // how exactly links keep their times
constexpr u64 SIM_STEP = POLL_MS * NET_MS;  // the same for the simulated wire
constexpr int GATHER_MS = 1;                // between two looks at busy sockets
constexpr u32 LOOPBACK = 0x7F000001;

// Keeps links alive while the game thread builds a level, reads a disk or shows a dialog.
struct s_Worker {
  std::thread thread;
  std::atomic<bool> stop{false};
  // True from the write of a wake-up until the worker has read it, so that many calls in between
  // share one write.
  std::atomic<bool> woken{false};
  int wake = -1;
  bool played = false;  // the simulated wire does its work instead, step by step
} worker;

// Entry 0 is always the eventfd, which Work relies on. The list is a snapshot: after a socket was
// opened or closed the worker must be woken.
std::vector<pollfd> Sockets() {
  std::vector<pollfd> all{{worker.wake, POLLIN, 0}};
  const std::lock_guard hold(NET_layer.lock);
  for (const s_NET_ServerState* s : NET_layer.servers) {
    for (const int socket : s->sockets) all.push_back({socket, POLLIN, 0});
  }
  for (const s_NET_ClientState* c : NET_layer.clients) {
    if (c->socket >= 0) all.push_back({c->socket, POLLIN, 0});
  }
  return all;
}

// Takes the lock itself, so a caller that holds it would block.
void TickAll() {
  const std::lock_guard hold(NET_layer.lock);
  const u64 now = NET_Time();
  for (s_NET_ServerState* s : NET_layer.servers) {
    if (!NET_IsAbandoned(s->polled, now)) s->Tick(now);
  }
  for (s_NET_ClientState* c : NET_layer.clients) {
    if (!NET_IsAbandoned(c->polled, now)) c->Tick(now);
  }
}

void Work() {
  std::vector<pollfd> sockets = Sockets();
  while (!worker.stop) {
    // Each round visits every link: datagrams that trickle in share one. What the game wants sent never waits.
    const bool busy = std::any_of(sockets.begin() + 1, sockets.end(), [](const pollfd& s) { return s.revents != 0; });
    // Polls the eventfd alone: datagrams gather for a millisecond, while a wake-up ends the pause
    // at once.
    if (busy) poll(sockets.data(), 1, GATHER_MS);
    // Without sockets the worker sleeps until it is woken.
    poll(sockets.data(), sockets.size(), sockets.size() > 1 ? POLL_MS : -1);
    if (sockets[0].revents) {
      u64 count;
      (void)!read(worker.wake, &count, sizeof(count));
      // Cleared before the sockets are collected. The other way round, a call between the two
      // would write nothing and its new socket would be missed.
      worker.woken = false;
      sockets = Sockets();
    }
    TickAll();
  }
}

void StartWorker() {
  // Must exist before the thread starts, which polls it from its first round.
  worker.wake = eventfd(0, EFD_CLOEXEC);
  worker.stop = false;
  worker.woken = false;
  worker.thread = std::thread(Work);
}

// The caller must not hold `NET_layer.lock`, since the worker may need it to finish its round
// before the join.
void StopWorker() {
  if (!worker.thread.joinable()) return;
  worker.stop = true;
  // Makes sure that the next call really writes, as the worker may be asleep without a timeout.
  worker.woken = false;
  NET_WakeWorker();
  worker.thread.join();
  close(worker.wake);
  worker.wake = -1;
}

}  // namespace

s_NET_ServerState* s_NET_Layer::FindServer(u32 number) {
  const auto found = std::find_if(servers.begin(), servers.end(),
                                  [&](const s_NET_ServerState* s) { return s->open && s->number == number; });
  return found == servers.end() ? nullptr : *found;
}

bool NET_WakeWorker() {
  if (worker.played) return true;
  if (!worker.thread.joinable()) return false;
  constexpr u64 WAKE_UP = 1;
  if (!worker.woken.exchange(true)) (void)!write(worker.wake, &WAKE_UP, sizeof(WAKE_UP));
  return true;
}

bool NET_HasWorker() { return worker.played || worker.thread.joinable(); }

// Added rather than subtracted, so that a `polled` slightly later than `now` doesn't wrap into a
// huge age.
bool NET_IsAbandoned(u64 polled, u64 now) { return polled + ABANDONED < now; }

u64 NET_RandomToken() {
  u64 token = 0;
  GetSystemRandom(&token, sizeof(token));
  return token;
}

int NET_Init(const s_NET_InitData* init) {
  if (!init || !init->objects) return NET_BAD_ARG;
  if (NET_layer.up) return NET_OK;
  NET_layer.up = true;
  NET_layer.objects = init->objects;
  // A secret set before this call is kept, and it also survives NET_Exit.
  if (!NET_layer.has_secret) GetSystemRandom(NET_layer.secret.data(), NET_layer.secret.size());
  NET_layer.has_secret = true;
  if (init->threaded) StartWorker();
  return NET_OK;
}

// Each Release has to take its object out of the list, or these loops would not end.
void NET_Exit() {
  if (!NET_layer.up) return;
  while (!NET_layer.clients.empty()) NET_layer.clients.back()->owner->Release();
  while (!NET_layer.servers.empty()) NET_layer.servers.back()->owner->Release();
  StopWorker();
  worker.played = false;
  NET_SimEnd();
  NET_layer.up = false;
}

void NET_SetSecret(const u8 secret[32]) {
  const std::lock_guard hold(NET_layer.lock);
  std::copy_n(secret, NET_layer.secret.size(), NET_layer.secret.begin());
  NET_layer.has_secret = true;
}

bool NET_GetComputerAddresses(s_NET_Address* out, u32* count) {
  if (!out || !count || !*count) return false;
  // With a count of 4, at most 3 interface addresses are written and loopback follows as the last.
  const u32 room = *count - 1;  // one is for this machine's own
  u32 found = 0;
  ifaddrs* all = nullptr;
  if (getifaddrs(&all) == 0) {
    for (const ifaddrs* i = all; i && found < room; i = i->ifa_next) {
      // An interface without an address has a null pointer here.
      if (!i->ifa_addr || i->ifa_addr->sa_family != AF_INET || !(i->ifa_flags & IFF_UP)) continue;
      const u32 ip = ntohl(reinterpret_cast<const sockaddr_in*>(i->ifa_addr)->sin_addr.s_addr);
      if (!NET_IsThisMachine(ip)) out[found++] = {NET_ADR_IPV4, ip, 0};
    }
    freeifaddrs(all);
  }
  out[found++] = {NET_ADR_IPV4, LOOPBACK, 0};
  *count = found;
  return true;
}

void NET_SimStart(u32 seed, u32 loss_percent, u32 delay_ms, u32 jitter_ms, u32 double_percent) {
  if (worker.thread.joinable()) {
    // The thread must stop before `played` is set: with it, NET_WakeWorker returns early and a
    // sleeping worker would never wake for the join.
    StopWorker();
    worker.played = true;
  }
  NET_SimSet(seed, loss_percent, delay_ms, jitter_ms, double_percent);
}

void NET_SimClock() {
  StopWorker();
  worker.played = true;
  NET_SimTime();
}

void NET_SimStep(u32 ms) {
  // 12 ms become steps of 5, 5 and 2, so that timers run out close to their time and not all at
  // the end.
  for (u64 left = ms * NET_MS; left > 0;) {
    const u64 step = std::min(left, SIM_STEP);
    NET_SimAdvance(step);
    left -= step;
    if (worker.played) TickAll();
  }
}
