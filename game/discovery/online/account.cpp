/*
 * Signs in to the presence service, creates accounts and searches profiles, one connection per
 * object. Calls only hand a request to the kit; the outcome comes later through the static
 * callbacks, which get the object back from their last argument. Whoever starts something must
 * therefore go on calling HeartBeat. The connection's state is the last entry of the events, while
 * new users and searches each have a status of their own that the caller polls.
 */
#include "game/discovery/online/account.h"

#include "engine/core/log.h"

static i32 GS_MapPresenceError(i32 code) {
  // Codes 1 to 7 become 9 to 15, which have no names among the causes. Codes 257 to 264 run
  // parallel to the causes from GS_CAUSE_TIMEOUT on: 260 gives 16 + 3 = 19, GS_CAUSE_PASSWORD.
  if (code >= 1 && code <= 7) return code + 8;
  if (code >= 257 && code <= 264) return GS_CAUSE_TIMEOUT + code - 257;
  switch (code) {
    case GSPR_NEW_NICK_EXISTS:
      return GS_CAUSE_NICK;
    case GSPR_NEW_BAD_PASSWORD:
      return GS_CAUSE_PASSWORD;
    case GSPR_SEARCH_FAILED:
      return GS_CAUSE_NO_SERVICE;
    case 1025:
      return GS_CAUSE_NEW_USER;
    default:
      return GS_CAUSE_UNKNOWN;
  }
}

// Why the kit did not take a call; none when it did.
static i32 Refusal(int result) {
  return result == GSPR_NO_MEMORY ? GS_CAUSE_NO_MEMORY : result == GSPR_BAD_ARG ? GS_CAUSE_BAD_ARGUMENT : GS_CAUSE_NONE;
}

// A call that was taken is busy until a callback ends it. A refused one is done at once, with the
// refusal as its code, because no answer will follow.
static s_OnLineAccountStatus StatusAfterCall(int result) {
  return Refusal(result) ? s_OnLineAccountStatus{0, Refusal(result)} : s_OnLineAccountStatus{1, GS_CAUSE_READY};
}

c_OnLineAccount::c_OnLineAccount() {
  const i32 refusal = Refusal(GSPR_Initialize(&connection));
  // The first entry stays for the object's whole life. After a refusal it is also the last one, so
  // the state never gets to READY and Connect does nothing.
  events = {{refusal ? DISCONNECTED : INITIALISED, refusal ? refusal : GS_CAUSE_DONE, {}}};
  if (refusal) return;
  PushEvent({READY, GS_CAUSE_READY, {}});
  GSPR_SetErrorCallback(&connection, ErrorCallback, this);
}

c_OnLineAccount::~c_OnLineAccount() { GSPR_Destroy(&connection); }

void c_OnLineAccount::PushEvent(s_OnLineAccountEvent event) {
  LG(LOG_INFO, "->%d, cause %d", event.state, event.cause);
  events.push_back(std::move(event));
}

i32 c_OnLineAccount::GetState() const { return events.back().state; }
i32 c_OnLineAccount::GetCause() const { return events.back().cause; }
// The stored id outlives a disconnection, so the state decides whether it still counts.
i32 c_OnLineAccount::GetProfileId() const { return GetState() == CONNECTED ? profile_id : 0; }

int c_OnLineAccount::HeartBeat() {
  const int result = GSPR_Process(&connection);
  if (result) LG(LOG_WARNING, "HeartBeat() error!!!");
  return result;
}

void c_OnLineAccount::Connect(const char* email, const char* password, const char* nick) {
  if (GetState() != READY) return;
  const i32 cause = Refusal(GSPR_Connect(&connection, nick, email, password, ConnectCallback, this));
  // Replaces the present state instead of adding to it, which keeps the events at two entries. A
  // refused call falls back to READY with the cause, so the caller may try again.
  events.back() = {cause ? READY : CONNECTING, cause ? cause : GS_CAUSE_DONE, {}};
}

void c_OnLineAccount::ConnectCallback(GSPR_CONN*, const s_GSPR_ConnectAnswer* answer, void* account) {
  auto* const self = static_cast<c_OnLineAccount*>(account);
  LG(LOG_INFO, "ConnectCallback(): result=%d, profile_id=%d", answer->result, answer->profile_id);
  // An answer that comes after the attempt has ended must not revive it. A failed answer changes
  // nothing here; a fatal error in ErrorCallback is what ends CONNECTING.
  if (self->GetState() != CONNECTING || answer->result) return;
  self->profile_id = answer->profile_id;
  self->events.back() = {CONNECTED, GS_CAUSE_DONE, {}};
}

