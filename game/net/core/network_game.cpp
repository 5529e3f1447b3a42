/*
 * Starts, ticks and ends the running game through the one global GNT_main, which owns its server
 * and client. The three starts reset the state with Begin; a hosting process then builds the
 * server before the local client, while a joining one builds a client alone. DoTick runs the
 * server ahead of the client in each frame. Release takes both down and clears the state, and
 * ReleaseForNextMap keeps them and drops what belongs to the level. Errors are collected in one
 * slot that holds the first until the state is reset.
 */
#include "game/net/core/network_game.h"

#include "engine/core/profiler.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/discovery/online/statistics.h"
#include "game/level/ladders.h"
#include "game/level/physics/doors.h"
#include "game/net/core/delivery.h"
#include "game/net/core/server_log.h"
#include "game/net/events/replay.h"
#include "game/net/rules/dedicated_window.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/rules.h"
#include "game/net/rules/upload.h"
#include "game/net/rules/voting.h"
#include "game/scene/level_bitmap.h"

c_GNT_main GNT_main;

c_GNT_main::c_GNT_main() : stats(new c_GNT_GsStats) {}
// The header merely declares c_GNT_GsStats, and a unique_ptr needs the whole type to delete it, so
// the destructor has to stand here.
c_GNT_main::~c_GNT_main() = default;

// A setting that no menu shows: developers write it into their server's file.
bool GNT_AllowsDeveloperMessages() { return OPT_IsOn("srv.devmessages"); }

// ---- starts ----

void c_GNT_main::Begin(e_GNT_Kind new_kind, u32 new_roles) {
  // Assigns the base part alone: an old client and server are destroyed, the error and the pending
  // restart are cleared, but stats, a member of the derived class, lives on.
  static_cast<s_GNT_RunningGame&>(*this) = {};
  if (new_kind == GNT_KIND_MULTI) GNT_game = {};  // the script of a single level has set it up already
  GM_MP_main.Init();
  // Kind and roles come after the reset above, which would wipe them. Callers set dedicated after
  // Begin for the same reason.
  GNT_game.kind = new_kind;
  GNT_game.roles = new_roles;
}

// A join that fails has set the network error, which ends the game soon.
bool c_GNT_main::StartLocalClient() {
  client = std::make_unique<c_GNT_clnmain>();
  client->Init(this);
  return client->JoinLocal();
}

// Returns false so that a failed start can end with it in one line. The network error stays
// readable, as the running state is not reset here.
bool c_GNT_main::DropServer() {
  server.reset();
  GNT_game.roles = 0;
  return false;
}

bool c_GNT_main::InitSingleGame() {
  Begin(GNT_KIND_SINGLE, GNT_ROLE_SERVER | GNT_ROLE_CLIENT);
  server = std::make_unique<c_GNT_srvmain>();
  if (!server->Init(this, true)) return DropServer();
  StartLocalClient();
  GNT_game.time = 0;
  GNT_game.frames = 1;
  return true;
}

bool c_GNT_main::InitMpServer(const s_GNT_ServerStart* start) {
  stats->Init(true);
  Begin(GNT_KIND_MULTI, GNT_ROLE_SERVER | GNT_ROLE_CLIENT);
  GNT_game.dedicated = start->dedicated;
  server = std::make_unique<c_GNT_srvmain>();
  // The settings and the dedicated flag are in place before Init, so that the server can already
  // use them there.
  server->settings = start->settings;
  if (!server->Init(this, false)) return DropServer();
  stats->LoadOnlineProfile();
  StartLocalClient();
  GNT_game.time = 0;
  GNT_game.frames = 1;
  if (GNT_game.dedicated) GAM_dedicated_window.Open();
  return true;
}

// Without a join record nothing is sent, and the statistics are not initialised for a network
// session.
bool c_GNT_main::StartClient(const s_GNT_JoinRecord* join) {
  if (join) stats->Init(false);
  Begin(GNT_KIND_MULTI, GNT_ROLE_CLIENT);
  GM_MP_running.Set(nullptr, 0);  // the server will name it
  stats->LoadOnlineProfile();
  client = std::make_unique<c_GNT_clnmain>();
  client->Init(this);
  client->replay->Reset();
  if (join && !client->Join(join->address, join->password)) {
    // If the join has already set an error of its own, that one stays. The client also remains
    // after the failure, until Release or the next start.
    SetNetError(GNT_ERR_JOIN_NOT_SENT, 0);
    return false;
  }
  GNT_game.time = 0;
  GNT_game.frames = 1;
  return true;
}

