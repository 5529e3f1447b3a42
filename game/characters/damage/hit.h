// What hurts a character.
#pragma once

#include "base/math.h"
#include "base/types.h"
#include "game/characters/player_kinds.h"

class c_GM_player;

struct s_GM_pl_hit {
  c_GM_player* attacker = nullptr;
  c_Vector3 dir;         // unit, from the source towards the body
  u32 part = 0;          // e_GM_pl_part
  u32 zone = 0;          // reaction: 0 front or back by direction, 2 to 5 others
  u32 weapon = 0;        // weapon or missile id
  bool use_alt = false;  // alt_damage counts in place of damage
  float damage = 0;      // before all factors
  float alt_damage = 0;
  float force = 0;       // above 300 a coma ends in death, above 500 the body is thrown
  bool excused = false;  // makes no team kill
  bool silent = false;   // no pain speech; collected and reported once a frame
};

// Silent hits of one frame.
struct s_GM_pl_pendinghit {
  float health = 0;  // after the hits
  float damage = 0;  // sum; 0 = nothing is pending
  bool was_alive = false;
  bool phase_changed = false;
  i32 score = 0;
  s_GM_pl_hit hit;  // the last one
};

struct s_GM_pl_hits {
  s_GM_pl_hit blows;  // by objects, collected until the next tick
  s_GM_pl_hit touch;  // of the contact that is being reported
  s_GM_pl_pendinghit pending;

  void MergeHeavyPush(c_GM_player* responsible);  // the touch becomes a blow
};