void c_OnLineAccount::Disconnect() {
  if (GetState() != CONNECTED) return;
  GSPR_Disconnect(&connection);
  events.back() = {READY, GS_CAUSE_SIGNED_OUT, {}};
}

void c_OnLineAccount::ErrorCallback(GSPR_CONN*, const s_GSPR_Error* error, void* account) {
  auto* const self = static_cast<c_OnLineAccount*>(account);
  LG(LOG_INFO, "ErrorCallback(): result=%d, error_code=%d, errorString=%s", error->result, error->code, error->text);
  constexpr i32 NEW_USER = 1024, NEW_USER_END = 1280, SEARCH_END = 3584;
  const i32 code = error->code;
  self->KeepReason(error->text);
  // A fatal error ends everything under way, whatever its code. Other errors touch only the
  // operation whose range holds the code: 1024 to 1279 for new users, GSPR_SEARCH_FAILED to 3583
  // for searches.
  if (error->fatal) self->OnConnectionError(*error);
  if (code >= NEW_USER && code < NEW_USER_END) self->OnNewUserError(*error);
  if (code >= GSPR_SEARCH_FAILED && code < SEARCH_END) self->OnSearchError(*error);
}

// What a stranger's service sends must fit into one line.
void c_OnLineAccount::KeepReason(const char* text) {
  constexpr size_t LONGEST = 120;
  // Cut first and filtered afterwards, so the kept text can be shorter than 120 characters but not
  // longer.
  reason = std::string(text).substr(0, LONGEST);
  std::erase_if(reason, [](char c) { return c < ' ' || c > '~'; });
}

// Whatever is under way ends with the connection.
void c_OnLineAccount::OnConnectionError(const s_GSPR_Error& error) {
  // Only the kit's start entry survives; the READY pushed after it allows another Connect.
  events.resize(1);
  PushEvent({READY, GS_MapPresenceError(error.code), error.text});
  // Only busy operations are failed. One that has finished keeps its result for a caller who
  // hasn't read it yet.
  if (new_user_status.state) OnNewUserError(error);
  if (search_status.state) OnSearchError(error);
}

void c_OnLineAccount::OnNewUserError(const s_GSPR_Error& error) {
  new_user_status = {0, GS_MapPresenceError(error.code)};
}
void c_OnLineAccount::OnSearchError(const s_GSPR_Error& error) { search_status = {0, GS_MapPresenceError(error.code)}; }

const s_OnLineAccountStatus* c_OnLineAccount::StartNewUser(const char* email, const char* password, const char* nick) {
  if (new_user_status.state) return nullptr;
  new_user_status = StatusAfterCall(GSPR_NewUser(&connection, nick, email, password, NewUserCallback, this));
  // Points into this object: the caller watches it for state 0 and must not use it after the
  // account is gone.
  return &new_user_status;
}

void c_OnLineAccount::NewUserCallback(GSPR_CONN*, const s_GSPR_NewUserAnswer* answer, void* account) {
  LG(LOG_INFO, "NewUserCallback(): result=%d", answer->result);
  auto* const self = static_cast<c_OnLineAccount*>(account);
  self->KeepReason(answer->text);
  self->new_user_status = {0, answer->result ? GS_MapPresenceError(answer->result) : 0};
}

const s_OnLineAccountStatus* c_OnLineAccount::StartProfileSearch(const char* email) {
  found_profiles.clear();
  search_status = StatusAfterCall(GSPR_Search(&connection, email, NewProfileCallback, this));
  return &search_status;
}

void c_OnLineAccount::NewProfileCallback(GSPR_CONN*, const s_GSPR_SearchAnswer* answer, void* account) {
  auto* const self = static_cast<c_OnLineAccount*>(account);
  LG(LOG_INFO, "NewProfileCallback(): result=%d  got %d matches", answer->result, answer->count);
  // Answers that arrive after an error has ended the search are dropped.
  if (!self->search_status.state) return;
  if (answer->result) {
    self->KeepReason(answer->text);
    self->search_status = {0, GS_MapPresenceError(answer->result)};
    return;
  }
  for (i32 i = 0; i < answer->count; i++)
    self->found_profiles.push_back({answer->matches[i].profile_id, answer->matches[i].email, answer->matches[i].nick});
  // Matches can come in several answers, which add up in found_profiles. The search stays busy
  // until the last of them.
  if (answer->more == GSPR_SEARCH_DONE) self->search_status = {0, GS_CAUSE_NONE};
}
