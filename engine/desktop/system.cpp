/*
 * Answers questions about time, user, machine and folders through POSIX calls. Calendar times all
 * pass through Fill, and the times of stat become 64-bit file times. FindFiles lists a folder,
 * matches each name against the mask and has Describe fill one record per match. The last error is
 * kept per thread; SetLastErrorFromErrno and FindFiles set it, while the time and name queries
 * leave it as it was.
 */
#include "engine/desktop/system.h"

#include <pwd.h>
#include <strings.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <ctime>
#include <string>

#include "base/clock.h"
#include "engine/files/paths.h"

namespace {

constexpr i64 FILE_TIME_SECOND = 10000000, UNIX_EPOCH = 11644473600;  // in file times; in seconds since 1601

thread_local u32 last_error = 0;

void Fill(SYSTEMTIME* out, time_t seconds, u32 ms, bool local) {
  tm t = {};
  if (local)
    localtime_r(&seconds, &t);
  else
    gmtime_r(&seconds, &t);
  // tm counts years from 1900 and months from 0, so 124 and 0 become 2024 and 1. The weekday goes
  // before the day of the month.
  const auto word = [](int v) { return static_cast<u16>(v); };
  *out = {word(t.tm_year + 1900), word(t.tm_mon + 1), word(t.tm_wday), word(t.tm_mday),
          word(t.tm_hour),        word(t.tm_min),     word(t.tm_sec),  static_cast<u16>(ms)};
}

void FillNow(SYSTEMTIME* out, bool local) {
  timespec now = {};
  clock_gettime(CLOCK_REALTIME, &now);
  Fill(out, now.tv_sec, static_cast<u32>(now.tv_nsec / clk::MILLISECOND), local);
}

bool CopyName(const char* name, char* out, u32 size) {
  // `size` includes the final zero: a name of 8 letters needs 9. One that does not fit is refused
  // whole, and `out` stays untouched.
  if (!name || !out || strlen(name) >= size) return false;
  strcpy(out, name);
  return true;
}

bool Matches(const char* mask, const char* name) {
  if (!*mask) return !*name;
  // A star matches nothing, or swallows one letter and stays for the next: "a*c" finds "abbc"
  // after it has swallowed both b.
  if (*mask == '*') return Matches(mask + 1, name) || (*name && Matches(mask, name + 1));
  return *name && (*mask == '?' || !strncasecmp(mask, name, 1)) && Matches(mask + 1, name + 1);
}

u64 FileTime(const timespec& t) { return FileTimeFromUnix(t.tv_sec, static_cast<u32>(t.tv_nsec)); }

bool Describe(const std::string& name, const std::string& host, bool folder, bool link, s_FINDDATA* out) {
  struct stat info = {};
  // stat follows links, so a linked entry is described by its target, and one whose target is gone
  // is left out. A name may have 259 letters at most, to leave room for the zero.
  if (name.size() >= sizeof out->name || stat(host.c_str(), &info)) return false;
  out->attributes = link ? u32{FILE_LINKED_FOLDER} : folder ? u32{FILE_FOLDER} : u32{FILE_ARCHIVE};
  if (!(info.st_mode & S_IWUSR)) out->attributes |= FILE_READONLY;
  out->size = folder ? 0 : static_cast<u64>(info.st_size);
  out->created = FileTime(info.st_ctim);
  out->written = FileTime(info.st_mtim);
  strcpy(out->name, name.c_str());
  return true;
}

u32 FromErrno(int error, bool folder_missing) {
  switch (error) {
    case 0:
      return 0;
    case ENOENT:
      // ENOENT does not tell whether the file or a folder on the way is missing, so the caller has
      // to say.
      return folder_missing ? ERROR_NO_FOLDER : ERROR_NO_FILE;
    case ENOTDIR:
      return ERROR_NO_FOLDER;
    case EACCES:
    case EPERM:
    case EROFS:
      return ERROR_DENIED;
    case EBADF:
      return ERROR_BAD_HANDLE;
    case EINVAL:
      return ERROR_BAD_ARGUMENT;
    case ENOTEMPTY:
      return ERROR_NOT_EMPTY;
    case EEXIST:
      return ERROR_EXISTS;
    default:
      return ERROR_DEVICE;
  }
}

}  // namespace

