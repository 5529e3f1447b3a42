// File names in scripts may have slashes; the game compares and keeps them with backslashes.
#pragma once

#include <algorithm>
#include <string>

inline std::string SC_Path(const char* text) {
  std::string path = text ? text : "";
  std::replace(path.begin(), path.end(), '/', '\\');
  return path;
}
