// Datagrams and the time that goes with them: the system's UDP sockets, or a simulated wire in memory.
#pragma once

#include <functional>

#include "base/types.h"

constexpr u32 NET_DATAGRAM = 1200;
constexpr u32 NET_DATAGRAMS_OF_TICK = 2000;  // more wait for the next one

struct s_NET_Peer {
  u32 ip = 0;  // host byte order, like the port
  u16 port = 0;
  bool operator==(const s_NET_Peer&) const = default;
};

// -1: the address is taken or not ours. ip 0 listens on any address, port 0 lets the system choose.
int NET_UdpOpen(u32 ip, u16 port);
void NET_UdpClose(int socket);
u16 NET_UdpPort(int socket);
void NET_UdpSend(int socket, const s_NET_Peer& to, const void* data, u32 size);
// Hands over what waits, the oldest first. What is longer than NET_DATAGRAM may be cut, but still is.
using t_NET_Take = std::function<void(const s_NET_Peer& from, const u8* data, u32 size)>;
void NET_UdpReceive(int socket, const t_NET_Take& take);

// What a thread sends while it holds one of these leaves together at the end: a server with many players would spend
// more time on calling the system than on its links.
class c_NET_SendTogether {
 public:
  c_NET_SendTogether();
  ~c_NET_SendTogether();
  c_NET_SendTogether(const c_NET_SendTogether&) = delete;
  c_NET_SendTogether& operator=(const c_NET_SendTogether&) = delete;
};

u64 NET_Time();  // microseconds, never 0
constexpr u64 NET_MS = 1000, NET_SECOND = 1000 * NET_MS;

// The wire is simulated from the first NET_SimSet to NET_SimEnd; sockets must not live across either.
void NET_SimSet(u32 seed, u32 loss_percent, u32 delay_ms, u32 jitter_ms, u32 double_percent);
void NET_SimTime();  // only the time, from where it stands now
void NET_SimAdvance(u64 us);
void NET_SimEnd();
