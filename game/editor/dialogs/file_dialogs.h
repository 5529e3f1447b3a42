// Choosers of the editor.
#pragma once

#include <string>
#include <vector>

#include "engine/desktop/windows.h"

// Whole paths; empty = cancelled.
std::string ED_SelectBESFileDialog(const char* current);  // the file that the choice stands in for, or null
std::string ED_ChooseScene();
std::vector<std::string> ED_ANIM_ChooseStgFile();

// The 64 x 64 picture that a model file holds; a square of that grey when it has none.
void ED_BESPREVIEW_Draw(s_DC*, const char* file, u8 grey);
