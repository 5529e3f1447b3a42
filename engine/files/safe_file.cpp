/*
 * Writes a file under a neighbouring name and puts it in place when it is closed without an error.
 * fopen_safe resolves the path, locks the neighbour and notes it in g_unfinished under its FILE;
 * fclose_safe and fcancel_safe take that note out again and either hand it to FS_Place or delete
 * the neighbour. A FILE without a note is simply closed. The file lock keeps two writers of one
 * target apart, and EBUSY is how fopen_update learns that it should wait.
 */
#include "engine/files/safe_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <climits>
#include <string>
#include <unordered_map>

#include "engine/files/folder_cache.h"
#include "engine/files/paths.h"
#include "engine/files/placing.h"

namespace {

// Never deleted, so that it still works for files closed during exit, such as the one
// StoreWindowsAtExit in registry.cpp writes.
std::unordered_map<FILE*, s_FS_Placing>& g_unfinished = *new std::unordered_map<FILE*, s_FS_Placing>;

bool IsSameFile(int fd, const char* host) {
  struct stat a, b;
  return fstat(fd, &a) == 0 && stat(host, &b) == 0 && a.st_ino == b.st_ino && a.st_dev == b.st_dev;
}

// The neighbour has a fixed name, so what a killed process left is used up by the next writer. The lock tells such a
// leftover from a file that another process is writing.
int OpenNeighbour(const std::string& host) {
  for (;;) {
    // Without O_TRUNC: until the lock is held, the content may belong to another writer.
    const int fd = open(host.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0666);
    if (fd < 0) return -1;
    if (flock(fd, LOCK_EX | LOCK_NB) != 0) {
      close(fd);
      // Set after close, which may change errno itself.
      errno = EBUSY;
      return -1;
    }
    const bool is_same = IsSameFile(fd, host.c_str());
    // Emptied only when the name still leads to this file; if it was renamed meanwhile, the
    // descriptor is the finished target.
    if (is_same && ftruncate(fd, 0) == 0) return fd;
    close(fd);
    if (is_same) return -1;  // else its writer finished and renamed it between the two steps
  }
}

bool TakeUnfinished(FILE* file, s_FS_Placing* out) {
  const auto found = g_unfinished.find(file);
  if (found == g_unfinished.end()) return false;
  *out = std::move(found->second);
  g_unfinished.erase(found);
  return true;
}

}  // namespace

FILE* fopen_safe(const char* path, const char* mode) {
  if (!mode || mode[0] != 'w' || std::string(mode).find('+') != std::string::npos) return FS_fopen(path, mode);
  char host[PATH_MAX];
  if (!FS_Resolve(path, FS_WRITE, host, sizeof host)) return nullptr;
  struct stat old;
  const bool replaces = stat(host, &old) == 0;
  // A rename does not ask for write permission on the old file, so a read-only one has to be
  // refused here.
  if (replaces && !(S_ISREG(old.st_mode) && old.st_mode & S_IWUSR)) {
    errno = S_ISREG(old.st_mode) ? EACCES : EISDIR;
    return nullptr;
  }

  s_FS_Placing unfinished{nullptr, "", host, ""};
  FS_Normalize(path, FS_WRITE, &unfinished.path);
  // For "/a/b.txt" this is 3, behind the last slash: the prefix goes before the name and the
  // neighbour lies in the same folder.
  const size_t name = unfinished.target.rfind('/') + 1;
  unfinished.neighbour = unfinished.target;
  unfinished.neighbour.insert(name, UNFINISHED_PREFIX);
  const int fd = OpenNeighbour(unfinished.neighbour);
  if (fd < 0) return nullptr;
  if (replaces) fchmod(fd, old.st_mode & 0777);
  FILE* const file = fdopen(fd, "wb");
  if (!file) {
    close(fd);
    return nullptr;
  }
  unfinished.file = file;
  g_unfinished[file] = std::move(unfinished);
  return file;
}

// Tries up to 51 times with 50 pauses of 10 ms, about half a second; errors other than EBUSY
// return at once.
FILE* fopen_update(const char* path) {
  constexpr int PATIENCE = 50, PAUSE_US = 10000;
  for (int tries = 0;; tries++) {
    FILE* const file = fopen_safe(path, "wb");
    if (file || errno != EBUSY || tries == PATIENCE) return file;
    usleep(PAUSE_US);
  }
}

void FS_MakePrivate(FILE* file) { fchmod(fileno(file), S_IRUSR | S_IWUSR); }

bool fwrite_safe(const void* data, u32 size, FILE* file) {
  return file && (!size || fwrite(data, 1, size, file) == size);
}

bool fclose_safe(FILE* file) {
  if (!file) return false;
  s_FS_Placing unfinished;
  // Disks in the network tell only at a close that they are full: one that leaves the lock in place.
  const bool flushed = fflush(file) == 0 && !ferror(file) && close(dup(fileno(file))) == 0;
  if (!TakeUnfinished(file, &unfinished)) return fclose(file) == 0 && flushed;
  if (flushed) return FS_Place(std::move(unfinished));
  // Deleted before fclose gives up the lock; afterwards the name could already belong to the next
  // writer.
  unlink(unfinished.neighbour.c_str());
  fclose(file);
  return false;
}

void fcancel_safe(FILE* file) {
  s_FS_Placing unfinished;
  if (!file) return;
  if (TakeUnfinished(file, &unfinished)) unlink(unfinished.neighbour.c_str());
  fclose(file);
}

bool fwriteall_safe(const char* path, const void* data, size_t size) {
  // Needed first, as fopen_safe refuses a read-only file.
  FS_SetWritable(path);
  FILE* const file = fopen_safe(path, "wb");
  if (!file) return false;
  if (fwrite_safe(data, static_cast<u32>(size), file)) return fclose_safe(file);
  fcancel_safe(file);
  return false;
}
