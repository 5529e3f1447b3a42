/*
 * Does the server's bookkeeping for hits, kills, deaths and moved characters, and hands those
 * events to the mode script and the clients. The statistics live in the server's player records,
 * reached through FindRecord, which gives null off the server; many functions here rely on that
 * null instead of asking again. A kill is spread over separate calls: GNT_ScoreKill asks the
 * script for points, GNT_CountKill credits the killer, and GNT_CountDeath counts for the victim.
 */
#include "game/players/referee.h"
#include "game/characters/damage/hit.h"
#include "game/core/settings/known_settings.h"

#include <algorithm>

#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/discovery/online/statistics.h"
#include "game/net/core/network_game.h"
#include "game/net/core/server.h"
#include "game/net/rules/rules.h"
#include "game/players/who_plays.h"

namespace {
constexpr float PUNISH_WINDOW = 20;  // seconds in which the victim may punish who killed a friend

// Player id 0 stands for nobody, and null also covers a machine that isn't the server.
s_GNT_SrvPlayer* FindRecord(u32 player) {
  return GNT_game.IsMpServer() && player ? GNT_main.server->FindSrvPlayer(player) : nullptr;
}
s_GNT_SrvPlayer* FindRecord(const c_GM_player* player) { return player ? FindRecord(player->GetNetID()) : nullptr; }
}  // namespace

bool GNT_IsProtected(const c_GM_player& victim) {
  const s_GNT_SrvPlayer* const record = FindRecord(&victim);
  return record && record->invulnerable > 0;
}

void GNT_EndProtection(u32 player) {
  if (s_GNT_SrvPlayer* const record = FindRecord(player)) record->invulnerable = 0;
}

// The setting is a percentage: 50 gives 0.5, 150 gives 1 and -20 gives 0. Off the server the
// damage isn't scaled.
float GNT_GetFriendlyFireFactor() {
  if (!GNT_game.IsMpServer()) return 1;
  return std::clamp(float(OPT_GetInt("srv.friendlyfire")) / 100, 0.0f, 1.0f);
}

void GNT_CountHit(const c_GM_player& victim, const s_GM_pl_hit& hit, float damage) {
  const c_GM_player* const attacker = hit.attacker;
  // Only people on other machines are held to account for their hits.
  if (!GNT_game.IsMpServer() || !attacker || attacker->control != e_GM_pl_control::remote_human) return;
  if (attacker == &victim) return;  // his own death pays for no friend's
  const e_GNT_Mates mates = GNT_players->CheckTeammates(&victim, attacker, hit.excused);
  // An excused hit gets no record, so it neither costs nor earns anything.
  s_GNT_SrvPlayer* const record = mates != e_GNT_Mates::excused ? FindRecord(attacker) : nullptr;
  const float share = damage / victim.health.Full();
  const float left = std::max(victim.health.Share(), 0.0f);  // who has fallen has been counted
  // Damage to a friend adds to the account and damage to an enemy works it off: 30 of 120 health
  // is 0.25 for a friend and -0.25 for an enemy.
  if (record) record->AddTeamDamage(mates == e_GNT_Mates::yes ? share : -share, left);
}

i32 GNT_ScoreKill(const c_GM_player& victim, const s_GM_pl_hit& hit, u32 kind, bool in_coma) {
  if (!GNT_game.IsMpServer()) return 0;
  const u32 victim_id = victim.GetNetID(), killer_id = hit.attacker ? hit.attacker->GetNetID() : 0;
  i32 points = 0, killer_points = 0;
  // The script alone decides what a kill is worth; a death without an attacker reaches it with
  // killer 0, and a suicide with the same id twice.
  GM_MP_main.mode_script._Call_PlKilled(victim_id, killer_id, kind, in_coma, hit.excused, &points, &killer_points);
  if (s_GNT_SrvPlayer* const record = FindRecord(victim_id)) record->AddScore(points);
  if (s_GNT_SrvPlayer* const record = FindRecord(killer_id)) record->AddScore(killer_points);
  // One number for the caller, the victim's points first: 0 and 3 give 3, but -1 and 2 give -1.
  return points ? points : killer_points;
}

