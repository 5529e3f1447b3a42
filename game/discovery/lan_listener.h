// Answers the calls of those who look for servers on the local network.
#pragma once

#include "game/discovery/listener.h"
#include "game/discovery/sockets.h"

namespace ServerEnumeration {

class KrenListener : public Listener {
 public:
  // Takes the first free one of 17 ports; without one it answers nothing. Throws a SocketSetupError.
  // game_address: network order, 0 for a game at all addresses of this machine.
  KrenListener(u16 its_game_port, u16 first_port, u32 game_address = 0, t_Keys keys = {});
  ~KrenListener() override;
  void HeartBeat() override;

 private:
  void SetupSocket(u32 game_address, u16 port);
  void SendEnumerationReply(const ws::s_Address& to);

  s_SOCK_Use sockets;
  int socket = ws::NO_SOCKET;
  int reply_socket = ws::NO_SOCKET;  // at the game's address, when it has one
  u16 game_port;
  ReplyLimit limit;
};

}  // namespace ServerEnumeration
