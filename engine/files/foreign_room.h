// What is made of a user map's files, in memory. A few bytes of theirs can stand for gigabytes, so whoever unpacks them
// takes room for it first, and keeps it as long as that lasts. All of them share it.
#pragma once

#include <utility>

#include "base/types.h"

class c_FS_ForeignRoom {
 public:
  c_FS_ForeignRoom() = default;
  c_FS_ForeignRoom(c_FS_ForeignRoom&& other) noexcept : taken(std::exchange(other.taken, 0)) {}
  c_FS_ForeignRoom& operator=(c_FS_ForeignRoom&& other) noexcept {
    std::swap(taken, other.taken);
    return *this;
  }
  ~c_FS_ForeignRoom() { Give(); }

  bool Take(u64 bytes);  // more of it; false: there is none left. By any thread
  void Give();
  bool IsTaken() const { return taken; }

 private:
  u64 taken = 0;
};
