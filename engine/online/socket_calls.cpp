/*
 * Thin wrappers around Winsock that turn its return codes into plain answers and let a pending
 * name lookup be told from a failed one.
 */
#include "engine/online/socket_calls.h"

void GSU_SocketStartup() { ws::WSAStartup(0x0101); }
void GSU_SocketCleanup() { ws::WSACleanup(); }

bool GSU_SetBlocking(int socket, bool blocking) {
  // The call wants the opposite flag: 1 means not blocking.
  u32 non_blocking = !blocking;
  return ws::ioctlsocket(socket, ws::NON_BLOCKING, &non_blocking) == 0;
}

bool GSU_SetRecvBufferSize(int socket, int size) {
  return ws::setsockopt(socket, ws::SOCKET_LEVEL, ws::RECV_BUFFER, &size, sizeof size) == 0;
}

int GSU_GetRecvBufferSize(int socket) {
  int size = 0, room = sizeof size;
  return ws::getsockopt(socket, ws::SOCKET_LEVEL, ws::RECV_BUFFER, &size, &room) ? ws::SOCKET_ERROR : size;
}

int GSU_Select(int socket, int* can_read, int* can_write, int* failed) {
  return ws::select(socket, can_read, can_write, failed);
}

bool GSU_CanRead(int socket) {
  int readable = 0;
  // One flag is passed, so the count is 1 when readable; 0 and -1 both give false.
  return socket != ws::NO_SOCKET && GSU_Select(socket, &readable, nullptr, nullptr) == 1;
}

std::optional<ws::s_Address> GSU_Resolve(const char* host, u16 port, bool* asking) {
  const ws::s_Host* const found = *host ? ws::gethostbyname(host) : nullptr;
  // "Try again" is the one failure that may still become an address; other errors leave `asking`
  // false.
  if (asking) *asking = *host && !found && ws::WSAGetLastError() == ws::WSATRY_AGAIN;
  if (!found || !found->count) return std::nullopt;
  return ws::s_Address{ws::INET, ws::htons(port), found->ip[0]};
}

std::vector<u32> GSU_LocalHost() {
  char name[256];
  const ws::s_Host* const own = ws::gethostname(name, sizeof name) ? nullptr : ws::gethostbyname(name);
  return own ? std::vector<u32>(own->ip, own->ip + own->count) : std::vector<u32>();
}
