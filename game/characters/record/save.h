// What saved games hold of all characters in a block of its own: earlier records had no room for it.
#pragma once

struct s_SAV_Reader;
struct s_SAV_Writer;

void GM_PL_SaveMore(const s_SAV_Writer& out);
void GM_PL_LoadMore(const s_SAV_Reader& in);
