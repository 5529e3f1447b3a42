#include "game/discovery/lan_listener.h"

#include "base/bytes.h"
#include "game/discovery/enumeration_errors.h"
#include "game/discovery/lan_enumerator.h"
#include "game/discovery/sockets.h"

namespace ServerEnumeration {

constexpr u32 REPLY_MARK = 0xDEADBEEF;

KrenListener::KrenListener(u16 its_game_port, u16 first_port, u32 address) : game_port(its_game_port) {
  constexpr u16 version = 0x0101;
  SOCK_Init(&version);
  for (u16 tried = 0; tried <= LAN_PORTS && socket == ws::k_no_socket; tried++) {
    try {
      SetupSocket(address, static_cast<u16>(first_port + tried));
    } catch (const BindError&) {  // another server of this machine has it
    }
  }
  Start();
}

KrenListener::~KrenListener() {
  Stop();
  if (socket != ws::k_no_socket) SOCK_CloseSocket(socket);
  SOCK_Exit();
}

void KrenListener::SetupSocket(u32 address, u16 port) {
  const int fresh = OpenBroadcastSocket("KrenListener::SetupSocket()");
  const ws::s_Address place{ws::k_inet, ws::htons(port), address};
  if (SOCK_Bind(fresh, &place, sizeof place)) {
    const BindError error(place.ip, place.port);
    SOCK_CloseSocket(fresh);
    throw error;
  }
  socket = fresh;
}

void KrenListener::HeartBeat() {
  for (u32 i = 0; i < DATAGRAMS_A_BEAT && socket != ws::k_no_socket; i++) {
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
  reply.U32(REPLY_MARK), reply.U16(game_port), reply.U16(0);
  {
    const Locked locked(this);
    for (const auto& [key, value] : dictionary) reply.TextZ(key), reply.TextZ(value.text);
  }
  const int length = static_cast<int>(reply.bytes.size());
  if (SOCK_SendTo(socket, reply.bytes.data(), length, &to, sizeof to) != length)
    throw CannotSend("KrenListener::SendEnumerationReply()", to.ip, to.port);
}

}  // namespace ServerEnumeration
