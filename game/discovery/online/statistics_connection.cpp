/*
 * Keeps one link to the statistics service and the record of the game reported over it. Changes
 * for a player go through Apply, which drops them when he is not in profiles; a "pid" value also
 * becomes his profile there and marks him as answered. RequestRankPoints needs that profile and
 * hands out a request, which the callback fills in and GetState polls. NewGame has to come before
 * the calls that use the game, and EndGame sets it back to null.
 */
#include "game/discovery/online/statistics_connection.h"

#include <string_view>
#include <utility>

#include "engine/online/service_hosts.h"
#include "game/discovery/game_identity.h"
#include "game/discovery/online/statistics.h"

static c_GNT_GsStatsConnection::e_State StateOf(int result) {
  using enum c_GNT_GsStatsConnection::e_State;
  return result == GSST_OK ? CONNECTED : result == GSST_PENDING ? CONNECTING : FAILED;
}

// kit is declared before state in the class, so it is already set when GSST_Connect uses it.
c_GNT_GsStatsConnection::c_GNT_GsStatsConnection(u16 game_port, u32 timeout_ms)
    : kit(GSST_New(GSU_ServiceHost(GS_SVC_STATS, 0), Gridseek::GameName().c_str(), Gridseek::SecretKey().c_str())),
      state(StateOf(GSST_Connect(kit, game_port, timeout_ms))) {}

c_GNT_GsStatsConnection::e_State c_GNT_GsStatsConnection::Think() {
  // A failure sticks: the kit is not asked again until Reconnect sets a new state.
  if (state != FAILED) state = StateOf(GSST_ConnectResult(kit));
  return state;
}

void c_GNT_GsStatsConnection::Reconnect(u16 game_port, u32 timeout_ms) {
  GSST_SetHost(kit, GSU_ServiceHost(GS_SVC_STATS, 0));
  state = StateOf(GSST_Connect(kit, game_port, timeout_ms));
}

// The profiles stay known; just the marks of who has answered are dropped, since those belonged to
// the old challenge.
void c_GNT_GsStatsConnection::RenewGame() {
  GSST_RenewChallenge(game);
  answered.clear();
}

// Everyone still present is reported as having left before the final snapshot goes out.
// RemovePlayer erases the entry, which is what ends the loop.
bool c_GNT_GsStatsConnection::EndGame() {
  while (!profiles.empty()) RemovePlayer(profiles.begin()->first);
  const bool told = GSST_SendSnapshot(game, true) == GSST_OK;
  // Freed whether or not the snapshot got through, so the return value is all the caller has to go
  // by.
  GSST_FreeGame(std::exchange(game, nullptr));
  return told;
}

void c_GNT_GsStatsConnection::AddPlayer(u32 player, const char* name) {
  GSST_AddPlayer(game, static_cast<i32>(player), name);
  profiles[player] = 0;
  answered.erase(player);
}

i32 c_GNT_GsStatsConnection::GetProfile(u32 player) const {
  const auto found = profiles.find(player);
  return found == profiles.end() ? 0 : found->second;
}

// The mark in answered outlives him; AddPlayer clears it if the same number comes back.
void c_GNT_GsStatsConnection::RemovePlayer(u32 player) {
  if (profiles.erase(player)) GSST_PlayerLeft(game, static_cast<i32>(player));
}

void c_GNT_GsStatsConnection::Apply(u32 player, const StatsUpdate& update) {
  if (profiles.contains(player)) update.ApplyToPlayer(game, static_cast<i32>(player));
}

void c_GNT_GsStatsConnection::SetPlayerInt(u32 player, const char* key, i32 value) {
  if (std::string_view(key) == "pid" && profiles.contains(player)) {
    profiles[player] = value;
    // A value of 0 counts as an answer too, although GetProfile then still reports none.
    answered.insert(player);
  }
  Apply(player, ConcreteStatsUpdate(key, value, GSST_SET));
}

// ---- rank points ----

std::unique_ptr<c_GNT_GsRankRequest> c_GNT_GsStatsConnection::RequestRankPoints(u32 player, const char* key) {
  const i32 profile = GetProfile(player);
  if (!profile) return nullptr;
  auto request = std::make_unique<c_GNT_GsRankRequest>();
  request->Start(profile, key);
  return request;
}

static void GS_RankPointsCallback(const std::string& answer, void* user) {
  auto* const request = static_cast<c_GNT_GsRankRequest*>(user);
  // Keeps what follows the last backslash: "\points\120" gives "120". Without one, npos + 1 wraps
  // to 0 and the whole answer stays.
  request->value = answer.substr(answer.rfind('\\') + 1);
  request->state = c_GNT_GsRankRequest::ANSWERED;
}

// False once the connection is gone.
static bool GS_PollPersistentData() { return GSST_DataThink() == 0; }

// Start gave out this object's address for the callback, so the query must be cancelled before the
// object goes.
c_GNT_GsRankRequest::~c_GNT_GsRankRequest() { GSST_CancelData(this); }

void c_GNT_GsRankRequest::Start(i32 profile, const char* key) {
  value.clear();
  state = GSST_DataUp() ? PENDING : DROPPED;
  if (state == PENDING) GSST_GetPublicData(profile, key, GS_RankPointsCallback, this);
}

i32 c_GNT_GsRankRequest::GetState() {
  // Polling comes first because it can bring the answer and change state. An answer that has
  // arrived still counts when the connection is down.
  const bool down = !GS_PollPersistentData();
  return down && state == PENDING ? DROPPED : state;
}
