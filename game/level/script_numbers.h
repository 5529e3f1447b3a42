// The numbers by which the scripts of a saved game know objects, people and items: they find them again.
#pragma once

#include "base/types.h"

struct s_GM_item;
struct s_SAV_Reader;
struct s_SAV_Writer;

void GAM_SAV_SaveScriptNumbers(const s_SAV_Writer& out);
void GAM_SAV_LoadScriptNumbers(const s_SAV_Reader& in);         // the objects get theirs at once
void GAM_SAV_GiveItemNumber(const s_GM_item* item, u32 place);  // the place that it had in the list
void GAM_SAV_GivePeopleNumbers();
