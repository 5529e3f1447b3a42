// The search for servers on the internet, through the master server.
#pragma once
#include "game/discovery/enumerator.h"

namespace ServerEnumeration {

class GridseekInetEnumerator : public Enumerator {
 public:
  explicit GridseekInetEnumerator(ServerList* found);  // the list outlives it
  ~GridseekInetEnumerator() override;
  void Enumerate(const char* filter) override;
  void Stop() override;
  bool IsDone() const override;
  void HeartBeat() override;
  bool AddRequestedKey(const char* name);  // false: no such key is known

 private:
  ServerList* list;
};

}  // namespace ServerEnumeration
