// Reports the games of a server to the online statistics service, and identifies players there.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/types.h"
#include "game/net/core/player_hash.h"

class c_GNT_GsRankRequest;
class c_GNT_GsStatsConnection;
class c_OnLineAccount;
struct s_GNT_SrvClient;
struct s_GNT_SrvPlayer;

enum e_GNT_GsLoginState : i32 {
  GS_LOGIN_NONE = 0,
  GS_LOGIN_NO_STATISTICS = 2,  // the server keeps none
  GS_LOGIN_FAILED = 3,
  GS_LOGIN_SENT = 4,
};

// Rank points of a player who has left, or whose map has ended.
struct s_GNT_GsEarned {
  s_GNT_PlayerHash identity;
  u32 client = 0;   // in place of an identity
  i32 profile = 0;  // that he was signed in with; 0: none
  i32 points = 0;
  bool answered = false;  // the service's last challenge: without that it gives him nothing

  bool IsOf(const s_GNT_PlayerHash& his, u32 his_client) const {
    return identity.valid ? identity.IsEqual(his) : client == his_client;
  }
};

// What belongs to the game that runs.
struct s_GNT_GsGame {
  i32 profile_id = 0;  // 0 = not logged in
  e_GNT_GsLoginState login_state = GS_LOGIN_NONE;
  std::unique_ptr<c_OnLineAccount> account;  // during the login
  i32 login_failure = 0;                     // cause of the last login's failure
  std::string email, nick, password;
  std::string challenge;         // of the server; not empty: it waits for an answer
  std::string challenge_of_map;  // the last one of this map
  u32 challenges = 0;            // on this map
  std::u16string login_news;     // its outcome, until the player can see it
  bool game_active = false;
  i64 game_start = 0;                                   // seconds since 1970
  std::unique_ptr<c_GNT_GsStatsConnection> connection;  // counts for the service while that is away
  bool connected = false;
  float retry_timer = 0;               // seconds until the next try
  std::vector<s_GNT_GsEarned> earned;  // on this map, by those who have left
  // The service knows nothing of these, and takes points only of who signs in: they are told when he does so again.
  std::vector<s_GNT_GsEarned> untold;
};

class c_GNT_GsStats : public s_GNT_GsGame {
 public:
  c_GNT_GsStats();
  ~c_GNT_GsStats();
  c_GNT_GsStats(const c_GNT_GsStats&) = delete;
  c_GNT_GsStats& operator=(const c_GNT_GsStats&) = delete;

  bool Init(bool open_stats);  // false: the service is not available
  void DoTick(float dt);
  void Release();

  // ---- server ----
  bool Connect(bool waits, std::string* error);
  void StartGame();  // with every human player that is there
  void EndGame();
  void SetServerKeys();
  void AddPlayer(u32 player, const char* name, s_GNT_SrvClient* client);
  void RemovePlayer(u32 player);
  void SetPlayerInt(u32 player, const char* key, i32 value);
  void SignIn(s_GNT_SrvPlayer* player, i32 profile, const char* answer);
  void QueuePlayerStat(u32 player, const char* key, i32 value, bool humans_only);  // adds to it
  std::unique_ptr<c_GNT_GsRankRequest> RequestRankPoints(u32 player);              // null: nobody can be asked

  // ---- client ----
  void LoadOnlineProfile();
  void StartLogin(const char* email, const char* password, const char* nick);
  void SetChallenge(const char* text);
  void OnProfileStored();  // he has signed in on the account page: during a game it counts there
  void OnNewMap();

  bool available = false;

 private:
  void AnswerChallenge();
  void TickLogin();
  void ShowLoginNews();
  void AskPlayer(u32 client);
  void TickConnection(float dt);
  void KeepPoints(u32 player);
  void KeepUntold();
  void AddUntold(u32 player, i32 profile);
};

// Rank points of a player that the service is asked for.
class c_GNT_GsRankRequest {
 public:
  enum e_State : i32 { DROPPED = 0, PENDING = 1, ANSWERED = 2 };
  ~c_GNT_GsRankRequest();
  void Start(i32 profile, const char* key);
  i32 GetState();  // looks for the answer
  const char* GetValue() const { return value.c_str(); }

  i32 state = PENDING;
  std::string value;
};
