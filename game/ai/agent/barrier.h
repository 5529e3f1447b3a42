// Watches the way ahead of a computer-controlled character for what must be climbed over or ducked under.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_GM_player;

struct s_GM_pl_ai_barrier {
  c_GM_player* owner = nullptr;
  u32 climb = 0;
  float duck_timer = 0, climb_timer = 0;
  c_Vector3 climb_dir;  // of the last crossing: it doesn't climb straight back
  u32 duck = 0;

  void DoTick(float dt);

 private:
  void LookForBarrier(const c_Vector3& to_target);
  bool MustDuck(c_Vector3 to_target) const;
};
