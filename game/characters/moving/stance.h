// Standing, crouching or lying, and the way from one to the other.
#pragma once

#include "base/types.h"
#include "game/characters/player_kinds.h"

struct s_GM_pl_stance {
  u32 now = PL_STAND;
  u32 wanted = PL_STAND;       // by the toggle keys
  u32 change = 0;              // from | to << 16; 0 = none
  float time = 0, length = 0;  // of the change
  float prone_blend = 0;
  float lacks_room = 0;  // seconds that he has wanted to lie and could not

  static float _PhaseChangeGetTime(u32 change);  // seconds
  float _Get_CurPhaseFloat() const;              // 0 stands, 1 crouches, 2 lies, and what is between
};
