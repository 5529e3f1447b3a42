// Menu bars and pop-up menus. Commands are found and checked in the whole tree, texts and items are set by position.
#pragma once

#include "engine/desktop/windows.h"

constexpr u32 MENU_SEPARATOR = 0;       // id of a line between items
constexpr u32 MENU_POPUP = 0xFFFFFFFF;  // id of an item that opens a sub-menu

s_MENU* GetMenu(s_WND* wnd);
void SetMenu(s_WND* wnd, s_MENU* menu);   // the window owns it from now on
bool OpenMenuOfKey(s_MENU* bar, u32 vk);  // the first one whose name begins so
s_MENU* GetSubMenu(s_MENU* menu, int pos);
int GetMenuItemCount(s_MENU* menu);
u32 GetMenuItemID(s_MENU* menu, int pos);
bool CheckMenuItem(s_MENU* menu, u32 id, bool on);  // true: the item exists
bool IsMenuItemChecked(s_MENU* menu, u32 id);
void SetMenuItem(s_MENU* menu, int pos, const char* text, bool enabled);
void InsertMenuItem(s_MENU* menu, int pos, u32 id, const char* text);  // pos -1: at the end
void InsertSubMenu(s_MENU* menu, int pos, const char* text, s_MENU* sub);
void DeleteMenuItem(s_MENU* menu, int pos);
s_MENU* CreatePopupMenu();
void DestroyMenu(s_MENU* menu);
void TrackPopupMenu(s_MENU* menu, int x, int y, s_WND* owner);  // the chosen command is posted to the owner
