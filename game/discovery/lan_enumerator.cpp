/*
 * Probes a range of ports and lists the servers that answer. Enumerate opens a socket if there is
 * none, sends the probes and starts the clock; HeartBeat then passes waiting replies to ReadReply
 * until the time is up. Commands run on the way may stop the search, so `running` is looked at
 * again after them. Failures to open, send or receive leave as exceptions.
 */
#include "game/discovery/lan_enumerator.h"

#include <algorithm>

#include "engine/online/socket_calls.h"
#include "game/core/system/time.h"
#include "game/discovery/enumeration_errors.h"

namespace ServerEnumeration {

void KrenLanEnumerator::CloseSocket() {
  if (socket != ws::NO_SOCKET) SOCK_CloseSocket(socket);
  // With the handle reset, a second call does nothing and the next Enumerate opens a new socket.
  socket = ws::NO_SOCKET;
}

void KrenLanEnumerator::Stop() {
  running = false;
  CloseSocket();
}

int OpenBroadcastSocket(const char* where) {
  const int socket = SOCK_UDPSocket();
  if (socket == ws::NO_SOCKET) throw SocketSetupError(where, "can't open socket");
  // Both calls return nonzero on failure; the second is made only if the first succeeded.
  const char* const failure = SOCK_SetBlocking(socket, false)   ? "can't set socket to non-blocking"
                              : SOCK_SetBroadcast(socket, true) ? "can't enable broadcasting on socket"
                                                                : nullptr;
  if (!failure) return socket;
  const SocketSetupError error(where, failure);  // first: closing may change the socket layer's last error
  SOCK_CloseSocket(socket);
  throw error;
}

void KrenLanEnumerator::SetupSocket() { socket = OpenBroadcastSocket("KrenLanEnumerator::SetupSocket()"); }

void KrenLanEnumerator::Enumerate(const char*) {
  constexpr u32 EVERYBODY = 0xFFFFFFFF, THIS_MACHINE = 0x7FFFFFFF;
  constexpr u8 PROBE = 0;
  if (socket == ws::NO_SOCKET) SetupSocket();
  for (u16 port = LAN_FIRST_PORT; port < LAN_FIRST_PORT + LAN_PORTS; port++) {
    // Where there is a network, a call to everybody never reaches a server that only this machine can join.
    const ws::s_Address here{ws::INET, SOCK_Htons(port), SOCK_Htonl(THIS_MACHINE)};
    // The result is ignored: the send to everybody decides whether the search fails.
    SOCK_SendTo(socket, &PROBE, 1, &here, sizeof here);
    const ws::s_Address to{ws::INET, SOCK_Htons(port), SOCK_Htonl(EVERYBODY)};
    if (SOCK_SendTo(socket, &PROBE, 1, &to, sizeof to) == 1) continue;
    // Built before Stop, since closing the socket may change the last error.
    const CannotSend error("KrenLanEnumerator::Enumerate()", to.ip, to.port);
    Stop();
    throw error;
  }
  running = true;
  start_time = W_GetTime();
}

// For "map", zero, "dust", zero, the key ends at 3, the value is "dust" and nothing is left. A
// last value may lack its zero, as min keeps the cut inside the text; a last key without one is
// dropped.
static void ReadKeys(std::string_view pairs, ServerEntry* entry) {
  for (size_t key_end; (key_end = pairs.find('\0')) != std::string_view::npos;) {
    const std::string_view rest = pairs.substr(key_end + 1), value = rest.substr(0, rest.find('\0'));
    entry->keys.SetString(std::string(pairs.substr(0, key_end)), std::string(value));
    pairs = rest.substr(std::min(value.size() + 1, rest.size()));
  }
}

// A server of this machine answers at each of its addresses.
static bool IsListedAtOther(const ServerList& list, u32 address, u16 port) {
  const std::vector<u32> own = GSU_LocalHost();
  // The first of this machine's addresses to answer on a port keeps the entry; servers elsewhere
  // are not affected.
  return std::ranges::count(own, address) &&
         std::ranges::any_of(own, [&](u32 other) { return other != address && list.Find(other, port); });
}

void KrenLanEnumerator::ReadReply(u32 address, std::string_view reply, u32 ping) {
  constexpr size_t PORT_AT = 4;
  if (reply.size() < PORT_AT + 2) return;
  // Low byte first: FE 4D gives 0x4DFE, which is 19966. Without the casts to u8, a signed char
  // such as FE would spread its sign over the high byte.
  const u16 port = static_cast<u16>(static_cast<u8>(reply[PORT_AT]) | static_cast<u8>(reply[PORT_AT + 1]) << 8);
  if (!list->Find(address, port)) {
    if (IsListedAtOther(*list, address, port)) return;
    ServerEntry* const fresh = list->Add(std::make_unique<ServerEntry>(address, port));
    if (added) added->Execute(fresh);
  }
  // Looked up afresh, because the command may have stopped the search or removed the entry.
  ServerEntry* const entry = running ? list->Find(address, port) : nullptr;
  if (!entry) return;
  entry->keys.SetInt("ping", static_cast<int>(ping));
  // A reply of 6 or 7 bytes still gets its server listed with a ping, but brings no keys and runs
  // no update.
  if (reply.size() < LAN_REPLY_HEAD) return;
  ReadKeys(reply.substr(LAN_REPLY_HEAD), entry);
  if (updated) updated->Execute(entry);
}

void KrenLanEnumerator::HeartBeat() {
  constexpr u32 PATIENCE = 3000, MOST_REPLIES = 100;
  if (!running) return;
  // Unsigned, so it holds when the clock wraps: from 0xFFFFFF00 to 0x100 makes 512. It also serves
  // as the ping of each reply read in this beat, counted from the start of the search.
  const u32 passed = W_GetTime() - start_time;
  if (passed > PATIENCE) {
    // Stop comes first, so that the command finds the search done and may start another.
    Stop();
    if (complete) complete->Execute(nullptr);
    return;
  }
  // The limit keeps a flood of replies from holding up the caller; the rest wait for the next
  // beat.
  for (u32 i = 0; i < MOST_REPLIES && running; i++) {
    char reply[4096];
    ws::s_Address from;
    int from_size = sizeof from;
    const int length = SOCK_RecvFrom(socket, reply, sizeof reply, &from, &from_size);
    if (length < 0 && SOCK_GetLastError() == ws::WSAEWOULDBLOCK) return;
    if (length < 0) throw CannotRecv("KrenLanEnumerator::HeartBeat()");
    ReadReply(from.ip, {reply, static_cast<size_t>(length)}, passed);
  }
}

}  // namespace ServerEnumeration