// True only for a team kill that isn't excused.
bool GNT_CountKill(const c_GM_player& victim, const s_GM_pl_hit& hit) {
  // Stands before the early return, so that a suicide or a fall ends a running heal as well.
  if (s_GNT_SrvPlayer* const record = FindRecord(&victim)) record->CancelHeal();
  const c_GM_player* const killer = hit.attacker;
  s_GNT_SrvPlayer* const record = killer != &victim ? FindRecord(killer) : nullptr;
  if (!record) return false;
  switch (GNT_players->CheckTeammates(&victim, killer, hit.excused)) {
    case e_GNT_Mates::no:
      record->AddKills(1);
      break;
    case e_GNT_Mates::yes:
      // A victim without a client can't punish, yet the team kill is still counted below.
      if (s_GNT_SrvClient* const client = GNT_main.server->FindClientOfPlayer(victim.GetNetID())) {
        client->punish_window = PUNISH_WINDOW;
        client->team_killer = killer->GetNetID();
        client->team_killed = victim.GetNetID();
      }
      record->StatTeamKill(1);
      return true;
    case e_GNT_Mates::excused:
      record->StatForgivenTeamKill(1);
  }
  return false;
}

// Takes no hit, so the death counts whoever or whatever caused it.
void GNT_CountDeath(const c_GM_player& victim) {
  if (s_GNT_SrvPlayer* const record = FindRecord(&victim)) {
    record->autobalance_delay = 1;
    record->has_died = true;
    record->AddDeaths(1);
  }
}

void GNT_OnDeathInComa(const c_GM_player& victim) {
  if (!GNT_game.IsMpServer()) return;
  if (s_GNT_SrvPlayer* const record = FindRecord(&victim)) record->CancelHeal();
  // The script hears of it even if the victim has no record.
  GM_MP_main.mode_script._Call_PlKilledFromComa(victim.GetNetID());
}

void GNT_OnPut(const c_GM_player& character) {
  s_GNT_SrvPlayer* const record = FindRecord(&character);
  // Without replication the witness isn't told either, so the two don't part over where he stands.
  if (!record || !record->replication) return;
  record->replication->PutAt(character.pos);
  record->witness.OnPut(character.pos);
}

void GNT_SendThere(const c_GM_player& character) {
  const u32 player = character.GetNetID();
  const s_GNT_SrvClient* const owner =
      GNT_game.IsMpServer() && character.IsRemote() ? GNT_main.server->FindClientOfPlayer(player) : nullptr;
  if (!owner) return;
  // A figure of the server's scripts is there already: told so, this machine would put it there again, without end.
  if (!owner->local)
    GNT_main.server->Send(s_GNT_To::Client(owner->id), SRV_PLIMPROVEPOS, s_MSG_Position{player, character.pos});
  // Also done for a local owner, who got no message above; SendComplete below then fills in what
  // this has cleared.
  character.gnt_player->ResetRemoteState();
  s_GNT_SrvPlayer* const record = FindRecord(&character);
  if (!record || !record->replication) return;
  record->replication->SendThere(character.pos);
  // The figure here has forgotten what it was told: who lies on would stand.
  record->replication->SendComplete(GNT_main.server->GetLocalClientId());
  record->witness.OnSentThere();
}

void GNT_LayThere(const c_GM_player& dead) {
  if (!GNT_game.IsMpServer()) return;
  // Unlike GNT_SendThere it goes to all the others and not to the owner alone, and leaves the
  // replication state as it is.
  GNT_main.server->Send(GNT_main.server->Others(), SRV_PLIMPROVEPOS, s_MSG_Position{dead.GetNetID(), dead.pos});
}

void GNT_OnRespawn(const c_GM_player& character) {
  // Asks for multiplayer, not for the server, so the script on a client is told too.
  if (GNT_game.IsMultiplayer()) GM_MP_main.mode_script._Call_PlRespawned(character.GetNetID());
}

void GNT_CountFor(u32 player, const char* statistic, bool humans_only) {
  // Has no test of its own for the server, so `stats` must exist wherever this is called.
  GNT_main.stats->QueuePlayerStat(player, statistic, 1, humans_only);
}

void GNT_TellHit(const c_GM_player& victim, const s_GM_pl_pendinghit& blow) {
  if (GNT_game.IsMpServer())
    GNT_main.server->SendDamage(victim.GetNetID(), blow.health, blow.damage, &blow.hit, blow.was_alive,
                                blow.phase_changed, blow.hit.excused, blow.score);
}

void GNT_TellBlood(u32 shooter, u32 victim, const c_Vector3& position, const c_Vector3& direction) {
  if (GNT_game.IsMpServer()) GNT_main.server->SendBloodSplash(shooter, victim, position, direction);
}
