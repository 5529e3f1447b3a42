/*
 * Talks to the presence service to sign in, to make new profiles and to search by e-mail.
 * GSPR_Connect, GSPR_NewUser and GSPR_Search only put a request in the connection's list;
 * GSPR_Process does the work and has to be called again and again. It connects when there is a
 * request, waits for the service's nonce, sends what is unsent, pairs answers with requests by
 * number and runs the callbacks. Those may add requests or destroy the connection, so requests are
 * copied out before they run, and deletion can be put off.
 */
#include "engine/online/presence.h"

#include <algorithm>
#include <string>
#include <vector>

#include "base/clock.h"
#include "engine/online/channel.h"
#include "engine/online/service_hosts.h"
#include "engine/online/socket_calls.h"

namespace {

constexpr u64 ANSWER_TIME = 5 * clk::SECOND;

enum class e_Request { login, new_user, search };

// Only the callback that fits `kind` is set. The public functions refuse a null one, so it is
// called without a check.
struct s_Request {
  e_Request kind;
  u32 number;
  std::string nick{}, email{}, password{};
  c_GSU_Patience patience{ANSWER_TIME};
  bool sent = false;
  GSPR_FN<s_GSPR_ConnectAnswer> on_connect = nullptr;
  GSPR_FN<s_GSPR_NewUserAnswer> on_new_user = nullptr;
  GSPR_FN<s_GSPR_SearchAnswer> on_search = nullptr;
  void* user = nullptr;
};

}  // namespace

struct s_GSPR_Conn {
  c_GSU_Channel channel;
  // Empty until the service has sent it on this connection; no request leaves before.
  std::string nonce;
  std::vector<s_Request> requests;
  u32 next_number = 0;
  bool signed_in = false;
  GSPR_FN<s_GSPR_Error> on_error = nullptr;
  void* error_user = nullptr;
  bool in_process = false, gone = false;  // released by one of its own callbacks
};

