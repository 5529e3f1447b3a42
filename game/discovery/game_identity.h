// Under which name and key the game is known to the online services.
#pragma once

#include <string>

struct Gridseek {
  static const std::string& GameName();
  static const std::string& SecretKey();
};
