// Strength for running and jumping, and what carrying weapons takes of it.
#pragma once

#include "base/types.h"

struct s_GM_pl_stamina {
  float left = 0, most = 0;
  float load = 0;  // what the weapons weigh
  float jumps = 0;
  float jumpClock = 0, jumpHeight = 0;  // since and where the feet left the ground
};
