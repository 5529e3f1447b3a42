// One connection to the presence service, which knows accounts and their profiles.
#pragma once
#include <string>
#include <vector>

#include "base/types.h"

struct s_OnLineAccountEvent {
  i32 state = 0, cause = 0;
  std::string text;
};

struct s_OnLineAccountStatus {
  i32 state = 0;  // 1 busy, 0 done
  i32 code = 3;   // a cause, 0 = success
};

struct s_OnLineProfile {
  i32 id = 0;
  std::string email, nick;
};

class c_OnLineAccount {
 public:
  enum e_State : i32 { DISCONNECTED = 0, INITIALISED = 1, READY = 2, CONNECTING = 3, CONNECTED = 4 };

  c_OnLineAccount();
  ~c_OnLineAccount();
  c_OnLineAccount(const c_OnLineAccount&) = delete;
  c_OnLineAccount& operator=(const c_OnLineAccount&) = delete;

  void Connect(const char* email, const char* password, const char* nick);
  void Disconnect();
  int HeartBeat();  // the service's answers arrive in here
  i32 GetState() const;
  i32 GetCause() const;
  i32 GetProfileId() const;  // 0 when not connected

  // Null while another is busy.
  const s_OnLineAccountStatus* StartNewUser(const char* email, const char* password, const char* nick);
  const s_OnLineAccountStatus* StartProfileSearch(const char* email);

  std::vector<s_OnLineProfile> found_profiles;  // of the last search

 private:
  std::vector<s_OnLineAccountEvent> events;  // the newest is the state
  s_OnLineAccountStatus new_user_status, search_status;
};
