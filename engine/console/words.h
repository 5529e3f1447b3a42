// Words of a typed line: parted by blanks, quotes keep blanks.
#pragma once

#include <string>
#include <vector>

struct s_Word {
  std::string text;  // without quotes
  size_t begin = 0;  // in the line
};
std::vector<s_Word> SplitWords(const std::string& line);
