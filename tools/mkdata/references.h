// Whether the models, scripts and textures that levels and models name are there.
#pragma once

#include <set>
#include <string>
#include <vector>

// `made`: all files of the game. Answers one line for each name that leads nowhere, with the one that was meant.
std::vector<std::string> FindLostNames(const std::string& sources, const std::vector<std::string>& found,
                                       const std::set<std::string>& made);