u32 GetLastError() { return last_error; }

void SetLastErrorFromErrno(int error, bool folder_missing) { last_error = FromErrno(error, folder_missing); }

bool QueryPerformanceCounter(i64* out) {
  *out = static_cast<i64>(clk::Now());
  return true;
}

bool QueryPerformanceFrequency(i64* out) {
  *out = clk::SECOND;
  return true;
}

// Cut to 32 bits, the count starts again at 0 after about 49.7 days; a difference taken in u32
// stays right across one wrap.
u32 GetTickCount() { return static_cast<u32>(clk::Now() / clk::MILLISECOND); }
u32 timeGetTime() { return GetTickCount(); }

void GetLocalTime(SYSTEMTIME* out) { FillNow(out, true); }
void GetSystemTime(SYSTEMTIME* out) { FillNow(out, false); }

u64 FileTimeFromUnix(i64 seconds, u32 nanoseconds) {
  // Second 0 of 1970 gives 116444736000000000. Nanoseconds are rounded down to units of 100: 199
  // adds 1.
  return static_cast<u64>((seconds + UNIX_EPOCH) * FILE_TIME_SECOND) + nanoseconds / 100;
}
bool FileTimeToSystemTime(u64 file_time, SYSTEMTIME* out) {
  const i64 seconds = static_cast<i64>(file_time / FILE_TIME_SECOND) - UNIX_EPOCH;
  // The rest below a second is in units of 100 ns, 10000 to the millisecond: 2345678 gives 234.
  const u32 ms = static_cast<u32>(file_time % FILE_TIME_SECOND / 10000);
  if (!out || file_time >> 63) return false;
  Fill(out, seconds, ms, false);
  return true;
}

bool GetUserNameA(char* out, u32 size) {
  char room[4096];
  passwd entry = {};
  passwd* found = nullptr;
  // The strings of `entry` lie in `room`, so the name must be copied before this returns.
  getpwuid_r(geteuid(), &entry, room, sizeof room, &found);
  return CopyName(found ? found->pw_name : "player", out, size);
}

bool GetComputerNameA(char* out, u32 size) {
  char name[256] = {};
  // The last byte is held back and stays zero, so that a name cut short still ends.
  return !gethostname(name, sizeof name - 1) && CopyName(name, out, size);
}

std::vector<s_FINDDATA> FindFiles(const char* mask) {
  std::vector<s_FINDDATA> found;
  const std::string all = mask ? mask : "";
  const size_t slash = all.find_last_of("\\/");
  const std::string folder = slash == std::string::npos ? FS_GetCurrent() : all.substr(0, slash);
  std::string pattern = slash == std::string::npos ? all : all.substr(slash + 1);
  // Taken literally, "*.*" would miss names without a dot.
  if (pattern == "*.*") pattern = "*";

  std::vector<s_FS_Entry> entries;
  if (!FS_List(folder.c_str(), &entries)) {
    last_error = ERROR_NO_FOLDER;
    return found;
  }
  char host[4096];
  // Both dot entries are described from the listed folder itself, and they must match the pattern
  // like the others.
  if (FS_Resolve(folder.c_str(), FS_READ, host, sizeof host))
    entries.insert(entries.begin(), {{".", host, true, false}, {"..", host, true, false}});
  for (const s_FS_Entry& entry : entries) {
    s_FINDDATA data;
    if (!entry.host.empty() && Matches(pattern.c_str(), entry.name.c_str()) &&
        Describe(entry.name, entry.host, entry.folder, entry.link, &data))
      found.push_back(data);
  }
  last_error = found.empty() ? u32{ERROR_NO_FILE} : 0;
  return found;
}
