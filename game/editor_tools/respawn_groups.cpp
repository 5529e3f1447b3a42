// The dialogs for the groups of respawn points.
#include "engine/core/messages.h"
#include "engine/core/utf8.h"
#include "engine/desktop/controls.h"
#include "game/core/dialog.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/selection/journal.h"
#include "game/editor_tools/colour_controls.h"
#include "game/editor_tools/mp_limits.h"
#include "game/scene/colours.h"
#include "game/scene/multiplayer_setup.h"

namespace {

enum : int { LIST = 1244, BUTTON_ADD = 1017, BUTTON_EDIT = 1019, BUTTON_DELETE = 1384 };
enum : int { EDIT_NAME = 1385, EDIT_LIMIT = 1386, SWATCH = 1387 };

// Edits the caller's s_ED_RespawnGroup in place. That is a copy made by ChangeGroups, so a
// cancelled dialog leaves the list of groups as it was, even if a colour was already chosen.
iptr ED_RESPAWN_GroupDlgProc(s_WND* dialog, u32 message, uptr w, iptr l) {
  constexpr size_t LONGEST_NAME = 255;
  s_ED_RespawnGroup* const group = GAM_DialogState<s_ED_RespawnGroup>(dialog, message, l);
  const int button = GAM_Clicked(message, w);
  // The swatch and the colour chooser take red in the lowest byte, so the colour is swapped on the
  // way out and swapped back when a new one is chosen.
  u32 bgr = ED_SwapRedBlue(group->colour);
  if (message == WM_INITDIALOG) {
    SetDlgItemText(dialog, EDIT_NAME, group->name.c_str());
    ED_SetItemNumber(dialog, EDIT_LIMIT, "%d", group->limit);
  }
  if (message == WM_DRAWITEM) ED_FillColourSwatch(GetDlgItem(dialog, SWATCH), bgr);
  if (button == SWATCH && ED_ChooseColor(dialog, &bgr)) {
    group->colour = ED_SwapRedBlue(bgr);
    InvalidateRect(GetDlgItem(dialog, SWATCH), nullptr, 0);
  }
  if (button == IDOK) {
    const std::string name = ED_GetItemText(dialog, EDIT_NAME);
    // The limit is in bytes, and TXT_FitUtf8 finds a cut that doesn't split a character.
    group->name = name.substr(0, TXT_FitUtf8(name, LONGEST_NAME));
    group->limit = ED_GetItemInt(dialog, EDIT_LIMIT);
  }
  // OK ends with 1, the value of IDOK, which is what Edit compares with; cancelling ends with 0.
  if (button == IDOK || button == IDCANCEL) EndDialog(dialog, button == IDOK);
  return 0;
}

// An empty name counts as a cancelled dialog.
bool Edit(s_WND* owner, s_ED_RespawnGroup* group) {
  return ED_RunDialog("#237", ED_RESPAWN_GroupDlgProc, group, owner) == IDOK && !group->name.empty();
}

// True only if the list of groups has changed; the caller then marks the scene and lists the
// groups again.
bool ChangeGroups(s_WND* dialog, int button) {
  c_ED_NamedIdList& groups = ED_respawn_groups;
  s_ED_RespawnGroup group;
  // Adding comes before the row is looked at, since it must work with nothing selected.
  if (button == BUTTON_ADD) return Edit(dialog, &group) && groups.Add(group.name.c_str(), group.colour, group.limit);
  const int row = LST_Sel(GetDlgItem(dialog, LIST));
  if (row < 0) return false;
  group = groups[static_cast<size_t>(row)];
  if (button == BUTTON_EDIT)
    return Edit(dialog, &group) && groups.Set(group.id, group.name.c_str(), group.colour, group.limit);
  if (button != BUTTON_DELETE) return false;
  // Points refer to their group by id, so a group that still has points is kept.
  if (ED_RESPGRP_CountPoints(group.id)) {
    COM_message("%s still has respawn points", group.name);
    return false;
  }
  return groups.Remove(group.name.c_str());
}

void ListGroups(s_WND* list) {
  // The selection is kept by row number, not by name: after a deletion in the middle, the next
  // group is selected.
  const int row = LST_Sel(list);
  LST_Clear(list);
  for (const s_ED_RespawnGroup& group : ED_respawn_groups) LST_Add(list, group.name.c_str());
  LST_SetSel(list, row);
  SetFocus(list);
}

iptr ED_RESPAWN_GroupsDlgProc(s_WND* dialog, u32 message, uptr w, iptr) {
  const int button = GAM_Clicked(message, w);
  if (message == WM_INITDIALOG) ListGroups(GetDlgItem(dialog, LIST));
  if (button == IDOK || button == IDCANCEL) {
    EndDialog(dialog, button == IDOK);
    return 0;
  }
  if (button && ChangeGroups(dialog, button)) {
    ED_scene.MarkChanged();
    ListGroups(GetDlgItem(dialog, LIST));
  }
  // Done after every message except a closing one, so the buttons follow the selection without a
  // handler of their own for the list.
  for (const int id : {BUTTON_EDIT, BUTTON_DELETE})
    EnableWindow(GetDlgItem(dialog, id), LST_Sel(GetDlgItem(dialog, LIST)) >= 0);
  return 0;
}

}  // namespace

void GAM_ED_StartRespawnPointGroupsEditor() { ED_RunDialog("#236", ED_RESPAWN_GroupsDlgProc); }
