// A soldier with a rifle who outlasts any measurement.
#pragma once

#include "game/players/player_info.h"
#include "game/script/functions/players.h"

// Puts one computer-steered soldier at a place by filling a zeroed record for SC_P_Create. The
// record points to the rifle, rounds and start, which are locals here, so those pointers are good
// only until this function returns.
inline void BEN_AddSoldier(u32 side, u32 group, const c_Vector3& at, float turn) {
  constexpr u32 RIFLE = 22;
  const s_SC_P_AmmoRedefine rounds{2, 5000};
  const s_SC_P_RespawnPos start{at, turn};
  s_SC_P_Create who{};
  who.kind = static_cast<u32>(e_GM_pl_control::local_ai);
  who.flags = GNT_INFO_OBSTACLE;
  who.side = side;
  who.group = group;
  who.member = GNT_MEMBER_ANY;
  who.definition = "default_AIUS";
  who.start = &start;
  who.weapon_count = 1;
  who.weapons = &RIFLE;
  who.selected_weapon = RIFLE;
  who.ammo_count = 1;
  who.ammo = &rounds;
  who.health = 1e6f;
  SC_P_Create(&who);
}
