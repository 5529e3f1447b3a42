// A long way between a player and a server: what he sends there and gets back passes through here, comes frames later,
// and not all of it comes. Many fit into one process; the game on both ends is none the wiser.
#pragma once

#include <random>
#include <stdexcept>
#include <vector>

#include "engine/net/datagrams.h"

class c_TST_BadLine {
 public:
  // `delay` frames each way, and up to as many again as `jitter`. Both addresses in host order.
  c_TST_BadLine(const s_NET_Peer& from, const s_NET_Peer& to, u32 delay, u32 jitter, u32 loss_percent)
      : loss_percent(loss_percent), server(to), delay(delay), jitter(jitter), random(from.port) {
    ends[0] = NET_UdpOpen(from.ip, from.port);
    ends[1] = NET_UdpOpen(from.ip, 0);
    if (ends[0] < 0 || ends[1] < 0) throw std::runtime_error("no line");
  }
  ~c_TST_BadLine() {
    for (const int end : ends) NET_UdpClose(end);
  }
  c_TST_BadLine(const c_TST_BadLine&) = delete;
  c_TST_BadLine& operator=(const c_TST_BadLine&) = delete;

  u32 loss_percent;

  void PlayFrame() {
    frame++;
    for (const int end : {0, 1}) Take(end);
    std::erase_if(packets, [&](const s_Packet& p) {
      if (p.due > frame) return false;
      NET_UdpSend(ends[p.end], p.end ? server : player, p.data.data(), static_cast<u32>(p.data.size()));
      return true;
    });
  }

 private:
  struct s_Packet {
    u32 due = 0;
    int end = 0;  // that it leaves from
    std::vector<u8> data;
  };

  void Take(int end) {
    NET_UdpReceive(ends[end], [&](const s_NET_Peer& from, const u8* bytes, u32 size) {
      if (end == 0) player = from;
      if (random() % 100 < loss_percent) return;
      packets.push_back({frame + delay + static_cast<u32>(random() % (jitter + 1)), 1 - end, {bytes, bytes + size}});
    });
  }

  s_NET_Peer server, player;
  u32 delay, jitter, frame = 0;
  std::minstd_rand random;
  int ends[2];  // towards the player, towards the server
  std::vector<s_Packet> packets;
};
