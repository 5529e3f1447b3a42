// Small menus over the running game, steered by wheel, click and hotkeys.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"
#include "engine/input/input.h"

struct s_GM_pl_prompt;

struct s_GM_hud_menuitem {
  u32 value = 0;
  bool disabled = false;
  s_INP_UniControl hotkey;  // device 0 = none
  std::u16string text;
};

enum e_GM_hud_slot : u32 {
  HUD_MENU_USE = 0,
  HUD_MENU_COMMANDS = 1,
  HUD_MENU_OTHER = 2,
  HUD_MENU_TEAMKILL = 3,
  HUD_MENUS
};
constexpr u32 HUD_MENU_SP_COMMANDS = 0xFFFF00FF;  // type of the single-player command menu

class c_GM_hud_menu {
 public:
  u32 type = 0;    // what it is for
  uptr owner = 0;  // a second word that tells menus apart
  std::u16string title;
  std::vector<s_GM_hud_menuitem> items;  // none = closed
  u32 initial = 0;
  float x = 0, y = 0;
  float delay = 0;           // seconds until it is drawn
  bool clear_input = false;  // a click on an item is seen by nobody else
  u32 highlighted = 0;
  float scroll = 0;  // 5 for each item
  i32 chosen = -1;

  bool IsOpen() const { return !items.empty(); }
  bool IsOfType(u32 a, uptr b) const { return type == a && owner == b; }
  void Open(const c_GM_hud_menu& source);
  void Refresh(const c_GM_hud_menu& source);  // new contents at the same place
  void Release();
  void Close();
  bool GetChosen(u32* index, u32* value);       // true = something was chosen
  bool GetHighlighted(u32* index, u32* value);  // false = closed
  void FillDescription(const s_GM_pl_prompt& prompt);
  void Tick(float dt);
  void Draw(float opacity) const;

 private:
  float GetWidth() const;
  void SetHighlight(u32 index);
  void LeaveDisabledItem();
  void MoveTo(u32 index);
  void TickChoice();
};
