#include "game/discovery/internet_enumerator.h"

#include "engine/core/log.h"
#include "game/discovery/internet/keys.h"
#include "game/discovery/online/availability.h"
#include "game/exports.h"

namespace ServerEnumeration {

static u16 GamePort(const s_GSBR_Server& server) {
  return static_cast<u16>(GSBR_ServerGetIntValue(server, "hostport", 0));
}

GridseekInetEnumerator::~GridseekInetEnumerator() { GSBR_Free(browser); }

bool GridseekInetEnumerator::AddRequestedKey(const char* name) {
  const u8 id = GridseekKeyRegistry::IdByName(name);
  if (id) requested.push_back(id);
  return id != 0;
}

void GridseekInetEnumerator::Enumerate(const char* filter) {
  constexpr u32 queries_at_once = 20;
  running = false;
  if (!browser && GAM_GS_WaitAvailable(0))
    browser = GSBR_New(Gridseek::GameName(), Gridseek::SecretKey(), queries_at_once,
                       [this](e_GSBR_Reason reason, const s_GSBR_Server* server) { BrowserCallback(reason, server); });
  if (!browser) return;
  GSBR_ClearServers(browser);
  running = GSBR_Update(browser, true, requested, filter ? filter : "") == GSBR_OK;
}

void GridseekInetEnumerator::HeartBeat() {
  if (browser) GSBR_Think(browser);
}

void GridseekInetEnumerator::BrowserCallback(e_GSBR_Reason reason, const s_GSBR_Server* server) {
  switch (reason) {
    case GSBR_SERVER_ADDED:
      return AddServer(*server);
    case GSBR_SERVER_UPDATED:
      return UpdateServer(*server);
    case GSBR_UPDATE_FAILED:
      return list->Remove(server->address.ip, GamePort(*server));
    case GSBR_UPDATE_COMPLETE:
      running = false;
      return;
    case GSBR_ERROR:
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
  for (const auto& [key, value] : server.keys)
    if (!value.empty()) entry->keys.SetString(key, value);
  return entry;
}

void GridseekInetEnumerator::AddServer(const s_GSBR_Server& server) {
  const bool known = list->Find(server.address.ip, GamePort(server));  // a restarted server is listed twice
  if (ServerEntry* const entry = CopyKeys(server); entry && !known && added) added->Execute(entry);
}

void GridseekInetEnumerator::UpdateServer(const s_GSBR_Server& server) {
  ServerEntry* const entry = CopyKeys(server);
  if (!entry) return;
  entry->keys.SetUnsigned("ping", server.time);
  if (updated) updated->Execute(entry);
}

}  // namespace ServerEnumeration
