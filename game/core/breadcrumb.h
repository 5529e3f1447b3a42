// Says in a crash report how far a frame got, and to the profiler how long its steps took.
#pragma once

#include "engine/core/breadcrumbs.h"
#include "engine/core/profiler.h"

inline void GAM_Mark(const char* text) { COM_EXCP_SetTxtPtrProc(0, text); }
inline void GAM_Mark(u32 number) { COM_EXCP_SetProc(0, number); }

// A profiler section around one step.
template <class F>
void GAM_Measured(u32 section, F step) {
  PROF3_Begin(section);
  step();
  PROF3_End(section);
}