// ---- each frame ----

void c_GNT_main::DoTick(float dt, u32 flags) {
  PROF3_Begin(PROF_NETWORK);
  stats->DoTick(dt);
  c_GNT_Delivery::SendAnswers();
  GNT_game.time += dt;
  GNT_doors.Tick(dt);
  if (server) {
    server->DoTick(dt);
    PROF3_Begin(PROF_SERVER_FRAME);
    server->connection->DoTick();
    PROF3_End(PROF_SERVER_FRAME);
  }
  if (client) {
    client->DoTick(dt, flags);
    PROF3_Begin(PROF_CLIENT_FRAME);
    client->connection->DoTick();
    PROF3_End(PROF_CLIENT_FRAME);
  }
  if (server) server->BeginNextLives();  // this machine, too, has read of their deaths
  GAM_dedicated_window.Tick(dt);
  GM_MP_voting.Tick(dt);
  // Players stand still while the results are shown, when the caller wants messages only, and when
  // dt is 0; the messages above are handled all the same.
  if (client && !client->results.on && !(flags & GNT_TICK_NO_PLAYERS) && dt != 0) client->TickPlayers(dt, flags);
  for (c_GNT_UploadManager& uploads : GNT_uploads) uploads.Tick(dt);
  PROF3_End(PROF_NETWORK);
}

bool c_GNT_main::Flush() {
  c_GNT_Delivery::SendAnswers();
  // Both calls are made before their answers are combined. Written as one || expression, a server
  // with messages would keep the client from receiving its own.
  const bool at_server = server && server->Flush();
  const bool at_client = client && client->ReceiveMessages();
  return at_server || at_client;
}

// ---- the end ----

void c_GNT_main::Release() {
  // The client goes first, while the server still exists, and the server's object is destroyed by
  // the reset below, after its own Release. That reset also clears the network error, so whoever
  // wants to report it must read it before.
  c_GNT_Delivery::Forget();
  stats->EndGame();
  for (c_GNT_UploadManager& uploads : GNT_uploads) uploads.Release();
  GNT_ladders.Release();
  GNT_doors.Release();
  if (client) client->Release();
  client.reset();
  if (server) {
    GNT_LogEvent("ended");
    server->Release();
  }
  static_cast<s_GNT_RunningGame&>(*this) = {};
  GNT_game = {};
  stats->Release();
  g_OPT_MpSettings.Get(0)->Release();
  if (GM_MP_maps.follows_server) GAM_BuildMpLists();  // one's own go first again
}

void c_GNT_main::ReleaseForNextMap() {
  GNT_ladders.Release();
  GNT_doors.Release();
  if (client) client->ClearForNextMap();
  stats->OnNewMap();
  if (server) server->SaveRankDb();
}

// ---- errors ----

u32 c_GNT_main::SetNetError(u32 code, u32 detail) {
  // Later errors are mostly consequences of the first: if GNT_ERR_SERVER_LOST (10) is set and then
  // GNT_ERR_SEND (18), the answer is still 10, with the detail of the first.
  if (!error) {
    error = code;
    error_detail = detail;
  }
  return error;
}

// ---- rules ----

void c_GNT_main::UpdateNorth() { GNT_game.north = GAM_GetNorthAngle(); }

s_GM_MP_Mutator* c_GNT_main::FindMutator(const char* name) {
  // A process with both a server and a client asks the server's settings; a pure client uses those
  // it has received. Either may be null, and then no mutator is found.
  c_GM_MP_ServerSettings* const settings = server   ? server->settings
                                           : client ? client->received_settings.get()
                                                    : nullptr;
  return settings ? settings->FindMutator(name) : nullptr;
}
bool GNT_HasMutator(const char* name) { return GNT_main.FindMutator(name); }

bool c_GNT_main::StartStatsGame() {
  if (!GNT_game.IsMpServer()) return false;
  stats->StartGame();
  return true;
}
