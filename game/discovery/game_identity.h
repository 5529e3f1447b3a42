// The name and the key by which the online services know the game.
#pragma once

#include <string>

struct Gridseek {
  static const std::string& GameName();
  static const std::string& SecretKey();
};
