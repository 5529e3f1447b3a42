// The program that a script's path stands for: its compiled file, unless the source beside that, or what the game
// offers, says something else by now. Then the source is compiled first.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"

struct s_SCR_ProgramFile {
  std::vector<u8> bytes;  // empty: there is none
  bool is_new = false;    // compiled just now
  std::string errors;     // of the source; `bytes` are what was compiled before it had them
};
s_SCR_ProgramFile SCR_ReadProgramFile(const std::string& path);
