// How much life a character has left, and what its body makes of a hit.
#pragma once

#include <algorithm>
#include <cfloat>

#include "base/numbers.h"
#include "base/types.h"
#include "engine/files/field_names.h"
#include "game/characters/player_kinds.h"

class c_GM_pl_health {
 public:
  float Now() const { return now; }    // not above 0: in coma or dead
  float Full() const { return full; }  // of an unhurt character
  float Share() const { return Ratio(now, full, 0); }
  float KeptShare() const { return Ratio(kept, full, 0); }
  float Healable() const { return full - kept; }
  float GetPartFactor(u32 part) const { return part_factors[part]; }  // for hits on that e_GM_pl_part
  float GetTakenFactor() const { return taken_factor; }               // for all hits on it
  float GetDealtFactor() const { return dealt_factor; }               // for its hits on others

  void Set(float value) { now = value; }
  void Lose(float damage) { now -= damage; }
  void SetFull(float value) { full = value; }
  void SetPartFactor(u32 part, float factor) { part_factors[part] = factor; }
  void SetTakenFactor(float factor) { taken_factor = factor; }
  void Keep(float damage) { kept += damage; }  // no healing takes it back
  // The loss that damage at a part means; its wounds are added up.
  float Wound(u32 part, float damage) {
    wounds[part] += damage;
    return damage * part_factors[part];
  }
  void CloseWounds() { std::fill_n(wounds, u32{PL_PARTS}, 0.0f); }
  void Heal() { now = full - kept; }
  void Restore() {
    now = full;
    kept = 0;
    CloseWounds();
  }

  // What a script wants counts from the next tick on.
  void Request(float value) { requested = value; }
  void DropRequest() { requested = NO_REQUEST; }
  bool TakeRequest() {
    if (requested == NO_REQUEST) return false;
    now = requested;
    DropRequest();
    return true;
  }

  // Reads or writes its parts of a saved character; it writes when `health` is const.
  template <class IO, class T>
  static void LayoutFactors(const IO& io, T& health) {
    io(NAMED(health.dealt_factor, health.taken_factor));
  }
  template <class IO, class T>
  static void Layout(const IO& io, T& health) {
    io(NAMED(health.full, health.part_factors, health.now, health.kept, health.wounds));
  }
  template <class IO, class T>
  static void LayoutRequest(const IO& io, T& health) {
    io(NAMED(health.requested));
  }

 private:
  static constexpr float NO_REQUEST = FLT_MAX;

  float now = 0, full = 0;
  float kept = 0;
  float dealt_factor = 1, taken_factor = 1;
  float part_factors[PL_PARTS] = {};
  float wounds[PL_PARTS] = {};
  float requested = NO_REQUEST;
};
