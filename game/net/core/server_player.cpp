/*
 * Keeps one player of a client through his lives on the server: made from what is known of the
 * person, brought into play, moved to another class, scored and released. Respawn and
 * RespawnInVehicle take the same path: park the entry in next_life or put it off, apply a pending
 * class change, call EnterPlay, then tell the other machines. The replication object exists just
 * while he is in play, and IsInPlay goes by it. Score changes gather as flags until DoTick sends
 * them.
 */
#include "game/net/core/server_player.h"

#include <algorithm>
#include <utility>

#include "engine/console/console.h"
#include "engine/core/text_helpers.h"
#include "engine/core/texts.h"
#include "game/characters/player.h"
#include "game/core/frame_time.h"
#include "game/core/play_rules.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/discovery/online/statistics.h"
#include "game/level/level.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/respawn_groups.h"
#include "game/net/rules/rules.h"
#include "game/players/classes.h"
#include "game/players/messages.h"
#include "game/players/who_plays.h"
#include "game/weapons/vehicles/vehicle.h"

s_GNT_SrvPlayer::s_GNT_SrvPlayer() = default;
s_GNT_SrvPlayer::~s_GNT_SrvPlayer() = default;

static c_GNT_player* FindPlayer(u32 id) { return GNT_players->FindPlayer(id); }

static c_GM_player* GetCharacter(u32 id) { return GNT_players->FindGMPlayer(id); }

// ---- life of the record ----

bool s_GNT_SrvPlayer::Init(const s_GNT_PlayerInfo& source, s_GNT_SrvClient* owner) {
  constexpr u32 MOST = 64;
  char text[MOST];
  id = GNT_main.server->NewPlayerId();
  info = source;
  if (info.member == GNT_MEMBER_ANY) info.member = GM_level.NewUniqueId();
  // A name that came with the info wins, then the numbered text, then the wide name; each step
  // runs only while the name is still empty.
  if (info.name_text && info.name.empty()) info.name = UNI_UniToAnsi(WTXT_Get(info.name_text), text, MOST);
  if (info.name.empty() && !info.wide_name.empty()) info.name = UNI_UniToAnsi(info.wide_name.c_str(), text, MOST);
  state = GNT_PL_CREATED;
  if (info.IsHuman()) {
    const s_GNT_Deeds& person = GNT_main.server->GetDeeds(*owner);
    // He goes on with the score that RemoveSrvPlayer kept for this person. stats.reported starts
    // at the same values, so what he had before counts as already reported.
    score = stats.reported = person.score;
    has_died = has_left = person.has_died;
    // The server's rank record comes after the kept score and overrides its rank. The flags make
    // the next SendStats send it.
    if (const s_GNT_RankRecord* const known = GNT_main.server->ranks.Find(owner->identity)) {
      score.rank_points = known->points;
      score.rank = known->rank;
      score.changes |= GNT_SCORE_RANK_POINTS | GNT_SCORE_RANK;
    }
  }
  respawn_group = GM_MP_resp_groups.GetDefaultForSide(info.side);
  return true;
}

void s_GNT_SrvPlayer::Release(s_GNT_SrvClient* owner) {
  KeepRank(*owner);
  Derespawn();
  GM_MP_main.mode_script._Call_PlReleased(id);
}

// Who plays on the server itself has the empty identity: his is the one record under it.
void s_GNT_SrvPlayer::KeepRank(const s_GNT_SrvClient& owner) const {
  if (!info.IsHuman() || !GM_rules.has_ranks || (!owner.identity.valid && !owner.local)) return;
  c_GNT_RankDb& ranks = GNT_main.server->ranks;
  s_GNT_RankRecord* record = ranks.Find(owner.identity);
  if (!record) record = ranks.Add(owner.identity);
  // Has to compare before the two assignments below. The |= keeps the mark that another player's
  // change has set.
  ranks.unsaved |= record->points != score.rank_points || record->rank != score.rank;
  record->points = score.rank_points;
  record->rank = score.rank;
}

// ---- in and out of play ----

static float GetInvulnerableTime() { return static_cast<float>(OPT_GetInt("srv.respinvulner")); }

