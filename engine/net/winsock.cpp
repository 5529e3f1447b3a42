/*
 * Offers Winsock-style calls on top of POSIX sockets. Addresses, options and flags are turned into
 * the system's, and failures pass through Fail or Result, which keep a Winsock code for
 * WSAGetLastError in the calling thread. Addresses and ports in s_Address stay in network byte
 * order throughout. Broadcasts are sent into each network by itself, and host names are resolved
 * on threads of their own, so that gethostbyname does not wait for the resolver. WSAStartup has to
 * come before the first socket.
 */
#include <arpa/inet.h>
#include <fcntl.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstring>
#include <map>
#include <mutex>
#include <string>
#include <system_error>
#include <thread>

#include "base/clock.h"
#include "engine/net/connections.h"
#include "engine/net/winsock.h"

namespace ws {
namespace {

// All bits set, so it reads the same in either byte order and is compared without htonl;
// BROADCAST_HERE needs the conversion.
constexpr u32 BROADCAST_EVERYWHERE = 0xFFFFFFFF;
constexpr u32 BROADCAST_HERE = 0x7FFFFFFF;  // 127.255.255.255 reaches every listener of this machine

// WSAStartup calls not yet undone by WSACleanup.
std::atomic<int> startups{0};
std::atomic<bool> lookups{false};
std::atomic<bool> broadcasts_stay{false};
// Each thread sees its own last error, as in Winsock. A call that succeeds does not clear it.
thread_local int last_error = 0;

// Several system errors may share one code. EINPROGRESS becomes WSAEWOULDBLOCK because that is
// what Winsock reports for a connect that goes on in the background.
constexpr struct {
  int system, ours;
} ERRORS[] = {{EINTR, WSAEINTR},
              {EBADF, WSAENOTSOCK},
              {ENOTSOCK, WSAENOTSOCK},
              {EACCES, WSAEACCES},
              {EPERM, WSAEACCES},
              {EFAULT, WSAEFAULT},
              {EINVAL, WSAEINVAL},
              {EMFILE, WSAEMFILE},
              {ENFILE, WSAEMFILE},
              {EWOULDBLOCK, WSAEWOULDBLOCK},
              {EINPROGRESS, WSAEWOULDBLOCK},
              {EALREADY, WSAEALREADY},
              {EDESTADDRREQ, WSAEDESTADDRREQ},
              {EMSGSIZE, WSAEMSGSIZE},
              {ENOPROTOOPT, WSAENOPROTOOPT},
              {EPROTONOSUPPORT, WSAEPROTONOSUPPORT},
              {EOPNOTSUPP, WSAEOPNOTSUPP},
              {EAFNOSUPPORT, WSAEAFNOSUPPORT},
              {EADDRINUSE, WSAEADDRINUSE},
              {EADDRNOTAVAIL, WSAEADDRNOTAVAIL},
              {ENETDOWN, WSAENETDOWN},
              {ENETUNREACH, WSAENETUNREACH},
              {ECONNABORTED, WSAECONNABORTED},
              {EPIPE, WSAECONNABORTED},
              {ECONNRESET, WSAECONNRESET},
              {ENOBUFS, WSAENOBUFS},
              {ENOMEM, WSAENOBUFS},
              {EISCONN, WSAEISCONN},
              {ENOTCONN, WSAENOTCONN},
              {ETIMEDOUT, WSAETIMEDOUT},
              {ECONNREFUSED, WSAECONNREFUSED},
              {EHOSTUNREACH, WSAEHOSTUNREACH}};

// What the table lacks becomes WSAEINVAL, and so would 0: callers must ask only about real errors.
int FromSystem(int error) {
  for (const auto& e : ERRORS) {
    if (e.system == error) return e.ours;
  }
  return WSAEINVAL;
}

// Returns SOCKET_ERROR so that a caller can record and return in one statement.
int Fail(int error) {
  last_error = error;
  return SOCKET_ERROR;
}

// Must directly follow the system call, before anything else changes errno.
int Result(ssize_t system_result) { return system_result < 0 ? Fail(FromSystem(errno)) : (int)system_result; }

sockaddr_in ToSystem(const s_Address& adr) {
  sockaddr_in out{};
  out.sin_family = AF_INET;
  out.sin_port = adr.port;
  out.sin_addr.s_addr = adr.ip;
  return out;
}

// Either pointer may be null, for callers who don't want the address.
void FromSystem(const sockaddr_in& adr, s_Address* out, int* out_size) {
  if (out) *out = {INET, adr.sin_port, adr.sin_addr.s_addr, {}};
  if (out_size) *out_size = sizeof(s_Address);
}

bool IsAddress(const s_Address* adr, int size) { return adr && size >= (int)sizeof(s_Address) && adr->family == INET; }

// Gives -1 for an option that is not supported; setsockopt and getsockopt turn that into
// WSAENOPROTOOPT.
int SystemOption(int option) {
  switch (option) {
    case BROADCAST:
      return SO_BROADCAST;
    case SEND_BUFFER:
      return SO_SNDBUF;
    case RECV_BUFFER:
      return SO_RCVBUF;
    case ERROR:
      return SO_ERROR;
    default:
      return -1;
  }
}

// May block for a long time. A failure leaves the count as it was.
void AskResolver(const char* name, s_Host* out) {
  addrinfo hints{};
  hints.ai_family = AF_INET;
  // Without a socket type getaddrinfo lists the same address once for each type.
  hints.ai_socktype = SOCK_DGRAM;
  addrinfo* found = nullptr;
  if (getaddrinfo(name, nullptr, &hints, &found) != 0) return;
  for (const addrinfo* a = found; a && out->count < std::size(out->ip); a = a->ai_next) {
    out->ip[out->count++] = reinterpret_cast<const sockaddr_in*>(a->ai_addr)->sin_addr.s_addr;
  }
  freeaddrinfo(found);
}

// Answers of the resolver by name. The lock guards the map and its entries; a map keeps its
// entries in place when others are added.
struct s_Names {
  struct s_Known {
    s_Host host;
    bool asking = false;
    u64 answered = 0;  // 0: never
  };
  std::mutex lock;
  std::map<std::string, s_Known> known;

