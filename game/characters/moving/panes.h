// Whoever walks or crawls through a pane knocks pieces out of it.
#pragma once

#include "base/math.h"

class c_GM_player;

// After a move; on a server also those of other machines, for it tells everybody what is broken.
void GM_PL_BreakPanes(const c_GM_player& player, const c_Vector3& way);
