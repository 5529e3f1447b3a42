// A weapon is lowered when something is right before its barrel.
#pragma once

#include "base/types.h"
#include "engine/files/field_names.h"

class c_GM_player;
class c_weap;

class c_GM_pl_gunblock {
 public:
  bool IsBlocked() const { return blocked; }
  float Blend() const { return blend; }  // 1 = lowered
  void DoTick_GunBlock(c_GM_player* owner, float dt);

  template <class IO, class T>
  static void LayoutBlend(const IO& io, T& block) {
    io(NAMED(block.blend));
  }
  template <class IO, class T>
  static void Layout(const IO& io, T& block) {
    io(NAMED(block.timer, block.hold, block.blocked));
  }

 private:
  void Test(c_GM_player* owner, const c_weap& weapon);

  bool blocked = false;
  float timer = 0;  // until the next test
  float hold = 0;   // seconds that the weapon stays blocked
  float blend = 0;
};
