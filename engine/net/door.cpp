/*
 * Admits strangers in two steps, and keeps no asker for the first. A hello is answered with a
 * cookie computed from address, nonce and time slot; a request must bring it back before it enters
 * the list of askers. From there Next hands out those due for the join check, Answer stores and
 * sends the result, and a repeated request gets the stored packet again. Tick sends notices to
 * those who wait and forgets old entries.
 */
#include "engine/net/door.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/hash.h"
#include "base/random.h"

namespace {

// A cookie counts in its own slot and the next one, so it lasts between 16 and 32 seconds.
constexpr u64 SLOT = 16 * NET_SECOND;
constexpr u64 GONE = 10 * NET_SECOND;    // who waits and asks no more
constexpr u64 REPEAT = 10 * NET_SECOND;  // an answer can be asked for again
// An asker is remembered while its cookie counts: a request played back later must not become a second client.
constexpr u64 REMEMBERED = 2 * SLOT;
constexpr u32 WAITING_MOST = 32, ASKERS_MOST = 128;

u16 SlotOf(u64 now) { return (u16)(now / SLOT); }

template <class T>
void SendTo(const s_NET_Peer& to, int socket, const T& packet) {
  const std::vector<u8> bytes = NET_WritePacket(packet);
  NET_UdpSend(socket, to, bytes.data(), (u32)bytes.size());
}

}  // namespace

bool c_NET_Meter::Allow(u32 ip, u64 now) {
  if (NET_IsThisMachine(ip)) return true;
  // The top 8 bits of the product give an index from 0 to 255, which fits the table.
  s_Entry& e = entries[(ip * 2654435761u) >> 24];
  if (e.ip != ip || now - e.start >= NET_SECOND) e = {ip, 0, now};
  // Refused calls count too but don't move the start, so with a limit of 3 the fourth call fails
  // until the second is over.
  return ++e.count <= limit;
}

// Cookies made with the former key stop matching.
void c_NET_Door::Open() { GetSystemRandom(key.data(), key.size()); }

u64 c_NET_Door::Cookie(const s_NET_Peer& from, u64 nonce, u16 slot) const {
  s_ByteWriter w;
  w.U32(from.ip);
  w.U16(from.port);
  w.U64(nonce);
  w.U16(slot);
  return SipHash(w.bytes.data(), w.bytes.size(), key);
}

// The pointer leads into the vector and holds only until `askers` changes.
s_NET_Asker* c_NET_Door::Find(const s_NET_Peer& peer, u64 nonce) {
  const auto found = std::find_if(askers.begin(), askers.end(),
                                  [&](const s_NET_Asker& a) { return a.peer == peer && a.request.nonce == nonce; });
  return found == askers.end() ? nullptr : &*found;
}

// An ip of 0 counts everybody. Those already checked still count, as they have no answer yet.
u32 c_NET_Door::CountWaiting(u32 ip) const {
  return (u32)std::count_if(askers.begin(), askers.end(), [&](const s_NET_Asker& a) {
    return a.state != e_NET_Asker::answered && (!ip || a.peer.ip == ip);
  });
}

bool c_NET_Door::TakeHello(int socket, const s_NET_Peer& from, const u8* data, u32 size, u64 now) {
  s_NET_Hello hello;
  if (!NET_ReadPacket(data, size, &hello) || hello.protocol != NET_PROTOCOL || !hellos.Allow(from.ip, now)) {
    return false;
  }
  const u16 slot = SlotOf(now);
  SendTo(from, socket, s_NET_Cookie{slot, hello.nonce, Cookie(from, hello.nonce, slot)});
  return true;
}

bool c_NET_Door::TakeRequest(int socket, const s_NET_Peer& from, s_NET_Request request, bool may_enter, u64 now) {
  // Repeats skip cookie and limits: the asker passed them once, and its cookie may have expired
  // while it waited.
  if (s_NET_Asker* known = Find(from, request.nonce)) {
    known->heard = now;
    if (known->state != e_NET_Asker::answered) return true;
    if (known->answered + REPEAT < now) return false;
    NET_UdpSend(known->socket, from, known->answer.data(), (u32)known->answer.size());
    return true;
  }
  // The difference wraps: slot 5 in slot 6 gives 1, but slot 7 in slot 6 gives 65535 and is
  // refused.
  const u16 age = (u16)(SlotOf(now) - request.slot);
  if (age > 1 || request.cookie != Cookie(from, request.nonce, request.slot)) return false;
  if (!requests.Allow(from.ip, now) || !may_enter || CountWaiting(0) >= WAITING_MOST) return false;
  // Fewer than 32 are unanswered here, so a full list of 128 holds at least 97 answered ones and
  // the search can't come back empty.
  if (askers.size() >= ASKERS_MOST) {
    askers.erase(std::find_if(askers.begin(), askers.end(),
                              [](const s_NET_Asker& a) { return a.state == e_NET_Asker::answered; }));
  }
  askers.push_back(
      {.socket = socket, .peer = from, .request = std::move(request), .heard = now, .next_wait = now + NET_SECOND});
  return true;
}

void c_NET_Door::Tick(u64 now) {
  std::erase_if(askers, [&](const s_NET_Asker& a) {
    if (a.state == e_NET_Asker::answered) return a.answered + REMEMBERED < now;
    // A checked asker stays however long it is silent, because its answer is still to come.
    return a.state == e_NET_Asker::waiting && a.heard + GONE < now;
  });
  for (s_NET_Asker& a : askers) {
    if (a.state == e_NET_Asker::answered || a.next_wait > now) continue;
    SendTo(a.peer, a.socket, s_NET_Wait{a.request.nonce});
    a.next_wait = now + NET_SECOND;
  }
}

const s_NET_Asker* c_NET_Door::Next() {
  for (s_NET_Asker& a : askers) {
    if (a.state != e_NET_Asker::waiting) continue;
    a.state = e_NET_Asker::checked;
    return &a;
  }
  return nullptr;
}

void c_NET_Door::Answer(const s_NET_Peer& peer, const s_NET_Answer& answer, u64 now) {
  s_NET_Asker* a = Find(peer, answer.nonce);
  if (!a) return;
  a->state = e_NET_Asker::answered;
  a->answered = now;
  a->answer = NET_WritePacket(answer);
  // Just the join data goes; the nonce must stay for Find to recognise repeats.
  a->request.join.clear();
  NET_UdpSend(a->socket, peer, a->answer.data(), (u32)a->answer.size());
}
