// What scripts have written on the screen, and their icons, in a saved game.
#pragma once

struct s_SAV_Reader;

void GM_HUD_SaveTexts();
void GM_HUD_LoadTexts(const s_SAV_Reader& in);
