// Words that say what a character is and how it is, for those who need no more of it.
#pragma once

#include "base/types.h"

// Who steers it; the remote ones are steered on another machine. Scripts and saved games have these numbers.
enum class e_GM_pl_control : u32 { none = 0, local_human = 1, local_ai = 2, remote_human = 3, remote_ai = 4 };
enum class e_GM_pl_phase : u32 { alive = 1, coma = 2, dead = 3 };
enum e_GM_pl_stance : u32 { PL_STAND = 0, PL_CROUCH = 1, PL_PRONE = 2 };
enum e_GM_pl_movemode : u32 {  // as other machines hear of it
  PL_MODE_FOOT = 0,
  PL_MODE_BARRIER = 1,
  PL_MODE_GUN = 2,
  PL_MODE_SEAT = 3,
  PL_MODE_LADDER = 4,
  PL_MODE_PRONE = 5,
  PL_MODE_SPECIAL = 6,
};

constexpr bool GM_IsHuman(e_GM_pl_control c) {
  return c == e_GM_pl_control::local_human || c == e_GM_pl_control::remote_human;
}
constexpr bool GM_IsLocal(e_GM_pl_control c) {
  return c == e_GM_pl_control::local_human || c == e_GM_pl_control::local_ai;
}

enum e_GM_pl_part : u32 { PL_PART_BODY, PL_PART_HEAD, PL_PART_ARM, PL_PART_ARM2, PL_PART_LEG, PL_PART_LEG2, PL_PARTS };

enum e_GM_pl_damage : u32 {
  PL_DAMAGE_FORCED = 0,  // scripts, ends of comas, destroyed vehicles, system messages
  PL_DAMAGE_WEAPON = 1,  // also explosions and struck by objects
  PL_DAMAGE_IMPACT = 2,  // falls, collisions, drowning
};
