// Levels that somebody has made in the editor and given a name for the menus. There they are a campaign of their own.
#pragma once

#include <string>

constexpr const char* GMENU_OWN_LEVELS = "ini\\sp\\own.txt";

struct s_GMENU_OwnLevel {
  std::string name, description;  // UTF-8; without a name the level is not in the menus
  std::string picture;            // file
};
s_GMENU_OwnLevel GMENU_FindOwnLevel(const std::string& scene);
// The name, with the scene's own behind it where another level has that name already.
std::string GMENU_FreeOwnName(const std::string& scene, const std::string& name);
bool GMENU_SetOwnLevel(const std::string& scene, const s_GMENU_OwnLevel&);  // false = the file can't be written
