// Sides, classes and respawn groups that players ask for, and teams that the server keeps even.
#include <algorithm>

#include "engine/console/console.h"
#include "game/characters/player.h"
#include "game/core/play_rules.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/net/records/system.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/respawn_groups.h"
#include "game/net/rules/rules.h"
#include "game/players/classes.h"
#include "game/players/who_plays.h"

static u32 GetSlotWeapons(u32 class_index) {
  const s_GM_MP_Class* const c = GM_MP_classes.GetClass(class_index);
  return c ? c->GetSlotWeapons() : 0;
}

// Weapons that the class offers; an empty slot for each other.
static u32 KeepOffered(u32 equipment, u32 class_index) {
  const s_GM_MP_Class* const c = GM_MP_classes.GetClass(class_index);
  u32 good = 0;
  for (u32 shift = 0; c && shift < 32; shift += 8) {
    const u32 weapon = equipment >> shift & 255;
    if (GNT_CheckWeapon(weapon) && std::ranges::count(c->weapons, weapon)) good |= weapon << shift;
  }
  return good;
}

static bool MayTake(const s_GNT_SrvPlayer& player, u32 side, u32 class_index) {
  if (side == GNT_SIDE_NONE) return true;
  const s_GM_MP_Class* const c = GM_MP_classes.GetClass(class_index);
  return c && c->side == side && (!GM_rules.has_ranks || player.score.HasRankFor(class_index));
}

bool c_GNT_srvmain::IsSideOpen(u32 side, const s_GNT_SrvPlayer* player) {
  const s_GM_MP_Side* const wanted = GM_MP_classes.FindSide(side);
  return side == GNT_SIDE_NONE || (wanted && !wanted->locked && HasSideRoom(side, player));
}

bool c_GNT_srvmain::HasSideRoom(u32 side, const s_GNT_SrvPlayer* player) {
  if (side == GNT_SIDE_NONE) return true;
  const s_GM_MP_MapMode* const mode = GM_MP_running.GetMode();
  if (!GM_MP_classes.FindSide(side) || side > 1) return false;
  return !mode || CountSidePlayers(side, player) < mode->limit[side];
}

void c_GNT_srvmain::RefuseSide(s_GNT_SrvClient* client, const s_GNT_SrvPlayer& player) {
  const bool has_chosen = player.change.wanted;  // for his next life
  const u32 class_index = has_chosen ? player.change.class_index : player.info.class_index;
  const s_MSG_SideKept kept{static_cast<u8>(player.info.side), static_cast<u8>(class_index),
                            static_cast<u16>(player.id), has_chosen ? player.change.equipment : player.equipment};
  if (client->local)
    owner->client->Msg_SideChangeFailed(kept);
  else
    Send(s_GNT_To::Client(client->id), SRV_SIDECLASSCHANGEFAILED, kept);
}

// Who leaves a fight by himself, for another side, with a new player or for good, comes back like the dead. If he is
// wounded he dies of it, killed by whoever hit him last: else nobody could be killed who is quick.
void c_GNT_srvmain::LeaveFight(s_GNT_SrvPlayer* player) {
  constexpr float DAMAGE = 9999999;
  c_GM_player* const character = GNT_game.IsMpServer() && player->IsInPlay() ? FindCharacter(player->id) : nullptr;
  if (!character || character->GetPhase() == e_GM_pl_phase::dead) return;
  c_GM_player* const enemy =
      character->last_attacker && character->IsEnemy(character->last_attacker) ? character->last_attacker : character;
  player->has_left = character->health.Now() >= character->health.Full();
  player->has_died = true;
  if (!player->has_left) character->Kill(enemy, 0, DAMAGE);
}

// A client may bring a new player before the old one goes. On two sides he would hear what the enemy says.
bool c_GNT_srvmain::HasAnotherOnASide(const s_GNT_SrvClient& client, const s_GNT_SrvPlayer& player) const {
  return !client.local && std::ranges::any_of(client.players, [&](const auto& other) {
    return other.get() != &player && other->info.side != GNT_SIDE_NONE;
  });
}

