// What a running server tells those who look for servers, on the local network and on the internet.
#pragma once

#include <memory>

#include "base/types.h"

namespace ServerEnumeration {
class GridseekListener;
class KrenListener;
class Listener;
}  // namespace ServerEnumeration

class c_GNT_SrvListeners {
 public:
  c_GNT_SrvListeners();
  ~c_GNT_SrvListeners();  // ends both listeners
  c_GNT_SrvListeners(const c_GNT_SrvListeners&) = delete;
  c_GNT_SrvListeners& operator=(const c_GNT_SrvListeners&) = delete;

  void CreateIfMissing();  // once the first map runs
  void Create();
  void FillAll();  // a client came or went, or another map runs
  void DoTick();   // what is told follows the settings

 private:
  void FillServerInfo(ServerEnumeration::Listener* listener);

  std::unique_ptr<ServerEnumeration::KrenListener> lan;
  std::unique_ptr<ServerEnumeration::GridseekListener> internet;
};
