// The state behind the host's Display and Debug menus.
#pragma once

#include <array>

#include "base/types.h"

struct s_ED_MenuSwitch {
  u32 id = 0;  // the host's command; 0 = the row is empty
  u32 state = 0;
};

// Rows that somebody reads.
enum e_ED_ViewQuality : u32 { ED_MVQ_FILTER = 0, ED_MVQ_LMS = 2, ED_MVQ_FOG = 4 };
enum e_ED_ViewDebug : u32 {
  ED_MVD_HIEARCHY = 0,
  ED_MVD_WIREFRAME = 1,
  ED_MVD_WPPATHS = 2,
  ED_MVD_DEBUGTEXTS = 3,
  ED_MVD_SELECTSECTOR = 12,
  ED_MVD_LEVELITEM = 13,
  ED_MVD_HIDEOUTS = 14,
};
extern std::array<s_ED_MenuSwitch, 25> ED_view_quality;
extern std::array<s_ED_MenuSwitch, 16> ED_view_debug;
extern bool ED_used_lods;

void ED_MVQ_Init();
void ED_MVD_Init();
void ED_MVQ_PushToRenderer();
void ED_MVQ_ReadFromRenderer();

void ED_Menu_Pressed(u32 id);
