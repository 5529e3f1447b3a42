// One connection to the presence service, which knows accounts and their profiles.
#pragma once
#include <string>
#include <vector>

#include "engine/online/presence.h"

enum e_GS_Cause : i32 {  // why the state is what it is
  GS_CAUSE_NONE = 0,
  GS_CAUSE_DONE = 1,
  GS_CAUSE_UNKNOWN = 2,
  GS_CAUSE_READY = 3,
  GS_CAUSE_NO_MEMORY = 4,
  GS_CAUSE_BAD_ARGUMENT = 5,
  GS_CAUSE_SIGNED_OUT = 6,
  GS_CAUSE_NEW_USER = 8,
  GS_CAUSE_TIMEOUT = 16,
  GS_CAUSE_NICK = 17,
  GS_CAUSE_EMAIL = 18,
  GS_CAUSE_PASSWORD = 19,
  GS_CAUSE_PROFILE = 20,
  GS_CAUSE_PROFILE_DELETED = 21,
  GS_CAUSE_NO_SERVICE = 22,
  GS_CAUSE_SERVICE_REFUSED = 23,
};

struct s_OnLineAccountEvent {
  i32 state = 0, cause = 0;
  std::string text;
};

struct s_OnLineAccountStatus {
  i32 state = 0;              // 1 busy, 0 done
  i32 code = GS_CAUSE_READY;  // a cause, none = success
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
  i32 GetProfileId() const;                                // 0 when not connected
  const std::string& GetReason() const { return reason; }  // of the last refusal, in the service's words

  // Null while another is busy.
  const s_OnLineAccountStatus* StartNewUser(const char* email, const char* password, const char* nick);
  const s_OnLineAccountStatus* StartProfileSearch(const char* email);

  std::vector<s_OnLineProfile> found_profiles;  // of the last search

 private:
  static void ErrorCallback(GSPR_CONN*, const s_GSPR_Error* error, void* account);
  static void ConnectCallback(GSPR_CONN*, const s_GSPR_ConnectAnswer* answer, void* account);
  static void NewUserCallback(GSPR_CONN*, const s_GSPR_NewUserAnswer* answer, void* account);
  static void NewProfileCallback(GSPR_CONN*, const s_GSPR_SearchAnswer* answer, void* account);
  void OnConnectionError(const s_GSPR_Error& error);
  void OnNewUserError(const s_GSPR_Error& error);
  void OnSearchError(const s_GSPR_Error& error);
  void PushEvent(s_OnLineAccountEvent event);

  void KeepReason(const char* text);

  GSPR_CONN connection = nullptr;
  std::string reason;
  i32 profile_id = 0;
  std::vector<s_OnLineAccountEvent> events;  // how the kit started, then the present state
  s_OnLineAccountStatus new_user_status, search_status;
};
