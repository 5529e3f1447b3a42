// What everybody who talks to the online services needs of a socket. Nothing here waits.
#pragma once

#include <optional>
#include <vector>

#include "engine/net/winsock.h"

void GSU_SocketStartup();  // each is matched by one clean-up; the calls below need one
void GSU_SocketCleanup();

bool GSU_SetBlocking(int socket, bool blocking);  // true: done
bool GSU_SetRecvBufferSize(int socket, int size);
int GSU_GetRecvBufferSize(int socket);  // -1: unknown

// Sets each flag that is not null; answers how many are 1, or -1.
int GSU_Select(int socket, int* can_read, int* can_write, int* failed);
bool GSU_CanRead(int socket);

// `host` is dotted or a name; the empty one is never looked up. While a name is being asked for, there is no address
// yet and `asking` is set: try again later.
std::optional<ws::s_Address> GSU_Resolve(const char* host, u16 port, bool* asking = nullptr);
std::vector<u32> GSU_LocalHost();  // this machine's addresses

inline bool GSU_SameAddress(const ws::s_Address& a, const ws::s_Address& b) { return a.ip == b.ip && a.port == b.port; }
inline bool GSU_IsLoopback(u32 network_address) { return ws::ntohl(network_address) >> 24 == 127; }
