// Says to the profiler how long the steps of a frame took.
#pragma once

#include "engine/core/profiler.h"

// A profiler section around one step.
template <class F>
void GAM_Measured(u32 section, F step) {
  PROF3_Begin(section);
  step();
  PROF3_End(section);
}
