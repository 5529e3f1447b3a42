// What the screens of a network game say alike: the server's name, whether points count there, the sides.
#pragma once
#include <string>

#include "base/types.h"

void GMENU_GetServerTitle(std::u16string* title, std::u16string* status);          // the status may be empty
std::u16string GMENU_GetSideStats(u32 side);                                       // what the game mode says of a side
std::u16string GMENU_WithIcon(const std::string& file, std::u16string_view text);  // plain without the picture
