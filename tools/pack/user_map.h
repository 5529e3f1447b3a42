// A user map of its author's folder: what the archive has to hold besides, and the game's own look at it.
#pragma once

#include <string>
#include <vector>

#include "engine/files/archive.h"

// Adds compiled scripts and versions, and looks for what servers and players would stumble over; empty: nothing.
std::string PackMap(std::vector<s_BF_PackEntry>* entries, std::vector<u8>* archive);
