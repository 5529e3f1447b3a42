// Whether the weapons, missiles, ammunition, items, texts and sounds are there that definitions and levels ask for by
// their numbers.
#pragma once

#include <string>
#include <vector>

// `found`: the source files. Answers one line for each number that leads nowhere; the game gets along without.
std::vector<std::string> FindLostNumbers(const std::string& sources, const std::vector<std::string>& found);
