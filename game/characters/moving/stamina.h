// Strength for running and jumping, and what carrying weapons takes of it.
#pragma once

#include "engine/files/field_names.h"

class c_GM_pl_stamina {
 public:
  float Left() const { return left; }  // runs only above 0
  float Most() const { return most; }
  void Refill() { left = most; }
  void DrainStamina(float damage, float full_health);
  bool UseJumpStamina();  // false = too tired
  void StartJump(float height) {
    jump_clock = 0.001f;
    jump_height = height;
  }

  template <class IO, class T>
  static void Layout(const IO& io, T& stamina) {
    io(NAMED(stamina.left, stamina.most, stamina.load, stamina.jumps, stamina.jump_clock, stamina.jump_height));
  }

 private:
  friend class c_GM_player;  // whose operations spend it
  float left = 0, most = 0;
  float load = 0;                         // what the weapons weigh
  float jumps = 0;                        // that cost nothing
  float jump_clock = 0, jump_height = 0;  // since and where the feet left the ground
};
