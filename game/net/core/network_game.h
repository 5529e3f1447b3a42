// The network game: every game, single player too, runs as a server and a client that exchange messages.
#pragma once

#include <memory>
#include <vector>

#include "base/box.h"
#include "engine/net/connections.h"
#include "game/net/core/client.h"
#include "game/net/core/network_errors.h"
#include "game/net/core/server.h"

class c_GNT_Doors;
class c_GNT_GsStats;
class c_SNDEXT_SectorPtr;
struct c_BES_Ladder;
struct s_GM_MP_Mutator;
struct s_MSG_Ladders;

enum e_GNT_Role : u32 { GNT_ROLE_SERVER = 1, GNT_ROLE_CLIENT = 2 };
enum e_GNT_Kind : u32 { GNT_KIND_NONE = 0, GNT_KIND_SINGLE = 1, GNT_KIND_MULTI = 2 };

enum e_GNT_TickFlag : u32 {
  GNT_TICK_NO_CONTROLS = 1,  // characters do not look at the controls
  GNT_TICK_NO_AI_INPUT = 2,
  GNT_TICK_NO_PLAYERS = 4,  // messages only
};

struct s_GNT_ServerStart {
  int dedicated = 0;
};
struct s_GNT_JoinRecord {  // as the game manager keeps it
  s_NET_Address address;
  char password[GNT_PASSWORD_SIZE] = {};  // scrambled
};

class c_GNT_main {
 public:
  c_GNT_main();
  ~c_GNT_main();
  c_GNT_main(const c_GNT_main&) = delete;
  c_GNT_main& operator=(const c_GNT_main&) = delete;

  int InitSingleGame();
  int InitMpServer(const s_GNT_ServerStart* start);
  int StartClient(const s_GNT_JoinRecord* join);  // null: joins nobody, for replays
  void DoTick(float dt, u32 flags);
  void Release();
  void ReleaseForNextMap();
  int Flush();  // before a save; 1 when messages were still on their way
  void Save();  // blocks 5 and 6 of a saved game
  void SaveAi();
  void Load(const u8* data, u32 size);
  void LoadAi(const u8* data, u32 size);

  bool IsMultiplayer() const { return kind == GNT_KIND_MULTI; }
  bool IsMpServer() const { return IsMultiplayer() && server; }
  bool IsMpClient() const { return IsMultiplayer() && !server; }  // without a server of its own

  u32 SetNetError(u32 code, u32 detail);  // the first one stays; answers the one that holds
  u32 GetNetError() const { return error; }
  u32 GetNetErrorDetail() const { return error_detail; }

  // ---- questions to the client; without one there is nobody ----
  c_GNT_player* GetLocalNetPlayer() const { return client ? client->local_player : nullptr; }
  u32 GetPlayers(c_GM_player** out, u32 max, u32 filter);
  u32 GetPlayersInSphere(c_GM_player** out, u32 max, u32 filter, const s_sphere* sphere);
  u32 GetPlayersNearLine(c_GM_player** out, u32 max, u32 filter, const c_Vector3* start, const c_Vector3* delta,
                         float distance2);
  u32 GetSidePlayers(c_GNT_player** out, u32 max, u32 filter, u32 side, u32 group, const s_GM_area* area);
  c_GM_player* FindNearestCharacter(const c_Vector3& position, const c_GM_player* excluded, float* distance);

  // ---- what the AI hears and sees of others ----
  void AlertEnemiesInSphere(u32 event, const s_sphere* sphere, c_GM_player* source, c_SNDEXT_SectorPtr* sector);
  void AlertNearShotLine(const c_Vector3* start, const c_Vector3* delta, c_GM_player* shooter);
  void AlertNearPlayerHit(c_GM_player* victim, c_GM_player* attacker, const c_Vector3* from);

  // ---- the level ----
  void OnLevelStart(int from_save);  // after the level is built
  void PreloadClasses();
  void ReleaseLadders();
  c_BES_Ladder* FindLadder(const s_NOD* node);
  void EnableLadder(c_BES_Ladder* ladder, int enabled, int announce);
  void ReceiveLadders(const s_MSG_Ladders& m);
  void ReceiveLadder(const s_MSG_Ladder& m);
  float GetNorthAngle() const { return north; }
  void UpdateNorth();  // once the map's scene is loaded
  void CleanVehicleLogs();

  // ---- rules ----
  s_GM_MP_Mutator* FindMutator(const char* name);
  void SetWeaponsPickup(u32 limited, u32 value);
  int StartStatsGame();
  void CountScriptInit() { script_inits++; }

  u32 roles = 0;  // e_GNT_Role
  e_GNT_Kind kind = GNT_KIND_NONE;
  std::unique_ptr<c_GNT_srvmain> server;  // null when this process is none
  std::unique_ptr<c_GNT_clnmain> client;
  u32 weapons_pickup[2] = {};  // [0]: what characters carry slows them down
  u32 dedicated = 0;
  c_GM_player* local_character = nullptr;  // of the local human, or the one that is watched
  u32 frames = 0;                          // of this game; the frame loop counts
  float time = 0;                          // seconds of this game
  std::vector<c_BES_Ladder*> ladders;      // null: this machine lacks it
  std::unique_ptr<c_GNT_Doors> doors;      // never null
  c_Vector3 spectator_position, spectator_direction{0, 1, 0};
  u32 restart_pending = 0;  // from the notice of a restart to the restart
  u32 script_inits = 0;
  struct {
    u32 coma = 0;       // characters of this game can be brought back
    u32 team_game = 1;  // members of a side are friends
  } mp_props;
  std::unique_ptr<c_GNT_GsStats> stats;  // never null

 private:
  int StartLocalClient();
  void Begin(e_GNT_Kind new_kind, u32 new_roles);
  void FindSpectatorCamera();

  u32 error = GNT_ERR_NONE, error_detail = 0;
  float north = 0;
};
extern c_GNT_main GNT_main;

// A server can be set up to take the messages of developers: then clients write files below dev\ on it.
bool GNT_AllowsDeveloperMessages();
