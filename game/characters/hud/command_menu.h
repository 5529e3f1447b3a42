// Menus of calls and orders, from files. What is chosen is said by the character and travels to all other players.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"

class c_GM_hud_menu;
class c_GM_player;
struct s_GNT_BitStream;

struct s_GM_cmdmenu_text {  // a number of the text table or a text of its own
  static constexpr u32 CHARS = 63;
  u32 number = 0;
  std::string text;

  void Set(const char* value);  // of a file
  std::u16string Get() const;
  bool IsEmpty() const { return !number && text.empty(); }
};

constexpr const char* CMDMENU_MAIN = "ini\\mp\\cmdmenus\\main.ini";

enum e_GM_cmdmenu_special : u32 { CMDMENU_MEDIC = 1, CMDMENU_AMMO = 2 };
// What somebody who plays alone chooses there; other values are those of the level's own lines.
enum e_GM_cmdmenu_choice : u32 { CMDMENU_CALL_MEDIC = 0, CMDMENU_CALL_FOR_AMMO = 1, CMDMENU_CANCEL = 255 };

constexpr u32 CMDMENU_TEXT_NOBODY = 3190;  // "Nobody can be called now"

struct s_GM_cmdmenu_item {
  s_GM_cmdmenu_text text;
  s_GM_cmdmenu_text chat;  // said when the item is chosen
  u32 speech = 0;          // generated-speech group, 0 = none
  std::string submenu;     // file that opens instead
  bool submenu_exists = false;
  u32 special = 0;         // e_GM_cmdmenu_special
  u32 for_all = 0;         // opponents hear it too
  u32 radio = 0;           // carried along for others
  u32 hotkey = 0;          // digit
  u32 hotkey_default = 0;  // 1 to 5: that quick key

  void Send(c_GM_player* player) const;
  void Write(s_GNT_BitStream* stream) const;  // what others have to know
  void ReadFromStream(s_GNT_BitStream* stream);
  void Apply(c_GM_player* player) const;
  void MarkOnRadar(u32 sender) const;
  void Release() { *this = {}; }
};

struct s_GM_cmdmenu {
  std::string path;
  s_GM_cmdmenu_text title;
  std::vector<s_GM_cmdmenu_item> items;

  bool Load(const char* file);
  void Release() { *this = {}; }
  void BuildMenu(c_GM_player* player, c_GM_hud_menu* out) const;
  // The submenu that follows; empty when the item was said and sent.
  void ChooseItem(c_GM_player* player, u32 index, std::string* out) const;
  bool FindItem(u32 special, s_GM_cmdmenu_item* out) const;  // also in submenus
  bool GetQuickSubmenu(u32 quick_key, std::string* out) const;
};
