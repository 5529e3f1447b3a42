// The part of the local service that knows players: accounts, games and the points earned in them.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "engine/online/accounts_book.h"
#include "engine/online/accounts_file.h"
#include "engine/online/channel.h"

// One connection to the statistics or the presence service.
struct s_GSL_Session {
  c_GSU_Channel channel;
  std::string nonce;
  u32 ip = 0;
  u64 heard = 0;  // when it last said something
  bool of_this_machine = true;
  bool greeted = false;  // a game server that knows the key, or a player who has signed in
  // Who has another key covers the password of a new account so that it would be lost. Unset: he hasn't said it.
  std::optional<bool> knows_key{};
  std::set<i32> proven = {};                               // profiles that signed in there
  std::vector<std::pair<std::string, i32>> unconfirmed{};  // requests for new accounts, and what they have made
};

// How often one may do what could be done to harm: some times at once, then one each ten seconds.
class c_GSL_Patience {
 public:
  bool MayTry(const std::string& who, double most, u64 now);
  void Count(const std::string& who, u64 now);

 private:
  struct s_Tries {
    double left = 0;  // not forgotten yet
    u64 last = 0;
  };
  double GetLeft(const s_Tries& tries, u64 now) const;
  std::map<std::string, s_Tries> tries;
};

// Passwords that were wrong, by account and address.
class c_GSL_Guesses {
 public:
  explicit c_GSL_Guesses(double most) : most_of_address(most) {}
  bool MayGuess(const std::string& email, u32 ip, u64 now);
  void OnGuess(const std::string& email, u32 ip, bool right, u64 now);

 private:
  double most_of_address;
  c_GSL_Patience wrong;
  std::set<std::pair<std::string, u32>> trusted;  // who has been right there: nobody else locks him out
};

struct s_GSL_Refusal;

class c_GSL_Accounts {
 public:
  u64 now = 0;                                     // microseconds
  bool is_open = false;                            // takes new accounts from other machines too
  std::function<void(const std::string&)> tell{};  // who runs the service hears of what he has to mend

  // Accounts and points last longer than the service in that file of the machine. False: `error` says why they can't.
  bool Keep(const std::string& host_path, std::string* error);
  bool Save();                               // when something has changed; false: it could not be written
  bool IsStuck() const { return is_stuck; }  // the last one could not
  bool IsBeingEdited() const { return file.IsBeingEdited(); }                 // Save would wait
  void Confirm(const std::vector<std::unique_ptr<s_GSL_Session>>& sessions);  // new accounts, once they are written

  i32 AddProfile(const std::string& email, const std::string& password, const std::string& nick, i32 rank_points);
  void TakePresence(s_GSL_Session* session, const t_GSU_Frame& frame);
  bool TakeStatistics(s_GSL_Session* session, const t_GSU_Frame& frame);  // false: close the connection

  i64 StatInt(const std::string& nick_or_game, const std::string& key) const;
  u32 final_games = 0;

 private:
  using s_Profile = c_GSL_Book::s_Profile;
  struct s_Row {
    std::map<std::string, std::string> values;
    i32 profile = 0;  // proven
  };
  struct s_Game {
    std::string challenge;
    std::string connection;  // its nonce
    u32 ip = 0;
    std::map<std::string, std::string> values{};
    std::map<i64, s_Row> rows{};
    size_t size = 0;  // of all values
    bool final = false;
  };

  // Null: done.
  const s_GSL_Refusal* TakeNewUser(s_GSL_Session* session, const t_GSU_Frame& frame);
  const s_GSL_Refusal* NewUser(const std::string& email, const std::string& password, const std::string& nick, i32* id);
  const s_GSL_Refusal* TakeLogin(s_GSL_Session* session, const t_GSU_Frame& frame, i32* id);
  const s_GSL_Refusal* Login(const std::string& email, const std::string& nick, const std::string& digest,
                             const std::string& nonce, i32* id) const;
  bool Write(std::string* why);
  void MakeRoomForGame();
  s_Game* FindGame(const s_GSL_Session& session, const std::string& challenge);
  void TakeAuth(s_GSL_Session* session, const t_GSU_Frame& frame);
  void TakeSnapshot(s_GSL_Session* session, const t_GSU_Frame& frame);
  void Finish(s_Game* game);

  c_GSL_Book book;
  c_GSL_AccountsFile file;
  bool changed = false, is_stuck = false;
  c_GSL_Patience made;
  // All players of a game server answer through its one address: some who are wrong there cost the others nothing.
  c_GSL_Guesses of_players{10}, of_servers{100};
  std::deque<s_Game> games;
};
