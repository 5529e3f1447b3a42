// What a computer-controlled character has noticed and wants to look at.
#pragma once

#include "game/ai/combat/cover.h"
#include "game/ai/table.h"

enum e_GM_pl_ai_placekind : u32 { AI_PLACE_NEW = 1, AI_PLACE_LOOK = 2, AI_PLACE_CHECK = 3 };
enum e_GM_pl_ai_placeflag : u32 {
  AI_PLACE_AT_ONCE = 1,   // for as long as it stays in sight
  AI_PLACE_POSE = 2,      // carries a posture
  AI_PLACE_STANDING = 4,  // not while it walks
};

struct s_GM_pl_ai_watchplace {
  u32 kind = AI_PLACE_NEW;
  u32 flags = 0;
  c_GM_player* player = nullptr;
  c_Vector3 point;
  float delay = 0;
  float look_time = 0;
  float check_delay = 0;  // how long the suspect must have been quiet
  s_GM_pl_ai_firepose pose;
  float recheck_timer = 0;
  u32 blocked_count = 0;
};

struct s_GM_pl_ai_watchplaces {
  c_GM_pl_ai* owner = nullptr;
  t_GM_AiTable<s_GM_pl_ai_watchplace, 3> places;
  float rate = 1;  // how fast looks at them are used up

  bool Add(c_GM_player* player, const c_Vector3& point, float delay, float look_time, u32 flags);
  void RemovePlayer(const c_GM_player* player);
  int FindLooking() const;  // its index, or -1
  void DoTick(float dt);

 private:
  // Each answers whether the place stays.
  bool Step(s_GM_pl_ai_watchplace* place, float dt);
  bool Look(s_GM_pl_ai_watchplace* place, float dt);
  bool Check(s_GM_pl_ai_watchplace* place);
  void Begin(s_GM_pl_ai_watchplace* place);
};
