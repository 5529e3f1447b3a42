/*
 * Holds the accounts file under a lock, reads it whole and replaces it whole. `left` is the file's
 * state at the last successful Read or Write; comparing it with the disk shows what others have
 * written. Take comes first, then Read: until one has succeeded `left` is empty, so an existing
 * file counts as news and Write won't replace it.
 */
#include "engine/online/accounts_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <utility>

#include "base/format.h"

namespace {

bool IsSameFile(const struct stat& a, const struct stat& b) { return a.st_ino == b.st_ino && a.st_dev == b.st_dev; }

bool IsUnchanged(const struct stat& a, const struct stat& b) {
  return IsSameFile(a, b) && a.st_size == b.st_size && a.st_mtim.tv_sec == b.st_mtim.tv_sec &&
         a.st_mtim.tv_nsec == b.st_mtim.tv_nsec;
}

}  // namespace

c_GSL_AccountsFile::~c_GSL_AccountsFile() {
  if (held >= 0) close(held);
}

bool c_GSL_AccountsFile::Take(const std::string& host_path, std::string* why) {
  for (;;) {
    const int file = open(host_path.c_str(), O_RDONLY | O_CREAT | O_CLOEXEC, 0600);
    if (file < 0) {
      *why = FMT_Text("%s can't be used: %s", host_path, strerror(errno));
      return false;
    }
    // Where locking fails for any other reason, such as a file system without locks, the file
    // counts as free.
    const bool is_free = flock(file, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
    struct stat locked {};
    struct stat there {};
    // Write puts a new file in the old one's place, so the lock just won may be on a file that no
    // longer has this name, and would keep nobody out.
    if (is_free && fstat(file, &locked) == 0 && stat(host_path.c_str(), &there) == 0 && IsSameFile(locked, there)) {
      std::error_code gone;
      path = std::filesystem::canonical(host_path, gone);  // a link stays one
      held = file;
      return true;
    }
    close(file);
    if (is_free) continue;  // another service has replaced it between the two steps
    *why = host_path + " belongs to another service that is running";
    return false;
  }
}

bool c_GSL_AccountsFile::IsAsLeft() const {
  struct stat there {};
  return stat(path.c_str(), &there) == 0 && IsUnchanged(there, left);
}

bool c_GSL_AccountsFile::HasNews() const { return !IsAsLeft() && access(path.c_str(), F_OK) == 0; }

// Many editors empty a file and then write it: half of it would look like players who were removed.
bool c_GSL_AccountsFile::IsBeingEdited() const {
  using namespace std::chrono_literals;
  // Before the first Read there is nothing to compare with, so nobody waits.
  if (!left.st_ino || !HasNews()) return false;
  std::error_code gone;
  const auto age = std::filesystem::file_time_type::clock::now() - std::filesystem::last_write_time(path, gone);
  return age >= 0s && age < 1s;
}

bool c_GSL_AccountsFile::Read(const std::function<int(const std::string&)>& take, std::string* why) {
  constexpr int LOOKS = 20, PAUSE_US = 50'000;
  for (int i = 0; i < LOOKS && IsBeingEdited(); i++) usleep(PAUSE_US);
  // Looked up before the reading: after a change in the middle of it the file differs from
  // `there`, and HasNews reports it.
  struct stat there {};
  const bool is_there = stat(path.c_str(), &there) == 0;
  std::ifstream in(path, std::ios::binary);
  std::string text;
  for (char part[65536]; in && is_there;) {
    in.read(part, sizeof(part));
    text.append(part, (size_t)in.gcount());
  }
  if (!is_there || !in.eof() || in.bad()) {
    *why = FMT_Text("%s can't be read: %s", path, strerror(errno));
    return false;
  }
  if (const int line = take(text)) {
    *why = FMT_Text("%s(%d): this %s", path, std::abs(line), line < 0 ? "account stands there twice" : "is no account");
    return false;
  }
  // Only once the text is accepted: a refused one stays news, and Write leaves it alone.
  left = there;
  return true;
}

bool c_GSL_AccountsFile::Write(const std::string& text, std::string* why) {
  const std::string fresh = path + ".new";
  const int file = open(fresh.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
  size_t written = 0;
  for (ssize_t part = 1; file >= 0 && part > 0 && written < text.size(); written += (size_t)std::max<ssize_t>(part, 0))
    part = write(file, text.data() + written, text.size() - written);
  struct stat made {};
  // fsync comes before the rename, so that a crash doesn't leave the name on a file whose contents
  // never reached the disk.
  const bool is_whole = file >= 0 && written == text.size() && fsync(file) == 0 && fstat(file, &made) == 0;
  if (is_whole && !HasNews()) {
    // The new file is locked before it gets the name, and the old lock goes only afterwards: other
    // services find no gap between the two.
    flock(file, LOCK_EX | LOCK_NB);
    if (rename(fresh.c_str(), path.c_str()) == 0) {
      close(std::exchange(held, file));
      left = made;
      return true;
    }
  }
  *why = FMT_Text("%s can't be written: %s", fresh, strerror(errno));
  if (file >= 0) {
    close(file);
    unlink(fresh.c_str());
  }
  return false;
}
