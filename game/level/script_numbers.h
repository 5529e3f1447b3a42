// The numbers by which the scripts of a saved game know objects, people and items: they find them again.
#pragma once

struct s_SAV_Reader;
struct s_SAV_Writer;

void GAM_SAV_SaveScriptNumbers(const s_SAV_Writer& out);
void GAM_SAV_LoadScriptNumbers(const s_SAV_Reader& in);  // the objects get theirs at once
void GAM_SAV_GiveScriptNumbers();                        // people and items, as soon as they are there
