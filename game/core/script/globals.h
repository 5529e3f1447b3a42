// Variables that all scripts of a game share.
#pragma once

#include <array>
#include <bitset>

#include "base/types.h"
#include "game/core/spans.h"

constexpr u32 SC_GLOBALS = 4096;
using t_SC_Globals = std::array<u32, SC_GLOBALS>;  // whole numbers and floats, as they were written
extern GM_OfGame<t_SC_Globals, GM_SavedIn<SAV_GLOBALS>> GAM_script_globals;

// Those that scripts have marked.
extern GM_OfGame<std::bitset<SC_GLOBALS>, GM_NotSaved<"of many players">> GAM_synchronised_globals;

// Sets one of 4096 whole numbers that all scripts of a game share, also from one mission to the next.
void SC_sgi(u32 id, int value);
// Reads one of the whole numbers that all scripts of a game share.
int SC_ggi(u32 id);
// Sets one of the numbers that all scripts of a game share, with its fraction; in the place of SC_sgi's of that `id`.
void SC_sgf(u32 id, float value);
// Reads one of the numbers that all scripts of a game share, with its fraction.
float SC_ggf(u32 id);
// Marks a shared number: the server's changes reach the other machines, whose scripts have to mark it too.
void SC_MP_Gvar_SetSynchro(u32 id);
