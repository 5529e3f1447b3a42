#pragma once

#include <string>

// Saves the open scene as another level, with the scripts, sounds and whatever else belongs to it. True = done, and the
// scene belongs there from now on; false = it belongs where it did.
bool ED_SCN_SaveAs(const std::string& path);
// The scene uses that data folder from now on, with what is there; into an empty one it brings what belongs to it.
bool ED_SCN_MoveData(const std::string& sub_level);
void ED_SCN_StayMoved();  // a step from before that has brought back areas with the scripts of the former level