void s_GNT_SrvPlayer::EnterPlay(const s_GM_MP_RespPoint& point, s_GNT_SrvClient* owner) {
  // Has to be read before the new replication replaces the old one. If there is no old one,
  // last_time still holds what Derespawn saved, and the new life starts from that.
  if (replication) last_time = replication->state.time;
  state = GNT_PL_IN_PLAY;
  heal.seconds = 0;
  has_died = has_left = false;
  next_life.reset();
  // Makes a second respawn in the same frame wait in next_life, until BeginNextLives clears the
  // flag.
  has_just_entered = true;
  autobalance_delay = 0;
  invulnerable = GetInvulnerableTime();
  replication = std::make_unique<s_GNT_Replication>(this);
  replication->life.Respawn(last_time);
  replication->SetPosition(point.position);
  witness.Restart(point.position);
  GNT_main.server->ForgetDrops(id);
  // Waiting shots and handed weapons belong to the life before and mustn't count in this one.
  waiting_shots.clear();
  handed.clear();
  replication->state.yaw = point.yaw;
  replication->state.stance = point.flags & RESPAWN_CROUCHED ? PL_CROUCH : PL_STAND;
  for (const auto& client : GNT_main.server->clients)
    if (client.get() != owner) replication->AddObserver(client->id);
}

bool s_GNT_SrvPlayer::HasToldOfThisLife() const { return replication && replication->state.time > 0; }

// Each client has one player in play. Another of his, as on the way to the next map, enters when that one is gone.
bool s_GNT_SrvPlayer::MustWait(const s_GNT_SrvClient& owner) const {
  return !owner.local && std::ranges::any_of(owner.players, [this](const auto& other) {
    return other.get() != this && other->IsInPlay();
  });
}

// He is being struck at this moment: the mode hears of his death first, everybody else after it has answered.
bool s_GNT_SrvPlayer::IsDying() const {
  const c_GM_player* const character = GetCharacter(id);
  return character && character->struck;
}

// Whom the balance moves is to appear among others: the mode is asked again.
bool s_GNT_SrvPlayer::PutsOffEntry(const s_GNT_SrvClient& owner) {
  // The balance may change info.side, so the old side is kept for the comparison below.
  const u32 side = info.side;
  if (side == GNT_SIDE_NONE) has_died = has_left = false;  // he enters when he has chosen one
  AutobalanceBeforeEntry();
  // An assignment on purpose: the same answer puts off this entry and has DoTick ask the mode
  // again once no other player of his is in the way.
  return waits = MustWait(owner) || info.side != side;
}

void s_GNT_SrvPlayer::BeginNextLife(s_GNT_SrvClient* owner) {
  // next_life must hold a value, which BeginNextLives checks. It is emptied first because Respawn
  // may fill it again when he is still dying.
  const s_Entry entry = *std::exchange(next_life, {});
  if (!entry.vehicle) return Respawn(entry.point, owner);
  c_GM_vehicle* const vehicle = GM_vehicles.FindByNetId(entry.vehicle);
  // The vehicle may be gone or the seat taken since the entry was stored, so both are checked
  // anew.
  if (vehicle && vehicle->HasRoom(entry.seat)) return RespawnInVehicle(vehicle, entry.seat, owner);
  waits = true;  // the mode is asked again
}

void s_GNT_SrvPlayer::Respawn(const s_GM_MP_RespPoint& point, s_GNT_SrvClient* owner) {
  // There is one place for a waiting entry, so a later request replaces an earlier one, whether on
  // foot or in a vehicle.
  if (has_just_entered || IsDying()) return void(next_life = {point});
  if (PutsOffEntry(*owner)) return;
  ApplyPendingChange(owner);
  // Looked up after the class change, which may have derespawned him.
  c_GM_player* const character = GetCharacter(id);
  if (!character) return;  // nobody who could appear
  s_GM_MP_RespPoint place = point;
  place.position = character->FindPlaceBeside(point.position, point.flags & RESPAWN_CROUCHED ? PL_CROUCH : PL_STAND);
  // From here on the place that was found beside the point counts, for the server's record as for
  // the message, so that all machines put him at the same spot.
  EnterPlay(place, owner);
  const s_MSG_Respawn message{0, static_cast<u16>(id), place};
  GNT_main.server->Send(GNT_main.server->Others(), SRV_PLAYER_RESPAWN, message);
  if (GNT_main.client) GNT_main.client->_Msg_Player_Respawn(message);
}

