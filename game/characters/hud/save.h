// What scripts have written on the screen, and their icons, in a saved game.
#pragma once

struct s_SAV_Reader;
struct s_SAV_Writer;

void GM_HUD_SaveTexts(const s_SAV_Writer& out);
void GM_HUD_LoadTexts(const s_SAV_Reader& in);