void c_GNT_srvmain::Msg_SideClassChange(u32 sender, const s_MSG_SideClassRequest& m) {
  s_GNT_SrvClient* client = nullptr;
  s_GNT_SrvPlayer* const player = GNT_Named(FindSrvPlayer(m.player, &client));
  if (!player || (m.side != GNT_SIDE_NONE && !GNT_Named(GM_MP_classes.FindSide(m.side)))) return;
  // The client is told what it gets in place of something that does not exist.
  if (m.side != GNT_SIDE_NONE) GNT_Named(GM_MP_classes.GetClass(m.class_index));
  if (m.group) GNT_Named(GM_MP_resp_groups.Find(m.group));
  if (!MayTake(*player, m.side, m.class_index) || (m.side != GNT_SIDE_NONE && HasAnotherOnASide(*client, *player)))
    return RefuseSide(client, *player);
  const u32 equipment = KeepOffered(m.equipment, m.class_index);
  if (m.side != player->info.side) return ChangeSide(client, player, m, equipment, sender);
  player->change = {true, m.class_index, equipment};  // from the next respawn on
  KeepRespawnGroup(client, player, m.group);
}

void c_GNT_srvmain::ChangeSide(s_GNT_SrvClient* client, s_GNT_SrvPlayer* player, const s_MSG_SideClassRequest& m,
                               u32 equipment, u32 sender) {
  u32 side = m.side, class_index = m.class_index, group = m.group;
  const bool ordered = !sender;  // by an administrator: neither locks nor balance are for him
  if (!ordered && side != GNT_SIDE_NONE && Autobalance(&side, &class_index, &group, player)) {
    equipment = GetSlotWeapons(class_index);
    CNS_AddTxt("Autobalance: %s is swapped to %d->%d, on sidechange", player->info.name, 1 - side, side);
    if (side == player->info.side) return RefuseSide(client, *player);
  }
  if (!(ordered ? HasSideRoom(side, player) : IsSideOpen(side, player))) return RefuseSide(client, *player);
  const s_GM_MP_Class* const wanted = GM_MP_classes.GetClass(class_index);
  if (side != GNT_SIDE_NONE && CountClassPlayers(side, class_index, player) >= wanted->limit) {
    if (!FindClassWithRoom(side, &class_index, player)) return RefuseSide(client, *player);
    equipment = GetSlotWeapons(class_index);
  }
  GM_MP_main.mode_script._Call_PlReleased(player->id);
  if (sender == client->id && player->info.IsHuman()) LeaveFight(player);
  if (player->state == GNT_PL_IN_PLAY) player->Derespawn();
  const s_GM_MP_RespGroup* const wanted_group = GM_MP_resp_groups.Find(group);
  player->respawn_group =
      wanted_group && wanted_group->side == side ? group : GM_MP_resp_groups.GetDefaultForSide(side);
  const u32 request = player->has_left ? player->id : client->press_fire;
  if (request && !player->has_died) SetPressFire(client, 0);  // before the mode, which may ask him anew
  // The dead enter when the mode lets them, whatever side they have chosen meanwhile.
  player->SetSideClass(side, class_index, equipment, side != GNT_SIDE_NONE && !player->has_died);
  if (request && player->has_died) SetPressFire(client, request);
  KeepRespawnGroup(client, player, m.group);
}

// The client goes back to its side's default group with each change of side.
void c_GNT_srvmain::KeepRespawnGroup(const s_GNT_SrvClient* client, s_GNT_SrvPlayer* player, u32 group) {
  const s_GM_MP_RespGroup* const wanted = GM_MP_resp_groups.Find(group);
  const u32 by_default = GM_MP_resp_groups.GetDefaultForSide(player->info.side);
  const bool good = wanted && wanted->side == player->info.side;
  player->respawn_group = good ? group : by_default;
  if (good && group == by_default) return;
  Send(s_GNT_To::Client(client->id), SRV_RESPGROUP_CHANGE,
       s_MSG_RespGroup{static_cast<u16>(player->id), player->respawn_group});
}

void c_GNT_srvmain::Msg_RespGroupChange(u32 client, const s_MSG_RespGroup& m) {
  s_GNT_SrvPlayer* const player = GNT_Named(FindSrvPlayer(m.player));
  if (!player) return;
  const s_GM_MP_RespGroup* const group = GM_MP_resp_groups.Find(m.group);
  if (m.group && !group) GNT_DropMessage();  // 0: his side has none
  if (group && group->side == player->info.side)
    player->respawn_group = m.group;
  else
    Send(s_GNT_To::Client(client), SRV_RESPGROUP_CHANGE, s_MSG_RespGroup{m.player, player->respawn_group});
}

