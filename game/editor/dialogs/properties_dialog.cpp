// The dialog for the editor's own settings: rights, the test game, grid and background.
#include <algorithm>

#include "engine/desktop/controls.h"
#include "engine/files/registry.h"
#include "game/core/frame_time.h"
#include "game/core/module.h"
#include "game/core/play_rules.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/panel/panel.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/settings.h"
#include "game/editor/view/grid.h"
#include "game/editor_tools/colour_controls.h"
#include "game/level/start_options.h"
#include "game/scene/colours.h"
#include "game/scene/scenes.h"

namespace {

enum : int {
  GRID_UNIT = 1003,
  GRID_BLOCK = 1013,
  GRID_SWATCH = 1036,
  BACKGROUND_SWATCH = 1038,
  CREATE_PLAYERS = 1052,
  LOW_DETAIL = 1053,
  USE_SCRIPTS = 1054,
  THIRD_SWITCH = 1056,
  STORED_SWITCH_OFF = 1057,
  STORED_MINUTES = 1122,
  STORED_COUNT = 1124,
  GRID_FIELD = 1129,
  GRID_LEVEL = 1130,
  DIFFICULTY = 1189,
};

// Fill and TakeSettings both walk this table, so a further switch needs just a row here. A setting
// has to be a u32 that outlives the dialog.
const struct {
  int id;
  u32* setting;
} CHECK_BOXES[] = {
    {1049, &ED_settings.rights[0]},
    {1050, &ED_settings.rights[1]},
    {1051, &ED_settings.rights[2]},
    {1058, &ED_settings.rights[3]},
    {1059, &ED_settings.all_rights},
    {CREATE_PLAYERS, &GAM_start_options.create_players},
    {USE_SCRIPTS, &GAM_start_options.use_scripts},
    {THIRD_SWITCH, &ED_settings.third_switch},
    {LOW_DETAIL, &ED_scene_state.low_detail},
    {1055, &GAM_start_options.collision_option},
    {1060, &ED_settings.level_option},
};

// A working copy: the chooser changes these, and the real settings follow in Apply. Cancel
// therefore needs no undoing, and Fill sets both afresh at the next opening.
struct {
  u32 grid = 0, background = 0;  // as the colour chooser has them: BBGGRR
} swatches;

// An id other than GRID_SWATCH means the background, so Command tests for the two swatches before
// it asks here.
u32& Swatch(int id) { return id == GRID_SWATCH ? swatches.grid : swatches.background; }

// Characters need scripts, and scripts need the third switch.
void CoupleSwitches(s_WND* dlg) {
  // The order of the pairs carries a tick down the chain. Ticking CREATE_PLAYERS ticks USE_SCRIPTS
  // in the first round, and the second round sees that and ticks THIRD_SWITCH. The other way
  // round, THIRD_SWITCH would be missed until the next click.
  for (const auto& [needing, needed] : {std::pair(CREATE_PLAYERS, USE_SCRIPTS), std::pair(USE_SCRIPTS, THIRD_SWITCH)}) {
    const bool forced = IsDlgButtonChecked(dlg, needing);
    if (forced) CheckDlgButton(dlg, needed, 1);
    // A needed box is locked while it is forced. Once freed it keeps its tick, and the designer
    // may take it out by hand.
    ED_EnableItem(dlg, needed, !forced);
  }
}

void Fill(s_WND* dlg) {
  for (const auto& [id, setting] : CHECK_BOXES) CheckDlgButton(dlg, id, *setting != 0);
  CoupleSwitches(dlg);
  // This box can be changed only while the count of BESes is 0.
  ED_EnableItem(dlg, LOW_DETAIL, GAM_ED_GetNumBESes() == 0);
  CheckDlgButton(dlg, STORED_SWITCH_OFF, !ED_settings.stored_switch);
  // Whole minutes are shown, rounded down: 170 seconds give 2, where "%.0f" alone would round 2.83
  // up to 3.
  ED_SetItemNumber(dlg, STORED_MINUTES, "%.0f", std::trunc(ED_settings.stored_seconds / 60));
  ED_SetItemNumber(dlg, STORED_COUNT, "%d", ED_settings.stored_count);
  s_WND* difficulty = GetDlgItem(dlg, DIFFICULTY);
  for (const char* name : {"0 - Easy", "1 - Normal", "2 - Hard", "3 - Vietnam"}) LST_Add(difficulty, name);
  LST_SetSel(difficulty, static_cast<int>(ED_settings.difficulty));
  EnableWindow(difficulty, GAM_state != GAM_STATE_GAME);

  const s_ED_GridSettings& grid = ED_grid.settings;
  ED_SetItemNumber(dlg, GRID_UNIT, "%.2f", grid.unit);
  ED_SetItemNumber(dlg, GRID_BLOCK, "%d", grid.block);
  ED_SetItemNumber(dlg, GRID_FIELD, "%d", grid.field);
  ED_SetItemNumber(dlg, GRID_LEVEL, "%d", grid.level);
  // The settings and the chooser hold red and blue in opposite places: 0x4080FF here is 0xFF8040
  // there. Apply swaps them back.
  swatches = {ED_SwapRedBlue(grid.major_colour), ED_SwapRedBlue(GAM_properties.ed_background)};
  SetFocus(GetDlgItem(dlg, IDOK));
}

void TakeSettings(s_WND* dlg) {
  for (const auto& [id, setting] : CHECK_BOXES) *setting = IsDlgButtonChecked(dlg, id);
  // Object scripts have no box of their own and follow USE_SCRIPTS.
  GAM_start_options.use_object_scripts = GAM_start_options.use_scripts;
  ED_settings.stored_switch = !IsDlgButtonChecked(dlg, STORED_SWITCH_OFF);
  // A number of 0 or below leaves the old value, here and for the count; 3 minutes are stored as
  // 180 seconds.
  if (const i32 minutes = ED_GetItemInt(dlg, STORED_MINUTES); minutes > 0) ED_settings.stored_seconds = minutes * 60.0f;
  if (const i32 count = ED_GetItemInt(dlg, STORED_COUNT); count > 0) ED_settings.stored_count = count;
  // While the game runs the difficulty list is disabled, so neither the setting nor the rules may
  // be touched from it.
  if (GAM_state == GAM_STATE_GAME) return;
  // Without a selected row the lowest difficulty is taken.
  ED_settings.difficulty = std::max(LST_Sel(GetDlgItem(dlg, DIFFICULTY)), 0);
  GM_rules.difficulty = ED_settings.difficulty;
}

void TakeGrid(s_WND* dlg) {
  s_ED_GridSettings& grid = ED_grid.settings;
  ED_grid.SetUnit(ED_GetItemFloat(dlg, GRID_UNIT));
  ED_grid.SetBlock(ED_GetItemInt(dlg, GRID_BLOCK));
  if (const i32 field = ED_GetItemInt(dlg, GRID_FIELD); field > 0) grid.field = field;
  // Level 0 is allowed, unlike field 0. A large level is capped, so 40000 becomes 32767.
  if (const i32 level = ED_GetItemInt(dlg, GRID_LEVEL); level >= 0) grid.level = std::min<i32>(level, INT16_MAX);
  // The chooser's number has no alpha, so the top byte is set to full here.
  grid.major_colour = 0xFF000000 | ED_SwapRedBlue(swatches.grid);
  ED_grid.WriteProps();
  ED_grid.ReadProps();
}

void Apply(s_WND* dlg) {
  // The switches are stored first, so that ED_NOD_MayChoose is asked with the new rights already
  // in place.
  TakeSettings(dlg);
  // The loop runs over a copy, because Deselect changes the list that is being walked.
  for (const s_ED_SelItem& entry : std::vector(ED_selection.entries))
    if (!ED_NOD_MayChoose(entry.Root())) ED_selection.Deselect(entry);
  if (ED_win.panel) ED_WIN_OnSelChanged(ED_win.open_kind);
  GAM_properties.ed_background = ED_SwapRedBlue(swatches.background);
  COM_REG_SetDword("KSE_ED_PROP_BKCOLOR", GAM_properties.ed_background);
  TakeGrid(dlg);
}

void Command(s_WND* dlg, int id) {
  // THIRD_SWITCH needs no other box, so a click on it calls for no coupling.
  if (id == CREATE_PLAYERS || id == USE_SCRIPTS) CoupleSwitches(dlg);
  // The chooser opens only for the two swatch ids. When it returns true, the repaint brings a
  // WM_DRAWITEM that fills the control with the new colour.
  if ((id == GRID_SWATCH || id == BACKGROUND_SWATCH) && ED_ChooseColor(dlg, &Swatch(id)))
    InvalidateRect(GetDlgItem(dlg, id), nullptr, 0);
  if (id == IDOK) Apply(dlg);
  if (id == IDOK || id == IDCANCEL) EndDialog(dlg, 0);
}

iptr ED_EDPROPS_DlgProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  if (msg == WM_INITDIALOG) Fill(dlg);
  if (msg == WM_COMMAND) Command(dlg, LoWord(w));
  if (msg == WM_DRAWITEM) {
    const auto* item = reinterpret_cast<const s_DRAWITEM*>(l);
    ED_FillColourSwatch(item->wnd, Swatch(item->id));
  }
  return 0;
}

}  // namespace

void ED_EditorProperties() { ED_RunDialog("IDD_ED_PROPS", ED_EDPROPS_DlgProc); }