namespace {

// Clears `signed_in` before the callback, so that Process does not report the same loss again.
// `text` may point into a frame and need not outlast the callback.
void ReportError(GSPR_CONN* handle, i32 code, const char* text) {
  s_GSPR_Conn* conn = *handle;
  conn->signed_in = false;
  const s_GSPR_Error error{code, code, text, true};
  if (conn->on_error) conn->on_error(handle, &error, conn->error_user);
}

// Each request ends in one of these two; it has left the list before its callback runs.
void Fail(GSPR_CONN* handle, const s_Request& r, i32 code, const char* text) {
  // A failed login goes to the error callback; `on_connect` hears only of success. Without an
  // error callback nobody hears of it.
  if (r.kind == e_Request::login) {
    ReportError(handle, code, text);
  } else if (r.kind == e_Request::new_user) {
    const s_GSPR_NewUserAnswer answer{code, text};
    r.on_new_user(handle, &answer, r.user);
  } else {
    const s_GSPR_SearchAnswer answer{code == GSPR_NO_SERVICE ? (i32)GSPR_SEARCH_FAILED : code, 0, GSPR_SEARCH_DONE,
                                     nullptr, text};
    r.on_search(handle, &answer, r.user);
  }
}

void Succeed(GSPR_CONN* handle, const s_Request& r, const t_GSU_Frame& frame) {
  if (r.kind == e_Request::login) {
    (*handle)->signed_in = true;
    const s_GSPR_ConnectAnswer answer{0, frame.size() > 2 ? (i32)GSU_Number(frame[2]) : 0};
    r.on_connect(handle, &answer, r.user);
  } else if (r.kind == e_Request::new_user) {
    const s_GSPR_NewUserAnswer answer{0};
    r.on_new_user(handle, &answer, r.user);
  } else {
    const s_GSPR_SearchAnswer answer{0, 0, GSPR_SEARCH_DONE, nullptr};
    r.on_search(handle, &answer, r.user);
  }
}

// Reads groups of three after the first two texts and drops an incomplete last one: a frame of 8
// texts gives two matches, one of 7 gives one. The matches point into `frame`, so the callback
// must copy what it keeps. GSPR_SEARCH_DONE is not set, as the request stays listed and more may
// follow.
void ReportMatches(GSPR_CONN* handle, const s_Request& r, const t_GSU_Frame& frame) {
  std::vector<s_GSPR_Match> matches;
  for (size_t i = 2; i + 2 < frame.size(); i += 3) {
    matches.push_back({(i32)GSU_Number(frame[i]), frame[i + 1].c_str(), frame[i + 2].c_str()});
  }
  const s_GSPR_SearchAnswer answer{0, (i32)matches.size(), 0, matches.data()};
  r.on_search(handle, &answer, r.user);
}

void TakeFrame(GSPR_CONN* handle, const t_GSU_Frame& frame) {
  s_GSPR_Conn* conn = *handle;
  if (frame.size() < 2) return;
  if (frame[0] == "nonce") {
    conn->nonce = frame[1];
    return;
  }
  // An answer to a request that has already ended, by its time or by GSPR_Disconnect, finds
  // nothing here and is dropped.
  const auto found = std::find_if(conn->requests.begin(), conn->requests.end(),
                                  [&](const s_Request& r) { return r.sent && std::to_string(r.number) == frame[1]; });
  if (found == conn->requests.end()) return;
  // A copy, because the callback may add a request, and the vector may then move its elements.
  const s_Request r = *found;
  if (frame[0] == "match" && r.kind == e_Request::search) {
    ReportMatches(handle, r, frame);
    return;
  }
  conn->requests.erase(found);
  // Any other word counts as failure, with the code in the third text and the reason in the
  // fourth.
  if (frame[0] == "ok" || frame[0] == "done") {
    Succeed(handle, r, frame);
  } else {
    Fail(handle, r, frame.size() > 2 ? (i32)GSU_Number(frame[2]) : (i32)GSPR_NO_SERVICE,
         frame.size() > 3 ? frame[3].c_str() : "");
  }
}

void SendRequest(s_GSPR_Conn* conn, s_Request* r) {
  const std::string number = std::to_string(r->number);
  r->sent = true;
  switch (r->kind) {
    case e_Request::login:
      conn->channel.Send({"login", number, r->email, r->nick, GSU_MD5Text(r->password + conn->nonce)});
      break;
    case e_Request::new_user:
      // With another key the password would be covered so that nobody could sign in with it.
      conn->channel.Send({"hello", GS_GAME_NAME, "0", GSU_MD5Text(GSU_ServiceKey() + conn->nonce)});
      if (conn->channel.IsThisMachine())
        conn->channel.Send({"new", number, r->email, r->nick, r->password});
      else
        conn->channel.Send({"newcovered", number, r->email, r->nick, GSU_Cover(r->password, conn->nonce)});
      break;
    case e_Request::search:
      conn->channel.Send({"find", number, r->email});
      break;
  }
  // `sent` keeps a request from going out twice, so the password is not needed again.
  std::fill(r->password.begin(), r->password.end(), '\0');
}

void Process(GSPR_CONN* handle) {
  s_GSPR_Conn* conn = *handle;
  // The service ends connections that say nothing, which shows before the next request is sent.
  if (!conn->nonce.empty() && std::ranges::none_of(conn->requests, &s_Request::sent)) conn->channel.Think();
  if (!conn->requests.empty() && !conn->channel.IsOpen()) {
    // The nonce belongs to the lost connection. If it stayed, requests would go out before the new
    // one had arrived.
    conn->nonce.clear();
    conn->channel.Connect(GSU_ServiceHost(GS_SVC_PRESENCE, 0), GS_PRESENCE_PORT);
  }
  conn->channel.Think();
  t_GSU_Frame frame;
  while (!conn->gone && conn->channel.Next(&frame)) TakeFrame(handle, frame);
  // GSPR_Destroy has set *handle to null by now; `conn` itself lives until GSPR_Process deletes
  // it.
  if (conn->gone) return;
  if (!conn->nonce.empty()) {
    // SendRequest runs no callback, so the list can't change under this loop.
    for (s_Request& r : conn->requests) {
      if (!r.sent && conn->channel.IsOpen()) SendRequest(conn, &r);
    }
    conn->channel.Think();
  }

  const u64 now = clk::Real();
  // Goes round at most as often as there were requests at the start. With a closed channel, a
  // callback that asks again after each failure would otherwise keep it going forever; now its new
  // request waits for the next GSPR_Process. The search starts anew each time because callbacks
  // may change the list.
  for (size_t left = conn->requests.size(); left > 0 && !conn->gone; left--) {
    const auto late = std::find_if(conn->requests.begin(), conn->requests.end(),
                                   [&](s_Request& r) { return !conn->channel.IsOpen() || r.patience.IsOver(now); });
    if (late == conn->requests.end()) break;
    const s_Request r = *late;
    conn->requests.erase(late);
    Fail(handle, r, GSPR_NO_SERVICE, "The online service does not answer");
  }
  if (!conn->gone && conn->signed_in && !conn->channel.IsOpen()) {
    ReportError(handle, GSPR_NO_SERVICE, "The online service closed the connection");
  }
}

// The pointer holds only until the list changes next. Numbers start at 1 and go on over
// reconnects.
s_Request* Add(GSPR_CONN* handle, e_Request kind, const char* nick, const char* email, const char* password) {
  s_GSPR_Conn* conn = *handle;
  return &conn->requests.emplace_back(s_Request{.kind = kind,
                                                .number = ++conn->next_number,
                                                .nick = nick ? nick : "",
                                                .email = email ? email : "",
                                                .password = password ? password : ""});
}

}  // namespace

