// Looking for servers: who searches, what it has found, and how it tells its owner.
#pragma once

#include <map>
#include <memory>

#include "game/discovery/dictionary.h"

namespace ServerEnumeration {

struct ServerEntry {
  ServerEntry(u32 its_address, u16 its_port) : address(its_address), port(its_port) {}
  std::string GetString(const std::string& key) const { return keys.GetString(key); }

  u32 address;  // network order
  u16 port;     // of the game, host order
  ServerEnumerationPrivate::KeyValueDictionary keys;
};

// Outlives its enumerator and the search.
class ServerList {
  using t_Entries = std::multimap<u32, std::unique_ptr<ServerEntry>>;  // by a hash of address and port

 public:
  class Iterator {
   public:
    explicit Iterator(const ServerList& list) : at(list.entries.begin()), end(list.entries.end()) {}
    ServerEntry* Current() const { return at == end ? nullptr : at->second.get(); }
    void Next() { ++at; }

   private:
    t_Entries::const_iterator at, end;
  };

  ServerEntry* Add(std::unique_ptr<ServerEntry> entry);
  ServerEntry* Find(u32 address, u16 port) const;
  void Remove(u32 address, u16 port);
  void Clear() { entries.clear(); }

 private:
  t_Entries::const_iterator Locate(u32 address, u16 port) const;

  t_Entries entries;
};

// The command may stop the search or clear the list.
class EnumeratorCmd {
 public:
  virtual ~EnumeratorCmd() = default;
  virtual void Execute(ServerEntry* entry) = 0;  // null when the search is complete
};

// Enumerate and HeartBeat throw an EnumerationException when the network fails.
class Enumerator {
 public:
  virtual ~Enumerator() = default;
  virtual void Enumerate(const char* filter) = 0;
  virtual void Stop() = 0;
  virtual bool IsDone() const = 0;
  virtual void HeartBeat() = 0;                     // each frame until it is done
  virtual bool HasFailed() const { return false; }  // whoever lists the servers did not answer

  void SetAddedCmd(std::unique_ptr<EnumeratorCmd> command) { added = std::move(command); }
  void SetUpdatedCmd(std::unique_ptr<EnumeratorCmd> command) { updated = std::move(command); }
  void SetCompleteCmd(std::unique_ptr<EnumeratorCmd> command) { complete = std::move(command); }

 protected:
  std::unique_ptr<EnumeratorCmd> added, updated, complete;
};

}  // namespace ServerEnumeration
