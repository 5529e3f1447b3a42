// The network game: every game, single player too, runs as a server and a client that exchange messages.
#pragma once

#include <memory>
#include <vector>

#include "engine/net/connections.h"
#include "game/core/running_game.h"
#include "game/net/core/client.h"
#include "game/net/core/network_errors.h"
#include "game/net/core/server.h"

class c_GM_MP_ServerSettings;
class c_GNT_GsStats;
struct s_GM_MP_Mutator;
struct s_SAV_Reader;
struct s_SAV_Writer;

enum e_GNT_TickFlag : u32 {
  GNT_TICK_NO_CONTROLS = 1,  // characters do not look at the controls
  GNT_TICK_NO_AI_INPUT = 2,
  GNT_TICK_NO_PLAYERS = 4,  // messages only
};

struct s_GNT_ServerStart {
  bool dedicated = false;
  c_GM_MP_ServerSettings* settings = nullptr;  // stay with the caller, as long as the server runs
};
struct s_GNT_JoinRecord {  // as the game manager keeps it
  s_NET_Address address;
  char password[GNT_PASSWORD_SIZE] = {};  // scrambled
};

// The game that runs, all of it.
struct s_GNT_RunningGame {
  std::unique_ptr<c_GNT_clnmain> client;
  std::unique_ptr<c_GNT_srvmain> server;  // null when this process is none
  bool restart_pending = false;           // from the notice of a restart to the restart
  u32 error = GNT_ERR_NONE, error_detail = 0;
};

class c_GNT_main : public s_GNT_RunningGame {
 public:
  c_GNT_main();
  ~c_GNT_main();
  c_GNT_main(const c_GNT_main&) = delete;
  c_GNT_main& operator=(const c_GNT_main&) = delete;

  bool InitSingleGame();
  bool InitMpServer(const s_GNT_ServerStart* start);
  bool StartClient(const s_GNT_JoinRecord* join);  // null: joins nobody, for replays
  void DoTick(float dt, u32 flags);
  void Release();
  void ReleaseForNextMap();
  bool Flush();                        // before a save; true when messages were still on their way
  void Save(const s_SAV_Writer& out);  // blocks 5 and 6 of a saved game
  void SaveAi(const s_SAV_Writer& out);
  void Load(const s_SAV_Reader& in);
  void LoadAi(const s_SAV_Reader& in);

  u32 SetNetError(u32 code, u32 detail);  // the first one stays; answers the one that holds
  u32 GetNetError() const { return error; }
  u32 GetNetErrorDetail() const { return error_detail; }

  // ---- the level ----
  void OnLevelStart(bool from_save);  // after the level is built
  void PreloadClasses();
  void UpdateNorth();  // once the map's scene is loaded

  // ---- rules ----
  s_GM_MP_Mutator* FindMutator(const char* name);
  bool StartStatsGame();

  std::unique_ptr<c_GNT_GsStats> stats;  // never null

 private:
  bool StartLocalClient();
  bool DropServer();  // one that can't start; false
  void Begin(e_GNT_Kind new_kind, u32 new_roles);
  void FindSpectatorCamera();
};
extern c_GNT_main GNT_main;

// A server can be set up to take the messages of developers: then clients write files below dev\ on it.
bool GNT_AllowsDeveloperMessages();
