// The search for servers on the internet, through the master server.
#pragma once

#include <vector>

#include "game/discovery/enumerator.h"
#include "game/discovery/internet/browser.h"
#include "game/discovery/internet/keys.h"

namespace ServerEnumeration {

// This search never runs the command for its end: the owner asks IsDone.
class GridseekInetEnumerator : public Enumerator {
 public:
  explicit GridseekInetEnumerator(ServerList* found) : list(found) {}  // the list outlives it
  ~GridseekInetEnumerator() override;
  void Enumerate(const char* filter) override;
  void Stop() override {}  // the next search ends this one
  bool IsDone() const override { return !running; }
  bool HasFailed() const override { return failed; }
  void HeartBeat() override;
  bool AddRequestedKey(const char* name);  // false: no such key is known

 private:
  void BrowserCallback(e_GSBR_Reason reason, const s_GSBR_Server* server);
  void AddServer(const s_GSBR_Server& server);
  void UpdateServer(const s_GSBR_Server& server);
  void RemoveServer(const s_GSBR_Server& server);
  ServerEntry* CopyKeys(const s_GSBR_Server& server);

  const GridseekKeyRegistry registry;
  ServerList* list;
  s_GSBR_Browser* browser = nullptr;  // made with the first search that the services allow
  std::vector<u8> requested;
  bool running = false, failed = false;
};

}  // namespace ServerEnumeration
