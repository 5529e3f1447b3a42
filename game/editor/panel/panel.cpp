/*
 * Runs the editor's panel window: its tabs, the single page open under them and the links to the
 * host's window and menu. PAGES ties each kind of tab to its menu id, caption, dialog template and
 * procedure, and ED_win holds the state that the functions share. Choosing a tab, by hand or by
 * code, ends in ED_WIN_OnSelChanged, which destroys the old page before it makes the new one. The
 * place and the set of tabs are stored when a tab is removed or the panel ends, and read back when
 * it starts.
 */
#include "game/editor/panel/panel.h"

#include <algorithm>
#include <utility>

#include "engine/core/messages.h"
#include "engine/desktop/controls.h"
#include "engine/desktop/loop.h"
#include "engine/desktop/menus.h"
#include "engine/files/registry.h"
#include "engine/input/input.h"
#include "engine/render/i3d_driver.h"
#include "game/core/host_menu.h"
#include "game/editor/panel/panel_pages.h"
#include "game/editor/selection/selection.h"
#include "game/editor/view/modes.h"

s_ED_WinTabs ED_win;

namespace {

constexpr int TAB_CONTROL = 1034, SELECTION_INFO = 1046;
constexpr u32 PLACE_SLOT = 3;  // of the window positions
constexpr size_t MOST_TABS = 14;

// One row for each page that a tab can open. A null follow means that ED_WIN_FollowScene leaves
// the page alone.
struct s_Page {
  u32 kind, menu;
  const char *caption, *templ;
  DLGPROC proc;
  void (*follow)() = nullptr;  // shows what has changed in the scene
};
// The order of the rows is the order of the tabs when the panel starts, since the stored mask
// tells which tabs there were but not how they stood.
constexpr s_Page PAGES[] = {
    {TAB_TRANSFORM, HOST_PAGE_TRANSFORM, "Transform", "IDD_ED_TAB_TRANSFORM", ED_TRANSFORM_DlgProc,
     ED_TRANSFORM_Refresh},
    {TAB_HISTORY, HOST_PAGE_HISTORY, "History", "IDD_ED_TAB_HISTORY", ED_HISTORY_DlgProc, ED_HISTORY_FillList},
    {TAB_PLACE, HOST_PAGE_PLACE, "Place", "IDD_ED_TAB_LIB", ED_LIB_DlgProc},
    {TAB_LIGHTMAPS, HOST_PAGE_LIGHTMAPS, "LMs", "IDD_ED_TAB_LM", ED_LM_DlgProc},
    {TAB_PROPERTIES, HOST_PAGE_PROPERTIES, "Properties", "IDD_ED_TAB_PROPS", ED_PROPTAB_DlgProc,
     ED_PROPTAB_FillFromSelection},
    {TAB_SCENE, HOST_PAGE_SCENE, "Sun and fog", "IDD_ED_TAB_SCENE", ED_SCENETAB_DlgProc},
    {TAB_HELP, HOST_PAGE_HELP, "Help", "IDD_ED_TAB_HELP", ED_SELGRP_DlgProc, ED_HELPTAB_Follow},
    {TAB_LOG, HOST_PAGE_LOG, "Log", "IDD_ED_TAB_LOG", ED_LOG_DlgProc},
    {TAB_DATABASE, HOST_PAGE_DATABASE, "Database", "IDD_ED_TAB_BES_DATABASE", ED_DB_DlgProc},
    {TAB_SCENE_PROPS, HOST_PAGE_SCENE_PROPS, "Scene", "IDD_ED_TAB_SCN_PROPS", ED_SCNPROPS_DlgProc},
    {TAB_AI_ARRAY, HOST_PAGE_AI_ARRAY, "AI Array", "IDD_ED_TAB_AIARRAY", ED_AIARRAY_DlgProc},
    {TAB_WATER, HOST_PAGE_WATER, "Water", "IDD_ED_TAB_WATTER", ED_WATER_DlgProc},
};

const s_Page* PageOf(u32 kind) {
  const s_Page* page = std::ranges::find(PAGES, kind, &s_Page::kind);
  return page == std::end(PAGES) ? nullptr : page;
}

// Kinds count from 1, so TAB_TRANSFORM is bit 0 and TAB_WATER, 13, is bit 12. TAB_NONE must not
// come here: 0 - 1 wraps to a shift far too wide.
constexpr u32 Bit(u32 kind) { return 1u << (kind - 1); }

int SlotOf(u32 kind) {
  const auto slot = std::ranges::find(ED_win.slots, kind);
  // The index serves for the tab control as well, because slots and tabs are added and removed
  // together; -1 means that there is no such tab.
  return slot == ED_win.slots.end() ? -1 : static_cast<int>(slot - ED_win.slots.begin());
}

void ClosePage() {
  ED_PICK_Cancel();
  // A page that applies its fields as it ends must not be refreshed by that.
  s_WND* page = std::exchange(ED_win.page, nullptr);
  if (page) DestroyWindow(page);
  // Reset even when no page was open, so that ED_WIN_ShowPage doesn't take a closed page for the
  // open one.
  ED_win.open_kind = TAB_NONE;
}

void ED_WIN_Layout() {
  RECT client, window, display;
  GetClientRect(ED_win.panel, &client);
  const int width = client.right - client.left, height = client.bottom - client.top;
  // The top 30 units are kept free of the tabs for the selection info.
  MoveWindow(ED_win.tabs, client.left, client.top + 30, width, height - 30);
  MoveWindow(ED_win.selection_info, client.left + 2, client.top + 2, width - 2, client.top + 28);
  GetWindowRect(ED_win.panel, &window);
  GetWindowRect(ED_win.tabs, &display);
  TAB_AdjustRect(ED_win.tabs, &display);
  // Screen coordinates become offsets from the corner of the panel's window: a display area at 108
  // in a panel at 100 gives 8. The rectangle is kept because pages made later are placed by it
  // too.
  ED_win.page_rect = {display.left - window.left, display.top - window.top - 10, display.right - window.left - 10,
                      display.bottom - window.top - 25};
  ED_WIN_PlaceWindow(ED_win.page);
}

// Puts the panel where it was the last time; the first time at the screen's right edge, out of the view's way.
void Restore(s_WND* panel, const i32 place[4]) {
  // Taken in 64 bits, as stored corners far apart would overflow the 32-bit difference.
  const i64 width = i64{place[2]} - place[0], height = i64{place[3]} - place[1];
  const auto fits = [](i64 size) { return size > 0 && size <= INT16_MAX; };
  // Four zeros give a width of 0 and so lead to the default place below. The + 1 lets a corner at
  // 0, 0 pass the test for more than 0, while corners too far out are refused.
  if (fits(width) && fits(height) && fits(std::abs(i64{place[0]}) + std::abs(i64{place[1]}) + 1))
    return MoveWindow(panel, place[0], place[1], static_cast<int>(width), static_cast<int>(height));
  RECT now;
  GetWindowRect(panel, &now);
  // Metric 0 is the width of the main screen: at 1920, a panel 300 wide starts at 1620.
  MoveWindow(panel, GetSystemMetrics(0) - (now.right - now.left), 0, now.right - now.left, now.bottom - now.top);
}

void ED_WIN_InitTabs(s_WND* panel, u32 mask) {
  constexpr u32 DEFAULT_TABS =
      Bit(TAB_TRANSFORM) | Bit(TAB_PROPERTIES) | Bit(TAB_HELP) | Bit(TAB_DATABASE) | Bit(TAB_SCENE_PROPS);
  ED_win = {};
  // Must be set before the tabs are added, since ED_WIN_AddTab does nothing without a panel.
  ED_win.panel = panel;
  ED_win.tabs = GetDlgItem(panel, TAB_CONTROL);
  ED_win.selection_info = GetDlgItem(panel, SELECTION_INFO);
  // An empty mask means the default tabs. TAB_SCENE is left out even if its bit was stored, so
  // that tab comes back only when it is asked for.
  for (const s_Page& page : PAGES)
    if (page.kind != TAB_SCENE && (mask ? mask : DEFAULT_TABS) & Bit(page.kind)) ED_WIN_AddTab(page.kind, false);
  ED_WIN_Layout();
  // Tabs were added without opening any; this makes the page of the one that the control has
  // chosen. It comes after the layout, which sets the rectangle for pages.
  ED_WIN_OnSelChanged(TAB_NONE);
}

void StartPanel(s_WND* panel) {
  // The zeros matter if nothing is filled in: Restore then picks the default place and
  // ED_WIN_InitTabs the default tabs.
  i32 place[4] = {};
  u32 mask = 0;
  COM_WPOS_Get(PLACE_SLOT, place, &mask);
  Restore(panel, place);
  ED_WIN_InitTabs(panel, mask);
  ED_WIN_UpdateSelectionInfo();
  SetFocus(panel);
}

void StorePanel() {
  RECT window;
  GetWindowRect(ED_win.panel, &window);
  const i32 place[4] = {window.left, window.top, window.right, window.bottom};
  COM_WPOS_Set(PLACE_SLOT, place, ED_WIN_GetTabMask());
}

void EndPanel() {
  // Comes first, as it needs both the window's rectangle and the tabs, which are gone after the
  // steps below.
  StorePanel();
  ClosePage();
  // ED_win is emptied before the window is destroyed, so ED_WIN_DlgProc ignores the messages that
  // this sends to the panel.
  DestroyWindow(std::exchange(ED_win, {}).panel);
  ED_WIN_CheckMenuItem(false);
  INP_Clear();
}

void RemoveTabAtCursor() {
  POINT cursor;
  GetCursorPos(&cursor);
  // The hit test works in the tab control's own coordinates, while the cursor's position is one of
  // the screen.
  ScreenToClient(ED_win.tabs, &cursor);
  if (const int slot = TAB_Hit(ED_win.tabs, cursor); slot >= 0)
    ED_TAB_RemoveTab(ED_win.slots[static_cast<size_t>(slot)]);
}

}  // namespace

