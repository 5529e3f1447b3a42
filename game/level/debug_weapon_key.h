// Developer's key: a weapon's number typed on the keypad while scroll lock is held gives it to the local player.
#pragma once

#include "base/types.h"

class c_GM_DebugWeaponKey {
 public:
  void Tick();
  void Reset() { number = 0; }

 private:
  u32 number = 0;  // typed so far
};
extern c_GM_DebugWeaponKey GM_debug_weapon_key;
