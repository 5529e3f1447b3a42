/*
 * Keeps the states of the display and debug menus in two tables and carries them between the
 * host's menu and the renderer. A pressed command is looked up in both tables, the matching row
 * changes, and the result is pushed to the driver. When a menu opens, the path is reversed: the
 * driver's settings are read back into the tables before the check marks are set. The tables must
 * be initialised first, because with ids of 0 no command finds a row.
 */
#include "game/editor/view/menu_switches.h"

#include <algorithm>
#include <string>

#include "base/format.h"
#include "engine/core/messages.h"
#include "engine/core/profiler.h"
#include "engine/desktop/menus.h"
#include "engine/input/input.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/lighting.h"
#include "game/characters/first_person_hands.h"
#include "game/core/frame_time.h"
#include "game/core/host_menu.h"
#include "game/editor/frame_calls.h"
#include "game/editor/panel/panel.h"
#include "game/editor/selection/journal.h"
#include "game/editor/toolbar.h"
#include "game/editor/view/modes.h"
#include "game/scene/level_bitmap.h"
#include "game/scene/scenes.h"

// A row is found by its id when a command arrives, but by its position when settings are pushed or
// read. The order in ED_MVQ_Init must therefore agree with e_ED_ViewQuality and
// ROWS_OF_OFF_SWITCHES.
std::array<s_ED_MenuSwitch, 25> ED_view_quality;
// States here are 0 or 1 except in the wireframe row, which holds the draw mode itself, 0 to 2.
std::array<s_ED_MenuSwitch, 16> ED_view_debug;
bool ED_used_lods = true;

namespace {

constexpr u32 DRAW_MODES = 3;
// The index is the renderer's switch and the value is the row in ED_view_quality: entry 1 names
// row 4, which ED_MVQ_Init fills with HOST_FOG. The meaning is reversed between the two, as a row
// tells what is on.
constexpr u32 ROWS_OF_OFF_SWITCHES[I3D_OFF_COUNT] = {1, 4, 5, 6, 14, 7, 8, 3};  // by e_I3D_ViewOff

// Only the check mark in ED_SwitchStbarInfo depends on this.
bool status_info;

s_I3D_ViewSettings ViewSettings() {
  s_I3D_ViewSettings view;
  I3D_driver->GetViewSettings(&view);
  return view;
}

// The settings are fetched, altered and set as a whole, so the filtering and the off switches
// survive a change of the draw mode.
void PushDrawMode() {
  s_I3D_ViewSettings view = ViewSettings();
  view.draw_mode = ED_view_debug[ED_MVD_WIREFRAME].state;
  I3D_driver->SetViewSettings(&view);
}

// One flipped row sends the whole table to the renderer, so the other rows must be up to date as
// well. ED_EnterMenu sees to that by reading them back.
void ED_MVQ_Toggle(u32 id) {
  const auto row = std::ranges::find(ED_view_quality, id, &s_ED_MenuSwitch::id);
  // An empty row has the id 0, so without this test a command of 0 would flip it.
  if (!id || row == ED_view_quality.end()) return;
  row->state = !row->state;
  ED_MVQ_PushToRenderer();
}

void ED_MENU_ToggleSwitch(u32 id) {
  const auto row = std::ranges::find(ED_view_debug, id, &s_ED_MenuSwitch::id);
  if (!id || row == ED_view_debug.end()) return;
  switch (row - ED_view_debug.begin()) {
    case ED_MVD_WIREFRAME:
      // Cycles 0, 1, 2 and back to 0 rather than toggling.
      row->state = (row->state + 1) % DRAW_MODES;
      break;
    case ED_MVD_SELECTSECTOR:
      // This item is an action: it changes the mouse mode and leaves its row's state alone.
      ED_ChangeMode(MODE_SELECT_SECTOR, false);
      break;
    default:
      row->state = !row->state;
  }
  // Runs whichever row was changed; for rows other than the wireframe it sends the same draw mode
  // again.
  PushDrawMode();
  GM_fpv_debug_texts = ED_view_debug[ED_MVD_DEBUGTEXTS].state;
}

// Rewrites the first two items of the second submenu, as positions count from 0. Each is enabled
// only if the journal has a step to name.
void ED_EnterMenu_UndoRedoItems() {
  constexpr int EDIT_MENU = 1;
  s_MENU* edit = GetSubMenu(GetMenu(ED_MainWindow()), EDIT_MENU);
  std::string undo, redo;
  const bool can_undo = ED_scene.GetUndoName(&undo), can_redo = ED_scene.GetRedoName(&redo);
  SetMenuItem(edit, 0, FMT_Text("&Undo %s\tCtrl+Z", undo).c_str(), can_undo);
  SetMenuItem(edit, 1, FMT_Text("&Redo %s\tCtrl+Y", redo).c_str(), can_redo);
}

void ED_EnterMenu_StateItem() { ED_MENU_Check(HOST_EDITOR_STATE, GAM_state == GAM_STATE_EDITOR); }

void CheckRows(const auto& rows) {
  // Draw modes 1 and 2 both show as a check mark, and empty rows have no menu item to mark.
  for (const s_ED_MenuSwitch& row : rows)
    if (row.id) ED_MENU_Check(row.id, row.state != 0);
}

}  // namespace