int GSPR_Initialize(GSPR_CONN* out) {
  if (!out) return GSPR_BAD_ARG;
  GSU_SocketStartup();
  *out = new s_GSPR_Conn;
  return GSPR_OK;
}

void GSPR_SetErrorCallback(GSPR_CONN* conn, GSPR_FN<s_GSPR_Error> fn, void* user) {
  if (!conn || !*conn) return;
  (*conn)->on_error = fn;
  (*conn)->error_user = user;
}

int GSPR_Connect(GSPR_CONN* conn, const char* nick, const char* email, const char* password,
                 GSPR_FN<s_GSPR_ConnectAnswer> fn, void* user) {
  if (!conn || !*conn || !fn) return GSPR_BAD_ARG;
  s_Request* r = Add(conn, e_Request::login, nick, email, password);
  r->on_connect = fn;
  r->user = user;
  return GSPR_OK;
}

// Requests that are still open end here without their callbacks.
void GSPR_Disconnect(GSPR_CONN* conn) {
  if (!conn || !*conn) return;
  (*conn)->requests.clear();
  (*conn)->signed_in = false;
  (*conn)->channel.Close();
}

void GSPR_Destroy(GSPR_CONN* conn) {
  if (!conn || !*conn) return;
  GSPR_Disconnect(conn);
  // In a callback, Process still works with the connection, so it is only marked, and GSPR_Process
  // deletes it at the end. The caller's handle becomes null either way.
  if ((*conn)->in_process) {
    (*conn)->gone = true;
  } else {
    delete *conn;
    GSU_SocketCleanup();
  }
  *conn = nullptr;
}

int GSPR_Process(GSPR_CONN* handle) {
  if (!handle || !*handle) return GSPR_BAD_ARG;
  s_GSPR_Conn* conn = *handle;
  // A call from within a callback does nothing, as the outer one is still going through the same
  // requests and frames.
  if (conn->in_process) return GSPR_OK;
  conn->in_process = true;
  Process(handle);
  conn->in_process = false;
  if (conn->gone) {
    delete conn;
    GSU_SocketCleanup();
  }
  return GSPR_OK;
}

int GSPR_NewUser(GSPR_CONN* conn, const char* nick, const char* email, const char* password,
                 GSPR_FN<s_GSPR_NewUserAnswer> fn, void* user) {
  if (!conn || !*conn || !fn) return GSPR_BAD_ARG;
  s_Request* r = Add(conn, e_Request::new_user, nick, email, password);
  r->on_new_user = fn;
  r->user = user;
  return GSPR_OK;
}

int GSPR_Search(GSPR_CONN* conn, const char* email, GSPR_FN<s_GSPR_SearchAnswer> fn, void* user) {
  if (!conn || !*conn || !fn) return GSPR_BAD_ARG;
  s_Request* r = Add(conn, e_Request::search, nullptr, email, nullptr);
  r->on_search = fn;
  r->user = user;
  return GSPR_OK;
}
