// Folders of one test alone.
#pragma once

#include <cstdlib>
#include <string>

// A fresh, empty folder of the machine; whoever asks for it removes it.
inline std::string TST_NewFolder() {
  char folder[] = "/tmp/game_test_XXXXXX";
  return mkdtemp(folder);
}
