// Copies of entities that wait to be pasted, into this scene or the next one.
#pragma once

void ED_Copy();
void ED_Cut();
void ED_Paste();  // where the mouse points, or else where they were
