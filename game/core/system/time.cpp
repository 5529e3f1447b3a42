/*
 * Passes clock and sleep calls on to the desktop layer and puts local times in order.
 */
#include "game/core/system/time.h"

#include "engine/desktop/system.h"

u32 W_GetTime() { return timeGetTime(); }

s_W_Time* W_GetLocalTime(s_W_Time* out) {
  SYSTEMTIME now;
  GetLocalTime(&now);
  *out = {now.year, now.month, now.day, now.hour, now.minute, now.second, now.ms};
  return out;
}

int W_TIME_Compare(const s_W_Time& a, const s_W_Time& b) {
  // Runs from the largest unit to the smallest, so the first difference decides: 31 December 2001
  // against 1 January 2002 gives -1 at the year.
  for (const auto word : {&s_W_Time::year, &s_W_Time::month, &s_W_Time::day, &s_W_Time::hour, &s_W_Time::minute,
                          &s_W_Time::second, &s_W_Time::ms})
    if (a.*word != b.*word) return a.*word < b.*word ? -1 : 1;
  return 0;
}

void W_Sleep(u32 ms) { Sleep(ms); }
