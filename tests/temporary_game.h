// A game installation of its own for one test: two fresh folders, gone at its end.
#pragma once
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "engine/files/paths.h"
#include "tests/new_folder.h"

class c_TemporaryGame : public testing::Test {
 protected:
  c_TemporaryGame() {
    root = TST_NewFolder();
    std::filesystem::create_directories(root + "/data");
    EXPECT_TRUE(FS_Init(Data("").c_str(), Written("").c_str()));
  }
  ~c_TemporaryGame() override {
    std::error_code error;
    std::filesystem::remove_all(root, error);
  }

  std::string Data(const std::string& name) const { return root + "/data/" + name; }      // what is shipped
  std::string Written(const std::string& name) const { return root + "/write/" + name; }  // what the program writes

  static void Put(const std::string& host, const std::string& text) {
    std::filesystem::create_directories(std::filesystem::path(host).parent_path());
    std::ofstream(host, std::ios::binary) << text;
  }
  static std::string Get(const std::string& host) {
    std::ifstream file(host, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  // Reads a file as the game sees it; "(none)" when it does not.
  static std::string Read(const char* path) {
    std::vector<u8> bytes;
    return FS_ReadAll(path, &bytes) ? std::string(bytes.begin(), bytes.end()) : "(none)";
  }

  std::string root;
};
