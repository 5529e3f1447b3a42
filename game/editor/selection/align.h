// Lining the selection up with another node, and dropping it onto what lies below.
#pragma once

#include "base/math.h"
#include "engine/desktop/windows.h"

struct s_NOD;

enum e_ED_AlignPoint : u32 { ALIGN_LOW_CORNER, ALIGN_CENTRE, ALIGN_PIVOT, ALIGN_HIGH_CORNER };

struct s_ED_AlignSettings {
  bool position[3] = {}, rotation[3] = {}, scale[3] = {};  // by axis
  u32 item_point = ALIGN_LOW_CORNER, target_point = ALIGN_LOW_CORNER;
};

enum e_ED_AlignOp : u32 {
  ALIGN_START = 1,
  ALIGN_FINISH = 2,  // non-null keeps the result
  ALIGN_TARGET = 3,  // s_ED_SelItem
  ALIGN_KEEP = 4,
  ALIGN_PREVIEW = 5,  // s_ED_AlignSettings
};
int ED_ALIGN_Run(u32 operation, void* argument);  // -1 = not started: nothing is selected

struct s_ED_ParachuteParams {
  i32 group = -1;    // selection group to land on, -1 = the whole scene
  float offset = 0;  // metres above the surface
  c_Vector3 dir{0, 0, -1};
};
iptr ED_PARACHUTE_DlgProc(s_WND*, u32 msg, uptr w, iptr l);  // l of the start: s_ED_ParachuteParams* to fill
void ED_PARACHUTE_Drop(const s_ED_ParachuteParams&);
float ED_PARACHUTE_DepthOf(s_NOD*);  // how far below its origin the lowest point of what can fall lies
