/*
 * Walks from an id to a player, on to his character, and from there to AI or weapon. Each step
 * passes null on, so the calls nest without checks between them.
 */
#include "game/players/objects.h"

#include "game/characters/player.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"

c_GNT_player* GM_PlayerById(u32 id) { return GNT_players->FindPlayer(id); }
c_GNT_player* GM_LocalPlayer() { return GNT_players->GetLocalNetPlayer(); }
c_GM_player* GM_CharacterOf(const c_GNT_player* player) { return player ? player->character : nullptr; }

// Derespawn keeps the character for the next life, so having one does not prove that the player is
// in play.
c_GM_player* GM_CharacterInPlay(const c_GNT_player* player) {
  return player && player->IsInPlay() ? player->character : nullptr;
}

c_GM_player* GM_CharacterById(u32 id) { return GM_CharacterOf(GM_PlayerById(id)); }
c_GM_player* GM_LocalCharacter() { return GM_CharacterOf(GM_LocalPlayer()); }

c_GM_pl_ai* GM_AiOf(const c_GNT_player* player) {
  const c_GM_player* character = GM_CharacterOf(player);
  return character ? character->ai.get() : nullptr;
}

c_weap* GM_WeaponInHandOf(const c_GNT_player* player) {
  const c_GM_player* character = GM_CharacterOf(player);
  return character ? character->GetCurWeapon() : nullptr;
}
