// One connection to the statistics service, with the game that is reported through it.
#pragma once

#include <map>

#include "engine/online/statistics.h"

class c_GNT_GsStatsConnection {
 public:
  enum e_State : i32 { FAILED, CONNECTING, CONNECTED };

  c_GNT_GsStatsConnection(u16 game_port, u32 timeout_ms);
  ~c_GNT_GsStatsConnection() { GSST_Close(kit); }
  c_GNT_GsStatsConnection(const c_GNT_GsStatsConnection&) = delete;
  c_GNT_GsStatsConnection& operator=(const c_GNT_GsStatsConnection&) = delete;

  e_State Think();
  void NewGame() { game = GSST_NewGame(kit, 1); }
  void EndGame();  // sends the results
  const char* GetChallenge() const { return GSST_GetChallenge(game); }
  void AddPlayer(u32 player, const char* name);
  void RemovePlayer(u32 player);
  void ChangePlayerInt(u32 player, const char* key, e_GSST_Op operation, i32 value);
  i32 GetProfile(u32 player) const;  // 0: none

  s_GSST_Game* game = nullptr;

 private:
  s_GSST_Conn* kit;
  e_State state;
  std::map<u32, i32> profiles;  // of every player in the game
};
