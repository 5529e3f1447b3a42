/*
 * Holds the variables that scripts share, and sets them to 0.
 */
#include "game/script/globals.h"

std::array<u32, SC_GLOBALS> GAM_script_globals;

void GAM_SCRGLOB_Clear() { GAM_script_globals.fill(0); }
