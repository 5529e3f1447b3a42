// Variables that all scripts of a game share.
#pragma once

#include <array>

#include "base/types.h"

constexpr u32 SC_GLOBALS = 4096;
extern std::array<u32, SC_GLOBALS> GAM_script_globals;  // whole numbers and floats, as they were written

void GAM_SCRGLOB_Clear();  // a new game begins
