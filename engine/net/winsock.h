// Sockets as server discovery and the online services expect them: error numbers, lost over-long datagrams and
// non-blocking connects that differ from the system's own calls of the same names.
#pragma once

#include "base/types.h"

// Some of these names are macros in the system's socket headers: a file that needs both includes this header last.
namespace ws {

enum e_Error : int {
  WSAEINTR = 10004,
  WSAEBADF = 10009,
  WSAEACCES = 10013,
  WSAEFAULT = 10014,
  WSAEINVAL = 10022,
  WSAEMFILE = 10024,
  WSAEWOULDBLOCK = 10035,
  WSAEINPROGRESS = 10036,
  WSAEALREADY = 10037,
  WSAENOTSOCK = 10038,
  WSAEDESTADDRREQ = 10039,
  WSAEMSGSIZE = 10040,
  WSAENOPROTOOPT = 10042,
  WSAEPROTONOSUPPORT = 10043,
  WSAEOPNOTSUPP = 10045,
  WSAEAFNOSUPPORT = 10047,
  WSAEADDRINUSE = 10048,
  WSAEADDRNOTAVAIL = 10049,
  WSAENETDOWN = 10050,
  WSAENETUNREACH = 10051,
  WSAECONNABORTED = 10053,
  WSAECONNRESET = 10054,
  WSAENOBUFS = 10055,
  WSAEISCONN = 10056,
  WSAENOTCONN = 10057,
  WSAESHUTDOWN = 10058,
  WSAETIMEDOUT = 10060,
  WSAECONNREFUSED = 10061,
  WSAEHOSTUNREACH = 10065,
  WSANOTINITIALISED = 10093,
  WSAHOST_NOT_FOUND = 11001,
  WSATRY_AGAIN = 11002
};

enum e_Family : int { INET = 2 };
enum e_Type : int { STREAM = 1, DATAGRAM = 2 };
enum e_Protocol : int { TCP = 6, UDP = 17 };
enum e_Command : u32 { NON_BLOCKING = 0x8004667E };
enum e_Level : int { SOCKET_LEVEL = 0xFFFF };
enum e_Option : int { BROADCAST = 0x0020, SEND_BUFFER = 0x1001, RECV_BUFFER = 0x1002, ERROR = 0x1007 };

constexpr int NO_SOCKET = -1;
constexpr int SOCKET_ERROR = -1;
constexpr u32 BAD_ADDRESS = 0xFFFFFFFF;  // inet_addr of a text that is no address

// Address and port in network byte order.
struct s_Address {
  u16 family = INET;
  u16 port = 0;
  u32 ip = 0;
  u8 zero[8] = {};
};

struct s_Host {
  const char* name = "";
  u32 count = 0;
  u32 ip[16] = {};  // network byte order
};

// Start-ups are counted; each call below fails with WSANOTINITIALISED while the count is 0.
int WSAStartup(u16 version);
int WSACleanup();
int WSAGetLastError();  // of this thread

int socket(int family, int type, int protocol);
int closesocket(int s);
int bind(int s, const s_Address* adr, int adr_size);
int getsockname(int s, s_Address* adr, int* adr_size);
int ioctlsocket(int s, u32 command, u32* value);
int setsockopt(int s, int level, int option, const void* value, int size);  // takes values of 1 and of 4 bytes
int getsockopt(int s, int level, int option, void* value, int* size);

// A datagram longer than the buffer fails with WSAEMSGSIZE and is lost.
int recvfrom(int s, void* buf, int size, int flags, s_Address* from, int* from_size);
int sendto(int s, const void* data, int size, int flags, const s_Address* to, int to_size);
void KeepBroadcastsHere(bool on);  // they reach this machine alone

// On a non-blocking socket this fails with WSAEWOULDBLOCK and goes on by itself; `select` for writing tells its end,
// the option ERROR its outcome.
int connect(int s, const s_Address* adr, int adr_size);
int send(int s, const void* data, int size, int flags);
int recv(int s, void* buf, int size, int flags);
u32 CountUnconfirmed(int s);  // bytes sent on a connection that the other machine has not got yet
void Discard(int s);          // closes a connection and takes back what the other machine has not got

// State of one socket, without waiting. Each flag that is not null is set to 0 or 1; returns how many were set to 1.
int select(int s, int* can_read, int* can_write, int* failed);

int gethostname(char* out, int size);
// Dotted addresses and this machine's own name, which gives its interface addresses. Other names fail unless
// AllowLookups(true) was called. Nobody waits for them: another thread asks, which can take it many seconds. Until it
// has an answer this fails with WSATRY_AGAIN; later on, what was found last serves while it asks again. The result is
// this thread's.
const s_Host* gethostbyname(const char* name);
void AllowLookups(bool on);

u32 inet_addr(const char* text);
const char* inet_ntoa(u32 ip);  // the text is this thread's, valid until the next call

#undef htons
#undef htonl
#undef ntohs
#undef ntohl
constexpr u16 htons(u16 v) { return (u16)(v << 8 | v >> 8); }
constexpr u32 htonl(u32 v) { return v << 24 | (v & 0xFF00) << 8 | (v >> 8 & 0xFF00) | v >> 24; }
constexpr u16 ntohs(u16 v) { return htons(v); }
constexpr u32 ntohl(u32 v) { return htonl(v); }

}  // namespace ws
