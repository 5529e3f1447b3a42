#include "engine/core/log.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <mutex>
#include <set>
#include <string>
#include <utility>

#include "base/clock.h"
#include "engine/core/messages.h"
#include "engine/core/utf8.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/script/spend.h"

namespace {

constexpr u32 LINE_COST = 32 << 10;  // of a script that causes it: its loops must not fill the disk

constexpr size_t MAX_STORED = 8 * 1024 * 1024;
constexpr i64 MAX_FILE = 4 * 1024 * 1024;
constexpr int OLD_FILES = 3;
constexpr u32 BRIEF_LINES = 10;  // a second

struct s_Log {
  std::mutex lock;
  std::string text;
  size_t gone = 0;   // characters before it that were dropped: readers count from the first one
  size_t given = 0;  // as they do
  int file = -1;
  i64 file_size = 0;
  u32 generation = 0;  // of the folders that `file` belongs to
  u64 brief_second = 0;
  u32 brief_lines = 0;
};
// The log is never destroyed: there is something to log until the very end of the process.
s_Log& g_log = *new s_Log;
thread_local bool is_brief = false;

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

// chat.txt becomes chat.1.txt, that one chat.2.txt; the oldest goes.
void PutAside(const std::string& host_path) {
  const size_t dot = host_path.rfind('.');
  const auto name = [&](int age) {
    return age ? host_path.substr(0, dot) + "." + std::to_string(age) + host_path.substr(dot) : host_path;
  };
  for (int age = OLD_FILES; age > 0; age--) rename(name(age - 1).c_str(), name(age).c_str());
}

void OpenFile() {
  const bool is_full = g_log.file >= 0 && g_log.file_size > MAX_FILE;
  if (g_log.generation == FS_Generation() && !is_full) return;
  g_log.generation = FS_Generation();
  g_log.file_size = 0;
  if (g_log.file >= 0) close(g_log.file);
  const std::string path = FS_GetWriteRoot() + "/kren_log.txt";
  PutAside(path);
  g_log.file = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_APPEND | O_CLOEXEC, 0666);
}

void DropOlderHalf() {
  const size_t end = g_log.text.find('\n', MAX_STORED / 2) + 1;
  g_log.text.erase(0, end);
  g_log.gone += end;
}

bool HasSaidEnough() {
  if (const u64 second = clk::Real() / clk::SECOND; second != g_log.brief_second) {
    g_log.brief_second = second;
    g_log.brief_lines = 0;
  }
  return g_log.brief_lines >= BRIEF_LINES;
}

}  // namespace

void LOG_WriteV(u32 level, const char* fmt, const s_FMT_Arg* args, u32 count) {
  SCR_Spend(LINE_COST);
  std::string text = TXT_AsUtf8(FMT_TextV(fmt, args, count));
  MakeOneLine(&text);
  const std::string line = FMT_Text("%u: %s : %s\n", clk::Real() / clk::MILLISECOND, ClassOf(level), text);
  const std::lock_guard guard(g_log.lock);
  if (is_brief && HasSaidEnough()) return;
  g_log.brief_lines += is_brief;
  if (g_log.text.empty()) g_log.text.reserve(MAX_STORED);  // costs memory only as it fills
  if (g_log.text.size() + line.size() > MAX_STORED) DropOlderHalf();
  if (g_log.text.size() + line.size() <= MAX_STORED) g_log.text += line;
  OpenFile();
  if (g_log.file >= 0) g_log.file_size += std::max<i64>(write(g_log.file, line.data(), line.size()), 0);
}

c_LOG_Brevity::c_LOG_Brevity(bool wanted) : before(is_brief) { is_brief |= wanted; }
c_LOG_Brevity::~c_LOG_Brevity() { is_brief = before; }

bool LOG_HasSaidEnough() {
  const std::lock_guard guard(g_log.lock);
  return is_brief && HasSaidEnough();
}

const char* LOG_F_GetLogText(bool only_new, size_t* gone) {
  thread_local std::string copy;
  thread_local size_t copied_after = 0;
  const std::lock_guard guard(g_log.lock);
  const size_t end = g_log.gone + g_log.text.size();
  if (g_log.text.empty() || (only_new && g_log.given == end)) return nullptr;
  if (std::exchange(copied_after, g_log.gone) != g_log.gone) copy.clear();
  copy.append(g_log.text, copy.size());
  g_log.given = end;
  if (gone) *gone = g_log.gone;
  return copy.c_str();
}

void COM_AddToLogFileV(const char* file, const char* fmt, const s_FMT_Arg* args, u32 count) {
  std::string line = TXT_AsUtf8(FMT_TextV(fmt, args, count));
  MakeOneLine(&line);
  line += '\n';
  FILE* const out = COM_CreateDirForFile(file) ? FS_fopen(file, "ab") : nullptr;
  const bool written = out && fwrite(line.data(), 1, line.size(), out) == line.size();
  const bool is_full = written && ftell(out) > MAX_FILE;
  static std::set<std::string> failing;  // each is told of once, until it works again
  if ((out && fclose(out) != 0) || !written) {
    if (failing.insert(file).second) COM_message("'%s' cannot be written", file);
    return;
  }
  failing.erase(file);
  char host[4096];
  if (is_full && FS_Resolve(file, FS_WRITE, host, sizeof host)) PutAside(host);
}
