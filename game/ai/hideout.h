// A place behind cover that one character can hold.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_GM_player;

class c_GM_Hideout {
 public:
  c_GM_player* occupant = nullptr;

  void GetRndPos(c_Vector3* out) const;  // anywhere on it
  void Leave(const c_GM_player* character);         // free again, unless somebody else holds it by now
  c_GM_Hideout* TryOccupy(c_GM_player* character);  // null: it is taken
};
c_GM_Hideout* GM_AI_FindNearestHideout(const c_Vector3& point, float distance);  // null: none so near
c_GM_Hideout* GM_AI_FindHideout(u32 kind, const c_Vector3& centre);  // as a saved game names it

struct s_GM_pl_ai_cornerref {  // a place at a corner, from which one can peek
  c_GM_Hideout* hideout = nullptr;
  u32 end = 0;
  float param = 0;  // along that end, 0 to 1

  void GetPlacement(c_Matrix* out) const;  // of a body that stands there
};
