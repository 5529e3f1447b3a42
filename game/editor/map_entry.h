// The file that makes a map of a scene which several players can enter, for this machine's games and servers.
#pragma once

#include <string>

void ED_MAPENTRY_Write(const std::string& scene);  // when it is saved
