/*
 * Reports what players earn on a server to the statistics service, and ticks the client's login.
 * StartGame opens the connection and registers the players, AskPlayer sends them a challenge,
 * SignIn attaches their profiles, and EndGame reports and closes the connection. Points that could
 * not be credited go from the connection to earned, then to untold, and are paid out at a later
 * sign-in. While game_active is set there is a connection, though it may not be connected; the
 * methods rely on that.
 */
#include "game/discovery/online/statistics.h"

#include <algorithm>
#include <ctime>
#include <utility>

#include "base/random.h"
#include "engine/console/console.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/core/system/time.h"
#include "game/discovery/online/account.h"
#include "game/discovery/online/availability.h"
#include "game/discovery/online/statistics_connection.h"
#include "game/net/core/network_game.h"
#include "game/net/records/system.h"
#include "game/net/rules/maps.h"
#include "game/players/who_plays.h"

constexpr u32 STATS_TIMEOUT_MS = 5000;
constexpr float STATS_FIRST_RETRY = 30;  // seconds

c_GNT_GsStats::c_GNT_GsStats() = default;
c_GNT_GsStats::~c_GNT_GsStats() { Release(); }

bool c_GNT_GsStats::Init(bool open_stats) {
  constexpr u32 WAIT_MS = 2000;
  Release();
  available = GAM_GS_WaitAvailable(WAIT_MS);
  CNS_AddTxt("GridSeek: %s", available ? "available" : "not available");
  if (!available || !open_stats) return available;
  if (std::string error; Connect(true, &error))
    CNS_AddTxt("Srv GsStats - Initialized");
  else
    CNS_AddTxt("Srv GsStats - Init failed, %s", error);
  // True even if the connection failed: the service is available, and TickConnection tries again
  // during a game.
  return true;
}

void c_GNT_GsStats::Release() {
  // Wiped before the reset below, because plain assignment could leave the password in freed
  // memory. The compiler may not drop explicit_bzero.
  for (std::string* secret : {&email, &nick, &password, &challenge, &challenge_of_map})
    explicit_bzero(secret->data(), secret->size());
  static_cast<s_GNT_GsGame&>(*this) = {};
}

void c_GNT_GsStats::DoTick(float dt) {
  if (!GNT_game.IsMultiplayer()) return;
  // A challenge waits while a login is running, so that the answer can carry the profile instead
  // of saying that there is none.
  if (account)
    TickLogin();
  else if (!challenge.empty())
    AnswerChallenge();
  ShowLoginNews();
  if (available && GNT_game.IsMpServer()) TickConnection(dt);
  if (available) return;
  available = GAM_GS_WaitAvailable(0);
  if (available) CNS_AddTxt("GridSeek Reinited: available");
}

// Makes a connection, or restarts one that has failed, and leaves one that is still connecting
// alone. The wait is over after 500 ms at most; a connection made later is noticed by
// TickConnection.
bool c_GNT_GsStats::Connect(bool waits, std::string* error) {
  constexpr u32 LONGEST_WAIT_MS = 500;  // everybody stands still meanwhile; a later answer counts, too
  if (!connection)
    connection = std::make_unique<c_GNT_GsStatsConnection>(OPT_GetInt("srv.port"), STATS_TIMEOUT_MS);
  else if (connection->Think() == c_GNT_GsStatsConnection::FAILED)
    connection->Reconnect(OPT_GetInt("srv.port"), STATS_TIMEOUT_MS);
  const u32 longest = waits ? LONGEST_WAIT_MS : 0, start = W_GetTime();
  while (connection->Think() == c_GNT_GsStatsConnection::CONNECTING && W_GetTime() - start < longest) {}
  const auto state = connection->Think();
  connected = state == c_GNT_GsStatsConnection::CONNECTED;
  retry_timer = STATS_FIRST_RETRY;
  if (error) *error = state == c_GNT_GsStatsConnection::CONNECTING ? "timeout" : "no connection";
  return connected;
}

