// How a character is made and how it comes to life.
#pragma once

#include "base/math.h"
#include "base/types.h"
#include "engine/physics/character_move.h"
#include "game/characters/player_kinds.h"

class c_GNT_player;
struct s_GNT_SrvClient;

struct s_GM_pl_init {
  c_GNT_player* player = nullptr;
  s_GNT_SrvClient* client = nullptr;  // on a multiplayer server: who owns the player
  e_GM_pl_control control{};
  const char* path = nullptr;  // definition, "ini\players\NAME.ini"
};

enum : u32 { PL_PLACE_CROUCHED = 1 };
struct s_GM_pl_place {
  c_Vector3 pos;
  float heading = 0;
  u32 flags = 0;
};

// Returns the ground below a body that wide; the place itself when there is none, or when it touches something already.
c_Vector3 GM_PL_FindGround(const c_Vector3& at, float radius = COL_BODY_RADIUS);
c_Vector3 GM_PL_FindGroundToLieOn(const c_Vector3& at);  // also on a vehicle or a crate

struct s_GM_pl_spawn {
  s_GM_pl_place place;
  bool exact = false;    // keep the height: no drop to the ground
  bool keep = false;     // keep weapons, ammunition and what the AI knows
  bool no_body = false;  // only to look at: no physics body, obstacle or AI group
};
