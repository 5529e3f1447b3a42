// What a saved game holds of mounted guns and vehicles beside their records, whose length is fixed.
#pragma once

struct s_SAV_Reader;
struct s_SAV_Writer;

void GM_WEAP_SaveMore(const s_SAV_Writer& out);
void GM_WEAP_LoadMore(const s_SAV_Reader& in);