// The service may come late, and be away for a while. What is earned meanwhile counts once it is back.
void c_GNT_GsStats::TickConnection(float dt) {
  constexpr float INTERVAL = 60;
  if (!game_active) return;
  const auto state = connection->Think();
  // The old value is kept to catch the moment of change: the steps below run once per connection,
  // not with each tick.
  const bool was_connected = std::exchange(connected, state == c_GNT_GsStatsConnection::CONNECTED);
  if (connected && !was_connected) {
    CNS_AddTxt("Srv GsStats - Initialized (v2)");
    connection->RenewGame();
    KeepUntold();  // who has left can't answer for this game any more
    GNT_main.server->ForEachPlayer([this](s_GNT_SrvClient* client, s_GNT_SrvPlayer* player) {
      if (player->info.IsHuman()) AskPlayer(client->id);
    });
  }
  if (was_connected && !connected) retry_timer = STATS_FIRST_RETRY;
  // The timer runs only while the state is FAILED. The first new attempt comes 30 seconds after a
  // loss, the following ones 60 seconds apart.
  if (state != c_GNT_GsStatsConnection::FAILED || (retry_timer -= dt) > 0) return;
  retry_timer = INTERVAL;
  connection->Reconnect(OPT_GetInt("srv.port"), STATS_TIMEOUT_MS);
}

void c_GNT_GsStats::StartGame() {
  // Closes the old game first, while its connection still holds the players' points.
  if (game_active) EndGame();
  Connect(connected, nullptr);  // the players wait for a service that was there, not for one that is away
  connection->NewGame();
  game_active = true;
  game_start = time(nullptr);
  SetServerKeys();
  GNT_main.server->ForEachPlayer([this](s_GNT_SrvClient* client, s_GNT_SrvPlayer* player) {
    player->stats.reported = {};
    if (player->info.IsHuman()) AddPlayer(player->id, player->info.name.c_str(), client);
  });
}

void c_GNT_GsStats::SetServerKeys() {
  const auto number = [this](const char* key, u32 value) {
    connection->Apply(ConcreteStatsUpdate(key, static_cast<i32>(value), GSST_SET));
  };
  const auto text = [this](const char* key, const std::string& value) {
    connection->Apply(ConcreteStatsUpdate(key, value.c_str(), GSST_SET));
  };
  const u32 ip = GNT_main.server->address;
  number("gamever", 100);
  text("hostname", OPT_GetText("srv.name"));
  text("hostip", FMT_Text("%d.%d.%d.%d", ip >> 24, ip >> 16 & 255, ip >> 8 & 255, ip & 255));
  number("hostport", static_cast<u32>(OPT_GetInt("srv.port")));
  number("rpg", OPT_IsOn("srv.rpg"));
  const s_GM_MP_Map* const map = GM_MP_running.GetMap();
  const s_GM_MP_MapMode* const mode = GM_MP_running.GetMode();
  // Without a map or mode, the keys above are still reported and only those below are left out.
  if (!map || !mode) return;
  text("mapname", map->name);
  text("gametype", mode->name);
  number("usermapid", map->user_map_id);
  // The limits of both sides together: 8 and 8 are reported as 16.
  number("maxplayers", mode->limit[0] + mode->limit[1]);
}

void c_GNT_GsStats::EndGame() {
  constexpr int BLUR_SECONDS = 30;
  if (!game_active || !GNT_main.server) return;
  GNT_main.server->ForEachPlayer([this](s_GNT_SrvClient*, s_GNT_SrvPlayer* player) {
    // The last stats must be in before KeepPoints reads the total, and game_active must still be
    // set, since QueuePlayerStat and SetPlayerInt ignore everything afterwards.
    player->ReportEndStats();
    KeepPoints(player->id);
  });
  game_active = false;
  // Adds 0 to 29 seconds, so a game of 600 seconds is reported as 600 to 629.
  const i32 length = static_cast<i32>(time(nullptr) - game_start) + crt_rand() % BLUR_SECONDS;
  connection->Apply(ConcreteStatsUpdate("gamedur", length, GSST_SET));
  // Once the game is delivered, points are settled for those who answered the challenge and
  // dropped for those without a profile; the rest are kept for later. If delivery fails, all are
  // kept, and connected turns false so that the next StartGame doesn't wait.
  if (connection->EndGame())
    std::erase_if(earned, [](const s_GNT_GsEarned& e) { return e.answered || !e.profile; });
  else
    connected = false;
  KeepUntold();
  connection.reset();
}

