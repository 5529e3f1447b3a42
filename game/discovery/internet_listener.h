// Reports a server to the master server and answers those who ask it directly.
#pragma once

#include "game/discovery/internet/reporting.h"
#include "game/discovery/listener.h"

namespace ServerEnumeration {

constexpr u16 GS_QUERY_PORT = 19967;

class GridseekListener : public Listener, private c_GSQR_Source {
 public:
  GridseekListener(u16 port, const char* address, t_Keys keys = {});  // no address: all of this machine
  ~GridseekListener() override;
  void HeartBeat() override;

 private:
  // This game tells nothing of single players and teams.
  void ServerKeyCallback(u8 key, s_GSQR_Buffer* out) override;
  void PlayerKeyCallback(u8, u32, s_GSQR_Buffer*) override {}
  void TeamKeyCallback(u8, u32, s_GSQR_Buffer*) override {}
  void KeylistCallback(e_GSQR_KeyKind kind, s_GSQR_KeyBuffer* out) override;
  u16 CountCallback(e_GSQR_KeyKind) override { return 0; }
  void AddErrorCallback(i32 code, const std::string& text) override;

  const GridseekKeyRegistry registry;
  s_GSQR_Record* record = nullptr;  // null: no port could be had
};

}  // namespace ServerEnumeration
