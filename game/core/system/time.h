// Time as the system layer gives it.
#pragma once

#include "base/types.h"

struct s_W_Time {  // local time; seven words in files
  u32 year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0, ms = 0;
  bool operator==(const s_W_Time&) const = default;
};

u32 W_GetTime();  // milliseconds, wraps
s_W_Time* W_GetLocalTime(s_W_Time* out);
int W_TIME_Compare(const s_W_Time& a, const s_W_Time& b);  // -1, 0, 1
void W_Sleep(u32 ms);
