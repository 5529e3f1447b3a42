// Where a character looks, and what disturbs its view.
#pragma once

#include "game/characters/view/view_effects.h"

struct s_GM_pl_view {
  float pitch = 0;  // positive looks down
  float yaw = 0;
  float turn_sway = 0;
  s_GM_pl_viewshake shake;
  s_GM_pl_viewpunch pain_kick;
  s_GM_pl_screenflash flash;
};

struct s_GM_pl_stun {  // after pain: looking and walking are slow
  float time = 0, length = 0;
  float speed_factor = 1, slowest = 1;
};
