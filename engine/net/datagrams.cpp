/*
 * Moves UDP datagrams through the system's sockets or, once `sim.on` is set, through a wire in
 * memory whose clock moves only when told to. The socket functions test that switch first, so
 * callers use the same calls in both modes. Real sends gather in a thread-local mailbag and leave
 * in batches; real receives fill a second mailbag and go to a callback one by one. The simulated
 * state is one global that takes no lock here.
 */
#include "engine/net/datagrams.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <array>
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
  // With `time_only` alone, sockets stay the system's and just NET_Time reads from here.
  bool on = false, time_only = false;
  u64 now = 1000 * NET_SECOND;
  s_CRT_Rand random{};
  u32 loss_percent = 0, delay_ms = 0, jitter_ms = 0, double_percent = 0;
  int next_socket = 1;
  std::map<int, s_SimSocket> sockets;
};

s_Sim sim;

// The remainder is 0 to 99, so 0 percent never hits and 100 always does.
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
  // Each copy draws its own loss and delay, so a doubled datagram may arrive twice, once or not at
  // all.
  for (int copies = SimChance(sim.double_percent) ? 2 : 1; copies > 0; copies--) {
    if (SimChance(sim.loss_percent)) continue;
    const u32 delay = sim.delay_ms + (sim.jitter_ms ? (u32)sim.random.Next() % (sim.jitter_ms + 1) : 0);
    for (auto& [other, s] : sim.sockets) {
      if (s.address != to) continue;
      const u8* bytes = static_cast<const u8*>(data);
      // Sorted by arrival, so with jitter a later datagram can overtake an earlier one.
      s.packets.emplace(sim.now + delay * NET_MS, s_SimPacket{from->second.address, {bytes, bytes + size}});
    }
  }
}

void SimReceive(int socket, const t_NET_Take& take) {
  const auto s = sim.sockets.find(socket);
  if (s == sim.sockets.end()) return;
  std::multimap<u64, s_SimPacket>& packets = s->second.packets;
  for (u32 i = 0; i < NET_DATAGRAMS_OF_TICK && !packets.empty() && packets.begin()->first <= sim.now; i++) {
    // The packet leaves the queue before the callback runs, because the callback may send and so
    // change this queue.
    const s_SimPacket packet = std::move(packets.begin()->second);
    packets.erase(packets.begin());
    take(packet.from, packet.data.data(), (u32)packet.data.size());
  }
}

sockaddr_in ToSystem(u32 ip, u16 port) {
  sockaddr_in adr{};
  adr.sin_family = AF_INET;
  adr.sin_addr.s_addr = htonl(ip);
  adr.sin_port = htons(port);
  return adr;
}

// Datagrams for one call to the system.
struct s_Mail {
  sockaddr_in address;
  std::array<u8, NET_DATAGRAM + 1> data;  // one more shows that it is too long
};

class c_Mailbag {
 public:
  static constexpr u32 ROOM = 32;

  // The headers point into this object's own arrays, so a copied or moved mailbag would still
  // point at the old one.
  c_Mailbag() {
    for (u32 i = 0; i < ROOM; i++) {
      parts[i].iov_base = mail[i].data.data();
      headers[i].msg_hdr.msg_name = &mail[i].address;
      headers[i].msg_hdr.msg_iov = &parts[i];
      headers[i].msg_hdr.msg_iovlen = 1;
    }
  }
  // A failed call counts as one datagram, so the loop always moves on: if 3 of 5 leave and the
  // fourth fails, the fifth is still tried.
  void Send() {
    // A datagram that the system can't take now is lost like one on the wire.
    for (u32 i = 0; i < count;) i += (u32)std::max(sendmmsg(socket, &headers[i], count - i, MSG_NOSIGNAL), 1);
    count = 0;
  }
  void Add(int from, const sockaddr_in& to, const void* data, u32 size) {
    // One system call serves one socket, so a change of socket sends what was gathered for the
    // previous one.
    if (count == ROOM || from != socket) Send();
    socket = from;
    mail[count].address = to;
    std::memcpy(mail[count].data.data(), data, size);
    Prepare(count++, size);
  }
  // The number of datagrams that came.
  u32 Receive(int from) {
    // The system overwrites the address lengths on each receive, so they are set again before
    // every call.
    for (u32 i = 0; i < ROOM; i++) Prepare(i, (u32)mail[i].data.size());
    // An error, which includes an empty non-blocking socket, counts as no datagrams.
    return (u32)std::max(recvmmsg(from, headers.data(), ROOM, 0, nullptr), 0);
  }
  void HandOver(u32 i, const t_NET_Take& take) const {
    const sockaddr_in& from = mail[i].address;
    take({ntohl(from.sin_addr.s_addr), ntohs(from.sin_port)}, mail[i].data.data(), headers[i].msg_len);
  }

 private:
  void Prepare(u32 i, u32 size) {
    parts[i].iov_len = size;
    headers[i].msg_hdr.msg_namelen = sizeof(sockaddr_in);
  }

  std::array<s_Mail, ROOM> mail;
  std::array<iovec, ROOM> parts{};
  std::array<mmsghdr, ROOM> headers{};
  int socket = -1;
  u32 count = 0;  // to be sent
};

struct s_Outgoing {
  u32 holders = 0;
  c_Mailbag mail;
};
thread_local s_Outgoing outgoing;

}  // namespace

c_NET_SendTogether::c_NET_SendTogether() { outgoing.holders++; }
c_NET_SendTogether::~c_NET_SendTogether() {
  // Holders can be nested; the last one to go sends.
  if (!--outgoing.holders) outgoing.mail.Send();
}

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
  if (size > NET_DATAGRAM) return;  // nobody would take it
  outgoing.mail.Add(socket, ToSystem(to.ip, to.port), data, size);
  if (!outgoing.holders) outgoing.mail.Send();
}

void NET_UdpReceive(int socket, const t_NET_Take& take) {
  if (sim.on) return SimReceive(socket, take);
  // The callback must not receive on the same thread: that would overwrite datagrams not yet
  // handed over.
  static thread_local c_Mailbag mail;
  u32 taken = 0, came;
  do {
    came = mail.Receive(socket);
    for (u32 i = 0; i < came; i++) mail.HandOver(i, take);
    // A full batch suggests that more is waiting. The limit is tested between batches, so up to 63
    // * 32 = 2016 datagrams can be taken.
    taken += came;
  } while (came == c_Mailbag::ROOM && taken < NET_DATAGRAMS_OF_TICK);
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
  // Read before the switch is set, since afterwards NET_Time would return the simulated start
  // value.
  sim.now = NET_Time();
  sim.time_only = true;
}

void NET_SimAdvance(u64 us) { sim.now += us; }

// Also drops all simulated sockets and undelivered packets, and sets the clock back to its start.
void NET_SimEnd() { sim = {}; }