// ---- the panel ----

iptr ED_WIN_DlgProc(s_WND* panel, u32 msg, uptr w, iptr l) {
  if (msg == WM_INITDIALOG) StartPanel(panel);
  // Drops messages that come before StartPanel has set the panel or after EndPanel has cleared it;
  // the cases below rely on its windows.
  if (panel != ED_win.panel) return 0;
  switch (msg) {
    case WM_SIZE:
      ED_WIN_Layout();
      break;
    case WM_NOTIFY: {
      const auto& note = *reinterpret_cast<const s_NOTIFY*>(l);
      if (note.from == ED_win.tabs && note.code == TCN_SELCHANGE) ED_WIN_OnSelChanged(TAB_NONE);
      if (note.from == ED_win.tabs && note.code == NM_RCLICK) RemoveTabAtCursor();
      break;
    }
    case WM_CLOSE:  // by hand; at the program's end it stays open for the next start
      COM_WPOS_GetPtr()->panel_open = false;
      break;
    case WM_COMMAND:
      // The one way to end the panel from its messages; ED_WIN_OpenClose uses it too.
      if (LoWord(w) == IDCANCEL) EndPanel();
      break;
  }
  return 0;
}

void ED_WIN_Open() {
  if (ED_win.panel || !I3D_driver || !I3D_driver->HasEditorWindow()) return;
  ShowWindow(CreateDialogParam(I3D_driver->Instance(), "IDD_ED_MAIN", ED_MainWindow(), ED_WIN_DlgProc, 0), SW_SHOW);
  ED_FocusView();
}

