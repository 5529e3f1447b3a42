// The name under which the scene stands in the game's menus, with its description and a picture of the view.
#pragma once

#include <string>

extern std::string ED_menu_name;  // empty = it is not there

void ED_MENUENTRY_Read();                           // of the scene that was opened
void ED_MENUENTRY_Write(const std::string& scene);  // when it is saved
