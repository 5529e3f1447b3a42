// The pages of the panel, and how the panel tells the open one that the scene has changed.
#pragma once

#include "engine/desktop/windows.h"

iptr ED_TRANSFORM_DlgProc(s_WND*, u32 msg, uptr w, iptr l);
iptr ED_HISTORY_DlgProc(s_WND*, u32 msg, uptr w, iptr l);
iptr ED_LIB_DlgProc(s_WND*, u32 msg, uptr w, iptr l);
iptr ED_LM_DlgProc(s_WND*, u32 msg, uptr w, iptr l);
iptr ED_PROPTAB_DlgProc(s_WND*, u32 msg, uptr w, iptr l);
iptr ED_SCENETAB_DlgProc(s_WND*, u32 msg, uptr w, iptr l);
iptr ED_SELGRP_DlgProc(s_WND*, u32 msg, uptr w, iptr l);
iptr ED_LOG_DlgProc(s_WND*, u32 msg, uptr w, iptr l);
iptr ED_DB_DlgProc(s_WND*, u32 msg, uptr w, iptr l);
iptr ED_SCNPROPS_DlgProc(s_WND*, u32 msg, uptr w, iptr l);
iptr ED_AIARRAY_DlgProc(s_WND*, u32 msg, uptr w, iptr l);
iptr ED_WATER_DlgProc(s_WND*, u32 msg, uptr w, iptr l);

// Called while their page is open: after a move of the selection, undo and redo, and in the frame after any other
// change of the selection or the scene.
void ED_TRANSFORM_Refresh();
void ED_TRANSFORM_EndPull();  // its fields stand for the selection as it is now
void ED_HISTORY_FillList();
void ED_PROPTAB_FillFromSelection();
void ED_HELPTAB_Follow();
