#include "engine/files/foreign_room.h"

#include <atomic>

constexpr u64 MOST = 176 << 20;  // four times what all pictures of the game take

static std::atomic<u64> all_taken;

bool c_FS_ForeignRoom::Take(u64 bytes) {
  if (bytes > MOST || all_taken.fetch_add(bytes) + bytes > MOST) {
    if (bytes <= MOST) all_taken -= bytes;
    return false;
  }
  taken += bytes;
  return true;
}

void c_FS_ForeignRoom::Give() { all_taken -= std::exchange(taken, 0); }
