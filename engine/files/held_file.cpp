/*
 * Holds a file by an exclusive flock on an open descriptor, so closing the descriptor lets go; -1
 * stands for nothing held.
 */
#include "engine/files/held_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <climits>

#include "engine/files/paths.h"

c_FS_HeldFile::c_FS_HeldFile(const char* path) {
  char host[PATH_MAX];
  if (!FS_Resolve(path, FS_WRITE, host, sizeof host)) return;
  fd = open(host, O_RDONLY | O_CLOEXEC);
  // LOCK_NB answers at once instead of waiting for another holder.
  if (fd >= 0 && flock(fd, LOCK_EX | LOCK_NB) != 0) close(std::exchange(fd, -1));
}

c_FS_HeldFile::~c_FS_HeldFile() {
  if (fd >= 0) close(fd);
}

// Inode and device together identify a file, so a path that was deleted or replaced gives false.
bool c_FS_HeldFile::IsThere(const char* path) const {
  char host[PATH_MAX];
  struct stat held, there;
  return fd >= 0 && fstat(fd, &held) == 0 && FS_Resolve(path, FS_WRITE, host, sizeof host) && stat(host, &there) == 0 &&
         held.st_ino == there.st_ino && held.st_dev == there.st_dev;
}
