// A socket that never waits, for talking to the online services and to servers on the internet.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "engine/net/winsock.h"
#include "engine/online/service_hosts.h"

class c_GSU_Socket {
 public:
  c_GSU_Socket() { ws::WSAStartup(0x0101); }
  ~c_GSU_Socket() { Close(), ws::WSACleanup(); }
  c_GSU_Socket(const c_GSU_Socket&) = delete;
  c_GSU_Socket& operator=(const c_GSU_Socket&) = delete;

  bool Open(ws::e_Type type);
  void Close();
  bool IsOpen() const { return handle != ws::k_no_socket; }
  bool CanRead() const;

  void SendTo(std::span<const u8> bytes, const ws::s_Address& to) const;
  // One datagram of at most the size of `room`; a longer one is lost and reads as empty.
  std::span<const u8> ReceiveFrom(std::span<u8> room, ws::s_Address* from) const;

  int handle = ws::k_no_socket;
};

// Both need a socket object alive. `host` is dotted or a name; the empty one is never looked up.
std::optional<ws::s_Address> GSU_Resolve(const char* host, u16 port);
std::vector<u32> GSU_LocalHost();  // this machine's addresses

inline bool GSU_SameAddress(const ws::s_Address& a, const ws::s_Address& b) { return a.ip == b.ip && a.port == b.port; }
