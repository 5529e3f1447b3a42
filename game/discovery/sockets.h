// Datagram sockets for finding servers on the local network. A socket is a number, -1 for none; calls answer 0 or the
// error, which they also write to the log.
#pragma once

#include "engine/net/winsock.h"

int SOCK_Init(const u16* version);  // counted
int SOCK_Exit();

int SOCK_UDPSocket();  // the socket
int SOCK_CloseSocket(int socket);
int SOCK_Bind(int socket, const ws::s_Address* address, int size);
int SOCK_SetBlocking(int socket, bool blocking);
int SOCK_SetBroadcast(int socket, bool on);

// Both answer the number of bytes, or -1.
int SOCK_SendTo(int socket, const void* data, int length, const ws::s_Address* to, int to_size);
int SOCK_RecvFrom(int socket, void* buffer, int size, ws::s_Address* from, int* from_size);

int SOCK_GetLastError();
const char* SOCK_ErrorName(int code);
