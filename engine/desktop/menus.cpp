/*
 * Menus are trees: each menu owns its items' sub-menus, so deleting one frees everything below it.
 * Lookups by id search the whole tree, those by position just the given menu. TrackPopupMenu does
 * not wait for a choice: it leaves a copy in desktop.popup, and PickFromMenus later takes a
 * command from there or else from the main window's menu and posts it as WM_COMMAND.
 */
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
  // Many items share these two ids, so neither can name one.
  if (!menu || id == MENU_SEPARATOR || id == MENU_POPUP) return nullptr;
  for (s_MENUITEM& item : menu->items) {
    if (item.id == id) return &item;
    if (s_MENUITEM* below = FindItem(item.sub, id)) return below;
  }
  return nullptr;
}

static void Insert(s_MENU* menu, int pos, s_MENUITEM item) {
  const int count = GetMenuItemCount(menu);
  // Any position out of range, not just -1, means the end.
  menu->items.insert(menu->items.begin() + (pos < 0 || pos > count ? count : pos), std::move(item));
}

s_MENU* GetMenu(s_WND* wnd) { return IsWindow(wnd) ? wnd->menu.get() : nullptr; }

void SetMenu(s_WND* wnd, s_MENU* menu) {
  // Setting the same menu again must do nothing: reset would delete the menu it is about to keep.
  // A different one replaces and frees the old.
  if (IsWindow(wnd) && wnd->menu.get() != menu) wnd->menu.reset(menu);
}

s_MENU* GetSubMenu(s_MENU* menu, int pos) {
  const s_MENUITEM* item = ItemAt(menu, pos);
  return item ? item->sub : nullptr;
}

int GetMenuItemCount(s_MENU* menu) { return menu ? static_cast<int>(menu->items.size()) : 0; }

u32 GetMenuItemID(s_MENU* menu, int pos) {
  const s_MENUITEM* item = ItemAt(menu, pos);
  // A position out of range gives the same answer as a sub-menu.
  return item ? item->id : MENU_POPUP;
}

bool CheckMenuItem(s_MENU* menu, u32 id, bool on) {
  s_MENUITEM* item = FindItem(menu, id);
  if (item) item->checked = on;
  return item != nullptr;
}

bool IsMenuItemChecked(s_MENU* menu, u32 id) {
  const s_MENUITEM* item = FindItem(menu, id);
  return item && item->checked;
}

void SetMenuItem(s_MENU* menu, int pos, const char* text, bool enabled) {
  s_MENUITEM* item = ItemAt(menu, pos);
  if (!item) return;
  item->text = text ? text : "";
  item->enabled = enabled;
}

void InsertMenuItem(s_MENU* menu, int pos, u32 id, const char* text) {
  if (menu) Insert(menu, pos, {.id = id, .text = text ? text : ""});
}

void InsertSubMenu(s_MENU* menu, int pos, const char* text, s_MENU* sub) {
  // The item owns `sub` from here on; if `menu` is null, nothing is taken over and it stays with
  // the caller.
  if (menu && sub) Insert(menu, pos, {.id = MENU_POPUP, .text = text ? text : "", .sub = sub});
}

void DeleteMenuItem(s_MENU* menu, int pos) {
  s_MENUITEM* item = ItemAt(menu, pos);
  if (!item) return;
  delete item->sub;
  menu->items.erase(menu->items.begin() + pos);
}

bool OpenMenuOfKey(s_MENU* bar, u32 vk) {
  if (!bar) return false;
  const auto found = std::ranges::find_if(
      bar->items, [&](const s_MENUITEM& item) { return item.sub && item.text.starts_with(static_cast<char>(vk)); });
  if (found == bar->items.end()) return false;
  bar->wanted = static_cast<int>(found - bar->items.begin());
  return true;
}

s_MENU* CreatePopupMenu() { return new s_MENU; }
void DestroyMenu(s_MENU* menu) { delete menu; }

static std::unique_ptr<s_MENU> Copy(const s_MENU* menu) {
  auto copy = std::make_unique<s_MENU>();
  for (const s_MENUITEM& item : menu->items) {
    copy->items.push_back(item);
    // The pushed item still points to the original's sub-menu; without its own copy both trees
    // would delete it.
    if (item.sub) copy->items.back().sub = Copy(item.sub).release();
  }
  return copy;
}

void TrackPopupMenu(s_MENU* menu, int x, int y, s_WND* owner) {
  // The caller may destroy its menu right after this. The number grows with each call, so two
  // pop-ups in a row can be told apart.
  desktop.popup = {owner, menu ? Copy(menu) : nullptr, {x, y}, desktop.popup.number + 1};
}

bool PickFromMenus(u32 command) {
  const s_MENUITEM* offered = FindItem(desktop.popup.menu.get(), command);
  if (offered && offered->enabled && IsWindow(desktop.popup.owner)) {
    PostMessage(desktop.popup.owner, WM_COMMAND, command, 0);
    desktop.popup.menu.reset();
    return true;
  }
  // Lets the main window bring its items up to date before `enabled` is read below. A command the
  // pop-up lacks or has disabled also ends up here.
  SendMessage(desktop.main, WM_INITMENU, 0, 0);
  const s_MENUITEM* item = FindItem(GetMenu(desktop.main), command);
  return item && item->enabled && PostMessage(desktop.main, WM_COMMAND, command, 0);
}
