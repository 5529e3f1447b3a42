#include "game/script/api.h"

#include "game/script/sc_records.h"

void GAM_SCR_DeclareApi() {
  u32 count = 0;
  const s_SCR_Row* rows = GAM_SCR_GetRows(&count);
  SCR_SetApi(rows, count, GAM_SCR_records);
}
