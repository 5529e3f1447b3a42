// The server's entrance: only those who prove that they receive at their address get as far as the join check.
#pragma once

#include <array>
#include <vector>

#include "engine/net/wire.h"

enum class e_NET_Asker { waiting, checked, answered };

struct s_NET_Asker {
  int socket = -1;
  s_NET_Peer peer;
  s_NET_Request request{};
  e_NET_Asker state = e_NET_Asker::waiting;
  std::vector<u8> answer{};  // the whole packet, repeated when it got lost
  u64 heard = 0, next_wait = 0, answered = 0;
};

// How often an address may ask within a second. Of fixed size: strangers can't make it grow.
class c_NET_Meter {
 public:
  explicit c_NET_Meter(u32 limit) : limit(limit) {}
  bool Allow(u32 ip, u64 now);

 private:
  struct s_Entry {
    u32 ip = 0, count = 0;
    u64 start = 0;
  };
  u32 limit;
  std::array<s_Entry, 256> entries;
};

class c_NET_Door {
 public:
  void Open();  // a new key for cookies
  bool TakeHello(int socket, const s_NET_Peer& from, const u8* data, u32 size, u64 now);
  // Known requests get their answer again. `may_enter` tells whether there is room for one more from there.
  bool TakeRequest(int socket, const s_NET_Peer& from, s_NET_Request request, bool may_enter, u64 now);
  void Tick(u64 now);  // tells those who wait that they still do, and forgets old ones

  // The next one whose join check is due; it counts as checked from here on.
  const s_NET_Asker* Next();
  void Answer(const s_NET_Peer& peer, const s_NET_Answer& answer, u64 now);
  u32 CountWaiting(u32 ip) const;

 private:
  u64 Cookie(const s_NET_Peer& from, u64 nonce, u16 slot) const;
  s_NET_Asker* Find(const s_NET_Peer& peer, u64 nonce);

  std::array<u8, 16> key{};
  c_NET_Meter hellos{20}, requests{3};
  std::vector<s_NET_Asker> askers;
};

// Programs of this machine are not held to the limits for each address.
inline bool NET_IsThisMachine(u32 ip) { return ip >> 24 == 127; }
