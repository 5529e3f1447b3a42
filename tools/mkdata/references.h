// Whether the models, scripts and textures that levels and models name are there.
#pragma once

#include <set>
#include <string>
#include <vector>

// `made`: all files of the game. Answers one line for each name that leads nowhere, with the one that was meant.
std::vector<std::string> FindLostNames(const std::string& sources, const std::vector<std::string>& found,
                                       const std::set<std::string>& made);

// As the game names a file, whatever system has written it.
std::string ComposeAccents(const std::string& path);
