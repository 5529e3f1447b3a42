/*
 * Turns the list of maps around for the menus: one entry per mode name, holding copies of the
 * names of the maps that have it.
 */
#include "game/net/rules/map_modes.h"

#include <algorithm>

#include "game/net/rules/maps.h"

s_GM_MapModeList GMENU_map_modes;

bool s_GM_MapModeList::Build(const c_GM_MP_MapList* list) {
  Release();
  for (const auto& map : list->maps)
    for (const s_GM_MP_MapMode& mode : map->modes) {
      auto found = std::find_if(modes.begin(), modes.end(), [&](const s_GM_MapMode& m) { return m.name == mode.name; });
      // The insertion may move `modes`, so `found` takes the new position.
      if (found == modes.end()) found = modes.insert(found, {mode.name, {}});
      found->maps.push_back(map->name);
    }
  return true;
}

void GMENU_BuildMapModes() { GMENU_map_modes.Build(&GM_MP_maps); }
void GMENU_ReleaseMapModes() { GMENU_map_modes.Release(); }
