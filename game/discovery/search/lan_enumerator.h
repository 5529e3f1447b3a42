// The search for servers in the local network, by broadcast.
#pragma once
#include "game/discovery/search/enumerator.h"

namespace ServerEnumeration {

class KrenLanEnumerator : public Enumerator {
 public:
  explicit KrenLanEnumerator(ServerList* found);  // the list outlives it
  ~KrenLanEnumerator() override;
  void Enumerate(const char* filter) override;
  void Stop() override;
  bool IsDone() override;
  void HeartBeat() override;


 private:
  ServerList* list;
};

}  // namespace ServerEnumeration
