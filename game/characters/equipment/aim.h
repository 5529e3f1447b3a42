// How far a character has raised its weapon and leans out with it, and how steady it holds it.
#pragma once

#include "base/types.h"
#include "game/characters/view/view_effects.h"

struct s_GM_RecoilForce;

struct s_GM_pl_aim {
  float weight = 0;   // 1 = through the sights
  float posture = 0;  // the same, but a blocked weapon doesn't lower it
  float lean = 0;     // of the lean keys, moves the eye
  bool toggle = false;
};

struct s_GM_pl_recoil {
  float spread = 0;
  float shot_kick = 0;
  s_GM_pl_upforce climb;

  float GetSpread() const;
  void StartWeaponKick(const s_GM_RecoilForce* kick);
};
