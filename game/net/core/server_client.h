// The server's record of one connected client.
#pragma once

#include <algorithm>
#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/net/connections.h"
#include "game/net/core/player_hash.h"
#include "game/net/core/replication.h"
#include "game/net/core/server_player.h"
#include "game/net/trust/allowance.h"
#include "game/players/messages.h"

struct s_GNT_Rates {  // for each second
  float recv_msgs = 0, sent_msgs = 0, drop_msgs = 0;
  float recv_bytes = 0, sent_bytes = 0, drop_bytes = 0, resent_bytes = 0;
};

constexpr float GNT_RATE_WINDOWS[3] = {1, 10, 60};  // seconds
struct s_GNT_RateWindow {
  float left = 0;
  s_NET_Stats start;
  s_GNT_Rates rates;
};

struct s_GNT_SrvClient {
  u32 id = 0;
  bool local = false;      // runs in this process
  bool from_save = false;  // holds the place of the client of a saved game until that one has joined again
  std::string name;
  bool may_rename = false;              // with his first player on this map
  bool knows_map = false;               // the running one's state is on its way to him, or there
  std::optional<s_MSG_NewPlayer> wish;  // for a player, until it is clear whether a former connection is still his
  std::string mark;                     // " (12)" behind the name, when somebody was already there who has the same
  s_GNT_PlayerHash identity;
  u32 head[2] = {};  // chosen for side 0 and side 1
  bool admin = false;
  u32 login_attempts = 3;
  c_GNT_Allowance allowance;
  float without_players = 0;  // seconds
  s_GNT_Camera camera;        // as it reported
  struct {
    bool known = false;
    c_Vector3 position, direction;
  } view;                                                 // from there, brought up to date each frame
  std::vector<std::unique_ptr<s_GNT_SrvPlayer>> players;  // the newest first
  std::array<u32, 4> former{};                            // ids of the last that he had

  u32 press_fire = 0;        // request that waits for its key, 0 = none
  float punish_window = 0;   // seconds left to answer a kill by a friend
  u32 team_killer = 0;       // who did it ...
  u32 team_killed = 0;       // ... and to whom
  float kick_timer = 0;      // seconds until the end of the connection, 0 = none
  float high_ping_time = 0;  // spent above the limit
  float high_ping_check = 0;
  struct {
    u32 sent = 1, confirmed = 1;
  } net_test;
  i32 profile_id = 0;  // of the online statistics

  u32 packets = 0;        // that have come from him
  float silence = 0;      // seconds since the last
  bool in_doubt = false;  // somebody has joined from the same installation since: his game may have crashed
  s_GNT_Line line;
  s_NET_Stats stats;
  s_GNT_RateWindow windows[3];

  s_GNT_SrvPlayer* FindPlayer(u32 player);
  s_GNT_SrvPlayer* GetMainPlayer();  // the human who has a side, else the newest
  void UpdateView();
  float GetWeight(const c_Vector3& place) const;  // how much it needs to know of what happens there
  bool IsReady() const { return !from_save; }
  bool IsThrownOut() const { return kick_timer > 0; }  // he is told why, but takes part no more
  bool HadPlayer(u32 player) const { return player && std::ranges::find(former, player) != former.end(); }
};
