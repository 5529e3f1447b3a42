// What a saved game holds of all characters beside their records, whose length is fixed.
#pragma once

struct s_SAV_Reader;
struct s_SAV_Writer;

void GM_PL_SaveMore(const s_SAV_Writer& out);
void GM_PL_LoadMore(const s_SAV_Reader& in);
