// The shapes and lines of special objects that guide the designer.
#pragma once

struct s_NOD;

void ED_SpecialObj_DrawHelpers(s_NOD*);
void ED_SpecialObj_RefreshHelpers();  // after each change of the selection
