// What counts for or against somebody on the running map, however often he gets a new player or joins anew.
#pragma once

#include <string>

#include "game/net/core/player_hash.h"
#include "game/players/score.h"

struct s_GNT_Deeds {
  s_GNT_PlayerHash identity;
  u32 client = 0;         // in place of an identity: this machine's own player has none
  float team_damage = 0;  // counts up with each hit on a friend; too much is punished
  u32 airstrike = 0;      // the player with whom he has called his last one
  u32 logins = 0;         // to the online statistics
  s_GNT_Score score;      // of the player who left
  bool has_died = false;  // he, or has left a fight: the next one enters when the dead do

  // Whether he is there, and what the others have read of that.
  struct {
    std::string name;
    u32 address = 0;
    bool here = false, told = false;
    float pause = 0;  // seconds until they read the next line about him
  } presence;
};
