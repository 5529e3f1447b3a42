#include "engine/core/log.h"

#include <fcntl.h>
#include <unistd.h>

#include <mutex>
#include <string>

#include "base/clock.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"

namespace {

constexpr size_t MAX_STORED = 8 * 1024 * 1024;

struct s_Log {
  std::mutex lock;
  std::string text;  // only ever grows: readers skip the lines they know by their number
  size_t given = 0;
  int file = -1;
  u32 generation = 0;  // of the folders that `file` belongs to
};
// Never destroyed: there is something to log until the very end of the process.
s_Log& g_log = *new s_Log;

const char* ClassOf(u32 level) {
  if (level == LOG_FAULT || level == LOG_ERROR || level == 10) return "ERROR";
  return level == LOG_WARNING ? "WARNING" : "Info";
}

// One entry is one line, whatever the text holds: received texts cannot forge others.
void MakeOneLine(std::string* text) {
  while (!text->empty() && text->back() == '\n') text->pop_back();
  for (char& c : *text)
    if (static_cast<u8>(c) < 0x20) c = ' ';
}

void OpenFile() {
  if (g_log.generation == FS_Generation()) return;
  g_log.generation = FS_Generation();
  if (g_log.file >= 0) close(g_log.file);
  const std::string path = FS_GetWriteRoot() + "/kren_log.txt";
  g_log.file = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_APPEND | O_CLOEXEC, 0666);
}

}  // namespace

void LOG_WriteV(u32 level, const char* fmt, const s_FMT_Arg* args, u32 count) {
  std::string text = FMT_TextV(fmt, args, count);
  MakeOneLine(&text);
  const std::string line = FMT_Text("%u: %s : %s\n", clk::Real() / 1'000'000, ClassOf(level), text);
  const std::lock_guard guard(g_log.lock);
  if (g_log.text.empty()) g_log.text.reserve(MAX_STORED);  // costs memory only as it fills
  if (g_log.text.size() + line.size() <= MAX_STORED) g_log.text += line;
  OpenFile();
  if (g_log.file >= 0 && write(g_log.file, line.data(), line.size()) < 0) close(g_log.file), g_log.file = -1;
}

const char* LOG_F_GetLogText(int only_new) {
  thread_local std::string copy;
  const std::lock_guard guard(g_log.lock);
  if (g_log.text.empty() || (only_new && g_log.given == g_log.text.size())) return nullptr;
  copy.append(g_log.text, copy.size());
  g_log.given = g_log.text.size();
  return copy.c_str();
}

void COM_AddToLogFileV(const char* file, const char* fmt, const s_FMT_Arg* args, u32 count) {
  std::string line = FMT_TextV(fmt, args, count);
  MakeOneLine(&line);
  line += '\n';
  FILE* const out = COM_CreateDirForFile(file) ? FS_fopen(file, "ab") : nullptr;
  const bool written = out && fwrite(line.data(), 1, line.size(), out) == line.size();
  if ((out && fclose(out) != 0) || !written) LG(LOG_ERROR, "'%s' cannot be written", file);
}
