// A socket that never waits, for talking to the online services and to servers on the internet.
#pragma once

#include <span>

#include "engine/online/socket_calls.h"

class c_GSU_Socket {
 public:
  c_GSU_Socket() { GSU_SocketStartup(); }
  ~c_GSU_Socket() {
    Close();
    GSU_SocketCleanup();
  }
  c_GSU_Socket(const c_GSU_Socket&) = delete;
  c_GSU_Socket& operator=(const c_GSU_Socket&) = delete;

  bool Open(ws::e_Type type);
  void Close();
  bool IsOpen() const { return handle != ws::NO_SOCKET; }
  bool CanRead() const { return GSU_CanRead(handle); }

  void SendTo(std::span<const u8> bytes, const ws::s_Address& to) const;
  // One datagram of at most the size of `room`; a longer one is lost and reads as empty.
  std::span<const u8> ReceiveFrom(std::span<u8> room, ws::s_Address* from) const;

  int handle = ws::NO_SOCKET;
};
