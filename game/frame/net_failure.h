// Tells the host why a network game is over; a player reads the same in the main menu.
#pragma once

#include <string>

std::string GAM_TakeNetFailure();  // "Server lost"; empty when none has failed since the last call
