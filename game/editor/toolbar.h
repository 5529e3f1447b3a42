// The editor's toolbar.
#pragma once

#include "base/types.h"

// All do nothing while there is no toolbar. `n`: the number of the button.
void ED_TB_CheckButton(u32 n, int state);
void ED_TB_UpdateAxisButtons();
void ED_TB_Release();  // at the program's end: it is open again at the next start
