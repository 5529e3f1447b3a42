// The name of the server that is played on, and whether the player's points count there.
#pragma once
#include <string>

void GMENU_GetServerTitle(std::u16string* title, std::u16string* status);  // the status may be empty
std::u16string GMENU_GetSideStats(unsigned side);                          // what the game mode says of a side
