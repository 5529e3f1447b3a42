/*
 * Holds the keys of internet servers and lets equal values share one text. GSBR_ServerSetKey
 * interns each value through GSBR_StrIntern; when its last holder lets go, GSBR_StrRelease takes
 * it out of the thread's table. Values are read back one at a time as integers, or all together
 * through a visitor.
 */
#include "game/discovery/internet/server.h"

#include <cstring>
#include <unordered_map>

#include "base/format.h"
#include "engine/core/text_helpers.h"

// Each key points into its own text.
static thread_local std::unordered_map<std::string_view, std::weak_ptr<const std::string>> shared_texts;

static void GSBR_StrRelease(const std::string* text) {
  // Erase comes first: the table's key views this very text and must not outlive it.
  shared_texts.erase(*text);
  delete text;
}

t_GSBR_Text GSBR_StrIntern(const std::string& text) {
  if (const auto found = shared_texts.find(text); found != shared_texts.end()) return found->second.lock();
  const t_GSBR_Text shared(new std::string(text), GSBR_StrRelease);
  shared_texts.emplace(*shared, shared);
  return shared;
}

void GSBR_ServerSetKey(s_GSBR_Server* server, std::string key, const std::string& value) {
  constexpr size_t MOST_BYTES = 32768;  // a stranger decides what comes; an honest server has a third of this at most
  COM_TXT_ConvertToSmallCaseString(key.data());
  const auto old = server->keys.find(key);
  const size_t freed = old == server->keys.end() ? 0 : key.size() + old->second->size();
  // The replaced pair is taken off: for "map", 7 bytes in place of 5 add 10 and free 8. Past the
  // limit the old value stays.
  const size_t bytes = server->key_bytes - freed + key.size() + value.size();
  if (bytes > MOST_BYTES) return;
  server->key_bytes = bytes;
  server->keys[key] = GSBR_StrIntern(value);
}

i32 GSBR_ServerGetIntValue(const s_GSBR_Server& server, const char* key, i32 otherwise) {
  if (!strcmp(key, "ping")) return static_cast<i32>(GSBR_ServerGetPing(server));
  const auto found = server.keys.find(key);
  const char* const value = found == server.keys.end() ? "" : found->second->c_str();
  // A value that does not start with a digit, such as "-5" or an empty one, leaves the caller's
  // default.
  if (*value >= '0' && *value <= '9') FMT_ReadInt(value, &otherwise);
  return otherwise;
}

void GSBR_ServerEnumKeys(const s_GSBR_Server& server, const t_GSBR_KeyVisitor& visit) {
  for (const auto& [key, value] : server.keys) visit(key, *value);
}
