// Questions about the whole scene.
#pragma once

#include "base/box.h"
#include "base/types.h"

struct s_NOD;

void ED_ENT_GetSceneBBox(s_bound*);
s_NOD* ED_ENT_FindNextOfKind(u32 start, u32 kind);  // from that entity on; null = none
int ED_NOD_IsKindHidden(const s_NOD*);              // by the show switches
void ED_ENT_GetBoxCorners(const s_bound*, s_NOD*, c_Vector3 out[8]);  // world
void ED_STBAR_SetProgressText(const char* text);
extern u32 ED_selection_changed;  // until the properties page has seen it
