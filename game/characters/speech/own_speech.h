// What a character says by itself, and how long it still talks.
#pragma once

#include <string>

#include "base/types.h"

class c_GM_player;

constexpr u32 PL_NO_VOICE = 255;

struct s_GM_pl_genspeech {
  std::string voice_name;
  u32 voice = PL_NO_VOICE;  // number of the voice set
  u32 mask = 0;             // classes of lines that it does not say
  float busy_time = 0;      // the character talks until then
  u32 remark_group = 0;     // after a kill
  float remark_time = 0;
  float follow_time = 0;
  u32 delayed_group = 0;  // said when the delay is over
  float delay = 0;
  float idle_time = 0;  // since the local player did anything

  void Tick(c_GM_player* player, float dt);
  void TickDelayedSpeech(c_GM_player* player, float dt);
};