void ED_WIN_OpenClose() {
  if (ED_win.panel) {
    // SendMessage returns after EndPanel is through, so ED_win.panel is null by the time
    // panel_open is set below.
    SendMessage(ED_win.panel, WM_COMMAND, IDCANCEL, 0);
  } else {
    ED_WIN_Open();
    // Opening is refused without a driver or an editor window; the stored setting then stays as it
    // was.
    if (!ED_win.panel) return;
    ED_WIN_CheckMenuItem(true);
  }
  COM_WPOS_GetPtr()->panel_open = ED_win.panel != nullptr;
  COM_WPOS_Store();
}

// ---- tabs ----

bool ED_WIN_HasTab(u32 kind) { return SlotOf(kind) >= 0; }

u32 ED_WIN_GetTabMask() {
  u32 mask = 0;
  for (u32 kind : ED_win.slots) mask |= Bit(kind);
  return mask;
}

void ED_WIN_AddTab(u32 kind, bool open) {
  const s_Page* page = PageOf(kind);
  if (!ED_win.panel || !page) return;
  if (ED_win.slots.size() == MOST_TABS) return COM_message("ED_WIN_AddTab: failed 001");
  // Added at the end of both the control and slots, which keeps their indices equal. Nothing here
  // looks for a tab of the same kind, so callers check ED_WIN_HasTab first; SlotOf would find only
  // the first of two.
  TAB_Insert(ED_win.tabs, static_cast<int>(ED_win.slots.size()), page->caption);
  ED_win.slots.push_back(kind);
  if (open) ED_WIN_OnSelChanged(kind);
}

