// Where the level's sectors know a character to be: for drawing and for its sounds.
#pragma once

#include "base/math.h"

class c_SNDEXT_SectorPtr;
struct c_SPO_Walker;

struct s_GM_pl_walkers {
  c_SPO_Walker* seen = nullptr;
  float seen_time = 0;  // since its last jump
  c_Vector3 seen_pos;   // where it goes back to after a test
  c_SNDEXT_SectorPtr* heard = nullptr;
  c_Vector3 heard_pos;
  float visibility = 0;  // on screen, 0 to 1
};