// Must run while both the server and the connection still know the player, hence before
// RemovePlayer or AddPlayer on the connection. Zero or negative points are not kept.
void c_GNT_GsStats::KeepPoints(u32 player) {
  const s_GNT_SrvClient* const client = GNT_main.server->FindClientOfPlayer(player);
  const i32 points = connection->GetPlayerInt(player, "rankpoints"), profile = connection->GetProfile(player);
  if (!client || points <= 0) return;
  // While the service is away, a new map asks nobody who he is.
  earned.push_back(
      {client->identity, client->id, profile ? profile : client->profile_id, points, connection->HasAnswered(player)});
}

// Empties earned into untold and merges entries of the same person and profile: 40 points and then
// 25 make one entry of 65. The limit of 1000 stops new entries only; known ones go on growing.
void c_GNT_GsStats::KeepUntold() {
  constexpr size_t MOST = 1000;
  for (const s_GNT_GsEarned& e : std::exchange(earned, {})) {
    const auto known = std::ranges::find_if(
        untold, [&](const s_GNT_GsEarned& u) { return u.profile == e.profile && u.IsOf(e.identity, e.client); });
    if (known != untold.end())
      known->points += e.points;
    else if (untold.size() < MOST)
      untold.push_back(e);
  }
}

void c_GNT_GsStats::AddUntold(u32 player, i32 profile) {
  const s_GNT_SrvClient* const client = GNT_main.server->FindClientOfPlayer(player);
  if (!client || !connected) return;
  // Each entry is removed as it is sent, so it is not paid twice. One without a profile goes to
  // whichever account its owner signs in with; one of another profile stays until that profile
  // returns.
  std::erase_if(untold, [&](const s_GNT_GsEarned& e) {
    if (!e.IsOf(client->identity, client->id) || (e.profile && e.profile != profile)) return false;
    connection->Apply(player, ConcreteStatsUpdate("rankpoints", e.points));
    return true;
  });
}

void c_GNT_GsStats::AddPlayer(u32 player, const char* name, s_GNT_SrvClient* client) {
  if (game_active) connection->AddPlayer(player, name);
  AskPlayer(client->id);
}

// Without a connection the client is told that there are no statistics. TickConnection asks all
// human players again once the service is back.
void c_GNT_GsStats::AskPlayer(u32 client) {
  s_MSG_SrvSystem message{.kind = s_MSG_SrvSystem::NO_STATISTICS};
  if (game_active && connected) message = {.kind = s_MSG_SrvSystem::CHALLENGE, .challenge = connection->GetChallenge()};
  GNT_main.server->Send(s_GNT_To::Client(client), SRV_SYSTEM, message);
}

void c_GNT_GsStats::RemovePlayer(u32 player) {
  if (!game_active) return;
  KeepPoints(player);
  connection->RemovePlayer(player);
}

void c_GNT_GsStats::SetPlayerInt(u32 player, const char* key, i32 value) {
  if (game_active) connection->SetPlayerInt(player, key, value);
}

// Who signs in with another account begins anew: what he has earned until then stays with the one before.
void c_GNT_GsStats::SignIn(s_GNT_SrvPlayer* player, i32 profile, const char* answer) {
  if (!game_active) return;
  if (const i32 before = connection->GetProfile(player->id); before && before != profile) {
    player->ReportEndStats();
    // What is reported up to here belongs to the old account, so the present score becomes the new
    // baseline.
    player->stats.reported = player->score;
    player->stats.rank_counter = 0;
    KeepPoints(player->id);
    connection->AddPlayer(player->id, player->info.name.c_str());
  }
  connection->SetPlayerInt(player->id, "pid", profile);
  connection->Apply(player->id, ConcreteStatsUpdate("auth", answer, GSST_SET));
  // Comes after the profile and the proof, so that the old points go to the account that has just
  // signed in.
  AddUntold(player->id, profile);
}

void c_GNT_GsStats::QueuePlayerStat(u32 player, const char* key, i32 value, bool humans_only) {
  if (!game_active) return;
  const c_GM_player* const character = GNT_players->FindGMPlayer(player);
  // With humans_only, a player without a character is skipped too, as nothing shows that he is
  // human.
  if (!humans_only || (character && character->IsHuman())) connection->Apply(player, ConcreteStatsUpdate(key, value));
}

// Null while there is no connection, as between EndGame and the next StartGame.
std::unique_ptr<c_GNT_GsRankRequest> c_GNT_GsStats::RequestRankPoints(u32 player) {
  return connection ? connection->RequestRankPoints(player, "rankpoints") : nullptr;
}
