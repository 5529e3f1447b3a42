// Client of the presence service: sign-in to a profile, new accounts, search for the profiles of an e-mail.
// All callbacks run inside GSPR_Process.
#pragma once

#include "base/types.h"

struct s_GSPR_Conn;
using GSPR_CONN = s_GSPR_Conn*;

enum e_GSPR_Result : int { GSPR_OK = 0, GSPR_NO_MEMORY = 3, GSPR_BAD_ARG = 4 };

enum e_GSPR_Code : i32 {
  GSPR_BAD_NICK = 258,
  GSPR_BAD_EMAIL = 259,
  GSPR_BAD_PASSWORD = 260,
  GSPR_NO_SERVICE = 263,
  GSPR_NEW_NICK_EXISTS = 513,
  GSPR_NEW_BAD_PASSWORD = 514,
  GSPR_SEARCH_FAILED = 3329
};

constexpr i32 GSPR_SEARCH_DONE = 1537;

struct s_GSPR_Error {
  i32 result = 0, code = 0;
  const char* text = "";
  bool fatal = false;
};
struct s_GSPR_ConnectAnswer {
  i32 result = 0, profile_id = 0;
};
struct s_GSPR_NewUserAnswer {
  i32 result = 0;
  const char* text = "";  // why not, in the service's words
};
struct s_GSPR_Match {
  i32 profile_id = 0;
  const char* nick = "";
  const char* email = "";
};
struct s_GSPR_SearchAnswer {
  i32 result = 0, count = 0, more = 0;  // more: GSPR_SEARCH_DONE in the last answer
  const s_GSPR_Match* matches = nullptr;
  const char* text = "";
};

template <class A>
using GSPR_FN = void (*)(GSPR_CONN* conn, const A* answer, void* user);

int GSPR_Initialize(GSPR_CONN* out);
void GSPR_SetErrorCallback(GSPR_CONN* conn, GSPR_FN<s_GSPR_Error> fn, void* user);

// Success comes as the answer {0, profile id}, a failure only through the error callback, as fatal.
int GSPR_Connect(GSPR_CONN* conn, const char* nick, const char* email, const char* password,
                 GSPR_FN<s_GSPR_ConnectAnswer> fn, void* user);
void GSPR_Disconnect(GSPR_CONN* conn);  // silent, like GSPR_Destroy: no callback comes afterwards
void GSPR_Destroy(GSPR_CONN* conn);
int GSPR_Process(GSPR_CONN* conn);  // 0: good; never waits

// Both work without a sign-in. A new user gets exactly one answer, a search one or more.
int GSPR_NewUser(GSPR_CONN* conn, const char* nick, const char* email, const char* password,
                 GSPR_FN<s_GSPR_NewUserAnswer> fn, void* user);
int GSPR_Search(GSPR_CONN* conn, const char* email, GSPR_FN<s_GSPR_SearchAnswer> fn, void* user);
