// One connection to the statistics service, with the game that is reported through it.
#pragma once

#include <map>
#include <memory>
#include <set>
#include <type_traits>

#include "engine/online/statistics.h"

class c_GNT_GsRankRequest;

// A change of one key. It keeps no copy of its texts.
class StatsUpdate {
 public:
  virtual ~StatsUpdate() = default;
  virtual void ApplyToPlayer(s_GSST_Game* game, i32 player) const = 0;
  virtual void ApplyToGame(s_GSST_Game* game) const = 0;
};

template <class T>  // int or const char*
class ConcreteStatsUpdate final : public StatsUpdate {
 public:
  ConcreteStatsUpdate(const char* its_key, T its_value, e_GSST_Op its_operation = GSST_ADD)
      : key(its_key), value(its_value), operation(its_operation) {}

  void ApplyToPlayer(s_GSST_Game* game, i32 player) const override {
    if constexpr (std::is_same_v<T, int>)
      GSST_PlayerInt(game, key, operation, value, player);
    else
      GSST_PlayerText(game, key, operation, value, player);
  }
  void ApplyToGame(s_GSST_Game* game) const override {
    if constexpr (std::is_same_v<T, int>)
      GSST_GameInt(game, key, operation, value);
    else
      GSST_GameText(game, key, operation, value);
  }

 private:
  const char* key;
  T value;
  e_GSST_Op operation;
};

class c_GNT_GsStatsConnection {
 public:
  enum e_State : i32 { FAILED, CONNECTING, CONNECTED };

  c_GNT_GsStatsConnection(u16 game_port, u32 timeout_ms);
  ~c_GNT_GsStatsConnection() { GSST_Close(kit); }
  c_GNT_GsStatsConnection(const c_GNT_GsStatsConnection&) = delete;
  c_GNT_GsStatsConnection& operator=(const c_GNT_GsStatsConnection&) = delete;

  e_State Think();
  void Reconnect(u16 game_port, u32 timeout_ms);  // the game goes on meanwhile
  void NewGame() { game = GSST_NewGame(kit); }
  void RenewGame();  // after that the players have to prove who they are once more
  bool EndGame();    // sends the results; false: the service does not get them
  const char* GetChallenge() const { return GSST_GetChallenge(game); }
  void AddPlayer(u32 player, const char* name);                             // one who is there already begins anew
  i32 GetProfile(u32 player) const;                                         // 0: none
  bool HasAnswered(u32 player) const { return answered.contains(player); }  // since the game is new or renewed
  i32 GetPlayerInt(u32 player, const char* key) const { return GSST_GetPlayerInt(game, key, static_cast<i32>(player)); }
  void RemovePlayer(u32 player);
  void Apply(const StatsUpdate& update) { update.ApplyToGame(game); }
  void Apply(u32 player, const StatsUpdate& update);  // only for one who is in the game
  void SetPlayerInt(u32 player, const char* key, i32 value);
  std::unique_ptr<c_GNT_GsRankRequest> RequestRankPoints(u32 player, const char* key);  // null: he has no profile

 private:
  s_GSST_Game* game = nullptr;
  s_GSST_Conn* kit;
  e_State state;
  std::map<u32, i32> profiles;  // of every player in the game
  std::set<u32> answered;
};
