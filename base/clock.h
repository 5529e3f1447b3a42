// The one clock. Tests drive it by hand.
#pragma once
#include "base/types.h"

namespace clk {
constexpr u64 SECOND = 1'000'000'000, MILLISECOND = SECOND / 1000;

// Nanoseconds. Both start at 1000 s, because a time of 0 often means "never".
u64 Now();
// This clock never stops or jumps: it is for the profiler and the network.
u64 Real();
u64 OfThread();  // what the processor has worked for the calling thread
// Stops the clock: Now moves by Advance, and by 10 microseconds for each reading, so that loops that wait for it end.
void Manual(bool on);
bool IsManual();
void Advance(u64 nanoseconds);
}  // namespace clk
