// Choosers of the editor.
#pragma once

#include <string>

#include "engine/desktop/windows.h"

int ED_SelectBESFileDialog(HWND owner, const char* missing, std::string* chosen);  // 0 = cancelled
