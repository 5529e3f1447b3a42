// The developer's dialog that gives the local player one weapon of any type.
#include "base/format.h"
#include "engine/core/messages.h"
#include "engine/desktop/windows.h"
#include "engine/render/i3d_driver.h"
#include "game/characters/player.h"
#include "game/core/module.h"
#include "game/core/running_game.h"
#include "game/players/who_plays.h"
#include "game/weapons/weapon_system.h"

namespace {

constexpr int LIST = 1013;

// The type in a row of the list, 0 = none.
u32 GetTypeOfRow(iptr row) {
  // Only defined types have a row, so rows and ids drift apart: with types 1, 3 and 7 defined, row
  // 1 passes id 1, drops to 0 and ends at id 3. With no selection LB_GETCURSEL gives -1, the loop
  // does not start, and the answer is 0.
  for (u32 id = 1; row >= 0 && id < WEAP_TYPES; id++)
    if (GM_weapons.GetTweap(id) && row-- == 0) return id;
  return 0;
}

iptr GM_WEAP_ChooseDialogProc(s_WND* dialog, u32 message, uptr w, iptr) {
  if (message == WM_INITDIALOG) {
    // LB_DELETESTRING answers with the number of strings left, or a negative error for an empty
    // list; either ends the loop.
    while (SendMessage(GetDlgItem(dialog, LIST), LB_DELETESTRING, 0, 0) > 0) {}
    // GetTypeOfRow counts through the ids in this same order and with the same test, so both loops
    // have to change together.
    for (u32 id = 1; id < WEAP_TYPES; id++) {
      const c_tweap* const type = GM_weapons.GetTweap(id);
      if (!type) continue;
      const std::string row = FMT_Text("[%d] %s", id, type->model);
      SendMessage(GetDlgItem(dialog, LIST), LB_ADDSTRING, 0, reinterpret_cast<iptr>(row.c_str()));
    }
    SetFocus(dialog);
  } else if (message == WM_COMMAND && LoWord(w) == IDOK) {
    EndDialog(dialog, static_cast<iptr>(GetTypeOfRow(SendMessage(GetDlgItem(dialog, LIST), LB_GETCURSEL, 0, 0))));
  } else if (message == WM_COMMAND && LoWord(w) == IDCANCEL) {
    EndDialog(dialog, 0);
  }
  // After WM_INITDIALOG, 0 keeps the focus that was just set; a nonzero answer would let Windows
  // choose the control.
  return 0;
}

}  // namespace

void GM_ChoosePlayerWeapon() {
  if (GNT_game.IsMultiplayer()) return COM_message("Not supported for MP");
  c_GM_player* const local = GNT_players->local_character;
  if (!local) return COM_message("No active player");
  const iptr id = DialogBoxParam(GAM_instance, "IDD_WEAPONS", I3D_driver->MainWindow(), GM_WEAP_ChooseDialogProc, 0);
  // 0 comes from Cancel and from OK without a selected row; the inventory is still untouched then.
  if (!id) return;
  local->inventory.RemoveAllWeapons();
  local->inventory.AddWeapon(static_cast<u32>(id), nullptr, 0);
  local->inventory.AddAllAmmo(true);
  local->inventory.SelectWeapon(static_cast<u32>(id));
}
