// Folders of one test alone.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

// A fresh, empty folder of the machine; whoever asks for it removes it.
inline std::string TST_NewFolder() {
  std::string folder = std::filesystem::temp_directory_path() / "game_test_XXXXXX";
  return mkdtemp(folder.data());
}
