// The names under which records lay out their fields: NAMED(a.x, b->y.z, c) are "x", "y.z" and "c" with their values.
// Whoever renames a field loses what saved games have of it.
#pragma once

#include <string_view>

#define NAMED(...) c_SAV_Names(#__VA_ARGS__), __VA_ARGS__

class c_SAV_Names {
 public:
  template <size_t SIZE>
  consteval c_SAV_Names(const char (&names)[SIZE]) : left(names, SIZE - 1) {}
  std::string_view Next();

 private:
  std::string_view left;
};
