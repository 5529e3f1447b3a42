// What a saved game holds of all characters beside their records, whose length is fixed.
#pragma once

struct s_SAV_Reader;

void GM_PL_SaveMore();
void GM_PL_LoadMore(const s_SAV_Reader& in);
