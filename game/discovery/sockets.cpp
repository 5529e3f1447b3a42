/*
 * Wraps the Winsock calls behind plain socket numbers. Most results pass through Checked, which
 * turns a failure into its error code and logs it by name. Sending and receiving bypass it and
 * return the raw result, so there the caller has to ask SOCK_GetLastError. SOCK_Init comes before
 * any socket, and each successful call is paired with one SOCK_Exit.
 */
#include "game/discovery/sockets.h"

#include "engine/core/log.h"

// Successful starts that have not been ended yet.
static u32 started = 0;

static int SOCK_Log(const char* operation, int error) {
  LG(LOG_WARNING, "!%s(): %s", operation, SOCK_ErrorName(error));
  return error;
}

static int Checked(const char* operation, int result) {
  // The error code is fetched before anything is logged, since later system calls could replace
  // it.
  return result == ws::SOCKET_ERROR ? SOCK_Log(operation, SOCK_GetLastError()) : 0;
}

int SOCK_Init(const u16* version) {
  // WSAStartup returns its error directly, and WSAGetLastError cannot be relied on when it fails,
  // so Checked does not fit here.
  if (const int error = ws::WSAStartup(*version)) return SOCK_Log("SOCK_Init", error);
  started++;
  return 0;
}

int SOCK_Exit() {
  constexpr int NOT_STARTED = 0x7ffffffe;
  // With no start left to end, WSACleanup is not called and nothing is logged.
  if (!started) return NOT_STARTED;
  started--;
  return Checked("SOCK_Exit", ws::WSACleanup());
}

s_SOCK_Use::s_SOCK_Use() {
  // Asks for Winsock 1.1, with one version number in each byte.
  constexpr u16 VERSION = 0x0101;
  SOCK_Init(&VERSION);
}

int SOCK_UDPSocket() {
  const int socket = ws::socket(ws::INET, ws::DATAGRAM, ws::UDP);
  // Called just for the log; the caller gets the socket itself, or -1 after a failure.
  Checked("SOCK_UDPSocket", socket);
  return socket;
}

int SOCK_CloseSocket(int socket) { return Checked("SOCK_CloseSocket", ws::closesocket(socket)); }

int SOCK_Bind(int socket, const ws::s_Address* address, int size) {
  return Checked("SOCK_Bind", ws::bind(socket, address, size));
}

int SOCK_SetBlocking(int socket, bool blocking) {
  // The system call takes the opposite sense: blocking false gives 1, which turns non-blocking
  // mode on.
  u32 non_blocking = !blocking;
  return Checked("SOCK_SetBlocking", ws::ioctlsocket(socket, ws::NON_BLOCKING, &non_blocking));
}

int SOCK_SetBroadcast(int socket, bool on) {
  const u8 value = on;
  // The last argument is the size of value, one byte, and has to change along with its type.
  return Checked("SOCK_SetBroadcast", ws::setsockopt(socket, ws::SOCKET_LEVEL, ws::BROADCAST, &value, 1));
}

int SOCK_SendTo(int socket, const void* data, int length, const ws::s_Address* to, int to_size) {
  return ws::sendto(socket, data, length, 0, to, to_size);
}

int SOCK_RecvFrom(int socket, void* buffer, int size, ws::s_Address* from, int* from_size) {
  // On a non-blocking socket, -1 with WSAEWOULDBLOCK only means that nothing has arrived yet.
  return ws::recvfrom(socket, buffer, size, 0, from, from_size);
}

std::string SOCK_AddrToString(u32 network_address) { return ws::inet_ntoa(network_address); }

int SOCK_GetLastError() { return ws::WSAGetLastError(); }

const char* SOCK_ErrorName(int code) {
  // Static, so a returned name stays valid after the call.
  static constexpr struct {
    int code;
    const char* name;
  } ERRORS[] = {{10004, "WSAEINTR"},           {10009, "WSAEBADF"},           {10013, "WSAEACCES"},
                {10014, "WSAEFAULT"},          {10022, "WSAEINVAL"},          {10024, "WSAEMFILE"},
                {10035, "WSAEWOULDBLOCK"},     {10036, "WSAEINPROGRESS"},     {10037, "WSAEALREADY"},
                {10038, "WSAENOTSOCK"},        {10039, "WSAEDESTADDRREQ"},    {10040, "WSAEMSGSIZE"},
                {10041, "WSAEPROTOTYPE"},      {10042, "WSAENOPROTOOPT"},     {10043, "WSAEPROTONOSUPPORT"},
                {10044, "WSAESOCKTNOSUPPORT"}, {10045, "WSAEOPNOTSUPP"},      {10046, "WSAEPFNOSUPPORT"},
                {10047, "WSAEAFNOSUPPORT"},    {10048, "WSAEADDRINUSE"},      {10049, "WSAEADDRNOTAVAIL"},
                {10050, "WSAENETDOWN"},        {10051, "WSAENETUNREACH"},     {10052, "WSAENETRESET"},
                {10053, "WSAECONNABORTED"},    {10054, "WSAECONNRESET"},      {10055, "WSAENOBUFS"},
                {10056, "WSAEISCONN"},         {10057, "WSAENOTCONN"},        {10058, "WSAESHUTDOWN"},
                {10059, "WSAETOOMANYREFS"},    {10060, "WSAETIMEDOUT"},       {10061, "WSAECONNREFUSED"},
                {10062, "WSAELOOP"},           {10063, "WSAENAMETOOLONG"},    {10064, "WSAEHOSTDOWN"},
                {10091, "WSASYSNOTREADY"},     {10092, "WSAVERNOTSUPPORTED"}, {10093, "WSANOTINITIALISED"},
                {10101, "WSAEDISCON"},         {11001, "WSAHOST_NOT_FOUND"},  {11002, "WSATRY_AGAIN"},
                {11003, "WSANO_RECOVERY"},     {11004, "WSANO_DATA"}};
  for (const auto& error : ERRORS)
    if (error.code == code) return error.name;
  // An unlisted code still gives a text, never null, so the result can go straight into a %s.
  return "Unknown error code";
}
