#include "game/discovery/lan_listener.h"

#include "base/bytes.h"
#include "engine/online/socket_calls.h"
#include "game/discovery/enumeration_errors.h"
#include "game/discovery/lan_enumerator.h"

namespace ServerEnumeration {

constexpr u32 REPLY_MARK = 0xDEADBEEF;

static int OpenBoundSocket(u32 address, u16 port) {
  const int socket = OpenBroadcastSocket("KrenListener::SetupSocket()");
  const ws::s_Address place{ws::INET, SOCK_Htons(port), address};
  if (!SOCK_Bind(socket, &place, sizeof place)) return socket;
  const BindError error(place.ip, place.port);
  SOCK_CloseSocket(socket);
  throw error;
}

KrenListener::KrenListener(u16 its_game_port, u16 first_port, u32 game_address, t_Keys keys)
    : Listener(std::move(keys)), game_port(its_game_port) {
  for (u16 tried = 0; tried <= LAN_PORTS && socket == ws::NO_SOCKET; tried++) {
    try {
      SetupSocket(game_address, static_cast<u16>(first_port + tried));
    } catch (const BindError&) {  // another server of this machine has it
    }
  }
  Start();
}

KrenListener::~KrenListener() {
  Stop();
  for (const int open : {socket, reply_socket})
    if (open != ws::NO_SOCKET) SOCK_CloseSocket(open);
}

// A call to everybody does not reach a socket with an address of its own, but players join the address that answers.
// A game that only this machine can join is not offered to others.
void KrenListener::SetupSocket(u32 game_address, u16 port) {
  socket = OpenBoundSocket(GSU_IsLoopback(game_address) ? ws::inet_addr("127.255.255.255") : 0, port);
  try {
    if (game_address) reply_socket = OpenBoundSocket(game_address, 0);
  } catch (const EnumerationException&) {  // then the system chooses the address
  }
}

void KrenListener::HeartBeat() {
  for (u32 i = 0; i < DATAGRAMS_A_BEAT && socket != ws::NO_SOCKET; i++) {
    u8 call[4096];
    ws::s_Address from;
    int from_size = sizeof from;
    const int length = SOCK_RecvFrom(socket, call, sizeof call, &from, &from_size);
    if (length < 0) {
      if (const int error = SOCK_GetLastError(); error == ws::WSAEWOULDBLOCK || error == ws::WSAECONNRESET) return;
      throw CannotRecv("KrenListener::HeartBeat()");
    }
    // A reply is never answered: two servers would go on for ever.
    if (s_ByteReader(call, static_cast<size_t>(length)).U32() != REPLY_MARK && limit.Allows(from.ip))
      SendEnumerationReply(from);
  }
}

void KrenListener::SendEnumerationReply(const ws::s_Address& to) {
  s_ByteWriter reply;
  reply.U32(REPLY_MARK);
  reply.U16(game_port);
  reply.U16(0);
  {
    const Locked locked(this);
    for (const auto& [key, value] : dictionary) {
      reply.TextZ(key);
      reply.TextZ(value.text);
    }
  }
  const int length = static_cast<int>(reply.bytes.size());
  const int from = reply_socket != ws::NO_SOCKET ? reply_socket : socket;
  if (SOCK_SendTo(from, reply.bytes.data(), length, &to, sizeof to) != length)
    throw CannotSend("KrenListener::SendEnumerationReply()", to.ip, to.port);
}

}  // namespace ServerEnumeration
