// What level scripts have a character do for others: look at places, offer a menu.
#pragma once

#include "base/types.h"

class c_GM_player;
struct s_SC_P_Interaction;
struct s_SC_P_PC_MainTask;

struct s_GM_pl_pcmaintask {  // places that the local player checks by looking at them
  c_GM_player* owner = nullptr;
  float time = 0;
  float rate = 0;  // 0 = off
  float radius = 0;
  float cosine = 0;  // of half the view angle

  void SetMainTask(const s_SC_P_PC_MainTask* record);
  void DoTick_PcMainTask(float dt);
};

struct s_GM_pl_interaction {  // menu that the character's script offers to others
  float range = 0;
  u32 count = 0;
  u32 text[8] = {};

  void SetInteraction(const s_SC_P_Interaction* record);  // null: none
};
