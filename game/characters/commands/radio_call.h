// A call for support by radio.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_GM_player;

enum e_GM_pl_radiostate : u32 { RADIO_IDLE, RADIO_MENU, RADIO_SPEAKING, RADIO_WAITING };

constexpr u32 RADIO_VOICE_END = 2092;  // sound when a voice is cut off

struct s_GM_pl_radiocall {
  c_GM_player* owner = nullptr;
  u32 state = RADIO_IDLE;
  float timer = 0;
  u32 voice = 0;  // next line of the chosen entry
  u32 entry = 0;
  u32 icon_mode = 0;  // 1 aiming, 2 chosen
  c_Vector3 target;
  bool target_valid = false;
  float icon_time = 0;
  bool voice_playing = false;
  u32 menu_key = 0;  // the aim key was let go since the menu opened

  void FindTarget();
  void RenderMark() const;
};
