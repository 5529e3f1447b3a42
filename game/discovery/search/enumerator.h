// Searches for servers: fills a server list and tells its owner through commands.
#pragma once
#include "game/discovery/search/server_list.h"

namespace ServerEnumeration {

class EnumeratorCmd {
 public:
  virtual ~EnumeratorCmd() = default;
  virtual void Execute(ServerEntry* entry) = 0;  // null for "complete"
};

class Enumerator {
 public:
  virtual ~Enumerator() = default;
  // Enumerate and HeartBeat may throw an EnumerationException.
  virtual void Enumerate(const char* filter) = 0;
  virtual void Stop() = 0;
  virtual bool IsDone() = 0;
  virtual void HeartBeat() = 0;  // regularly, while it is not done

  // Each takes the command over.
  void SetAddedCmd(EnumeratorCmd* command) { added.reset(command); }
  void SetUpdatedCmd(EnumeratorCmd* command) { updated.reset(command); }
  void SetCompleteCmd(EnumeratorCmd* command) { complete.reset(command); }

 protected:
  std::unique_ptr<EnumeratorCmd> added, updated, complete;
};

}  // namespace ServerEnumeration
