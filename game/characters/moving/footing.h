// The ground below a standing or crouching character, and the water around it.
#pragma once

#include "base/math.h"
#include "base/types.h"
#include "engine/physics/carrier.h"

struct s_GM_pl_footing {
  float airTime = 0;
  float landingTime = 0;
  float wadingTime = 0;
  c_Vector3 checkedPos;
  s_COL_Carrier carrier;
};

struct s_GM_pl_water {
  float depth = 0;
  float swimTime = 0;  // above 0: in water, or was a moment ago
  float testTime = 0;
  float blend = 0;
  float breath = 0;  // held; above 1 it chokes
  float chokeTime = 0;
  u32 under = 0;

  float AirLeft() const { return breath < 2 ? 1 - breath / 2 : 0; }  // 0: it drowns
};
