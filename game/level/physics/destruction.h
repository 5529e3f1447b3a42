// Stages of destruction: a node shows and simulates another node in its place, or nothing at all.
// The switch itself is exported: ED_BES_NOD_ChangeDSTR.
#pragma once

#include "base/types.h"

struct s_NOD;

void GAM_NOD_ResetDSTR(s_NOD* root, bool clear_flags);  // everything is whole again
void GAM_NOD_DeleteBody(s_NOD*);                        // of its present stage: nothing meets it any more
void GAM_NOD_MoveBodies(s_NOD*);                        // it was moved, and all that hangs on it
bool GAM_NOD_UpdateEventFlags(s_NOD*);                  // physics events as game and script want them

void ED_BES_NOD_ChangeDSTR(s_NOD* node, s_NOD* stage, void* net, u32 a, u32 b);
