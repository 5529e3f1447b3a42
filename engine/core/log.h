// The log: kren_log.txt in the write folder and the same text in memory. Safe to call from every thread.
// A log file that has grown long goes on in a new one; kren_log.1.txt is the one before it, or of the run before.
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
// until the calling thread asks again. Once it has become long the oldest lines go: `gone` characters came before it.
const char* LOG_F_GetLogText(bool only_new, size_t* gone = nullptr);

// While one lives, this thread logs and shows only a few lines a second: other machines decide how many there would be.
class c_LOG_Brevity {
 public:
  explicit c_LOG_Brevity(bool wanted);
  ~c_LOG_Brevity();
  c_LOG_Brevity(const c_LOG_Brevity&) = delete;
  c_LOG_Brevity& operator=(const c_LOG_Brevity&) = delete;

 private:
  bool before;
};
bool LOG_HasSaidEnough();  // this thread, in this second

// Appends one line to a file of its own, folders made.
void COM_AddToLogFileV(const char* file, const char* fmt, const s_FMT_Arg* args, u32 count);
template <class... A>
void COM_AddToLogFile(const char* file, const char* fmt, const A&... args) {
  const s_FMT_Arg list[sizeof...(A) + 1] = {s_FMT_Arg(args)...};
  COM_AddToLogFileV(file, fmt, list, sizeof...(A));
}
