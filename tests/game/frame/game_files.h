// A played game whose write folder and messages the test looks at.
#pragma once

#include <algorithm>
#include <fstream>
#include <sstream>

#include "engine/desktop/driver.h"
#include "game/level/save_format.h"
#include "tests/drive/played_game.h"

class c_GameWithFiles : public c_PlayedGame {
 protected:
  void Put(const std::string& path, const std::string& bytes) {
    const std::filesystem::path file = written + "/" + path;
    std::filesystem::create_directories(file.parent_path());
    std::ofstream(file, std::ios::binary) << bytes;
  }
  std::string Get(const std::string& path) {
    std::ostringstream bytes;
    bytes << std::ifstream(written + "/" + path, std::ios::binary).rdbuf();
    return bytes.str();
  }
  // As if that saved game had been made in another year: its header says when, and its last moment which is newer.
  void SetYear(const std::string& save, u32 year) {
    std::string bytes = Get(save);
    const std::string day = bytes.substr(offsetof(s_GAM_SAV_Header, year), 3 * sizeof year);
    for (const size_t at : {bytes.find(day), bytes.rfind(day)}) memcpy(&bytes.at(at), &year, sizeof year);
    Put(save, bytes);
  }
  bool Has(const std::string& path) { return std::filesystem::exists(written + "/" + path); }

  // How many of the boxes shown since the last call hold this text.
  static long Told(const std::string& text) {
    return std::ranges::count_if(desk::TakeLog(), [&](const std::string& box) { return Holds(box, text); });
  }
  static bool Holds(const std::string& all, const std::string& text) { return all.find(text) != all.npos; }
};
