/*
 * Empties one folder into another, entry by entry, so that each file is complete in the new place
 * before the old one goes. MoveFromOldPlace holds a lock on the old folder while c_Mover takes the
 * entries and Move carries each one over. Move works under an unfinished name, which ListFolder
 * hides, so the remains of a broken run count neither as content nor as a name already in use.
 * Entries whose name is in use stay behind and are told of at the end.
 */
#include "host/old_place.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <vector>

#include "base/codepage.h"
#include "engine/files/folder_cache.h"

namespace fs = std::filesystem;

namespace {

// It also marks the old folder as done: where it lies, MoveFromOldPlace returns at once, so what
// stayed is not told of at each start.
constexpr const char* NOTE = "MOVED.txt";

std::vector<fs::path> ListFolder(const fs::path& folder) {
  std::vector<fs::path> entries;
  for (const fs::directory_entry& entry : fs::directory_iterator(folder))
    if (!entry.path().filename().string().starts_with(UNFINISHED_PREFIX)) entries.push_back(entry.path());
  std::ranges::sort(entries);
  return entries;
}

// 70000 bytes are compared as 65536 and then 4464. The short read sets eof and ends the loop. A
// file that cannot be opened or read fails without eof, so it counts as different.
bool IsSame(const fs::path& a, const fs::path& b) {
  std::ifstream one(a, std::ios::binary), other(b, std::ios::binary);
  std::vector<char> left(1 << 16), right(left.size());
  while (one && other) {
    one.read(left.data(), static_cast<std::streamsize>(left.size()));
    other.read(right.data(), static_cast<std::streamsize>(right.size()));
    if (one.gcount() != other.gcount() || !std::equal(left.begin(), left.begin() + one.gcount(), right.begin()))
      return false;
  }
  return one.eof() && other.eof();
}

// Saved games are listed by their time. Throws when the copy is not what the original is.
void CheckCopy(const fs::path& from, const fs::path& to) {
  // The calls below follow links, so they would judge and date the link's target.
  if (fs::is_symlink(from)) return;
  if (fs::is_directory(from)) {
    for (const fs::directory_entry& entry : fs::directory_iterator(from))
      CheckCopy(entry.path(), to / entry.path().filename());
  } else if (!IsSame(from, to)) {
    throw fs::filesystem_error("the copy differs", from, std::make_error_code(std::errc::io_error));
  }
  // For a folder this comes after its entries are checked. Its own time became new when the copy
  // filled it.
  fs::last_write_time(to, fs::last_write_time(from));
}

// A file is copied, compared and put in place, and only then removed.
void Move(const fs::path& from, const fs::path& to) {
  // The unfinished name lies in the target's own folder, so the rename stays within one file
  // system, while `from` may be on another.
  const fs::path unfinished = to.parent_path() / (std::string(UNFINISHED_PREFIX) + to.filename().string());
  std::error_code ignored;
  fs::remove_all(unfinished, ignored);
  try {
    fs::copy(from, unfinished, fs::copy_options::recursive | fs::copy_options::copy_symlinks);
    CheckCopy(from, unfinished);
    fs::rename(unfinished, to);
  } catch (const fs::filesystem_error&) {
    fs::remove_all(unfinished, ignored);
    throw;
  }
  fs::remove_all(from);
}

class c_Lock {
 public:
  explicit c_Lock(const fs::path& folder) : fd(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
    // Waits until the other holder closes its descriptor. A folder that cannot be opened gives no
    // lock, and the move goes on without one.
    if (fd >= 0) flock(fd, LOCK_EX);
  }
  ~c_Lock() {
    if (fd >= 0) close(fd);
  }

 private:
  const int fd;
};

class c_Mover {
 public:
  // Names differ in their letters' size between the places, and the game takes them as one.
  void Take(const fs::path& from, const fs::path& folder) {
    fs::create_directories(folder);
    const std::string name = from.filename().string();
    const auto there = ListFolder(folder);
    if (std::ranges::any_of(there,
                            [&](const fs::path& p) { return TXT_Lower(p.filename().string()) == TXT_Lower(name); }))
      return stays.push_back(from.string());
    Move(from, folder / name);
    moved++;
  }
  int moved = 0;
  std::vector<std::string> stays;
};

}  // namespace

std::string MoveFromOldPlace(const std::string& from, const std::string& to) {
  std::error_code error;
  if (!fs::is_directory(from, error) || fs::equivalent(from, to, error)) return "";
  const c_Lock lock(from);  // two games may start at once
  // Asked again under the lock: whoever held it before may have removed the folder or left the
  // note.
  if (!fs::is_directory(from, error) || fs::exists(fs::path(from) / NOTE, error)) return "";
  c_Mover mover;
  try {
    for (const fs::path& entry : ListFolder(from)) {
      // A link to a folder is moved as a link, not emptied.
      if (!fs::is_directory(entry) || fs::is_symlink(entry)) {
        mover.Take(entry, to);
        continue;
      }
      // Contents are merged under the lower-case name: Saves/a and saves/b both end up in saves.
      const fs::path folder = fs::path(to) / TXT_Lower(entry.filename().string());
      for (const fs::path& inner : ListFolder(entry)) mover.Take(inner, folder);
      fs::remove(entry, error);  // unless something stays
    }
  } catch (const fs::filesystem_error& failure) {
    // No note is written here, so the next start tries again with what is left.
    return "not all that lies in " + from + " could be moved to " + to + ", the rest stays there: " + failure.what();
  }
  if (mover.stays.empty())
    fs::remove(from, error);
  else
    std::ofstream(fs::path(from) / NOTE) << "Profiles, saved games and levels lie in " << to << " now.\n"
                                         << "What is still here was there already under the same name.\n";
  std::string told = mover.moved ? "profiles, saved games and levels have moved from " + from + " to " + to : "";
  for (const std::string& kept : mover.stays)
    told += (told.empty() ? "" : "\n") + kept + " stays where it is, " + to + " has one of that name already";
  return told;
}
