// The servers that the join page lists, and the search that finds them.
#pragma once
#include <set>
#include <vector>

#include "game/discovery/enumerator.h"

// A row of the list. The search may drop the server at any time, so its keys are looked up at each use.
class c_GMENU_Host {
 public:
  c_GMENU_Host(const ServerEnumeration::ServerList* found, u32 network_address, u16 game_port)
      : address(network_address), port(game_port), list(found) {}
  bool Exists() const { return list->Find(address, port); }
  bool HasKey(const char* key) const { return Find(key); }
  i32 GetValue(const char* key, i32 otherwise) const;  // also when it is no number
  std::string GetText(const char* key) const;

  u32 address;  // network order
  u16 port;

 private:
  const ServerEnumerationPrivate::Value* Find(const char* key) const;
  const ServerEnumeration::ServerList* list;
  mutable std::set<std::string> bad_keys;  // reported already
};

class c_GMENU_HostListEnumerator {
 public:
  // Takes both over.
  c_GMENU_HostListEnumerator(ServerEnumeration::ServerList* found, ServerEnumeration::Enumerator* search);
  virtual ~c_GMENU_HostListEnumerator() = default;

  void EnumStart();
  void HeartBeat();  // every tick
  bool IsSearching() const { return !failed && !enumerator->IsDone(); }
  bool HasFailed() const { return failed || enumerator->HasFailed(); }
  bool TakeChanges();  // whether the rows are different since the last call
  const std::vector<c_GMENU_Host>& GetHosts() const { return hosts; }

 private:
  class EnumAddedCmd;
  class EnumUpdatedCmd;
  class EnumCompleteCmd;

  std::unique_ptr<ServerEnumeration::ServerList> list;  // they go in the opposite order
  std::unique_ptr<ServerEnumeration::Enumerator> enumerator;
  std::vector<c_GMENU_Host> hosts;
  bool changed = false, failed = false;
};

class c_GMENU_HostListEnumeratorLAN : public c_GMENU_HostListEnumerator {
 public:
  explicit c_GMENU_HostListEnumeratorLAN(ServerEnumeration::ServerList* found = new ServerEnumeration::ServerList);
};

class c_GMENU_HostListEnumeratorGridSeek : public c_GMENU_HostListEnumerator {
 public:
  explicit c_GMENU_HostListEnumeratorGridSeek(ServerEnumeration::ServerList* found = new ServerEnumeration::ServerList);
};
