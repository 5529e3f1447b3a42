// Files and colours that the driver has ready for the choosers.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"

std::vector<std::string> TakeFiles(const std::string& title);  // empty: cancelled
int TakeColour(u32* colour);