void ED_TAB_RemoveTab(u32 kind) {
  const int slot = SlotOf(kind);
  if (slot < 0) return COM_message("ED_TAB_RemoveTab: failed 001");
  ED_win.slots.erase(ED_win.slots.begin() + slot);
  TAB_Delete(ED_win.tabs, slot);
  // Stored after the erase, so the mask no longer holds the removed tab.
  StorePanel();
  if (ED_win.slots.empty())
    ClosePage();
  else
    ED_WIN_OnSelChanged(ED_win.slots[0]);
}

void ED_WIN_TAB_ShowHide(u32 id) {
  for (const s_Page& page : PAGES) {
    if (page.menu != id) continue;
    // The menu entry works as a switch: it removes a tab that is there, and otherwise adds the tab
    // and opens its page.
    if (ED_WIN_HasTab(page.kind))
      ED_TAB_RemoveTab(page.kind);
    else
      ED_WIN_ShowPage(page.kind);
  }
}

void ED_EnterMenu_TabItems() {
  for (const s_Page& page : PAGES) ED_MENU_Check(page.menu, ED_WIN_HasTab(page.kind));
}

// ---- pages ----

void ED_WIN_OnSelChanged(u32 kind) {
  if (!ED_win.panel) return;
  // TAB_NONE follows the control, which has already changed when the user clicks; a given kind is
  // looked up and set in the control below.
  const int slot = kind == TAB_NONE ? TAB_Sel(ED_win.tabs) : SlotOf(kind);
  if (slot < 0 && kind != TAB_NONE) return COM_message("ED_WIN_OnSelChanged() failed, force_type: %d", kind);
  ClosePage();
  // Reached with TAB_NONE and no chosen tab: the old page is closed and none takes its place.
  if (slot < 0) return;
  TAB_SetSel(ED_win.tabs, slot);
  // PageOf can't give null here, as ED_WIN_AddTab lets only kinds from PAGES into slots.
  const s_Page& page = *PageOf(ED_win.slots[static_cast<size_t>(slot)]);
  ED_win.open_kind = page.kind;
  // The page handles WM_INITDIALOG inside this call, while ED_win.page is still null. Refreshes
  // therefore pass it by until it is ready, and it must place itself by its own handle.
  ED_win.page = CreateDialogIndirectParam(I3D_driver->Instance(), FindDialog(page.templ), ED_win.panel, page.proc, 0);
  ShowWindow(ED_win.page, SW_SHOW);
}

