// Reports a server to the master server and answers those who ask it directly.
#pragma once

#include <memory>

#include "game/discovery/internet/reporting.h"
#include "game/discovery/listener.h"

namespace ServerEnumeration {

constexpr u16 GS_QUERY_PORT = 19967;

class GridseekListener : public Listener, private c_GSQR_Source {
 public:
  GridseekListener(u16 port, const char* address);  // no address: all of this machine
  ~GridseekListener() override;
  void HeartBeat() override;

 private:
  std::string ServerKeyCallback(u8 key) override;
  std::vector<u8> KeylistCallback(e_GSQR_KeyKind kind) override;
  void AddErrorCallback(i32 code, const std::string& text) override;

  s_GSQR_Record* record = nullptr;  // null: no port could be had
};

}  // namespace ServerEnumeration
