// The last things that went wrong in one mind, for developers.
#pragma once

#include <string_view>

#include "base/types.h"

enum e_GM_pl_ai_loglevel : u32 { AI_LOG_ERROR = 0, AI_LOG_WARNING = 1, AI_LOG_INFO = 2 };

struct s_GM_pl_ai_log {
  static constexpr u32 LINES = 16, LINE_SIZE = 160;
  u32 next = 0;
  char lines[LINES][LINE_SIZE] = {};
  u32 text_start[LINES] = {};  // behind level and time
  u32 repeats[LINES] = {};
  float last_time[LINES] = {};

  void Add(u32 level, std::string_view message);
};
