// What an animation or a script keeps a character from doing, and for how long.
#pragma once

#include "base/types.h"
#include "engine/files/field_names.h"

// Bits that can be combined: 5 keeps a character from moving and from using weapons, but not from
// looking around.
enum e_GM_pl_busy : u32 { PL_BUSY_MOVE = 1, PL_BUSY_LOOK = 2, PL_BUSY_WEAPONS = 4, PL_BUSY_ALL = 7 };

class c_GM_pl_busy {
 public:
  // Replaces what was running, even if that would have lasted longer.
  void Start(u32 kinds, float seconds) {
    kind = kinds;
    time = seconds;
  }
  void End() { time = 0; }
  // Both times run on below zero, which counts as over.
  void Tick(float dt) {
    time -= dt;
    move_lock -= dt;
  }
  bool IsBusy() const { return time > 0; }
  bool Blocks(e_GM_pl_busy what) const { return time > 0 && kind & what; }
  bool IsMoveLocked() const { return move_lock > 0; }

  template <class IO, class T>
  static void Layout(const IO& io, T& busy) {
    io(NAMED(busy.time, busy.kind));
  }
  template <class IO, class T>
  static void LayoutMoveLock(const IO& io, T& busy) {
    io(NAMED(busy.move_lock));
  }

 private:
  u32 kind = 0;
  float time = 0;
  // Runs apart from `kind` and `time`: neither Start nor End touches it.
  float move_lock = 0;
};
