// What a saved game holds of mounted guns and vehicles beside their records, whose length is fixed.
#pragma once

struct s_SAV_Reader;

void GM_WEAP_SaveMore();
void GM_WEAP_LoadMore(const s_SAV_Reader& in);
