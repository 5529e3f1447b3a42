// Dialogs in which the level designer chooses what a new scene begins with.
#pragma once

#include "engine/desktop/windows.h"

struct s_ED_NewSceneChoice {
  char level[512] = {};  // folder below "Levels"
  char sub_level[100] = {};
  char terrain[100] = {}, sky[100] = {};  // model files in the level's folder
};
iptr ED_WIZARD_Page1DlgProc(s_WND*, u32 msg, uptr w, iptr l);  // l of the start: s_ED_NewSceneChoice*
constexpr int ED_WIZARD_STEP = 1346;  // as a command to the progress window: its text, which `l` is
iptr ED_WIZARD_ProgressDlgProc(s_WND*, u32 msg, uptr w, iptr l);

void ED_SCN_New(bool wizard);  // an empty scene, or the one that the wizard's user describes
