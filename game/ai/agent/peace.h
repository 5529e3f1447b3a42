// How long a character has been left in peace, and what it does meanwhile: it stands up, looks about, talks.
#pragma once

#include "base/types.h"
#include "game/ai/agent/timers.h"

class c_GM_pl_ai;

struct s_GM_pl_ai_peace {
  c_GM_pl_ai* owner = nullptr;
  float glance_timer = 0;
  float chat_timer = AI_NOT_STARTED;
  float peace_time = 0;  // seconds since the last alarm
  u32 was_moving = 0;
  float stand_up_timer = 0;
  float search_timer = 0;  // to the next look for bodies

  void DoTick(float dt);
  void LookForBodies(float dt, float factor);  // within that part of the usual range

 private:
  float IdleGlance();  // seconds to the next one
};
