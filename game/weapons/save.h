// What saved games hold of mounted guns and vehicles in a block of its own: earlier records had no room for it.
#pragma once

struct s_SAV_Reader;
struct s_SAV_Writer;

void GM_WEAP_SaveMore(const s_SAV_Writer& out);
void GM_WEAP_LoadMore(const s_SAV_Reader& in);
