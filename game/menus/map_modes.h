// Multiplayer maps by game mode, as the menus list them.
#pragma once

void GMENU_BuildMapModes();  // from the list of maps
void GMENU_ReleaseMapModes();
