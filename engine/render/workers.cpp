#include "engine/render/workers.h"

#include <sched.h>

#include <algorithm>
#include <chrono>

#include "base/sse2.h"

// Falling asleep and waking up takes as long as a short job, and a picture has several. So whoever waits for a change
// looks out for it a while before he sleeps.
void c_Workers::AwaitChange(const std::atomic<u32>& value, u32 from) const {
  constexpr std::chrono::microseconds PATIENCE{1000};
  constexpr int LOOKS = 32;  // between two looks at the clock
  const auto start = std::chrono::steady_clock::now();
  do {
    for (int i = 0; i < LOOKS; i++) {
      if (value.load(std::memory_order_acquire) != from) return;
      _mm_pause();
    }
  } while (!resting && std::chrono::steady_clock::now() - start < PATIENCE);
  value.wait(from, std::memory_order_acquire);
}

c_Workers::~c_Workers() {
  Finish();
  stopping = true;
  jobs++;
  jobs.notify_all();
  for (std::thread& t : threads) t.join();
}

// Starts the threads with the first picture: most runs of the game paint nothing.
void c_Workers::Open() {
  if (opened) return;
  opened = true;
  cpu_set_t ours;
  const int cores = sched_getaffinity(0, sizeof ours, &ours) == 0 ? CPU_COUNT(&ours) : 1;
  const int others = std::clamp(cores, 1, 32) - 1;
  for (int i = 0; i < others; i++) threads.emplace_back([this] { Serve(); });
}

u32 c_Workers::Count() {
  Open();
  return static_cast<u32>(threads.size()) + 1;
}

void c_Workers::Rest() { resting = true; }

void c_Workers::DoParts() {
  const auto next = [this] { return next_part.fetch_add(1, std::memory_order_relaxed); };
  for (u32 part = next(); part < job_parts; part = next()) job(part);
}

bool c_Workers::Enter() {
  u32 now = inside.load();
  while (!(now & CLOSED))
    if (inside.compare_exchange_weak(now, now + 1)) return true;
  return false;
}

void c_Workers::Leave() {
  if (--inside == CLOSED) inside.notify_all();
}

void c_Workers::Serve() {
  for (;;) {
    const u32 seen = jobs;
    if (stopping) return;
    if (Enter()) {
      DoParts();
      Leave();
    }
    AwaitChange(jobs, seen);
  }
}

void c_Workers::Start(u32 parts, t_Part part) {
  Finish();
  Open();
  job = std::move(part);
  job_parts = parts;
  next_part = 0;
  resting = false;
  inside = 0;
  jobs++;
  jobs.notify_all();
}

void c_Workers::Finish() {
  if (inside & CLOSED) return;
  DoParts();
  for (u32 now = inside |= CLOSED; now != CLOSED; now = inside) AwaitChange(inside, now);
}

void c_Workers::ForEach(u32 parts, const t_Part& part) {
  if (!(inside & CLOSED) || parts < 2) {
    for (u32 i = 0; i < parts; i++) part(i);
    return;
  }
  Start(parts, part);
  Finish();
}
