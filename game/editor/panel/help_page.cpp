// The Help page: selection groups, the ruler's read-out, and the lights that reach the selection.
#include <algorithm>
#include <cmath>

#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/desktop/controls.h"
#include "engine/render/i3d_driver.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/panel/panel.h"
#include "game/editor/panel/panel_pages.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/settings.h"
#include "game/editor/view/modes.h"
#include "game/scene/selection_groups.h"

namespace {

enum e_Control : int {
  NEW_GROUP = 1036,
  DELETE_GROUP = 1037,
  SELECT_GROUP = 1038,
  ADD_GROUP = 1039,
  UPDATE_GROUP = 1040,
  CLEAR_SUM = 1041,
  SELECT_LIGHTS = 1042,
  SWITCH = 1049,
  GROUPS = 1155,
  // The first of eight consecutive controls, 1156 to 1163, in the order of LABELS in
  // ED_HELPTAB_UpdateRuler.
  FIRST_READOUT = 1156,
  STATIC_LIGHTS = 1250,
  DYNAMIC_LIGHTS = 1251,
  DETAIL = 1362,
};
constexpr const char* DETAILS[] = {"LOW", "MEDIUM", "HIGH"};

// Outlives the page, so the check box returns as it was when the page opens again.
int page_switch;

// The number lies beyond all groups when none is chosen.
u32 ED_SELGRP_GetCurrent(s_WND* page) { return static_cast<u32>(LST_Sel(GetDlgItem(page, GROUPS))); }

// The pointer leads into the list of groups itself, so use it before groups are added or removed.
s_ED_SelGroup* CurrentGroup(s_WND* page) {
  const u32 index = ED_SELGRP_GetCurrent(page);
  return index < ED_sel_groups.groups.size() ? &ED_sel_groups.groups[index] : nullptr;
}

// With no group, or a detail beyond the known ones, no row is chosen.
void ShowDetail(s_WND* page) {
  const s_ED_SelGroup* group = CurrentGroup(page);
  LST_SetSel(GetDlgItem(page, DETAIL),
             group && group->detail < std::size(DETAILS) ? static_cast<int>(group->detail) : -1);
}

// Clearing the list loses the chosen row, so callers pass the number they read beforehand. A
// number beyond the groups leaves nothing chosen.
void ED_SELGRP_FillList(s_WND* page, u32 current) {
  s_WND *list = GetDlgItem(page, GROUPS), *details = GetDlgItem(page, DETAIL);
  LST_Clear(list);
  for (const s_ED_SelGroup& group : ED_sel_groups.groups) LST_Add(list, group.name.c_str());
  LST_SetSel(list, current < ED_sel_groups.groups.size() ? static_cast<int>(current) : -1);
  LST_Clear(details);
  for (const char* detail : DETAILS) LST_Add(details, detail);
  ShowDetail(page);
}

void ED_SELGRP_OnPriorityChange(s_WND* page) {
  s_WND* details = GetDlgItem(page, DETAIL);
  s_ED_SelGroup* group = CurrentGroup(page);
  const int chosen = LST_Sel(details);
  // ShowDetail sets this list too, and just a list with the focus counts as the user's choice. An
  // unchanged value must not mark the scene as changed.
  if (GetFocus() != details || !group || chosen < 0 || group->detail == static_cast<u32>(chosen)) return;
  group->detail = static_cast<u32>(chosen);
  ED_scene.MarkChanged();
}

void NewGroup(s_WND* page) {
  if (ED_selection.entries.empty()) return COM_message("Nothing selected");
  std::string name;
  if (!ED_AskName("Create selection group", &name, page)) return;
  COM_TXT_ConvertToSmallCaseString(name.data());
  // Add returns the new group's number, which becomes the chosen row.
  ED_SELGRP_FillList(page, ED_sel_groups.Add(name.c_str(), ED_SEL_Names()));
}

void ED_HELPTAB_UpdateRuler(s_WND* page) {
  static constexpr const char* LABELS[] = {"Distance from pin:", "Dx:", "Dy:", "Dz:", "X:", "Y:", "Z:", "SumDistance:"};
  // An empty value shows its bare label, so old numbers don't stay behind.
  std::optional<float> values[std::size(LABELS)];
  // Without a measured point or outside ruler mode, all values stay empty. Without a pin, just the
  // position and the sum are shown.
  if (const auto& [pin, measured, sum] = ED_ruler; measured && ED_mode.mode == MODE_RULER) {
    if (pin) values[0] = pin->Dist(*measured);
    for (int axis = 0; axis < 3; axis++) {
      if (pin) values[1 + axis] = (*measured - *pin)[axis];
      values[4 + axis] = (*measured)[axis];
    }
    // The open stretch is added for display and not stored. With the pin at (1,2,3), the measured
    // point at (4,6,3) and a sum of 10, the distance is 5, the differences are 3, 4 and 0, and
    // SumDistance is 15.
    values[7] = sum + values[0].value_or(0);
  }
  for (int i = 0; i < std::ssize(LABELS); i++)
    SetDlgItemText(page, FIRST_READOUT + i,
                   values[i] ? FMT_Text("%s %2.3f", LABELS[i], *values[i]).c_str() : LABELS[i]);
}

// Shows the highest counts found on any one node below the selected entries, not totals. The two
// maxima are kept apart and may come from different nodes.
void ShowLightCounts(s_WND* page) {
  u32 most_static = 0, most_dynamic = 0;
  for (const s_ED_SelItem& entry : ED_selection.entries)
    ED_NOD_ForTree(entry.Node(), [&](s_NOD* nod) {
      u32 statics = 0, dynamics = 0;
      if (nod->obj) nod->obj->LightCounts(&statics, &dynamics);
      most_static = std::max(most_static, statics);
      most_dynamic = std::max(most_dynamic, dynamics);
    });
  SetDlgItemText(page, STATIC_LIGHTS, FMT_Text("Static: %d", most_static).c_str());
  SetDlgItemText(page, DYNAMIC_LIGHTS, FMT_Text("Dynamic: %d", most_dynamic).c_str());
}

void OnCommand(s_WND* page, u32 id, u32 code) {
  const u32 current = ED_SELGRP_GetCurrent(page);
  switch (id) {
    case IDCANCEL:
      return ED_FocusView();
    case NEW_GROUP:
      return NewGroup(page);
    case DELETE_GROUP:
      ED_sel_groups.Remove(current);
      // Chooses the group before the deleted one: 3 leads to 2, and 0 stays 0. With none chosen
      // the number is the largest u32, and one less still lies beyond all groups.
      return ED_SELGRP_FillList(page, std::max(current, 1u) - 1);
    case SELECT_GROUP:
      return ED_selection.SelectOnly(current);
    case ADD_GROUP:
      return ED_selection.AddToSelection(current);
    case UPDATE_GROUP:
      // Replaces the members by the present selection; the group keeps its place in the list, so
      // no refill is needed.
      ED_sel_groups.SetMembers(current, ED_SEL_Names());
      return ShowDetail(page);
    case CLEAR_SUM:
      ED_ruler.sum = 0;
      return ED_HELPTAB_UpdateRuler(page);
    case SELECT_LIGHTS:
      return ED_SEL_SelectLightsOfSelection();
    case SWITCH:
      page_switch = IsDlgButtonChecked(page, SWITCH);
      return;
    case GROUPS:
      // One click just shows the group's detail, a double click also selects its members.
      if (code == LBN_DBLCLK) ED_selection.SelectOnly(current);
      return ShowDetail(page);
    case DETAIL:
      return ED_SELGRP_OnPriorityChange(page);
  }
}

}  // namespace

