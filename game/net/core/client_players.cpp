// The client's players: finding, listing, making, removing.
#include <algorithm>
#include <cstring>

#include "engine/console/console.h"
#include "engine/scene/node.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/core/game_flow.h"
#include "game/core/running_game.h"
#include "game/core/view_modes.h"
#include "game/level/level.h"
#include "game/level/script_camera.h"
#include "game/net/core/network_game.h"
#include "game/weapons/weapon_system.h"

void c_GNT_clnmain::ResetPlayerScores(u32 groups) {
  for (c_GNT_player* p : players) p->score.Reset(groups);
}

// ---- making and removing ----

// The two weapons that the player chose for his next mission take the places of those of his equipment.
void c_GNT_clnmain::AddWeaponChoices(s_GNT_PlayerInfo* info) {
  // 255 leaves a slot as the equipment has it, while 0 empties it. A choice of 0 and 12 removes
  // the weapons of slot 1 and puts 12 in place of those of slot 2.
  constexpr u32 AS_GIVEN = 255, MOST = 30;
  u32 choice[2];
  if (!GM_flow->TakeWeaponChoice(&choice[0], &choice[1])) return;
  for (u32 i = 0; i < 2; i++) {
    if (choice[i] == AS_GIVEN) continue;
    // Choice 0 belongs to slot 1 and choice 1 to slot 2. Weapons without a known type stay.
    std::erase_if(info->weapons, [&](u32 weapon) {
      const c_tweap* const type = GM_weapons.GetTweap(weapon);
      return type && type->slot == i + 1;
    });
  }
  // Added only after both slots are cleared, or clearing the second could take away what was just
  // put in for the first. A weapon that he already has isn't added twice.
  for (const u32 weapon : choice)
    if (weapon && weapon != AS_GIVEN && info->weapons.size() < MOST &&
        std::find(info->weapons.begin(), info->weapons.end(), weapon) == info->weapons.end())
      info->weapons.push_back(weapon);
  if (choice[1] && choice[1] != AS_GIVEN) info->preferred_weapon = choice[1];
}

c_GNT_player* c_GNT_clnmain::CreatePlayer(const s_GNT_PlayerInfo* info, u32 id) {
  constexpr u32 MOST_IDS = 4095;
  c_GNT_player* const player = new c_GNT_player;
  if (!info) {
    CNS_AddTxt("c_GNT_clnmain::CreatePlayer err2");
    players.insert(players.begin(), player);
    return player;
  }
  // A copy, because the weapon choices change it and the caller's info is const.
  s_GNT_PlayerInfo own = *info;
  const bool local_human = own.control == e_GM_pl_control::local_human;
  if (local_human && GNT_game.kind == GNT_KIND_SINGLE) AddWeaponChoices(&own);
  if (!player->Init(own)) {
    CNS_AddTxt("c_GNT_clnmain::CreatePlayer err1");
    delete player;
    return nullptr;
  }
  player->id = id;
  if (!id) {
    player->local_id = next_local_id;
    // Runs from 1 to 4095 and then starts at 1 again, so 0 stays free for "not made here".
    next_local_id = next_local_id < MOST_IDS ? next_local_id + 1 : 1;
    s_GNT_BitStream stream = GNT_BeginMessage(CLN_CREATEPLAYER);
    player->WriteInfo(&stream);
    Send(stream);
  }
  if (local_human) {
    // The old one goes before local_player is set: RemovePlayer clears that pointer only if it
    // still names the player being removed.
    if (local_player) {
      CNS_AddTxt("LocalPC player recreated");
      RemovePlayer(local_player, false);
    }
    local_player = player;
  }
  players.insert(players.begin(), player);
  return player;
}

c_GNT_player* c_GNT_clnmain::CreateLocalPlayer() {
  s_GNT_PlayerInfo info;
  info.control = e_GM_pl_control::local_human;
  // The rules for this player are fixed as flags when he is made; his side stays open until he
  // asks for one.
  if (GNT_game.mp_props.coma) info.flags |= GNT_INFO_COMA;
  if (GNT_game.weapons_pickup[0]) info.flags |= GNT_INFO_WEIGHT;
  info.side = GNT_SIDE_NONE;
  profile.Fill();
  info.name = profile.name;
  for (u32 side = 0; side < 2; side++) info.appearance[side] = profile.appearance[side];
  return CreatePlayer(&info, 0);
}

void c_GNT_clnmain::RemovePlayer(c_GNT_player* player, bool silent) {
  if (!silent && player->id && player->local_id) Send(CLN_RELEASEPLAYER, s_MSG_Player{static_cast<u16>(player->id)});
  if (local_player == player) local_player = nullptr;
  // Out of the list before Delete, so that nobody finds him there meanwhile. Release and
  // ClearForNextMap count on the list getting shorter with each call.
  std::erase(players, player);
  player->Delete();
}

// ---- each frame ----

void c_GNT_clnmain::TickPlayers(float dt, u32 flags) {
  ticked = players;  // scripts make and remove players meanwhile
  // The copied pointer is only compared until the list confirms it, so a player removed by an
  // earlier tick isn't touched. One made meanwhile has his first tick in the next call.
  for (c_GNT_player* p : ticked)
    if (std::find(players.begin(), players.end(), p) != players.end()) p->DoTick(dt, flags);
}

void c_GNT_clnmain::UpdatePlayerVisibility(bool forced) {
  // Taken once ahead of the loop, so that all characters are judged by the same value.
  const bool jumped = GAM_TakeViewChangedFlag();
  const bool own_body_seen = jumped || GAM_options.GetViewMode() != GAM_VIEW_FIRST_PERSON;
  for (const c_GNT_player* p : players) {
    if (!p->IsInPlay() || !p->character) continue;
    const bool own = p->character->IsLocalHuman() || p->character->IsLocalPlayer();  // or a spectator has his eyes
    // In first person without a jump of the view, the own character gets false and the others
    // true. With forced, all get false.
    p->character->Render(!forced && (!own || own_body_seen), false);
  }
}

void c_GNT_clnmain::RenderPlayerEffects() {
  for (const c_GNT_player* p : players)
    if (p->IsInPlay() && p->character) p->character->RenderShadow();
}
