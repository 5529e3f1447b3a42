#include "game/discovery/internet_listener.h"

#include "engine/core/log.h"
#include "game/exports.h"

namespace ServerEnumeration {

GridseekListener::GridseekListener(u16 port, const char* address) {
  GSQR_Init(&record, address, port, Gridseek::GameName(), Gridseek::SecretKey(), this);
  Start();
}

GridseekListener::~GridseekListener() {
  Stop();
  if (record) GSQR_Shutdown(record);
}

void GridseekListener::HeartBeat() {
  if (record) GSQR_Think(record);
}

std::string GridseekListener::ServerKeyCallback(u8 key) {
  const std::string& name = GridseekKeyRegistry::NameById(key);
  const Locked locked(this);
  return dictionary.HasKey(name) ? dictionary.GetString(name) : "";
}

std::vector<u8> GridseekListener::KeylistCallback(e_GSQR_KeyKind kind) {
  std::vector<u8> ids;
  const Locked locked(this);
  for (const auto& [name, value] : dictionary)
    if (const u8 id = GridseekKeyRegistry::IdByName(name); id && GridseekKeyRegistry::KindOf(name) == kind)
      ids.push_back(id);
  return ids;
}

void GridseekListener::AddErrorCallback(i32 code, const std::string& text) {
  LG(LOG_WARNING, "AddErrorCallback: (%d) %s", code, text);
}

}  // namespace ServerEnumeration
