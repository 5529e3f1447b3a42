/*
 * Reads the keys that servers publish and finds servers by address and port. Entries sit in
 * buckets under a hash of both; different servers can share one, so Find compares the real values.
 */
#include "game/discovery/search/server_list.h"

#include <algorithm>
#include <sstream>

namespace ServerEnumerationPrivate {

int Value::AsInt() const {
  if (number) return *number;
  int value = 0;
  // Leading digits are enough: "16 slots" gives 16, while "abc" throws and leaves nothing cached.
  if (!(std::istringstream(text) >> value)) throw ServerEnumeration::NotConvertible(text);
  return *(number = value);
}

const Value& KeyValueDictionary::Lookup(const std::string& key) const {
  const auto found = values.find(key);
  if (found == values.end()) throw ServerEnumeration::NoSuchKey(key);
  return found->second;
}

}  // namespace ServerEnumerationPrivate

namespace ServerEnumeration {

// The mask keeps the shift below 32, the width of the address.
static u32 Hash(u32 address, u16 port) { return (address << (port & 31)) ^ (port * 65537u); }

// Duplicates are not checked for; Find returns the earlier one.
void ServerList::Add(ServerEntry* entry) { buckets[Hash(entry->address, entry->port)].emplace_back(entry); }

ServerEntry* ServerList::Find(u32 address, u16 port) const {
  const auto bucket = buckets.find(Hash(address, port));
  if (bucket == buckets.end()) return nullptr;
  for (const auto& entry : bucket->second)
    if (entry->address == address && entry->port == port) return entry.get();
  return nullptr;
}

void ServerList::Remove(u32 address, u16 port) {
  const ServerEntry* const gone = Find(address, port);
  if (!gone) return;
  const auto bucket = buckets.find(Hash(address, port));
  std::erase_if(bucket->second, [&](const auto& entry) { return entry.get() == gone; });
  // Keeps the rule that no bucket is empty.
  if (bucket->second.empty()) buckets.erase(bucket);
}

}  // namespace ServerEnumeration
