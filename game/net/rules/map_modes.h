// Multiplayer maps by game mode, as the menus list them.
#pragma once
#include <string>
#include <vector>

class c_GM_MP_MapList;

struct s_GM_MapMode {
  std::string name;
  std::vector<std::string> maps;  // names: the list of maps may be rebuilt while a menu is open
};

struct s_GM_MapModeList {
  std::vector<s_GM_MapMode> modes;  // in the order of their first occurrence
  bool Build(const c_GM_MP_MapList* list);
  void Release() { modes.clear(); }
};
extern s_GM_MapModeList GMENU_map_modes;

void GMENU_BuildMapModes();  // from the list of maps
void GMENU_ReleaseMapModes();
