// The command line.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"

enum class e_TASK { none, logos, check, level, load, server, join, editor };

struct s_SHOT {
  std::string file;
  u32 frame = 0;  // 0: the last one
};

struct s_OPTIONS {
  e_TASK task = e_TASK::none;
  std::string target;  // level, save game, settings or address
  u32 address = 0, port = 0;
  std::string password;
  std::string line;  // all of it, for the options that the game reads itself

  double seconds = 0;  // after it shows; 0: not given
  u32 frames = 0;      // from the start
  std::vector<std::string> console, steps, calls, step_files;
  std::vector<s_SHOT> shots;
  std::string save;
  std::string pictures;  // folder
  bool story = false;

  std::string data, write;
  bool window = false;        // for a person; else it draws into memory alone
  bool silent = false;        // though there is a window
  std::string sound;          // file that gets what one would hear
  u32 width = 0, height = 0;  // 0: not given
  double rate = 0;            // 0: real time
  bool has_seed = false;
  u32 seed = 0;
  bool strict = false, help = false, help_steps = false, write_given = false;
};

// False: `error` says what is wrong and what would be right.
bool ReadOptions(const std::vector<std::string>& args, s_OPTIONS* out, std::string* error);
std::string OptionsHelp();