void ED_WIN_ShowPage(u32 kind) {
  // If the panel can't be opened, slots is empty and ED_WIN_AddTab returns without doing anything.
  if (!ED_win.panel) ED_WIN_OpenClose();
  if (!ED_WIN_HasTab(kind)) return ED_WIN_AddTab(kind, true);
  if (ED_win.open_kind != kind) ED_WIN_OnSelChanged(kind);
}

void ED_WIN_PlaceWindow(s_WND* page) {
  const RECT& place = ED_win.page_rect;
  if (page) MoveWindow(page, place.left, place.top, place.right - place.left, place.bottom - place.top);
}

s_WND* ED_GetDialogHwnd() { return ED_win.page; }

void ED_WIN_RefreshPage() {
  if (ED_win.page) SendMessage(ED_win.page, ED_WM_REFRESHPAGE, 0, 0);
}

void ED_WIN_RefreshSceneProps() {
  if (ED_win.open_kind == TAB_SCENE_PROPS) ED_WIN_RefreshPage();
}

void ED_WIN_FollowScene() {
  // Noted before the page is looked at, so the change counts as seen even if no page is open or
  // the page has no follow.
  ED_win.followed_selection = ED_selection_serial;
  ED_WIN_UpdateSelectionInfo();
  const s_Page* page = ED_win.page ? PageOf(ED_win.open_kind) : nullptr;
  if (!page || !page->follow) return;
  // A page takes the focus when it is made anew; whoever works in the view keeps the keys.
  const bool in_view = GetFocus() == ED_MainWindow();
  page->follow();
  if (in_view) ED_FocusView();
}

// ---- the host's window ----

s_WND* ED_MainWindow() { return I3D_driver ? I3D_driver->MainWindow() : nullptr; }

bool ED_IsCursorInView() {
  POINT cursor;
  GetCursorPos(&cursor);
  return WindowFromPoint(cursor) == ED_MainWindow();
}

void ED_FocusView() {
  if (ED_MainWindow()) SetFocus(ED_MainWindow());
}

s_MENU* ED_MENU_FindSubMenu(s_MENU* menu, u32 id) {
  // A null menu ends the loop at once, so entries without a submenu need no check before the
  // recursion. The result is the menu that holds the id itself, not the one where the search
  // began.
  for (int i = 0; menu && i < GetMenuItemCount(menu); i++) {
    if (GetMenuItemID(menu, i) == id) return menu;
    if (s_MENU* found = ED_MENU_FindSubMenu(GetSubMenu(menu, i), id)) return found;
  }
  return nullptr;
}

void ED_MENU_Check(u32 id, bool on) {
  if (s_MENU* menu = ED_MENU_FindSubMenu(GetMenu(ED_MainWindow()), id)) CheckMenuItem(menu, id, on);
}

void ED_WIN_CheckMenuItem(bool on) { ED_MENU_Check(HOST_PANEL, on); }
void ED_TB_CheckMenuItem(bool on) { ED_MENU_Check(HOST_TOOLBAR, on); }

static int StatusHeight() {
  RECT status;
  if (ED_mode.status) GetWindowRect(ED_mode.status, &status);
  return status.bottom - status.top;
}

void GAM_ED_GetClientRect(RECT* out) {
  GetClientRect(ED_MainWindow(), out);
  // The status bar lies inside the client area: 600 high with a bar of 20 leaves 580 for the view.
  // GAM_ED_AdjustClientRect adds the same height back.
  out->bottom -= StatusHeight();
}

void GAM_ED_AdjustClientRect(RECT* rc) { rc->bottom += StatusHeight(); }

void GAM_ED_UpdateClientRectChangeMessage(u32 msg, uptr w, iptr l) {
  // Passed on unchanged, so that the status bar can react to the message itself.
  if (ED_mode.status) SendMessage(ED_mode.status, msg, w, l);
}
