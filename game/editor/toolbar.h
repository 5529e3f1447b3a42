// The editor's toolbar.
#pragma once

#include "base/math.h"
#include "base/types.h"

enum e_ED_ToolButton : u32 {
  TOOL_OPEN,
  TOOL_SAVE,
  TOOL_SELECT,
  TOOL_MOVE,
  TOOL_ROTATE,
  TOOL_SCALE,
  TOOL_DUPLICATE,
  TOOL_PLACEATOR,
  TOOL_RULER,
  TOOL_ASSOCIATE,
  TOOL_LINK,
  TOOL_UNLINK,
  TOOL_PARACHUTE,
  TOOL_ALIGN,
  TOOL_SUB_SELECT,
  TOOL_SNAP,
  TOOL_AXIS_X,
  TOOL_AXIS_Y,
  TOOL_AXIS_Z,
  TOOL_UNIFORM,
  TOOL_HELP_LIGHT,
  TOOL_FOG,
  TOOL_FAR_VIEW,
  TOOL_DELETE,
  TOOL_SELECT_WINDOW,
  TOOL_HIDE_WINDOW,
  TOOL_COUNT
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
