// A game folder of its own for one test: files are written by their game path and go with the test.
#pragma once
#include <algorithm>
#include <filesystem>
#include <fstream>
#include <string>

#include <unistd.h>

#include "engine/files/paths.h"

class c_DataFolder {
 public:
  c_DataFolder() {
    static int number = 0;
    root_ = std::filesystem::temp_directory_path() /
            ("game_test_" + std::to_string(getpid()) + "_" + std::to_string(number++));
    std::filesystem::create_directories(root_);
    FS_Init(root_.c_str(), root_.c_str());
  }
  ~c_DataFolder() { std::filesystem::remove_all(root_); }
  void Write(std::string path, const std::string& content) const {
    std::replace(path.begin(), path.end(), '\\', '/');
    std::filesystem::create_directories((root_ / path).parent_path());
    std::ofstream(root_ / path, std::ios::binary) << content;
  }

 private:
  std::filesystem::path root_;
};
