#include "game/net/core/dispatch.h"

#include "game/core/running_game.h"
#include "game/net/core/network_game.h"
#include "game/players/who_plays.h"
#include "game/weapons/weapon_system.h"

// A server knows a new player a moment before its own client does, and forgets one that leaves earlier.
bool GNT_CheckPlayer(u32 id) {
  if (!id || (GNT_game.IsServer() && GNT_main.server->FindSrvPlayer(id))) return true;
  return GNT_Named(GNT_players->FindPlayer(id));
}

bool GNT_CheckWeapon(u32 type) { return !type || GNT_Named(GM_weapons.GetTweap(type)); }

bool GNT_CheckEquipment(u32 slot_weapons) {
  for (; slot_weapons; slot_weapons >>= 8)
    if (!GNT_CheckWeapon(slot_weapons & 255)) return false;
  return true;
}
