// The part of the local service that knows players: accounts, games and the points earned in them.
#pragma once

#include <deque>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "engine/online/channel.h"

// One connection to the statistics or the presence service.
struct s_GSL_Session {
  c_GSU_Channel channel;
  std::string nonce;
  u32 ip = 0;
  bool of_this_machine = true;
  bool greeted = false;       // a game server that knows the key
  std::set<i32> proven = {};  // profiles that signed in there
};

class c_GSL_Accounts {
 public:
  i32 AddProfile(const std::string& email, const std::string& password, const std::string& nick, i32 rank_points);
  void TakePresence(s_GSL_Session* session, const t_GSU_Frame& frame);
  bool TakeStatistics(s_GSL_Session* session, const t_GSU_Frame& frame);  // false: close the connection

  i64 StatInt(const std::string& nick_or_game, const std::string& key) const;
  u32 final_games = 0;

 private:
  struct s_Profile {
    i32 id;
    std::string email, nick;
    i64 rank_points;
  };
  struct s_Row {
    std::map<std::string, std::string> values;
    i32 profile = 0;  // proven
  };
  struct s_Game {
    std::string challenge;
    std::map<std::string, std::string> values{};
    std::map<i64, s_Row> rows{};
    u32 count = 0;  // of all values
    bool final = false;
  };

  s_Profile* Find(i32 id);
  s_Profile* Find(const std::string& email, const std::string& nick);
  i32 NewUser(const std::string& email, const std::string& password, const std::string& nick);
  i32 Login(const std::string& email, const std::string& nick, const std::string& digest, const std::string& nonce,
            i32* id);
  s_Game* FindGame(const s_GSL_Session& session, const std::string& challenge);
  void TakeAuth(s_GSL_Session* session, const t_GSU_Frame& frame);
  void TakeSnapshot(s_GSL_Session* session, const t_GSU_Frame& frame);
  void Finish(s_Game* game);

  std::map<std::string, std::string> passwords;  // by e-mail, in memory only
  std::vector<s_Profile> profiles;
  std::deque<s_Game> games;
};
