/*
 * Ties a game server's dictionary to its reporting record, which asks for keys and values through
 * the callbacks here. HeartBeat lets the record work, and the callbacks that read the dictionary
 * hold its lock meanwhile.
 */
#include "game/discovery/internet_listener.h"

#include "engine/core/log.h"
#include "game/discovery/game_identity.h"

namespace ServerEnumeration {

GridseekListener::GridseekListener(u16 port, const char* address, t_Keys keys) : Listener(std::move(keys)) {
  // The result can be ignored: without a port the record stays null, which HeartBeat and the
  // destructor test for. Start comes after this, and Stop before the shutdown, because HeartBeat
  // uses the record.
  GSQR_Init(&record, {.address = address, .port = port, .game = Gridseek::GameName(), .secret = Gridseek::SecretKey()},
            this);
  Start();
}

GridseekListener::~GridseekListener() {
  Stop();
  if (record) GSQR_Shutdown(record);
}

void GridseekListener::HeartBeat() {
  if (record) GSQR_Think(record);
}

void GridseekListener::ServerKeyCallback(u8 key, s_GSQR_Buffer* out) {
  const std::string& name = registry.NameById(key);
  const Locked locked(this);
  if (dictionary.HasKey(name)) GSQR_BufferAdd(out, dictionary.GetString(name));
}

void GridseekListener::KeylistCallback(e_GSQR_KeyKind kind, s_GSQR_KeyBuffer* out) {
  const Locked locked(this);
  // A name without an id is refused by GSQR_KeyBufferAdd, and the loop goes on.
  for (const auto& [name, value] : dictionary)
    if (GridseekKeyRegistry::KindOf(name) == kind) GSQR_KeyBufferAdd(out, registry.IdByName(name));
}

void GridseekListener::AddErrorCallback(i32 code, const std::string& text) {
  LG(LOG_WARNING, "AddErrorCallback: (%d) %s", code, text);
}

}  // namespace ServerEnumeration
