/*
 * Charges the script's budget before checking the limit, so a refused thing costs too.
 */
#include "game/script/functions/making.h"

#include "engine/script/script.h"
#include "game/core/script/failures.h"

bool SC_MayMake(const char* things, size_t there_are, size_t most, u32 bytes) {
  SCR_Spend(bytes);
  // With `most` 8, the eighth passes and the ninth is refused.
  if (there_are < most) return true;
  GAM_SCR_TellFull(things, most);
  return false;
}
