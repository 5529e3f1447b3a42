#include "engine/desktop/menus.h"

#include <algorithm>

#include "engine/desktop/window_data.h"

s_MENU::~s_MENU() {
  for (s_MENUITEM& item : items) delete item.sub;
}

static s_MENUITEM* ItemAt(s_MENU* menu, int pos) {
  return menu && pos >= 0 && pos < static_cast<int>(menu->items.size()) ? &menu->items[pos] : nullptr;
}

static s_MENUITEM* FindItem(s_MENU* menu, u32 id) {
  if (!menu || id == MENU_SEPARATOR || id == MENU_POPUP) return nullptr;
  for (s_MENUITEM& item : menu->items) {
    if (item.id == id) return &item;
    if (s_MENUITEM* below = FindItem(item.sub, id)) return below;
  }
  return nullptr;
}

static void Insert(s_MENU* menu, int pos, s_MENUITEM item) {
  const int count = GetMenuItemCount(menu);
  menu->items.insert(menu->items.begin() + (pos < 0 || pos > count ? count : pos), std::move(item));
}

s_MENU* GetMenu(s_WND* wnd) { return IsWindow(wnd) ? wnd->menu.get() : nullptr; }

void SetMenu(s_WND* wnd, s_MENU* menu) {
  if (IsWindow(wnd) && wnd->menu.get() != menu) wnd->menu.reset(menu);
}

s_MENU* GetSubMenu(s_MENU* menu, int pos) {
  const s_MENUITEM* item = ItemAt(menu, pos);
  return item ? item->sub : nullptr;
}

int GetMenuItemCount(s_MENU* menu) { return menu ? static_cast<int>(menu->items.size()) : 0; }

u32 GetMenuItemID(s_MENU* menu, int pos) {
  const s_MENUITEM* item = ItemAt(menu, pos);
  return item ? item->id : MENU_POPUP;
}

int CheckMenuItem(s_MENU* menu, u32 id, int on) {
  s_MENUITEM* item = FindItem(menu, id);
  if (item) item->checked = on != 0;
  return item != nullptr;
}

int IsMenuItemChecked(s_MENU* menu, u32 id) {
  const s_MENUITEM* item = FindItem(menu, id);
  return item && item->checked;
}

void SetMenuItem(s_MENU* menu, int pos, const char* text, int enabled) {
  s_MENUITEM* item = ItemAt(menu, pos);
  if (!item) return;
  item->text = text ? text : "";
  item->enabled = enabled != 0;
}

void InsertMenuItem(s_MENU* menu, int pos, u32 id, const char* text) {
  if (menu) Insert(menu, pos, {.id = id, .text = text ? text : ""});
}

void InsertSubMenu(s_MENU* menu, int pos, const char* text, s_MENU* sub) {
  if (menu && sub) Insert(menu, pos, {.id = MENU_POPUP, .text = text ? text : "", .sub = sub});
}

void DeleteMenuItem(s_MENU* menu, int pos) {
  s_MENUITEM* item = ItemAt(menu, pos);
  if (!item) return;
  delete item->sub;
  menu->items.erase(menu->items.begin() + pos);
}

s_MENU* CreatePopupMenu() { return new s_MENU; }
void DestroyMenu(s_MENU* menu) { delete menu; }

// An open pop-up menu: its commands stay at hand until one is chosen or the next menu opens, though its owner may
// destroy it at once.
static struct {
  s_WND* owner = nullptr;
  std::vector<u32> commands;
} popup;

static void CollectCommands(const s_MENU* menu, std::vector<u32>* out) {
  for (const s_MENUITEM& item : menu->items) {
    if (item.sub) CollectCommands(item.sub, out);
    if (item.enabled && item.id != MENU_SEPARATOR && item.id != MENU_POPUP) out->push_back(item.id);
  }
}

void TrackPopupMenu(s_MENU* menu, int, int, s_WND* owner) {
  popup = {owner, {}};
  if (menu) CollectCommands(menu, &popup.commands);
}

int PickFromMenus(u32 command) {
  const auto offered = std::find(popup.commands.begin(), popup.commands.end(), command);
  if (offered != popup.commands.end() && IsWindow(popup.owner)) {
    PostMessage(popup.owner, WM_COMMAND, command, 0);
    popup = {};
    return 1;
  }
  SendMessage(desktop.main, WM_INITMENU, 0, 0);
  const s_MENUITEM* item = FindItem(GetMenu(desktop.main), command);
  return item && item->enabled ? PostMessage(desktop.main, WM_COMMAND, command, 0) : 0;
}
