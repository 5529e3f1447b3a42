/*
 * Keeps the latest messages in a ring of fixed-size lines, where a repeat of the newest one only
 * raises its count and time.
 */
#include "game/ai/agent/log.h"

#include <string>

#include "base/format.h"
#include "game/core/running_game.h"

void s_GM_pl_ai_log::Add(u32 level, std::string_view message) {
  const u32 last = (next + LINES - 1) % LINES;
  // The message is cut to the room its line had, or a shortened one would not match its repeat.
  if (lines[last][0] && message.substr(0, LINE_SIZE - 1 - text_start[last]) == lines[last] + text_start[last]) {
    repeats[last]++;
    last_time[last] = GNT_game.time;
    return;
  }
  const char* const kind = level == AI_LOG_ERROR ? "error" : level == AI_LOG_WARNING ? "warning" : "info";
  const std::string head = FMT_Text("%s-%2.2f-", kind, GNT_game.time);
  const std::string line = head + std::string(message);
  lines[next][line.copy(lines[next], LINE_SIZE - 1)] = 0;
  text_start[next] = static_cast<u32>(head.size());
  repeats[next] = 1;
  next = (next + 1) % LINES;
}