void s_GNT_SrvPlayer::RespawnInVehicle(c_GM_vehicle* vehicle, u32 seat, s_GNT_SrvClient* owner) {
  if (has_just_entered || IsDying()) return void(next_life = {{}, vehicle->entity, seat});
  if (PutsOffEntry(*owner)) return;
  ApplyPendingChange(owner);
  if (!GetCharacter(id)) return;
  EnterPlay({GNT_FAR_AWAY}, owner);
  const s_MSG_RespawnVehicle message{static_cast<u8>(seat), static_cast<u16>(id), vehicle->entity};
  GNT_main.server->Send(GNT_main.server->Others(), SRV_PLAYER_RESPAWNVEHICLE, message);
  if (GNT_main.client) GNT_main.client->Msg_RespawnVehicle(message);
}

void s_GNT_SrvPlayer::Derespawn() {
  // An entry that was still waiting is called off, and he no longer counts as dead.
  if (std::exchange(next_life, {})) has_died = false;
  // Saved before the reset below, since EnterPlay hands it to the replication of his next life.
  if (replication) last_time = replication->state.time;
  state = GNT_PL_CREATED;
  replication.reset();
  heal.seconds = 0;
  if (!GNT_main.client) return;
  GNT_main.server->Send(GNT_main.server->Others(), SRV_PLAYER_DERESPAWN, s_MSG_Player{static_cast<u16>(id)});
  if (c_GNT_player* const player = FindPlayer(id)) player->Derespawn();
}

// ---- side and class ----

void s_GNT_SrvPlayer::SetSideClass(u32 side, u32 class_index, u32 new_equipment, bool ready) {
  c_GNT_player::ApplySideClass(&info, side, class_index, new_equipment);
  equipment = new_equipment;
  // Drops any wish for another class that is still open. ApplyPendingChange passes fields of
  // change to this method; they arrive as copies, so clearing it does them no harm.
  change = {};
  const s_MSG_SideClass message{static_cast<u8>(side), static_cast<u8>(class_index), static_cast<u8>(ready),
                                static_cast<u16>(id), new_equipment};
  GNT_main.server->Send(GNT_main.server->Others(), SRV_SIDECLASSCHANGE, message);
  if (GNT_main.client) GNT_main.client->Msg_SideClassMessage(message);
}

void s_GNT_SrvPlayer::ApplyPendingChange(s_GNT_SrvClient* owner) {
  if (!change.wanted) return;
  change.wanted = false;
  const s_GM_MP_Class* const wanted = GM_MP_classes.GetClass(change.class_index);
  const bool other = change.class_index != info.class_index;
  // The limit counts the others on his side, without himself: with a limit of 3 and three others
  // in the class he is refused, with two he gets it. If only the equipment differs, neither class
  // nor limit is checked.
  if (other && (!wanted || GNT_main.server->CountClassPlayers(info.side, change.class_index, this) >= wanted->limit)) {
    const s_MSG_ClassKept kept{static_cast<u8>(info.class_index), static_cast<u16>(id), equipment};
    if (owner->local)
      GNT_main.client->Msg_ClassChangeFailed(kept);
    else
      GNT_main.server->Send(s_GNT_To::Client(owner->id), SRV_CLASSCHANGEFAILED, kept);
    return;
  }
  // He has to be out of play before the class changes under him; Respawn then brings him in with
  // the new one.
  if (state == GNT_PL_IN_PLAY) Derespawn();
  SetSideClass(info.side, change.class_index, change.equipment, false);
}

// ---- each frame ----

