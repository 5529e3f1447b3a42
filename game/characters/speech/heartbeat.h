// The local player hears his heart while he is in pain.
#pragma once

#include "game/core/spans.h"

struct s_SAV_Reader;
struct s_SAV_Writer;

struct s_GM_heartbeat {
  float pain = 0;   // 0 to 50
  float phase = 0;  // 0 to 1 of a beat

  void AddPain(float amount);
  void DoTick(float dt);
  void Save(const s_SAV_Writer& out) const;
  void Load(const s_SAV_Reader& in);
};
extern GM_OfLevel<s_GM_heartbeat, GM_SavedIn<SAV_HEARTBEAT>> GM_Heartbeat;
