#include "game/discovery/internet/server.h"

#include "base/format.h"
#include "engine/core/text_helpers.h"

void GSBR_ServerSetKey(s_GSBR_Server* server, std::string key, const std::string& value) {
  constexpr size_t most_keys = 2048;  // a stranger decides what comes
  COM_TXT_ConvertToSmallCaseString(key.data());
  if (server->keys.size() < most_keys || server->keys.contains(key)) server->keys[key] = value;
}

i32 GSBR_ServerGetIntValue(const s_GSBR_Server& server, const char* key, i32 otherwise) {
  const auto found = server.keys.find(key);
  if (found != server.keys.end() && found->second[0] >= '0' && found->second[0] <= '9')
    FMT_ReadInt(found->second.c_str(), &otherwise);
  return otherwise;
}
