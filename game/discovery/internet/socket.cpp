#include "game/discovery/internet/socket.h"

#include <algorithm>
#include <utility>

bool c_GSU_Socket::Open(ws::e_Type type) {
  Close();
  handle = ws::socket(ws::k_inet, type, type == ws::k_stream ? ws::k_tcp : ws::k_udp);
  if (u32 on = 1; IsOpen() && ws::ioctlsocket(handle, ws::k_non_blocking, &on)) Close();
  return IsOpen();
}

void c_GSU_Socket::Close() {
  if (IsOpen()) ws::closesocket(std::exchange(handle, ws::k_no_socket));
}

bool c_GSU_Socket::CanRead() const {
  int readable = 0;
  return IsOpen() && ws::select(handle, &readable, nullptr, nullptr) == 1;
}

void c_GSU_Socket::SendTo(std::span<const u8> bytes, const ws::s_Address& to) const {
  ws::sendto(handle, bytes.data(), static_cast<int>(bytes.size()), 0, &to, sizeof to);
}

std::span<const u8> c_GSU_Socket::ReceiveFrom(std::span<u8> room, ws::s_Address* from) const {
  int from_size = sizeof *from;
  const int length = ws::recvfrom(handle, room.data(), static_cast<int>(room.size()), 0, from, &from_size);
  return room.first(static_cast<size_t>(std::max(length, 0)));
}

std::optional<ws::s_Address> GSU_Resolve(const char* host, u16 port) {
  const ws::s_Host* const found = *host ? ws::gethostbyname(host) : nullptr;
  if (!found || !found->count) return std::nullopt;
  return ws::s_Address{ws::k_inet, ws::htons(port), found->ip[0]};
}

std::vector<u32> GSU_LocalHost() {
  char name[256];
  const ws::s_Host* const own = ws::gethostname(name, sizeof name) ? nullptr : ws::gethostbyname(name);
  return own ? std::vector<u32>(own->ip, own->ip + own->count) : std::vector<u32>();
}
