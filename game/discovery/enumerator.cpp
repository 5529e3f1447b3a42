/*
 * Keeps found servers in a multimap by hash and owns them; Find and Remove share Locate.
 */
#include "game/discovery/enumerator.h"

namespace ServerEnumeration {

// The mask keeps the shift below 32: port 33 shifts the address by 1.
static u32 Hash(u32 address, u16 port) { return address << (port & 31) ^ port * 65537u; }

ServerList::t_Entries::const_iterator ServerList::Locate(u32 address, u16 port) const {
  // Different servers can share a hash, so address and port are compared too.
  for (auto [at, end] = entries.equal_range(Hash(address, port)); at != end; at++)
    if (at->second->address == address && at->second->port == port) return at;
  return entries.end();
}

ServerEntry* ServerList::Add(std::unique_ptr<ServerEntry> entry) {
  // Taken before the move, which leaves `entry` empty.
  const u32 hash = Hash(entry->address, entry->port);
  return entries.emplace(hash, std::move(entry))->second.get();
}

ServerEntry* ServerList::Find(u32 address, u16 port) const {
  const auto found = Locate(address, port);
  return found == entries.end() ? nullptr : found->second.get();
}

void ServerList::Remove(u32 address, u16 port) {
  if (const auto found = Locate(address, port); found != entries.end()) entries.erase(found);
}

}  // namespace ServerEnumeration
