// A place behind cover that one character can hold.
#pragma once

#include "base/math.h"

class c_GM_player;

class c_GM_Hideout {
 public:
  c_GM_player* occupant = nullptr;

  void Leave(const c_GM_player* character);  // free again, unless somebody else holds it by now
  void GetRndPos(c_Vector3* out) const;      // anywhere on it
};
