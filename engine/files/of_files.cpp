#include "engine/files/of_files.h"

#include <map>

// The first value makes the list, so that it outlives them all.
static auto& All() {
  static std::map<void*, void (*)(void*)> all;
  return all;
}

void FS_AddToFiles(void* value, void (*begin_anew)(void*)) { All()[value] = begin_anew; }
void FS_TakeFromFiles(void* value) { All().erase(value); }

void FS_EndFiles() {
  for (const auto& [value, begin_anew] : All()) begin_anew(value);
}
