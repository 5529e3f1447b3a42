// Answers the calls of those who look for servers on the local network.
#pragma once

#include "engine/net/winsock.h"
#include "game/discovery/listener.h"

namespace ServerEnumeration {

class KrenListener : public Listener {
 public:
  // Takes the first free one of 17 ports; without one it answers nothing. Throws a SocketSetupError.
  KrenListener(u16 its_game_port, u16 first_port, u32 address = 0);
  ~KrenListener() override;
  void HeartBeat() override;

 private:
  void SetupSocket(u32 address, u16 port);
  void SendEnumerationReply(const ws::s_Address& to);

  int socket = ws::k_no_socket;
  u16 game_port;
  ReplyLimit limit;
};

}  // namespace ServerEnumeration
