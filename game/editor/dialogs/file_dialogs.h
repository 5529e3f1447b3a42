// Choosers of the editor.
#pragma once

#include <string>
#include <vector>

#include "engine/desktop/windows.h"

// False = cancelled. `current`: the file that the choice stands in for, may be null.
bool ED_SelectBESFileDialog(HWND owner, const char* current, std::string* chosen);
std::string ED_ChooseScene();                                              // its path, "": cancelled
bool ED_ANIM_ChooseStgFile(HWND owner, std::vector<std::string>* chosen);  // whole paths

// The 64 x 64 picture that a model file holds; a square of that grey when it has none.
void ED_BESPREVIEW_Draw(s_DC*, const char* file, u8 grey);
