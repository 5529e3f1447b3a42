/*
 * Keeps the scripts' shared variables as 4096 plain 32-bit words. Whole numbers and floats go into
 * the same words without a note of which it was, so a script must read an id the way it was
 * written: after SC_sgf(5, 1.0f), SC_ggi(5) gives 1065353216. An id above 4095 is reported;
 * writing to it does nothing and reading it gives 0.
 */
#include "game/core/script/globals.h"

#include <bit>

#include "engine/core/messages.h"

GM_OfGame<t_SC_Globals, GM_SavedIn<SAV_GLOBALS>> GAM_script_globals;
GM_OfGame<std::bitset<SC_GLOBALS>, GM_NotSaved<"of many players">> GAM_synchronised_globals;

static bool IsVariable(u32 id) {
  if (id < SC_GLOBALS) return true;
  COM_message("SC_sgi id out of range: %d", id);
  return false;
}

static void Store(u32 id, u32 bits) {
  if (IsVariable(id)) GAM_script_globals[id] = bits;
}

void SC_sgi(u32 id, int value) { Store(id, static_cast<u32>(value)); }
int SC_ggi(u32 id) { return IsVariable(id) ? static_cast<int>(GAM_script_globals[id]) : 0; }
void SC_sgf(u32 id, float value) { Store(id, std::bit_cast<u32>(value)); }
float SC_ggf(u32 id) { return IsVariable(id) ? std::bit_cast<float>(GAM_script_globals[id]) : 0; }

// Unlike reading and writing, this passes over an id out of range without a message.
void SC_MP_Gvar_SetSynchro(u32 id) {
  if (id < SC_GLOBALS) GAM_synchronised_globals.set(id);
}
