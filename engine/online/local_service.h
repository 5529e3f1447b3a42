// A small online service of our own: availability, master, list, statistics and presence on one address.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "base/types.h"
#include "engine/online/service_hosts.h"

enum e_GSL_Availability : u32 { GSL_AVAILABLE = 0, GSL_UNAVAILABLE = 1, GSL_TEMPORARILY_UNAVAILABLE = 2 };

// Works on a thread of its own. All operations may be called while it runs.
class c_GSL_Service {
 public:
  c_GSL_Service();
  ~c_GSL_Service();

  bool Start(const char* address = "127.0.0.1");  // true: listens; GSU_SetServiceHost leads there
  bool Stop();  // false: accounts and points can't be written, and those that are new are lost

  // Call it before the start. Without a file accounts and points last as long as the service. False: `error` says why.
  // `tell` hears later, from another thread, when the file can't be written and when it can again.
  bool KeepAccounts(const std::string& host_path, std::string* error,
                    std::function<void(const std::string&)> tell = {});
  void TakeAccountsOfAll();  // from other machines too

  // Returns the profile's id. Profiles of one e-mail share the password of the first.
  i32 AddProfile(const char* email, const char* password, const char* nick, i32 rank_points);
  void SetAvailability(u32 flags);
  void Mute(e_GS_Service service, bool on);  // a muted service takes everything and answers nothing

  u32 CountServers();
  std::string ServerKey(u32 server, const char* key);
  u16 AddFakeServer(const std::map<std::string, std::string>& keys);  // its query port; listed, answers direct queries

  // Value of the latest game's player with this nick, or of the latest game whose host name it is.
  i64 StatInt(const char* nick_or_game, const char* key);
  u32 CountFinalGames();

 private:
  struct s_State;
  std::unique_ptr<s_State> state;
};
