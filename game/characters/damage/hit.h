// What hurts a character.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_GM_player;

enum e_GM_pl_part : u32 { PL_PART_BODY, PL_PART_HEAD, PL_PART_ARM, PL_PART_ARM2, PL_PART_LEG, PL_PART_LEG2, PL_PARTS };

enum e_GM_pl_damage : u32 {
  PL_DAMAGE_FORCED = 0,  // scripts, ends of comas, destroyed vehicles, system messages
  PL_DAMAGE_WEAPON = 1,  // also explosions and struck by objects
  PL_DAMAGE_IMPACT = 2,  // falls, collisions, drowning
};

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