void s_GNT_SrvPlayer::DoTick(float dt, s_GNT_SrvClient* owner) {
  // PutsOffEntry has set waits. One who has no side just loses the flag, and the mode isn't asked.
  if (waits && !MustWait(*owner)) {
    waits = false;
    if (info.side != GNT_SIDE_NONE) GM_MP_main.mode_script._Call_PlReadyToRespawn(id, 1);
  }
  if (autobalance_delay > 0) {
    autobalance_delay -= dt;
    // Runs once for each delay: from now on the value is no longer above 0, so the outer test
    // fails.
    if (autobalance_delay <= 0) AutobalanceAfterKill();
  }
  if (invulnerable > 0) invulnerable -= dt;
  if (const c_GM_player* const character = replication ? GNT_players->FindGMPlayer(id) : nullptr)
    witness.Tick(GAM_time.menu_dt, *character);  // his own time, however slow this machine is
  if (replication) replication->SendToObservers(dt);
  SendStats();
  if (GNT_game.IsMultiplayer()) StatsTick(dt);
  TickHeal(dt);
  second += dt;
  // The sample gets the time that has really passed: with frames of 0.3 seconds the fourth brings
  // 1.2, and SampleMovement works with 1.2 instead of 1.
  if (second <= 1) return;
  if (replication) replication->SampleMovement(second);
  second = 0;
}

void s_GNT_SrvPlayer::TickHeal(float dt) {
  if (heal.seconds <= 0) return;
  heal.seconds -= dt;
  // Goes on just in the frame in which the time runs out. CancelHeal sets 0, which the first test
  // catches, so a cancelled heal doesn't take effect.
  if (heal.seconds > 0) return;
  const c_GNT_player* const player = FindPlayer(id);
  // Whoever is out of play by now loses the heal; it isn't tried again. The others hear of it only
  // if Heal reports success.
  if (!player || !player->IsInPlay() || !player->character || !player->character->Heal(heal.ends_coma)) return;
  GNT_main.server->Send(GNT_main.server->Others(), SRV_HEAL,
                        s_MSG_Health{static_cast<u16>(id), player->character->health.Now()});
}

// ---- score ----

void s_GNT_SrvPlayer::AddScore(i32 points) {
  if (!points) return;
  total_score += points;
  stats.rank_counter += points;
  score.score += points;
  score.changes |= GNT_SCORE_POINTS;
  if (!GM_rules.has_ranks) return;
  // Rank points stop at 0: 20 points and a loss of 30 leave 0, while score.score takes the whole
  // loss.
  score.rank_points = std::max(score.rank_points + points, 0);
  score.changes |= GNT_SCORE_RANK_POINTS;
  if (points < 0) return;  // what was reached stays
  // One gain may pass several levels. If ranks 2 and 3 need 100 and 250, a player of rank 1 who
  // goes from 90 to 290 gets both at once. The first test keeps GetRankLevel within the list.
  while (score.rank + 1 < GM_MP_classes.rank_levels.size() &&
         static_cast<u32>(score.rank_points) >= GM_MP_classes.GetRankLevel(score.rank + 1)) {
    score.rank++;
    score.changes |= GNT_SCORE_RANK;
  }
}

void s_GNT_SrvPlayer::AddPointFloat(float points) {
  // Written this way round so that NaN is turned away too.
  if (!(points > 0)) return;
  // Parts of points add up until they make a whole: 0.4 and then 0.7 give 1 point and leave 0.1.
  // The cap keeps the conversion to i32 in range.
  score.fraction += std::min(points, 1e6f);
  const i32 whole = static_cast<i32>(score.fraction);
  score.fraction -= static_cast<float>(whole);
  AddScore(whole);
}

void s_GNT_SrvPlayer::AddKills(i32 n) {
  score.kills = static_cast<u16>(score.kills + n);
  if (n) score.changes |= GNT_SCORE_KILLS;
}

void s_GNT_SrvPlayer::AddDeaths(i32 n) {
  score.deaths = static_cast<u16>(score.deaths + n);
  if (n) score.changes |= GNT_SCORE_DEATHS;
}

void s_GNT_SrvPlayer::SendStats() {
  if (!score.changes) return;
  GNT_main.server->Send(s_GNT_To::All(), SRV_PLSTATS_CHANGE, s_MSG_Score{id, score});
  // Cleared after sending, because the message carries the flags along with the score. Several
  // changes within a frame go out as one message.
  score.changes = 0;
  GM_MP_main.mode_script._Call_PlsStatsChanged();
}
