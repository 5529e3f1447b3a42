// What goes wrong in scripts while they run, for their authors: each thing once.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "base/types.h"

void GAM_SCR_TellFault(const std::string& fault);  // of a script that cannot be played as its author wanted
std::vector<std::string> GAM_SCR_TakeFaults();     // in this game, for its player

void GAM_SCR_TellFailure(u32 script);                       // of its last run, if that failed
void GAM_SCR_TellFull(const char* things, size_t most);     // the running script wants one more than a level may have
void GAM_SCR_TellLost(const char* kind, const char* name);  // the running script names something that is not there
