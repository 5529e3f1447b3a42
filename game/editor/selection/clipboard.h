// Copies of entities that wait to be pasted, into this scene or the next one.
#pragma once

#include "base/types.h"

void ED_Copy();
void ED_Cut();
void ED_Paste();                   // where the mouse points, or else where they were
void ED_ForgetHolder(u32 number);  // that entity is gone, 0 = all are: copies of what hung on it will stand free
