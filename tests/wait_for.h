// Waiting for other threads and for the system, whose time no test can set.
#pragma once

#include <chrono>
#include <thread>

// True as soon as it holds. False after twenty seconds in which this thread had its turns: a busy machine takes longer.
template <class F>
bool TST_WaitFor(F holds) {
  constexpr int MOST_TURNS = 20000;
  for (int i = 0; i < MOST_TURNS; i++) {
    if (holds()) return true;
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return false;
}
