// The game that runs on this machine: alone or with others, as their server or as a client, and what holds in it.
// The network game sets it.
#pragma once

#include "base/math.h"
#include "base/types.h"

enum e_GNT_Role : u32 { GNT_ROLE_SERVER = 1, GNT_ROLE_CLIENT = 2 };
enum e_GNT_Kind : u32 { GNT_KIND_NONE = 0, GNT_KIND_SINGLE = 1, GNT_KIND_MULTI = 2 };

struct s_GNT_Game {
  bool IsRunning() const { return kind != GNT_KIND_NONE; }
  bool IsMultiplayer() const { return kind == GNT_KIND_MULTI; }
  bool IsServer() const { return roles & GNT_ROLE_SERVER; }  // in single player too
  bool IsMpServer() const { return IsMultiplayer() && IsServer(); }
  bool IsMpClient() const { return IsMultiplayer() && !IsServer(); }  // without a server of its own
  void SetWeaponsPickup(u32 limited, u32 value) {
    weapons_pickup[0] = limited;
    weapons_pickup[1] = value;
  }

  e_GNT_Kind kind = GNT_KIND_NONE;
  u32 roles = 0;  // e_GNT_Role
  u32 dedicated = 0;
  u32 client_id = 0;           // of this machine, from the server; 0 until the join succeeded
  u32 frames = 0;              // of this game; the frame loop counts
  float time = 0;              // seconds of this game
  u32 weapons_pickup[2] = {};  // [0]: what characters carry slows them down
  struct {
    bool coma = false;      // characters of this game can be brought back
    bool team_game = true;  // members of a side are friends
  } mp_props;
  float north = 0;                                             // of the map, as an angle
  c_Vector3 spectator_position, spectator_direction{0, 1, 0};  // where they begin
};
extern s_GNT_Game GNT_game;

// Answered by the network game.
bool GNT_IsReplaying();                 // a recorded game plays back
bool GNT_HasMutator(const char* name);  // that the server has switched on
