// Where a player enters the game.
#pragma once

#include "base/math.h"
#include "base/types.h"

constexpr u32 RESPAWN_CROUCHED = 1;
constexpr c_Vector3 GNT_FAR_AWAY(10000, 10000, -10000);  // until somebody who appears in a vehicle sits in it

struct s_GM_MP_RespPoint {
  c_Vector3 position;
  float yaw = 0;  // radians
  u32 flags = 0;  // RESPAWN_CROUCHED
};

template <class IO>
void Layout(IO& io, s_GM_MP_RespPoint& p) {
  io.Value(p.position);
  io.Value(p.yaw);
  io.Value(p.flags);
}
