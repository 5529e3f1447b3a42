// What the engine asks the game about scene nodes, and lets it draw among them.
#pragma once

#include "base/types.h"

struct s_NOD;

uptr GAM_UDNOD_Callback(s_NOD*, u32 operation, void* data);  // e_NOD_HookOp
