// The table of players over the running game, as a part of the HUD.
#pragma once

void GMENU_ScorePanel_Init();  // from then on the HUD draws it
