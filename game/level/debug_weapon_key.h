// Developer's key: a weapon's number typed on the keypad while scroll lock is held gives it to the local player.
#pragma once

#include "base/types.h"
#include "game/core/spans.h"

class c_GM_DebugWeaponKey {
 public:
  void Tick();

 private:
  u32 number = 0;  // typed so far
};
extern GM_OfLevel<c_GM_DebugWeaponKey, GM_NotSaved<"for developers">> GM_debug_weapon_key;
