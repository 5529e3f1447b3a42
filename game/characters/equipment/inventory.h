// What a character carries: weapons in eight slots, ammunition, and the things it takes up.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_weap;
struct s_GM_item;

constexpr u32 PL_SLOTS = 8;
constexpr u32 PL_SLOT_SIZE = 10;
constexpr u32 PL_AMMO_TYPES = 64;
constexpr u32 PL_NO_SLOT = 255;
constexpr u32 PL_EMPTY_HANDS = 56;  // weapon type, always carried at slot 0, index 0

enum e_GM_pl_changestate : u32 { PL_CHANGE_NONE = 0, PL_CHANGE_PUT_AWAY = 1, PL_CHANGE_TAKE = 2 };
enum e_GM_pl_itemuse : u32 {
  PL_ITEM_UNUSABLE = 0,
  PL_ITEM_NOTHING = 1,
  PL_ITEM_WEAPON = 2,
  PL_ITEM_AMMO = 3,
  PL_ITEM_MAGAZINES = 4,
  PL_ITEM_SWAP_WEAPON = 5,  // a carried weapon goes for it
  PL_ITEM_SWAP_AMMO = 6,
};

struct s_GM_pl_weapsel {
  u8 slot = 0, index = 0;
  bool Equals(const s_GM_pl_weapsel& other) const { return slot == other.slot && index == other.index; }
};

struct s_GM_pl_inventory {
  u32 count[PL_SLOTS] = {};
  u32 room[PL_SLOTS] = {};
  c_weap* weapons[PL_SLOTS][PL_SLOT_SIZE] = {};  // owned
  i32 ammo[PL_AMMO_TYPES] = {};
  s_GM_pl_weapsel held;  // slot PL_NO_SLOT: nothing at all
  u32 held_type = 0, last_type = 0;
  // The change of the weapon in hand.
  s_GM_pl_weapsel next;
  u32 change = PL_CHANGE_NONE;
  float change_time = 0;
};

class c_GM_pl_pickups {  // what it is about to take up
 public:
  bool IsWaiting() const { return asked; }  // the server has not answered yet

 private:
  friend class c_GM_player;
  struct s_Pending {
    s_GM_item* item = nullptr;
    u32 type = 0;
  };
  u32 count = 0;
  s_Pending pending[16];
  bool asked = false;
  c_Vector3 checked_pos{-12345, -23456, -17364};  // nowhere yet
};
