#include "engine/render/workers.h"

#include <sched.h>

#include <algorithm>

c_Workers::~c_Workers() {
  Finish();
  {
    const std::lock_guard lock(mutex);
    stopping = true;
  }
  wake.notify_all();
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

void c_Workers::DoParts() {
  const auto next = [this] { return next_part.fetch_add(1, std::memory_order_relaxed); };
  for (u32 part = next(); part < job_parts; part = next()) job(part);
}

void c_Workers::Serve() {
  u32 last_job = 0;
  std::unique_lock lock(mutex);
  for (;;) {
    wake.wait(lock, [&] { return stopping || (job_open && job_number != last_job); });
    if (stopping) return;
    last_job = job_number;
    inside++;
    lock.unlock();
    DoParts();
    lock.lock();
    if (!--inside) idle.notify_all();
  }
}

void c_Workers::Start(u32 parts, t_Part part) {
  Finish();
  Open();
  {
    const std::lock_guard lock(mutex);
    job = std::move(part);
    job_parts = parts;
    next_part = 0;
    job_number++;
    job_open = true;
  }
  wake.notify_all();
}

void c_Workers::Finish() {
  if (!job_open) return;
  DoParts();
  std::unique_lock lock(mutex);
  idle.wait(lock, [&] { return !inside; });
  job_open = false;
}

void c_Workers::ForEach(u32 parts, const t_Part& part) {
  if (job_open || parts < 2) {
    for (u32 i = 0; i < parts; i++) part(i);
    return;
  }
  Start(parts, part);
  Finish();
}
