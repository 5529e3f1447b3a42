// What the use key would do now: shown on the HUD, carried out when the key is pressed.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"

enum e_GM_pl_use : u32 {
  PL_USE_NONE = 0,
  PL_USE_LEAVE_GUN = 1,
  PL_USE_SEAT = 2,  // value: seat, -2 = leave the vehicle
  PL_USE_TAKE_GUN = 3,
  PL_USE_ENTER = 4,
  PL_USE_SCENE_OBJECT = 5,
  PL_USE_DOOR_PUSH = 6,
  PL_USE_DOOR_PULL = 7,
  PL_USE_DOOR = 8,
  PL_USE_WEAPON = 9,
  PL_USE_COMA = 10,
  PL_USE_ITEM = 11,
  PL_USE_MEDIC = 12,
  PL_USE_AMMO = 13,
  PL_USE_INTERACT = 14,
  PL_USE_GUNNER = 15,
};
enum e_GM_pl_useicon : u32 {
  PL_ICON_USE = 1,
  PL_ICON_MEDIC = 3,
  PL_ICON_AMMO = 5,
  PL_ICON_REFUSED = 9,
  PL_ICON_DOOR = 10,
  PL_ICON_NONE = 255,
};

constexpr u32 PL_PROMPT_ENTRIES = 34;  // with the closing one

struct s_GM_pl_promptentry {
  i32 value = 0;  // -1 = none of them
  bool disabled = false;
  u32 hotkey = 0;  // 0 = none
  std::u16string text;
  bool operator==(const s_GM_pl_promptentry&) const = default;
};
struct s_GM_pl_prompt {
  u32 type = PL_USE_NONE;
  uptr object = 0;          // pointer or id; only compared until the prompt was built anew
  std::u16string title;     // of the menu
  std::u16string key_text;  // shown in place of the default entry; a format for the key's name
  u32 initial = 0;          // entry that the menu begins with
  std::vector<s_GM_pl_promptentry> entries;
  bool operator==(const s_GM_pl_prompt&) const = default;

  void Add(i32 value, std::u16string text);  // keeps room for the closing entry
  void Close();                              // adds that entry
};
