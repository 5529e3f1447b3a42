// The editor's panel: a row of tabs and the one page that is open. A page is made anew whenever its tab is chosen, so
// it keeps its state outside its window, and calls ED_WIN_PlaceWindow when it starts.
#pragma once

#include <vector>

#include "engine/desktop/windows.h"

enum e_ED_TabKind : u32 {
  TAB_NONE = 0,
  TAB_TRANSFORM = 1,
  TAB_HISTORY = 2,
  TAB_PLACE = 3,
  TAB_LIGHTMAPS = 4,
  TAB_PROPERTIES = 5,
  TAB_SCENE = 6,
  TAB_HELP = 7,
  TAB_LOG = 8,
  TAB_DATABASE = 9,
  TAB_SCENE_PROPS = 10,
  TAB_AI_ARRAY = 12,
  TAB_WATER = 13,
};

struct s_ED_WinTabs {
  s_WND* panel = nullptr;  // null = closed
  s_WND *tabs = nullptr, *selection_info = nullptr;
  s_WND* page = nullptr;   // null while a page starts
  std::vector<u32> slots;  // kinds in the order of the tabs
  u32 open_kind = TAB_NONE;
  RECT page_rect;
  std::string shown_selection;
  u32 followed_selection = 0;  // the serial that the page has seen
};
extern s_ED_WinTabs ED_win;

void ED_WIN_Open();
void ED_WIN_AddTab(u32 kind, bool open);
void ED_TAB_RemoveTab(u32 kind);
void ED_WIN_OnSelChanged(u32 kind);  // makes that page anew; TAB_NONE = that of the chosen tab
void ED_WIN_ShowPage(u32 kind);      // opens the panel and adds the tab where needed
bool ED_WIN_HasTab(u32 kind);
u32 ED_WIN_GetTabMask();
void ED_WIN_PlaceWindow(s_WND* page);
void ED_WIN_RefreshPage();  // ED_WM_REFRESHPAGE to the open one
void ED_WIN_RefreshSceneProps();
void ED_WIN_FollowScene();  // selection or placements changed: the info line and the open page show it
void ED_EnterMenu_TabItems();
iptr ED_WIN_DlgProc(s_WND*, u32 msg, uptr w, iptr l);

// The host's window; null on a host without one, which the desktop takes everywhere.
s_WND* ED_MainWindow();
void ED_FocusView();       // the keys go to the view again
bool ED_IsCursorInView();  // and not over a window that lies there
s_MENU* ED_MENU_FindSubMenu(s_MENU*, u32 id);
void ED_MENU_Check(u32 id, bool on);  // in the host's menu bar
void ED_WIN_CheckMenuItem(bool on);
void ED_TB_CheckMenuItem(bool on);
