// How a body shows that it moves: legs, turns on the spot, leaning into a run.
#pragma once

#include "base/math.h"
#include "base/types.h"

enum e_GM_pl_key : u32 { PL_KEY_FORWARD = 1, PL_KEY_BACK = 2, PL_KEY_LEFT = 4, PL_KEY_RIGHT = 8 };

struct s_GM_pl_input;
// Where the movement keys lead: x to the right, y forward, 1 each. `keys` becomes which of them are held.
c_Vector3 GM_PL_ReadWay(const s_GM_pl_input& input, u32* keys);

struct s_GM_pl_gait {
  u32 keys = 0;  // e_GM_pl_key
  float moving = 0, sprinting = 0;
  float body_yaw = 0, leg_yaw = 0;
  float lean = 0;  // follows diagonal walking and bends the spine
  struct {
    u32 direction = 0;  // 0 none, 1 right, 2 left
    float phase = 0;    // 0 to 1
    float hold = 0;
  } turn;               // on the spot
  u32 remote_keys = 0;  // of received moves
  float remote_keys_time = 0;
  float way_blend = 0;  // on a way object

  static u32 GetDirectionCode(const c_Vector3& dir, float heading, bool strict);  // e_GM_pl_key bits
};

struct s_GM_pl_netstate {  // what the hands of others and of this machine show
  bool aiming = false, moving = false, sprinting = false, prone = false;
  u32 direction = 0;  // 0 forward, 1 back, 2 left, 3 right
};
