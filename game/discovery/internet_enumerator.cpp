/*
 * Turns what the server browser reports into entries of a ServerList. Enumerate starts a search,
 * HeartBeat drives the browser, and BrowserCallback hands a reported server to the method that
 * adds, refreshes or drops its entry. Entries are found by address and game port, so two listings
 * of one server meet in one entry. UpdateServer sets the key "ping", and RemoveServer spares an
 * entry that has it.
 */
#include "game/discovery/internet_enumerator.h"

#include "engine/core/log.h"
#include "game/discovery/game_identity.h"
#include "game/discovery/sockets.h"

namespace ServerEnumeration {

// 0 stands for no port: the key is missing, or its value does not start with a digit.
static u16 GamePort(const s_GSBR_Server& server) {
  return static_cast<u16>(GSBR_ServerGetIntValue(server, "hostport", 0));
}

static void Log(const char* event, const s_GSBR_Server& server) {
  LG(LOG_INFO, "%s: %s:%d", event, SOCK_AddrToString(server.address.ip), GamePort(server));
}

// The browser's callback holds `this`, so the browser must not outlive the object.
GridseekInetEnumerator::~GridseekInetEnumerator() { GSBR_Free(browser); }

// The ids stay for later searches too; id 0 means that the registry does not know the name.
bool GridseekInetEnumerator::AddRequestedKey(const char* name) {
  const u8 id = registry.IdByName(name);
  if (id) requested.push_back(id);
  return id != 0;
}

void GridseekInetEnumerator::Enumerate(const char* filter) {
  running = false;
  // Set in advance, so that the return without a browser leaves IsDone and HasFailed both true.
  failed = true;
  if (!browser)
    browser =
        GSBR_New({.for_game = Gridseek::GameName(), .from_game = Gridseek::GameName(), .secret = Gridseek::SecretKey()},
                 [this](e_GSBR_Reason reason, const s_GSBR_Server* server) { BrowserCallback(reason, server); });
  if (!browser) return;
  GSBR_ClearServers(browser);
  running = GSBR_Update(browser, {.keys = requested, .filter = filter ? filter : ""}) == GSBR_OK;
  failed = !running;
}

void GridseekInetEnumerator::HeartBeat() {
  if (browser) GSBR_Think(browser);
}

void GridseekInetEnumerator::BrowserCallback(e_GSBR_Reason reason, const s_GSBR_Server* server) {
  // The cases for the end and for an error do not touch `server`. An error marks the search as
  // failed but does not end it, and a deletion leaves the entry in the list.
  switch (reason) {
    case GSBR_SERVER_ADDED:
      return AddServer(*server);
    case GSBR_SERVER_UPDATED:
      return UpdateServer(*server);
    case GSBR_UPDATE_FAILED:
      return RemoveServer(*server);
    case GSBR_UPDATE_COMPLETE:
      running = false;
      return LG(LOG_INFO, "serverupdatecomplete");
    case GSBR_ERROR:
      failed = true;
      return LG(LOG_WARNING, "querryerror: %s", GSBR_GetError(browser));
    case GSBR_SERVER_DELETED:
      return;
  }
}

// Null for a server that names no port to play on.
ServerEntry* GridseekInetEnumerator::CopyKeys(const s_GSBR_Server& server) {
  const u16 port = GamePort(server);
  if (!port) return nullptr;
  ServerEntry* entry = list->Find(server.address.ip, port);
  if (!entry) entry = list->Add(std::make_unique<ServerEntry>(server.address.ip, port));
  GSBR_ServerEnumKeys(server, [entry](const std::string& key, const std::string& value) {
    // An empty value does not overwrite what the entry already has.
    if (!value.empty()) entry->keys.SetString(key, value);
  });
  return entry;
}

void GridseekInetEnumerator::AddServer(const s_GSBR_Server& server) {
  Log("Server added", server);
  // This must come before CopyKeys, which adds the entry and would make a new server look known.
  const bool known = list->Find(server.address.ip, GamePort(server));  // a restarted server is listed twice
  if (ServerEntry* const entry = CopyKeys(server); entry && !known && added) added->Execute(entry);
}

// What the list has said of it may be a minute old.
void GridseekInetEnumerator::UpdateServer(const s_GSBR_Server& server) {
  Log("Server updated", server);
  // The old keys go first, because CopyKeys would keep those that the answer lacks. The ping is
  // set after the copy, so the measured one replaces any that the server sent.
  if (ServerEntry* const listed = list->Find(server.address.ip, GamePort(server))) listed->keys = {};
  ServerEntry* const entry = CopyKeys(server);
  if (!entry) return;
  entry->keys.SetUnsigned("ping", GSBR_ServerGetPing(server));
  if (updated) updated->Execute(entry);
}

// The silent one may be the former self of a restarted server that has answered.
void GridseekInetEnumerator::RemoveServer(const s_GSBR_Server& server) {
  Log("Server update failed", server);
  const ServerEntry* const entry = list->Find(server.address.ip, GamePort(server));
  if (entry && !entry->keys.HasKey("ping")) list->Remove(entry->address, entry->port);
}

}  // namespace ServerEnumeration
