#include "engine/net/datagrams.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <vector>

#include "base/clock.h"
#include "base/random.h"

namespace {

constexpr int SOCKET_BUFFER = 1 << 20;
constexpr u32 SIM_NET = 0x0A000000;  // simulated machines get 10.0.0.1 upwards

struct s_SimPacket {
  s_NET_Peer from;
  std::vector<u8> data;
};

struct s_SimSocket {
  s_NET_Peer address;
  std::multimap<u64, s_SimPacket> packets;  // by time of arrival
};

struct s_Sim {
  bool on = false, time_only = false;
  u64 now = 1000'000'000;
  s_CRT_Rand random{};
  u32 loss_percent = 0, delay_ms = 0, jitter_ms = 0, double_percent = 0;
  int next_socket = 1;
  std::map<int, s_SimSocket> sockets;
};

s_Sim sim;

bool SimChance(u32 percent) { return (u32)sim.random.Next() % 100 < percent; }

int SimOpen(u32 ip, u16 port) {
  const int socket = sim.next_socket++;
  const s_NET_Peer wanted{ip ? ip : SIM_NET + (u32)socket, port ? port : (u16)(40000 + socket)};
  for (const auto& [other, s] : sim.sockets) {
    if (s.address == wanted) return -1;
  }
  sim.sockets[socket].address = wanted;
  return socket;
}

void SimSend(int socket, const s_NET_Peer& to, const void* data, u32 size) {
  const auto from = sim.sockets.find(socket);
  if (from == sim.sockets.end()) return;
  for (int copies = SimChance(sim.double_percent) ? 2 : 1; copies > 0; --copies) {
    if (SimChance(sim.loss_percent)) continue;
    const u32 delay = sim.delay_ms + (sim.jitter_ms ? (u32)sim.random.Next() % (sim.jitter_ms + 1) : 0);
    for (auto& [other, s] : sim.sockets) {
      if (s.address != to) continue;
      const u8* bytes = static_cast<const u8*>(data);
      s.packets.emplace(sim.now + delay * 1000ull, s_SimPacket{from->second.address, {bytes, bytes + size}});
    }
  }
}

int SimReceive(int socket, s_NET_Peer* from, void* buf, u32 capacity) {
  const auto s = sim.sockets.find(socket);
  if (s == sim.sockets.end()) return -1;
  const auto first = s->second.packets.begin();
  if (first == s->second.packets.end() || first->first > sim.now) return -1;
  const s_SimPacket packet = std::move(first->second);
  s->second.packets.erase(first);
  *from = packet.from;
  if (!packet.data.empty()) std::memcpy(buf, packet.data.data(), std::min<size_t>(capacity, packet.data.size()));
  return (int)packet.data.size();
}

sockaddr_in ToSystem(u32 ip, u16 port) {
  sockaddr_in adr{};
  adr.sin_family = AF_INET;
  adr.sin_addr.s_addr = htonl(ip);
  adr.sin_port = htons(port);
  return adr;
}

}  // namespace

int NET_UdpOpen(u32 ip, u16 port) {
  if (sim.on) return SimOpen(ip, port);
  const int s = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  if (s < 0) return -1;
  const sockaddr_in adr = ToSystem(ip, port);
  if (bind(s, reinterpret_cast<const sockaddr*>(&adr), sizeof(adr)) != 0) {
    close(s);
    return -1;
  }
  setsockopt(s, SOL_SOCKET, SO_RCVBUF, &SOCKET_BUFFER, sizeof(SOCKET_BUFFER));
  setsockopt(s, SOL_SOCKET, SO_SNDBUF, &SOCKET_BUFFER, sizeof(SOCKET_BUFFER));
  return s;
}

void NET_UdpClose(int socket) {
  if (socket < 0) return;
  if (sim.on) {
    sim.sockets.erase(socket);
    return;
  }
  close(socket);
}

u16 NET_UdpPort(int socket) {
  if (sim.on) return sim.sockets[socket].address.port;
  sockaddr_in adr{};
  socklen_t size = sizeof(adr);
  getsockname(socket, reinterpret_cast<sockaddr*>(&adr), &size);
  return ntohs(adr.sin_port);
}

void NET_UdpSend(int socket, const s_NET_Peer& to, const void* data, u32 size) {
  if (sim.on) {
    SimSend(socket, to, data, size);
    return;
  }
  const sockaddr_in adr = ToSystem(to.ip, to.port);
  // A datagram that the system can't take now is lost like one on the wire.
  (void)sendto(socket, data, size, MSG_NOSIGNAL, reinterpret_cast<const sockaddr*>(&adr), sizeof(adr));
}

int NET_UdpReceive(int socket, s_NET_Peer* from, void* buf, u32 capacity) {
  if (sim.on) return SimReceive(socket, from, buf, capacity);
  sockaddr_in adr{};
  socklen_t size = sizeof(adr);
  const ssize_t got = recvfrom(socket, buf, capacity, MSG_TRUNC, reinterpret_cast<sockaddr*>(&adr), &size);
  if (got < 0) return -1;
  *from = {ntohl(adr.sin_addr.s_addr), ntohs(adr.sin_port)};
  return (int)got;
}

u64 NET_Time() { return sim.on || sim.time_only ? sim.now : clk::Real() / 1000; }

void NET_SimSet(u32 seed, u32 loss_percent, u32 delay_ms, u32 jitter_ms, u32 double_percent) {
  sim.on = true;
  sim.random.state = seed;
  sim.loss_percent = loss_percent;
  sim.delay_ms = delay_ms;
  sim.jitter_ms = jitter_ms;
  sim.double_percent = double_percent;
}

void NET_SimTime() {
  sim.now = NET_Time();
  sim.time_only = true;
}

void NET_SimAdvance(u64 us) { sim.now += us; }

void NET_SimEnd() { sim = {}; }
