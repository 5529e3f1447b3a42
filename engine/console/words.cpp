/*
 * Cuts a typed line into words from left to right, each with its place in the line.
 */
#include "engine/console/words.h"

#include <algorithm>

std::vector<s_Word> SplitWords(const std::string& line) {
  std::vector<s_Word> words;
  for (size_t i = line.find_first_not_of(' '); i != std::string::npos; i = line.find_first_not_of(' ', i)) {
    const bool quoted = line[i] == '"';
    const size_t begin = i + quoted;
    // A quote left open reaches to the end of the line.
    const size_t end = std::min(line.find(quoted ? '"' : ' ', begin), line.size());
    words.push_back({line.substr(begin, end - begin), i});
    i = end + (quoted && end < line.size());
  }
  return words;
}
