// Finds what belongs to a player. Scripts and messages name players that may have no character, and characters without
// AI, weapon or face: each of these answers null when a link is missing.
#pragma once

#include "base/types.h"

class c_GM_pl_ai;
class c_GM_player;
class c_GNT_player;
class c_weap;

c_GNT_player* GM_PlayerById(u32 id);
c_GNT_player* GM_LocalPlayer();
c_GM_player* GM_CharacterOf(const c_GNT_player* player);
c_GM_player* GM_CharacterInPlay(const c_GNT_player* player);  // also null while the player waits for a respawn
c_GM_player* GM_CharacterById(u32 id);
c_GM_player* GM_LocalCharacter();
c_GM_pl_ai* GM_AiOf(const c_GNT_player* player);
c_weap* GM_WeaponInHandOf(const c_GNT_player* player);
