// A user map of its author's folder: what the archive has to hold besides, and the game's own look at it.
#pragma once

#include <string>
#include <vector>

#include "engine/files/archive.h"

// Adds its versions and leaves out what was measured on the author's machine.
void CompleteMap(std::vector<s_BF_PackEntry>* entries);
// What servers and players would stumble over; empty: nothing.
std::string CheckMap(const std::vector<u8>& archive, const std::vector<s_BF_PackEntry>& entries);
