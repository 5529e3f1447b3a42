#include "game/script/functions/making.h"

#include <algorithm>

#include "engine/files/archive.h"
#include "engine/script/script.h"
#include "game/core/script/failures.h"

bool SC_MayMake(const char* things, size_t there_are, size_t most, u32 bytes) {
  SCR_Spend(bytes);
  if (there_are < most) return true;
  GAM_SCR_TellFull(things, most);
  return false;
}

void SC_PayForFile(const char* path) {
  constexpr i64 UNPACKED = 4, MOST = 0xFFFFFFFF;
  s_BF_File* const file = BF_FileExist(path) ? BF_FileOpen(path) : nullptr;
  if (!file) return;
  SCR_Spend(static_cast<u32>(std::min(BF_FileSize(file) * UNPACKED, MOST)));
  BF_FileClose(file);
}