void ED_HELPTAB_Follow() {
  ED_SELGRP_FillList(ED_win.page, ED_SELGRP_GetCurrent(ED_win.page));  // opening and importing bring groups
  ED_HELPTAB_UpdateRuler(ED_win.page);
  // Counted anew for the present selection, as nothing here keeps the counts.
  ShowLightCounts(ED_win.page);
}

iptr ED_SELGRP_DlgProc(s_WND* page, u32 msg, uptr w, iptr) {
  constexpr u32 RIGHTS_OF_LIGHTS = 1;
  if (msg == WM_COMMAND) OnCommand(page, LoWord(w), HiWord(w));
  // What follows is done once, when the page opens.
  if (msg != WM_INITDIALOG) return 0;
  ED_WIN_PlaceWindow(page);
  ED_SELGRP_FillList(page, ED_SELGRP_GetCurrent(page));
  CheckDlgButton(page, SWITCH, page_switch);
  ED_HELPTAB_UpdateRuler(page);
  ShowLightCounts(page);
  EnableWindow(GetDlgItem(page, SELECT_LIGHTS), ED_settings.HasRights(RIGHTS_OF_LIGHTS));
  SetFocus(GetDlgItem(page, GROUPS));
  // Returning 0 from WM_INITDIALOG leaves the focus where SetFocus put it.
  return 0;
}