// ---- even teams ----

// The same class on the other side, or the first one with room.
static bool FindClassThere(u32 class_index, u32 side, const s_GNT_SrvPlayer* player, u32* out) {
  const u32 same = GM_MP_classes.FindCounterpart(class_index, side);
  const s_GM_MP_Class* const c = GM_MP_classes.GetClass(same);
  if (!c || GNT_main.server->CountClassPlayers(side, same, player) >= c->limit || !player->score.HasRankFor(same))
    return GNT_main.server->FindClassWithRoom(side, out, player);
  *out = same;
  return true;
}

// Soldiers of scripts, too: friends who fight them stay together.
static u32 CountFighters(u32 side, const s_GNT_SrvPlayer* without) {
  u32 count = 0;
  GNT_main.server->ForEachPlayer(
      [&](s_GNT_SrvClient*, const s_GNT_SrvPlayer* p) { count += p != without && p->info.side == side; });
  return count;
}

bool c_GNT_srvmain::Autobalance(u32* side, u32* class_index, u32* group, s_GNT_SrvPlayer* player) {
  const i32 most = OPT_GetInt("srv.autobalance");
  if (!player->info.IsHuman()) return false;  // soldiers of scripts stay where their script wants them
  if (!GNT_game.mp_props.team_game || !GM_MP_classes.HasTwoTeams() || most <= 0 || *side > 1) return false;
  const u32 other = 1 - *side;
  if (CountFighters(*side, player) < CountFighters(other, player) + static_cast<u32>(most)) return false;
  const bool is_his = other == player->info.side;
  if ((!is_his && !IsSideOpen(other, player)) || !FindClassThere(*class_index, other, player, class_index))
    return false;
  *side = other;
  if (is_his) return true;  // he stays as he is
  Send(s_GNT_To::All(), SRV_SYSTEM,
       s_MSG_SrvSystem{.kind = s_MSG_SrvSystem::SWAPPED, .player = player->id, .side = other});
  player->respawn_group = GM_MP_resp_groups.GetDefaultForSide(other);
  if (group) *group = player->respawn_group;
  return true;
}

// Who enters doesn't wait for it any more: moved afterwards, he would vanish.
void s_GNT_SrvPlayer::AutobalanceBeforeEntry() {
  if (autobalance_delay > 0) AutobalanceAfterKill();
  autobalance_delay = 0;
}

void s_GNT_SrvPlayer::AutobalanceAfterKill() {
  u32 side = info.side, class_index = change.wanted ? change.class_index : info.class_index;
  if (!GNT_main.server->Autobalance(&side, &class_index, nullptr, this)) return;
  CNS_AddTxt("Autobalance: %s is swapped to %d->%d, after kill", info.name, 1 - side, side);
  change = {};
  if (state == GNT_PL_IN_PLAY) Derespawn();
  SetSideClass(side, class_index, GetSlotWeapons(class_index), false);
}

// ---- the press-fire request ----

// Spectators read of it once they have a side again.
void c_GNT_srvmain::SetPressFire(s_GNT_SrvClient* client, u32 request) {
  client->press_fire = request;
  const s_GNT_SrvPlayer* const player = client->FindPlayer(request);
  const u32 shown = player && player->info.side == GNT_SIDE_NONE ? 0 : request;
  Send(s_GNT_To::Client(client->id), SRV_PRESSFIRE, s_MSG_Short{static_cast<u16>(shown)});
}

void c_GNT_srvmain::CancelPressFire() {
  for (const auto& client : clients) SetPressFire(client.get(), 0);
}

void c_GNT_srvmain::Msg_PressFirePressed(u32 client, const s_MSG_Player& m) {
  s_GNT_SrvClient* const sender = FindClient(client);
  s_GNT_SrvPlayer* const player = FindSrvPlayer(m.player);
  if (!sender->press_fire || player->info.side == GNT_SIDE_NONE) return;
  player->AutobalanceBeforeEntry();
  if (!player->has_left) return GM_MP_main.mode_script._Call_PressFire_Pressed(m.player);
  // The mode has not asked him, so it hears what it hears of a newcomer.
  player->has_died = player->has_left = false;
  SetPressFire(sender, 0);
  GM_MP_main.mode_script._Call_PlReadyToRespawn(m.player, 0);
}