  void Ask(const std::string& name) {
    s_Host found;
    // Asked before the lock is taken, so that other lookups go on meanwhile.
    AskResolver(name.c_str(), &found);
    const std::lock_guard hold(lock);
    s_Known& entry = known[name];
    // A failed lookup keeps the addresses of an earlier one, but still sets the time, so the name
    // rests before it is asked again.
    if (found.count) entry.host = found;
    entry.asking = false;
    entry.answered = clk::Real();
  }
};

// False: there is no such name, or no answer yet.
bool LookUp(const char* name, s_Host* out) {
  constexpr u64 FRESH = 10 * clk::SECOND;
  static s_Names* const names = new s_Names;  // never freed: somebody may still ask while the program ends
  const std::lock_guard hold(names->lock);
  s_Names::s_Known& entry = names->known[name];
  // The first call starts a thread and fails with WSATRY_AGAIN; a later one finds the answer.
  // After ten seconds the name is asked again, and the old addresses serve until then: answered at
  // second 5, a call at 12 only reads, one at 16 reads and asks anew.
  if (!entry.asking && (!entry.answered || clk::Real() - entry.answered > FRESH)) {
    try {
      std::thread([name = std::string(name)] { names->Ask(name); }).detach();  // its answer waits for the lock
      // Set after the thread exists, so a failed start does not leave the entry waiting for ever.
      entry.asking = true;
    } catch (const std::system_error&) {  // no more threads at the moment: as if nobody had answered
      entry.answered = clk::Real();
    }
  }
  std::copy_n(entry.host.ip, entry.host.count, out->ip);
  out->count = entry.host.count;
  if (!out->count) Fail(entry.asking ? WSATRY_AGAIN : WSAHOST_NOT_FOUND);
  return out->count > 0;
}

// Expects an empty list: it asks for no more addresses than `ip` can hold. They come in host
// order, hence htonl.
void OwnAddresses(s_Host* out) {
  constexpr u32 MOST = sizeof(out->ip) / sizeof(out->ip[0]);
  s_NET_Address own[MOST];
  u32 count = MOST;
  if (!NET_GetComputerAddresses(own, &count)) return;
  for (u32 i = 0; i < count; i++) out->ip[out->count++] = htonl(own[i].ip);
}

// A call to everybody goes where the default route leads: with a VPN into its tunnel, where no friend is. False: there
// is no other network.
bool CallEachNetwork(int s, const void* data, size_t size, sockaddr_in to) {
  bool called = false;
  ifaddrs* all = nullptr;
  if (getifaddrs(&all) != 0) return false;
  for (const ifaddrs* i = all; i; i = i->ifa_next) {
    // An interface may have no address at all, and ifa_broadaddr only holds a broadcast address if
    // IFF_BROADCAST is set. This leaves out loopback and point-to-point tunnels.
    if (!i->ifa_addr || i->ifa_addr->sa_family != AF_INET || !(i->ifa_flags & IFF_BROADCAST) || !i->ifa_broadaddr)
      continue;
    // Only the address changes; the port stays the caller's.
    to.sin_addr = reinterpret_cast<const sockaddr_in*>(i->ifa_broadaddr)->sin_addr;
    called |= ::sendto(s, data, size, MSG_NOSIGNAL, reinterpret_cast<const sockaddr*>(&to), sizeof(to)) >= 0;
  }
  freeifaddrs(all);
  return called;
}

}  // namespace

int WSAStartup(u16) {
  startups++;
  return 0;
}

// Never counts below zero: if two threads undo a single startup, one exchange succeeds, the other
// reads 0 anew and fails. Open sockets are not closed.
int WSACleanup() {
  int count = startups;
  while (count > 0) {
    if (startups.compare_exchange_weak(count, count - 1)) return 0;
  }
  return Fail(WSANOTINITIALISED);
}

int WSAGetLastError() { return last_error; }

int socket(int family, int type, int protocol) {
  if (startups <= 0) return Fail(WSANOTINITIALISED);
  if (family != INET) return Fail(WSAEAFNOSUPPORT);
  if (type != STREAM && type != DATAGRAM) return Fail(WSAEPROTONOSUPPORT);
  // The leading :: matters in this namespace: without it the name would mean the function here,
  // not the system's. SOCK_CLOEXEC keeps the socket out of programs started later.
  return Result(::socket(AF_INET, (type == STREAM ? SOCK_STREAM : SOCK_DGRAM) | SOCK_CLOEXEC, protocol));
}

int closesocket(int s) { return Result(::close(s)); }

int bind(int s, const s_Address* adr, int adr_size) {
  if (!IsAddress(adr, adr_size)) return Fail(WSAEFAULT);
  const sockaddr_in to = ToSystem(*adr);
  return Result(::bind(s, reinterpret_cast<const sockaddr*>(&to), sizeof(to)));
}

int getsockname(int s, s_Address* adr, int* adr_size) {
  sockaddr_in own{};
  socklen_t size = sizeof(own);
  if (::getsockname(s, reinterpret_cast<sockaddr*>(&own), &size) != 0) return Fail(FromSystem(errno));
  FromSystem(own, adr, adr_size);
  return 0;
}

int ioctlsocket(int s, u32 command, u32* value) {
  if (command != NON_BLOCKING || !value) return Fail(WSAEINVAL);
  // The flags are read first so that the others survive the change.
  const int flags = fcntl(s, F_GETFL);
  if (flags < 0) return Fail(FromSystem(errno));
  return Result(fcntl(s, F_SETFL, *value ? flags | O_NONBLOCK : flags & ~O_NONBLOCK));
}

int setsockopt(int s, int level, int option, const void* value, int size) {
  if (level != SOCKET_LEVEL || SystemOption(option) < 0) return Fail(WSAENOPROTOOPT);
  if (!value || size < 1) return Fail(WSAEFAULT);
  int number = 0;
  // A value shorter than an int counts by its first byte alone, so a one-byte flag works. Longer
  // ones are copied with memcpy, since the pointer need not be aligned.
  if (size < (int)sizeof(number)) {
    number = *static_cast<const u8*>(value);
  } else {
    std::memcpy(&number, value, sizeof(number));
  }
  return Result(::setsockopt(s, SOL_SOCKET, SystemOption(option), &number, sizeof(number)));
}

int getsockopt(int s, int level, int option, void* value, int* size) {
  if (level != SOCKET_LEVEL || SystemOption(option) < 0) return Fail(WSAENOPROTOOPT);
  if (!value || !size || *size < (int)sizeof(int)) return Fail(WSAEFAULT);
  int number = 0;
  socklen_t length = sizeof(number);
  if (::getsockopt(s, SOL_SOCKET, SystemOption(option), &number, &length) != 0) return Fail(FromSystem(errno));
  // 0 means no error and has to stay 0; FromSystem would make WSAEINVAL of it.
  if (option == ERROR && number) number = FromSystem(number);
  std::memcpy(value, &number, sizeof(number));
  *size = sizeof(number);
  return 0;
}

int recvfrom(int s, void* buf, int size, int flags, s_Address* from, int* from_size) {
  sockaddr_in sender{};
  socklen_t length = sizeof(sender);
  // MSG_TRUNC makes the system return a datagram's full length, which shows that it did not fit:
  // 1500 bytes into a buffer of 512 give WSAEMSGSIZE. As in Winsock, the first 512 bytes and the
  // sender are filled in all the same, and the rest is lost.
  const ssize_t got =
      ::recvfrom(s, buf, std::max(size, 0), flags | MSG_TRUNC, reinterpret_cast<sockaddr*>(&sender), &length);
  if (got < 0) return Fail(FromSystem(errno));
  FromSystem(sender, from, from_size);
  return got > size ? Fail(WSAEMSGSIZE) : (int)got;
}

void KeepBroadcastsHere(bool on) { broadcasts_stay = on; }

int sendto(int s, const void* data, int size, int flags, const s_Address* to, int to_size) {
  if (!IsAddress(to, to_size)) return Fail(WSAEFAULT);
  sockaddr_in adr = ToSystem(*to);
  // Takes `adr` by reference, so a later call goes to the address set by then. MSG_NOSIGNAL turns
  // the signal for a broken stream, which would end the program, into an error.
  const auto send_it = [&] {
    return ::sendto(s, data, std::max(size, 0), flags | MSG_NOSIGNAL, reinterpret_cast<const sockaddr*>(&adr),
                    sizeof(adr));
  };
  bool called = false;
  if (to->ip == BROADCAST_EVERYWHERE && broadcasts_stay)
    adr.sin_addr.s_addr = htonl(BROADCAST_HERE);
  else if (to->ip == BROADCAST_EVERYWHERE)
    called = CallEachNetwork(s, data, static_cast<size_t>(std::max(size, 0)), adr);
  ssize_t sent = send_it();
  // The call to everybody also goes out by the default route. If that fails after some network was
  // reached, or because there is no route, it is sent within this machine, and that result counts.
  // errno still belongs to send_it, the last system call before this test.
  if (sent < 0 && to->ip == BROADCAST_EVERYWHERE && (called || errno == ENETUNREACH || errno == EHOSTUNREACH)) {
    adr.sin_addr.s_addr = htonl(BROADCAST_HERE);
    sent = send_it();
  }
  return Result(sent);
}

// On a non-blocking socket this fails with WSAEWOULDBLOCK while the connection is being made;
// select then tells through can_write when it is settled, and the ERROR option how it went.
int connect(int s, const s_Address* adr, int adr_size) {
  if (!IsAddress(adr, adr_size)) return Fail(WSAEFAULT);
  const sockaddr_in to = ToSystem(*adr);
  return Result(::connect(s, reinterpret_cast<const sockaddr*>(&to), sizeof(to)));
}

int send(int s, const void* data, int size, int flags) {
  return Result(::send(s, data, std::max(size, 0), flags | MSG_NOSIGNAL));
}

int recv(int s, void* buf, int size, int flags) { return Result(::recv(s, buf, std::max(size, 0), flags)); }

// For a TCP socket, the bytes the other side has not acknowledged yet. A failed query also gives
// 0.
u32 CountUnconfirmed(int s) {
  int bytes = 0;
  return ::ioctl(s, TIOCOUTQ, &bytes) ? 0 : (u32)bytes;
}

void Discard(int s) {
  // Lingering for zero seconds makes close drop unsent data and reset a TCP connection, where
  // closesocket lets the system go on delivering.
  constexpr linger AT_ONCE{1, 0};
  ::setsockopt(s, SOL_SOCKET, SO_LINGER, &AT_ONCE, sizeof(AT_ONCE));
  ::close(s);
}

// Looks at one socket and returns at once. Null flags are not asked about, and the result counts
// the flags set.
int select(int s, int* can_read, int* can_write, int* failed) {
  pollfd state{s, (short)((can_read ? POLLIN : 0) | (can_write ? POLLOUT : 0)), 0};
  const int count = poll(&state, 1, 0);
  if (count < 0) return Fail(FromSystem(errno));
  if (state.revents & POLLNVAL) return Fail(WSAENOTSOCK);
  // poll reports these two unasked. An ended connection counts as readable, so that the caller
  // reads and learns of it; an error also counts as writable, so that one who waits for a connect
  // wakes up. With POLLERR and all three flags given, the result is 3.
  const bool ended = state.revents & (POLLERR | POLLHUP);
  int set = 0;
  const auto answer = [&](int* flag, bool value) {
    if (!flag) return;
    *flag = value;
    set += value;
  };
  answer(can_read, (state.revents & POLLIN) || ended);
  answer(can_write, (state.revents & POLLOUT) || (state.revents & POLLERR));
  answer(failed, state.revents & POLLERR);
  return set;
}

int gethostname(char* out, int size) {
  if (!out || size < 1) return Fail(WSAEFAULT);
  if (::gethostname(out, size) != 0) return Fail(WSAEFAULT);
  // POSIX leaves open whether a name cut short ends in a zero.
  out[size - 1] = 0;
  return 0;
}

// The result belongs to the calling thread and lasts until its next call. Numeric addresses come
// first, then this machine's names, and the resolver only if AllowLookups permits it.
const s_Host* gethostbyname(const char* name) {
  thread_local s_Host host;
  thread_local char host_name[256];
  host = {};
  // A name of 255 characters is the longest that fits with its terminator, which the strcpy below
  // relies on.
  if (!name || !*name || std::strlen(name) >= sizeof(host_name)) {
    Fail(WSAHOST_NOT_FOUND);
    return nullptr;
  }
  std::strcpy(host_name, name);
  host.name = host_name;

  char own[256] = "";
  gethostname(own, sizeof(own));
  const u32 dotted = inet_addr(name);
  if (dotted != BAD_ADDRESS) {
    host.ip[host.count++] = dotted;
  } else if (!std::strcmp(name, own) || !std::strcmp(name, "localhost")) {
    OwnAddresses(&host);
  } else if (lookups) {
    // Returns directly because LookUp has set its own error; the line at the end would turn
    // WSATRY_AGAIN into WSAHOST_NOT_FOUND.
    return LookUp(name, &host) ? &host : nullptr;
  }
  if (host.count) return &host;
  Fail(WSAHOST_NOT_FOUND);
  return nullptr;
}

void AllowLookups(bool on) { lookups = on; }

// Takes only the full form of four decimal numbers: "127.1" gives BAD_ADDRESS.
u32 inet_addr(const char* text) {
  in_addr adr{};
  return text && inet_pton(AF_INET, text, &adr) == 1 ? adr.s_addr : BAD_ADDRESS;
}

// The text is overwritten by the same thread's next call.
const char* inet_ntoa(u32 ip) {
  thread_local char text[INET_ADDRSTRLEN];
  const in_addr adr{ip};
  return inet_ntop(AF_INET, &adr, text, sizeof(text));
}

}  // namespace ws
