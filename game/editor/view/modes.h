// What the mouse does in the view, and the texts that tell the mode and the selection.
#pragma once

#include <optional>

#include "base/math.h"
#include "engine/desktop/windows.h"

struct s_CURSOR;

enum e_ED_Mode : i32 {
  MODE_WAIT = -1,  // a progress text is shown
  MODE_SELECT = 0,
  MODE_MOVE = 1,
  MODE_ROTATE = 2,
  MODE_SCALE = 3,
  MODE_SET_PARENT = 4,
  MODE_PLACEATOR = 5,
  MODE_DUPLICATE = 6,
  MODE_RULER = 7,
  MODE_SELECT_SECTOR = 8,
  MODE_PIPETA = 9,
  MODE_ALIGN = 10,
  MODE_SNAP = 11,
  MODE_AI_MODIFIER = 12,
};

constexpr u32 FIRST_OWN_AXIS = 3;

struct s_ED_ModeState {
  i32 mode = MODE_SELECT;
  bool align_lock = false;  // the mode can't be changed
  bool snap = false;        // Move becomes Snap
  u32 rotate_axis = 2;      // 0 to 2 the world's x, y, z; 3 to 5 the node's own
  u32 scale_axis = 0;       // 0 uniform; 1 to 3 x, y, z
  bool nice_cursors = true;
  s_CURSOR* cursor = nullptr;
  s_WND* status = nullptr;  // the host's status window
};
extern s_ED_ModeState ED_mode;

enum e_ED_SnapCommand : u32 { SNAP_OPEN = 1, SNAP_CLOSE = 2, SNAP_TICK = 4 };  // of GAM_ED_SnapManager

struct s_ED_Ruler {
  std::optional<c_Vector3> pin, measured;
  float sum = 0;  // metres of the stretches before this one
};
extern s_ED_Ruler ED_ruler;

void ED_MODE_Reset();
void ED_MODE_BeginFrame();
bool ED_MOUSE_IsHeldInView();  // the button went down there, not over another window
void ED_MOUSE_EndDrag();       // what was dragged so far becomes its record
void ED_MOUSE_LetGo();         // so does that, and whatever else the button holds ends, although it is still down
bool ED_MOUSE_CallOff();       // true: something was dragged, or a number pulled, and all is as it was before
void ED_MODE_LetGo();          // ends what the hands have begun anywhere: typing, drags, the turning view

void ED_GetModeName();  // to the status window
void ED_STBAR_SelectionText();
void ED_STBAR_SetSelectionPart(const char* text);
void ED_STBAR_SetProgressText(const char* text);
void ED_WIN_UpdateSelectionInfo();

// A page lets the user take a colour from the view. The next click writes it to the targets and, as 0 to 255, to the
// edits, repaints the swatch and sends Enter to the page. Another mode, another selection or the page's end call it
// off.
struct s_ED_PickControls {
  s_WND *swatch = nullptr, *red = nullptr, *green = nullptr, *blue = nullptr;
};
// 0 = started, -1 = another pick runs, -2 = a target is null.
int ED_PICK_StartOne(u32* rgb, const s_ED_PickControls&);  // the highest byte stays
int ED_PICK_Start(u8* red, u8* green, u8* blue, const s_ED_PickControls&);
int ED_PICK_StartTwo(float* red, float* green, float* blue, const s_ED_PickControls&);
void ED_PICK_Finish(u8 red, u8 green, u8 blue);
void ED_PICK_Cancel();

void ED_ChangeMode(u32 mode, bool press);