// ---- the two tables ----

void ED_MVQ_Init() {
  ED_view_quality = {{{40360, 1}, {HOST_MIPMAPS, 1}, {40362, 1}, {40479, 1}, {HOST_FOG, 1}, {HOST_TEXTURES, 1},
                      {40365, 1}, {40367, 1},        {40368, 1}, {40369, 1}, {40370, 0},    {40366, 1},
                      {40371, 1}, {40375, 1},        {40379, 1}, {40383, 1}, {40384, 1},    {40410, 0},
                      {40411, 0}, {40536, 0},        {0, 1},     {40437, 0}, {40558, 0},    {40562, 0},
                      {40591, 0}}};
  ED_used_lods = true;
  status_info = false;
}

void ED_MVD_Init() {
  // The order must match e_ED_ViewDebug: HOST_SELECT_SECTOR, for one, has to stay at position 12.
  // The loop below takes one id for each row of the table, so both need the same length.
  static constexpr u32 IDS[] = {HOST_HIERARCHY,
                                HOST_WIRE_FRAME,
                                HOST_WAY_PATHS,
                                HOST_DEBUG_TEXTS,
                                0,
                                40398,
                                40401,
                                40406,
                                40414,
                                40421,
                                40422,
                                40423,
                                HOST_SELECT_SECTOR,
                                HOST_LEVEL_ITEMS,
                                HOST_HIDEOUTS,
                                40565};
  for (size_t i = 0; i < ED_view_debug.size(); i++) ED_view_debug[i] = {IDS[i], 0};
}

// Lightmaps are switched by a call of their own, outside the view settings.
void ED_MVQ_PushToRenderer() {
  s_I3D_ViewSettings view = ViewSettings();
  view.filtering = ED_view_quality[ED_MVQ_FILTER].state;
  for (u32 i = 0; i < I3D_OFF_COUNT; i++) view.is_off[i] = !ED_view_quality[ROWS_OF_OFF_SWITCHES[i]].state;
  I3D_driver->SetViewSettings(&view);
  I3D_driver->SwitchLightmaps(ED_view_quality[ED_MVQ_LMS].state != 0);
}

// The reverse of ED_MVQ_PushToRenderer, except for the lightmaps: their row is not read back, so
// the table alone knows that state.
void ED_MVQ_ReadFromRenderer() {
  const s_I3D_ViewSettings view = ViewSettings();
  ED_view_quality[ED_MVQ_FILTER].state = view.filtering;
  for (u32 i = 0; i < I3D_OFF_COUNT; i++) ED_view_quality[ROWS_OF_OFF_SWITCHES[i]].state = !view.is_off[i];
}

// Both lookups ignore ids that their table lacks, so a command can simply be offered to each.
void ED_Menu_Pressed(u32 id) {
  ED_MVQ_Toggle(id);
  ED_MENU_ToggleSwitch(id);
  // The button is down while the fog is off. It is set after every command, whatever that was.
  ED_TB_CheckButton(TOOL_FOG, !ED_view_quality[ED_MVQ_FOG].state);
}

