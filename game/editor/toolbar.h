// The editor's toolbar.
#pragma once

#include "base/math.h"
#include "base/types.h"

enum e_ED_ToolButton : u32 {
  TOOL_SELECT = 2,
  TOOL_ALIGN = 13,
  TOOL_SUB_SELECT = 14,
  TOOL_SNAP = 15,
  TOOL_AXIS_X = 16,  // then y, z and "uniform"
  TOOL_HELP_LIGHT = 20,
  TOOL_FOG = 21,
  TOOL_FAR_VIEW = 22,
};

void ED_TB_Create();
// These do nothing while there is no toolbar. `n`: the number of the button.
void ED_TB_CheckButton(u32 n, bool state);
void ED_TB_SetButtonState(u32 n, int state);  // -1 disables it
void ED_TB_UpdateAxisButtons();
void ED_TB_Release();  // at the program's end: it is open again at the next start

extern bool ED_help_light;  // a light shines from the camera

c_Vector3 ED_AxesOfKeys();  // 1 for each axis that a drag follows: x and y; with Shift x, with Ctrl y, with both z

void ED_TB_IconPressed(u32 n);
void ED_ChangeAxis(u32 kind);
