// The character that the class menu shows.
#pragma once

#include "base/types.h"
#include "game/players/player_info.h"

struct s_GM_pl_previewpose {
  s_GNT_Appearance appearance[2];  // for side 0 and side 1
};

enum : u32 { PREVIEW_STATIC = 1 };
void GAM_PL_ClassPreview_Create(u32 mp_class, u32 flags, const s_GM_pl_previewpose* pose, u32 weapon);
void GAM_PL_ClassPreview_Render();
void GAM_PL_ClassPreview_Release();
