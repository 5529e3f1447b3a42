// Which level is loaded, and the scenes opened last.
#pragma once

#include <array>
#include <string>

extern std::string GAM_level_dir;    // "levels\NAME", empty when none
extern std::string GAM_sub_level;    // its data folder is GAM_level_dir\data\GAM_sub_level
extern std::string GAM_loaded_file;  // scene that was opened last

constexpr int GAM_LAST_FILES = 9;
const std::array<std::string, GAM_LAST_FILES>& GAM_LF_Get();  // the newest first
