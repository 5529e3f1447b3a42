// The log: kren_log.txt in the write folder and the same text in memory. Safe to call from every thread.
#pragma once
#include "base/format.h"
#include "base/types.h"

enum : u32 { LOG_FAULT = 0, LOG_ERROR = 1, LOG_WARNING = 2, LOG_INFO = 3, LOG_STEP = 13 };  // usual levels

// One line "<tick>: <class> : text"; class ERROR for levels 0, 1 and 10, WARNING for 2, Info for all others.
void LOG_WriteV(u32 level, const char* fmt, const s_FMT_Arg* args, u32 count);
template <class... A>
void LG(u32 level, const char* fmt, const A&... args) {
  const s_FMT_Arg list[sizeof...(A) + 1] = {s_FMT_Arg(args)...};
  LOG_WriteV(level, fmt, list, sizeof...(A));
}

// The whole log, null when it is empty; with only_new null unless it grew since the last call. The text stays valid
// until the calling thread asks again.
const char* LOG_F_GetLogText(int only_new);

// Appends one line to a file of its own, folders made.
void COM_AddToLogFileV(const char* file, const char* fmt, const s_FMT_Arg* args, u32 count);
template <class... A>
void COM_AddToLogFile(const char* file, const char* fmt, const A&... args) {
  const s_FMT_Arg list[sizeof...(A) + 1] = {s_FMT_Arg(args)...};
  COM_AddToLogFileV(file, fmt, list, sizeof...(A));
}