// Brings the marks up to date just before the user sees them. The tables are refreshed from the
// renderer first, because its settings may have been changed without going through the menu.
void ED_EnterMenu() {
  ED_EnterMenu_UndoRedoItems();
  ED_EnterMenu_TabItems();
  ED_EnterMenu_StateItem();
  ED_MENU_Check(HOST_USED_LODS, ED_used_lods);
  ED_MVQ_ReadFromRenderer();
  CheckRows(ED_view_quality);
  ED_view_debug[ED_MVD_WIREFRAME].state = ViewSettings().draw_mode;
  CheckRows(ED_view_debug);
}

bool ED_PROFILER_Keys(bool open_close, bool change_focus) {
  // The key is asked for only if one of the two modifiers is given; false leaves the key to the
  // caller.
  if (!(open_close || change_focus) || !INP_GetKeyJustPressed(KEY_I)) return false;
  if (open_close)
    PROF3_OpenClose();
  else
    PROF3_ChangeFocus();
  // Both tables go to the renderer again, so the view ends up as the menus say, whatever the
  // profiler has set.
  ED_MVQ_PushToRenderer();
  PushDrawMode();
  return true;
}

// ---- single items ----

bool GAM_CommandEnabled(u32 id) {
  static constexpr u32 EDITOR_ONLY[] = {40347,
                                        40009,
                                        HOST_OPEN_SCENE,
                                        HOST_SCREENSHOT,
                                        40307,
                                        40308,
                                        HOST_SELECT_WINDOW,
                                        40441,
                                        40442,
                                        HOST_HIDE_WINDOW,
                                        40439,
                                        40440,
                                        40344,
                                        40419,
                                        40339,
                                        40300,
                                        40301,
                                        40302,
                                        40333,
                                        40338,
                                        40378};
  if (GAM_state == GAM_STATE_EDITOR || std::ranges::find(EDITOR_ONLY, id) == std::end(EDITOR_ONLY)) return true;
  COM_message("Command supported in Editor mode only");
  return false;
}

// The menu's own mark is the only state here: it is read, inverted and written back.
void GAM_ED_SwitchMenuItemCheckState(u32 id) { ED_MENU_Check(id, !IsMenuItemChecked(GetMenu(ED_MainWindow()), id)); }

void GAM_ED_InitEditorMenuItemStates(s_MENU* menu) {
  CheckMenuItem(menu, HOST_ALL_SECTORS, COM_REN_GetDisableSectorOptimalizatin());
  // The item means the opposite of the flag, so it is checked when sectors are not linked
  // automatically.
  CheckMenuItem(menu, HOST_SECTORS_BY_HAND, !ED_scene_state.links_sectors);
}

void GAM_ED_SwitchSectorOptimisationState(s_MENU* menu) {
  // While the map is shown, GAM_SwitchToLevelBitmap owns this setting and will reset it when the
  // map closes, so the menu may not change it.
  if (GAM_level_bitmap.shown) return;
  COM_REN_DisableSectorOptimalizatin(!COM_REN_GetDisableSectorOptimalizatin());
  GAM_ED_InitEditorMenuItemStates(menu);
}

// Refreshing both marks from the stored states keeps the menu right without tracking which one has
// changed.
void GAM_ED_SwitchSectorAutomatUsage(s_MENU* menu) {
  ED_scene_state.links_sectors = !ED_scene_state.links_sectors;
  GAM_ED_InitEditorMenuItemStates(menu);
}

void ED_SwitchUsedLods() {
  ED_used_lods = !ED_used_lods;
  ED_MENU_Check(HOST_USED_LODS, ED_used_lods);
}

void ED_SwitchStbarInfo() {
  status_info = !status_info;
  ED_MENU_Check(HOST_STATUS_INFO, status_info);
}

// A game always starts with its physics.
bool GAM_ED_ToogleDisablePhsStartup() {
  ED_MENU_Check(HOST_NO_PHYSICS, false);
  return false;
}

// Hosts announce their own windows; the editor has nothing to prepare for them.
void ED_HIDEWIN_CreateNextTime() {}
void ED_LISTWIN_CreateNextTime(int) {}
