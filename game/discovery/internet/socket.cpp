/*
 * Wraps a non-blocking socket: a failed Open leaves it closed, and a datagram that cannot be sent
 * is dropped without word to the caller.
 */
#include "game/discovery/internet/socket.h"

#include <algorithm>
#include <utility>

bool c_GSU_Socket::Open(ws::e_Type type) {
  Close();
  handle = ws::socket(ws::INET, type, type == ws::STREAM ? ws::TCP : ws::UDP);
  if (IsOpen() && !GSU_SetBlocking(handle, false)) Close();
  return IsOpen();
}

void c_GSU_Socket::Close() {
  if (IsOpen()) ws::closesocket(std::exchange(handle, ws::NO_SOCKET));
}

void c_GSU_Socket::SendTo(std::span<const u8> bytes, const ws::s_Address& to) const {
  ws::sendto(handle, bytes.data(), static_cast<int>(bytes.size()), 0, &to, sizeof to);
}

std::span<const u8> c_GSU_Socket::ReceiveFrom(std::span<u8> room, ws::s_Address* from) const {
  int from_size = sizeof *from;
  const int length = ws::recvfrom(handle, room.data(), static_cast<int>(room.size()), 0, from, &from_size);
  // Nothing waiting, an error and an empty datagram all come out as an empty span.
  return room.first(static_cast<size_t>(std::max(length, 0)));
}
