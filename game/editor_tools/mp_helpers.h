// The editor shows what the helpers of a multiplayer level stand for.
#pragma once

#include "base/types.h"

class c_POS;
struct s_NOD;

void ED_MPHELPERS_RenderPreviews();
void ED_MPHELPERS_DrawPreviewAt(i32 index, c_POS*);  // of ED_preview_models
void GAM_UDNOD_RenderVisible(s_NOD*);                // the objects of the tree that are in view, at once
void ED_MPHELPERS_ReleasePreviews();                 // the models kept for level items
