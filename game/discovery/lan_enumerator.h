// Finds the servers of the local network: calls out to all machines and collects answers for three seconds.
#pragma once

#include <string_view>

#include "game/discovery/enumerator.h"
#include "game/discovery/sockets.h"

namespace ServerEnumeration {

constexpr u16 LAN_FIRST_PORT = 19966, LAN_PORTS = 16;
constexpr u32 LAN_REPLY_HEAD = 8;  // bytes: mark, game port, two unused; then keys and values, each with a zero

int OpenBroadcastSocket(const char* where);  // one that never waits; throws a SocketSetupError

class KrenLanEnumerator : public Enumerator {
 public:
  explicit KrenLanEnumerator(ServerList* found) : list(found) {}
  ~KrenLanEnumerator() override { CloseSocket(); }

  void Enumerate(const char* filter) override;
  void Stop() override;
  bool IsDone() const override { return !running; }
  void HeartBeat() override;

 private:
  void SetupSocket();
  void CloseSocket();
  void ReadReply(u32 address, std::string_view reply, u32 ping);

  s_SOCK_Use sockets;
  ServerList* list;
  int socket = ws::NO_SOCKET;
  bool running = false;
  u32 start_time = 0;  // milliseconds
};

}  // namespace ServerEnumeration
