// Tells the host why a network game is over, or a level not there; a player reads the same in the main menu.
#pragma once

#include <string>

std::string GAM_TakeNetFailure();  // "Server lost"; empty when none has failed since the last call
std::string GAM_WhyNoLevel();      // of the one that was started last; empty when it runs
