// The ground below a standing or crouching character, and the water around it.
#pragma once

#include "base/math.h"
#include "base/types.h"
#include "engine/physics/carrier.h"

struct s_GM_pl_footing {
  float air_time = 0;
  float landing_time = 0;
  float wading_time = 0;
  c_Vector3 checked_pos{1e9f, 1e9f, 1e9f};  // AI; at first nowhere
  s_COL_Carrier carrier;
};

struct s_GM_pl_water {
  float depth = 0;
  float swim_time = 0;  // above 0: in water, or was a moment ago
  float test_time = 0;
  float blend = 0;
};

struct s_GM_pl_breath {
  float held = 0;  // above 1 it chokes
  float choke_time = 0;
  bool under = false;  // water

  float AirLeft() const { return held < 2 ? 1 - held / 2 : 0; }  // 0: it drowns
};
