// How the editor sees the game's own kinds of nodes.
#pragma once

#include "base/types.h"

struct s_NOD;

// Answers the engine's questions about nodes (e_NOD_HookOp) that let the editor draw, or that its tools follow.
void ED_UDNOD_Follow(s_NOD*, u32 operation, void* data);
