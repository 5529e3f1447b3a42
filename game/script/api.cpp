/*
 * Joins the function tables of the separate script families into one and passes it, together with
 * the record tables, to the script compiler and to the loaded scripts.
 */
#include "game/script/api.h"

#include <vector>

#include "game/core/script/failures.h"
#include "game/core/script/first_records.h"
#include "game/core/script/load.h"
#include "game/core/script/sc_records.h"
#include "game/script/functions/rows.h"

const s_SCR_Row* GAM_SCR_GetRows(u32* count) {
  // Built on the first call and kept for good, so later calls return the same pointer and rows. A
  // new family has to be added to this list, or scripts won't know its functions.
  static const std::vector<s_SCR_Row> all = [] {
    std::vector<s_SCR_Row> rows;
    for (const t_SC_Rows family :
         {SC_GlobalRows(), SC_GeneralRows(), SC_MathRows(), SC_MissionRows(), SC_WorldRows(), SC_NodeRows(),
          SC_SoundRows(), SC_PlayerRows(), SC_PlayerWeaponRows(), SC_PlayerControlRows(), SC_AiRows(),
          SC_MultiplayerRows(), SC_PhysicsRows(), SC_WeaponRows(), SC_ObjectRows(), SC_DisplayRows()}) {
      rows.insert(rows.end(), family.begin(), family.end());
    }
    return rows;
  }();
  *count = static_cast<u32>(all.size());
  return all.data();
}

void GAM_SCR_DeclareApi() {
  u32 count = 0;
  const s_SCR_Row* rows = GAM_SCR_GetRows(&count);
  SCR_SetApi({{rows, count}, GAM_SCR_records, GAM_SCR_first_records, "dev\\compiler", GAM_SCR_TellFault});
  GAM_SCR_UseRows(rows, count);
}
