// What counts for or against somebody on the running map, however often he gets a new player or joins anew.
#pragma once

#include "game/net/core/player_hash.h"

struct s_GNT_Deeds {
  s_GNT_PlayerHash identity;
  u32 client = 0;         // in place of an identity: this machine's own player has none
  float team_damage = 0;  // counts up with each hit on a friend; too much is punished
  u32 airstrike = 0;      // the player with whom he has called his last one
  u32 logins = 0;         // to the online statistics
};
