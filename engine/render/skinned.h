// Characters: models whose parts follow the bones that they are named after.
#pragma once

struct s_NOD;

void SKN_Clear();  // the frame's list
void SKN_DrawQueued();
void SKN_ForgetNode(const s_NOD*);
