// The ground below a standing or crouching character, and the water around it.
#pragma once

#include "base/math.h"
#include "base/types.h"
#include "engine/physics/carrier.h"

struct s_GM_pl_footing {
  float airTime = 0;
  float landingTime = 0;
  float wadingTime = 0;
  c_Vector3 checkedPos{1e9f, 1e9f, 1e9f};  // AI; at first nowhere
  s_COL_Carrier carrier;
};

struct s_GM_pl_water {
  float depth = 0;
  float swimTime = 0;  // above 0: in water, or was a moment ago
  float testTime = 0;
  float blend = 0;
};

struct s_GM_pl_breath {
  float held = 0;  // above 1 it chokes
  float chokeTime = 0;
  u32 under = 0;  // water

  float AirLeft() const { return held < 2 ? 1 - held / 2 : 0; }  // 0: it drowns
};
