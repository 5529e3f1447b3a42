// Datagram sockets for finding servers on the local network. A socket is a number, -1 for none; calls answer 0 or the
// error, which they also write to the log.
#pragma once

#include <string>

#include "engine/net/winsock.h"

int SOCK_Init(const u16* version);  // counted
int SOCK_Exit();

// Starts the sockets for as long as it lives, and ends them.
struct s_SOCK_Use {
  s_SOCK_Use();
  ~s_SOCK_Use() { SOCK_Exit(); }
  s_SOCK_Use(const s_SOCK_Use&) = delete;
};

int SOCK_UDPSocket();  // the socket
int SOCK_CloseSocket(int socket);
int SOCK_Bind(int socket, const ws::s_Address* address, int size);
int SOCK_SetBlocking(int socket, bool blocking);
int SOCK_SetBroadcast(int socket, bool on);

// Both answer the number of bytes, or -1.
int SOCK_SendTo(int socket, const void* data, int length, const ws::s_Address* to, int to_size);
int SOCK_RecvFrom(int socket, void* buffer, int size, ws::s_Address* from, int* from_size);

constexpr u16 SOCK_Htons(u16 value) { return ws::htons(value); }
constexpr u32 SOCK_Htonl(u32 value) { return ws::htonl(value); }
std::string SOCK_AddrToString(u32 network_address);  // dotted

int SOCK_GetLastError();
const char* SOCK_ErrorName(int code);
