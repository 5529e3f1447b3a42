// What the online statistics hear of a server's players.
#include <algorithm>
#include <cstdlib>

#include "game/characters/player.h"
#include "game/core/messages/messages.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/discovery/online/statistics.h"
#include "game/net/core/network_game.h"
#include "game/net/records/system.h"
#include "game/players/classes.h"
#include "game/players/who_plays.h"
#include "game/weapons/weapon.h"

// The way of playing that a second counts for; null: none.
static const char* GetModeKey(u32 side) {
  const bool vietnam = OPT_IsOn("srv.vietnammode");
  // The side matters only further down: without teams, or with a side count of 2, everybody shares
  // one key.
  if (!GNT_game.mp_props.team_game) return vietnam ? "dmtimev" : "dmtime";
  if (GM_MP_classes.side_count == 2) return vietnam ? "cooptimev" : "cooptime";
  if (side == 0) return vietnam ? "ustimev" : "ustime";
  return side != 1 ? nullptr : vietnam ? "vctimev" : "vctime";
}

// Adds one second to up to three counters: the mode, the class and the weapon in hand. Without a
// key for the mode the other two get nothing either.
static void CountSecond(const s_GNT_SrvPlayer& player) {
  const c_GM_player* const character = GNT_players->FindGMPlayer(player.id);
  const char* const mode = GetModeKey(player.info.side);
  if (!mode || !character || character->GetPhase() != e_GM_pl_phase::alive) return;
  const auto count = [&](const std::string& key) { GNT_main.stats->QueuePlayerStat(player.id, key.c_str(), 1, false); };
  count(mode);
  const u32 index = player.info.class_index;
  // An index outside the list of classes just leaves this counter out.
  if (index < GM_MP_classes.classes.size()) count(FMT_Text("classtime%s", GM_MP_classes.classes[index].group_name));
  if (const c_weap* const weapon = character->GetCurWeapon()) count(FMT_Text("weaptime%d", weapon->type->id));
}

void s_GNT_SrvPlayer::StatsTick(float dt) {
  constexpr float AWARD_INTERVAL = 300;  // seconds
  constexpr i32 POINTS_FOR_AWARD = 2;
  if (!info.IsHuman()) return;
  stats.alive += dt;
  if (stats.alive > 1) {
    // The remainder is carried on, so 1.02 leaves 0.02 and no time gets lost over many frames.
    // After a long frame, say 2.5, one second is counted and the rest is dropped.
    stats.alive = stats.alive > 2 ? 0 : stats.alive - 1;
    CountSecond(*this);
  }
  stats.rank_timer += dt;
  if (stats.rank_timer > AWARD_INTERVAL) {
    stats.rank_timer = 0;
    if (stats.rank_counter >= POINTS_FOR_AWARD) {
      GNT_main.stats->QueuePlayerStat(id, "rankpoints", 1, false);
      // At most one further award is carried over: a counter of 7 gives one point now and leaves
      // min(5, 2) = 2 for the next interval.
      stats.rank_counter = std::min(stats.rank_counter - POINTS_FOR_AWARD, POINTS_FOR_AWARD);
    }
    // A counter below zero is forgiven at the end of each interval.
    stats.rank_counter = std::max(stats.rank_counter, 0);
  }
  TickRankRequest();
}

// The rank that the service knows shows up with the name on all machines.
void s_GNT_SrvPlayer::TickRankRequest() {
  if (!stats.request) return;
  const i32 state = stats.request->GetState();
  // While the answer is pending the request stays. In any other state it is dropped below,
  // answered or not, so the rank is sent once for each request.
  if (state == c_GNT_GsRankRequest::PENDING) return;
  if (state == c_GNT_GsRankRequest::ANSWERED) {
    // atoi gives 0 for a text without a number; the rank is then reckoned from 1 point.
    stats.rank_points = std::max(atoi(stats.request->GetValue()), 1);
    stats.rank = GNT_GetOnlineRank(stats.rank_points);
    const s_MSG_SrvSystem rank{.kind = s_MSG_SrvSystem::RANK, .player = id, .rank = stats.rank};
    GNT_main.server->Send(s_GNT_To::All(), SRV_SYSTEM, rank);
  }
  stats.request.reset();
}

void s_GNT_SrvPlayer::ReportEndStats() {
  c_GNT_GsStats& service = *GNT_main.stats;
  if (!info.IsHuman()) return;
  // Only what was gained since the last report is sent: 12 kills with 5 reported give 7.
  service.SetPlayerInt(id, "kills", score.kills - stats.reported.kills);
  service.SetPlayerInt(id, "deaths", score.deaths - stats.reported.deaths);
  service.SetPlayerInt(id, "score", score.score - stats.reported.score);
  const s_GNT_SrvClient* const client = GNT_main.server->FindClientOfPlayer(id);
  if (!client) return;
  service.SetPlayerInt(id, "faceus", static_cast<i32>(client->head[0]));
  service.SetPlayerInt(id, "facevc", static_cast<i32>(client->head[1]));
}

void c_GNT_srvmain::OnStatsLogin(s_GNT_SrvClient* client, const s_MSG_ClnSystem& m) {
  constexpr u32 MOST = 5;  // of a map: the service hears no more from a server whose players guess passwords
  s_GNT_SrvPlayer* const player = client->GetMainPlayer();
  // The count goes up before the test, so the sixth login is dropped before it can change the
  // profile.
  if (++GetDeeds(*client).logins > MOST) return GNT_DropMessage();
  client->profile_id = m.profile;
  if (!player) return;
  owner->stats->SignIn(player, m.profile, m.answer.c_str());
  // TickRankRequest looks at this in the following ticks and fetches the answer.
  player->stats.request = owner->stats->RequestRankPoints(player->id);
}
