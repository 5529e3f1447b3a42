// The local player hears his heart while he is in pain.
#pragma once

#include "base/types.h"
#include "game/core/spans.h"

struct s_GM_heartbeat {
  float pain = 0;   // 0 to 50
  float phase = 0;  // 0 to 1 of a beat

  void AddPain(float amount);
  void DoTick(float dt);
  void Save() const;
  void Load(const u8* data, u32* position);
};
extern GM_OfLevel<s_GM_heartbeat> GM_Heartbeat;
