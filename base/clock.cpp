/*
 * Gives the time in nanoseconds, from the steady clock or from a counter moved by hand. Now
 * follows is_manual: it returns the counter, or Real plus an offset that holds the earlier jumps.
 * Manual carries the reading over at each change, so Now goes on from where it was.
 */
#include "base/clock.h"

#include <time.h>

#include <atomic>
#include <chrono>

namespace {
constexpr u64 START = 1000 * clk::SECOND;
constexpr u64 READING_STEP = clk::SECOND / 100000;

std::atomic<bool> is_manual{false};
std::atomic<u64> manual_now{START};
std::atomic<i64> offset{0};  // Now - Real while the clock runs by itself
}  // namespace

u64 clk::Real() {
  // The first call fixes the zero point, so it returns about START.
  static const auto started = std::chrono::steady_clock::now();
  const auto passed = std::chrono::steady_clock::now() - started;
  return START + static_cast<u64>(std::chrono::duration_cast<std::chrono::nanoseconds>(passed).count());
}

u64 clk::OfThread() {
  timespec worked;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &worked);
  return static_cast<u64>(worked.tv_sec) * SECOND + static_cast<u64>(worked.tv_nsec);
}

u64 clk::Now() {
  if (is_manual) return manual_now += READING_STEP;
  return Real() + static_cast<u64>(offset.load());
}

void clk::Manual(bool on) {
  if (on == is_manual) return;
  // Now still answers by the old mode here, so the flag has to change last.
  if (on)
    manual_now = Now();
  else
    offset = static_cast<i64>(manual_now - Real());
  is_manual = on;
}

bool clk::IsManual() { return is_manual; }

void clk::Advance(u64 nanoseconds) {
  if (is_manual)
    manual_now += nanoseconds;
  else
    offset += static_cast<i64>(nanoseconds);
}
