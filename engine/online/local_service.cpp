/*
 * Runs several small services on one address from a single background thread. Work sleeps in poll
 * until a socket or the wake event stirs, then Turn goes through datagrams, list connections,
 * presence, saving and statistics. Other threads reach the shared s_State under one lock, which
 * the thread does not hold while it sleeps. What to answer is decided by c_GSL_Master and
 * c_GSL_Accounts; the code here moves the bytes, and limits and ends connections. Start opens the
 * sockets before the thread exists, and Stop joins it before they are closed.
 */
#include "engine/online/local_service.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <mutex>
#include <thread>
#include <vector>

#include "base/clock.h"
#include "engine/online/service_accounts.h"
#include "engine/online/service_master.h"

namespace {

constexpr size_t CONNECTIONS_MOST = 512, OF_ADDRESS_MOST = 64;  // of each kind
// Of one socket. What is left stays in the kernel, and the next poll returns for it at once, so a
// flood on one port can't keep the others waiting.
constexpr int DATAGRAMS_OF_TURN = 100;
// The longest sleep: time limits and saves have to be looked at even when no byte arrives.
constexpr int TURN_MS = 500;
constexpr u64 LIST_TIME = 10 * NET_SECOND;     // a list connection ends by itself after this
constexpr u64 SILENT_TIME = 20 * NET_SECOND;   // one to the others, when nobody has signed in there
constexpr u64 BETWEEN_SAVES = NET_SECOND / 2;  // however many points come

u64 Time() { return clk::Real() / 1000; }  // microseconds

// Takes the address in network byte order, as inet_pton gives it, but the port in host order. Peer
// gives both in host order.
sockaddr_in Address(u32 ip, u16 port) {
  sockaddr_in adr{};
  adr.sin_family = AF_INET;
  adr.sin_addr.s_addr = ip;
  adr.sin_port = htons(port);
  return adr;
}

s_NET_Peer Peer(const sockaddr_in& adr) { return {ntohl(adr.sin_addr.s_addr), ntohs(adr.sin_port)}; }

// A bound socket that never blocks, -1 when the port is taken.
int Open(int type, u32 ip, u16 port) {
  const int s = socket(AF_INET, type | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  const sockaddr_in adr = Address(ip, port);
  constexpr int ON = 1;  // else a port stays closed for a minute after its last connection
  if (type == SOCK_STREAM) setsockopt(s, SOL_SOCKET, SO_REUSEADDR, &ON, sizeof(ON));
  if (bind(s, reinterpret_cast<const sockaddr*>(&adr), sizeof(adr)) == 0 &&
      (type != SOCK_STREAM || listen(s, SOMAXCONN) == 0)) {
    return s;
  }
  close(s);
  return -1;
}

// Each connection takes one of the files that a program may open, and a machine usually gives it fewer: without one
// left, nobody could come in and no account be written.
void MakeRoomForFiles() {
  // Three kinds of connections with 512 each, and 64 other files: 1600. A program may raise its
  // soft limit up to the hard one without special rights, so a lower hard limit is all it gets.
  constexpr rlim_t MOST = 3 * CONNECTIONS_MOST + 64;
  rlimit files{};
  if (getrlimit(RLIMIT_NOFILE, &files) != 0 || files.rlim_cur >= MOST) return;
  files.rlim_cur = std::min(MOST, files.rlim_max);
  setrlimit(RLIMIT_NOFILE, &files);
}

// True when both ends of the connection have one address, or the loopback joins them.
bool IsOfThisMachine(int connection, const sockaddr_in& from) {
  sockaddr_in own{};
  socklen_t size = sizeof(own);
  getsockname(connection, reinterpret_cast<sockaddr*>(&own), &size);
  return own.sin_addr.s_addr == from.sin_addr.s_addr || Peer(from).ip >> 24 == 127;
}

// The next one who waits there, -1 when nobody does.
int TakeNext(int listener, sockaddr_in* from) {
  socklen_t size = sizeof(*from);
  return accept4(listener, reinterpret_cast<sockaddr*>(from), &size, SOCK_NONBLOCK | SOCK_CLOEXEC);
}

// Connections are limited in all and for each address, so that nobody takes all the room.
template <class T, class F>
bool HasRoom(const std::vector<T>& connections, u32 ip, F ip_of) {
  return connections.size() < CONNECTIONS_MOST &&
         std::ranges::count(connections, ip, ip_of) < (std::ptrdiff_t)OF_ADDRESS_MOST;
}

// Whoever comes when all is taken gets the place of who has been silent longest without signing in.
void MakeRoom(std::vector<std::unique_ptr<s_GSL_Session>>* sessions) {
  if (sessions->size() < CONNECTIONS_MOST) return;
  // false sorts before true, so a session that has not signed in comes before all that have, and
  // among equals the earlier time wins. If the first one has signed in, all have, and nobody is
  // sent away; HasRoom then refuses the newcomer.
  const auto silent = std::ranges::min_element(*sessions, {}, [](const auto& s) {
    return std::pair{s->greeted, s->heard};
  });
  if (!(*silent)->greeted) sessions->erase(silent);
}

// Holds just the number of the socket and does not close it: ServeLists and CloseAll do. `end` is
// a time in microseconds, at which the connection is closed in any case.
struct s_ListConnection {
  int socket;
  s_NET_Peer peer;
  std::string request, answer;
  u64 end;
};

}  // namespace

struct c_GSL_Service::s_State {
  std::mutex lock;  // for everything but the thread itself
  std::thread thread;
  bool stop = false;
  int wake = -1;
  u32 ip = 0;  // network byte order
  int master_socket = -1, list_socket = -1, stats_socket = -1, presence_socket = -1;
  std::vector<int> fakes;
  std::vector<s_ListConnection> lists;
  std::vector<std::unique_ptr<s_GSL_Session>> stats, presence;
  bool muted[GS_SVC_PRESENCE + 1] = {};
  c_GSL_Master master;
  c_GSL_Accounts accounts;
  u64 saved = 0;

  void Work();
  std::vector<pollfd> Sockets();
  void Turn();
  template <class F>
  void ReadDatagrams(int socket, F answer);
  void Accept(int listener, std::vector<std::unique_ptr<s_GSL_Session>>* sessions, e_GS_Service service);
  void AcceptLists();
  void ServeLists();
  bool ServeList(s_ListConnection* c);
  void ServeSessions(std::vector<std::unique_ptr<s_GSL_Session>>* sessions, e_GS_Service service);
  void Wake() const {
    constexpr u64 WAKE_UP = 1;
    if (wake >= 0) (void)!write(wake, &WAKE_UP, sizeof(WAKE_UP));
  }
  void CloseAll();
};

std::vector<pollfd> c_GSL_Service::s_State::Sockets() {
  // The wake event must stay first, since Work looks for it in sockets[0].
  std::vector<pollfd> all;
  for (const int s : {wake, master_socket, list_socket, stats_socket, presence_socket}) all.push_back({s, POLLIN, 0});
  for (const int s : fakes) all.push_back({s, POLLIN, 0});
  // Asks for room to write only while something waits to go out. An idle socket is nearly always
  // writable, and poll would return at once, turn after turn.
  for (const s_ListConnection& c : lists) all.push_back({c.socket, (short)(c.answer.empty() ? POLLIN : POLLOUT), 0});
  for (const auto* sessions : {&stats, &presence}) {
    for (const auto& s : *sessions) {
      all.push_back({s->channel.Socket(), (short)(s->channel.Unsent() ? POLLIN | POLLOUT : POLLIN), 0});
    }
  }
  return all;
}

void c_GSL_Service::s_State::Work() {
  for (;;) {
    std::vector<pollfd> sockets;
    {
      // `stop` is read before each sleep. A Wake that comes between here and poll is not lost, as
      // the event stays set until it is read.
      const std::lock_guard hold(lock);
      if (stop) return;
      sockets = Sockets();
    }
    poll(sockets.data(), sockets.size(), TURN_MS);
    // Reading sets the event back to zero; else each later poll would return at once. It is read
    // only when poll reports it, because this one would block. The other results are not looked
    // at: Turn simply tries the sockets.
    if (sockets[0].revents) {
      u64 count;
      (void)!read(wake, &count, sizeof(count));
    }
    const std::lock_guard hold(lock);
    Turn();
  }
}

void c_GSL_Service::s_State::Turn() {
  accounts.now = Time();
  ReadDatagrams(master_socket, [&](const s_NET_Peer& from, const std::string& data) {
    // Muting holds back the answer alone: the master takes the datagram in any case. Availability
    // queries come to the same port but are muted apart.
    const bool silent = muted[c_GSL_Master::IsAvailabilityQuery(data) ? GS_SVC_AVAILABLE : GS_SVC_MASTER];
    const std::string answer = master.TakeDatagram(from, data, Time());
    return silent ? "" : answer;
  });
  for (const int fake : fakes) {
    sockaddr_in own{};
    socklen_t size = sizeof(own);
    getsockname(fake, reinterpret_cast<sockaddr*>(&own), &size);
    ReadDatagrams(fake, [&](const s_NET_Peer&, const std::string& data) {
      return master.TakeFakeQuery(ntohs(own.sin_port), data);
    });
  }
  AcceptLists();
  ServeLists();
  Accept(stats_socket, &stats, GS_SVC_STATS);
  Accept(presence_socket, &presence, GS_SVC_PRESENCE);
  ServeSessions(&presence, GS_SVC_PRESENCE);
  // `saved` starts at 0, so the first turn may save at once. It also moves on when a save fails,
  // which leaves half a second between tries.
  if (saved + BETWEEN_SAVES < Time() && !accounts.IsBeingEdited()) {
    accounts.Save();
    saved = Time();
  }
  // Asked after the save and before statistics are served, so that accounts which are stuck take
  // no more from these sessions in this turn.
  if (accounts.IsStuck()) stats.clear();  // game servers go on counting, and tell it later
  ServeSessions(&stats, GS_SVC_STATS);
}

// Answers leave from the socket that was asked: askers check the sender.
template <class F>
void c_GSL_Service::s_State::ReadDatagrams(int socket, F answer) {
  char buf[2048];
  for (int i = 0; i < DATAGRAMS_OF_TURN; i++) {
    sockaddr_in from{};
    socklen_t size = sizeof(from);
    const ssize_t got = recvfrom(socket, buf, sizeof(buf), 0, reinterpret_cast<sockaddr*>(&from), &size);
    if (got < 0) return;
    const std::string out = answer(Peer(from), std::string(buf, got));
    if (!out.empty()) (void)sendto(socket, out.data(), out.size(), 0, reinterpret_cast<sockaddr*>(&from), size);
  }
}

void c_GSL_Service::s_State::Accept(int listener, std::vector<std::unique_ptr<s_GSL_Session>>* sessions,
                                    e_GS_Service service) {
  sockaddr_in from{};
  for (int s = TakeNext(listener, &from); s >= 0; s = TakeNext(listener, &from)) {
    const u32 ip = Peer(from).ip;
    MakeRoom(sessions);
    if (!HasRoom(*sessions, ip, [](const auto& known) { return known->ip; })) {
      close(s);
      continue;
    }
    auto& session = sessions->emplace_back(std::make_unique<s_GSL_Session>());
    session->channel.Adopt(s);
    session->ip = ip;
    // Arriving counts as a sign of life; with 0 here the session would be closed as silent in its
    // first turn.
    session->heard = Time();
    // Players answer 32 digits to game servers: no such answer may sign anybody in here.
    session->nonce = GSU_RandomText() + (service == GS_SVC_PRESENCE ? " presence" : "");
    session->of_this_machine = IsOfThisMachine(s, from);
    if (!muted[service]) session->channel.Send({"nonce", session->nonce});
  }
}

void c_GSL_Service::s_State::ServeSessions(std::vector<std::unique_ptr<s_GSL_Session>>* sessions,
                                           e_GS_Service service) {
  for (const auto& s : *sessions) {
    // Once in a turn: what came with the end of a connection, such as the points of a map, is taken before it goes.
    s->channel.Think();
    t_GSU_Frame frame;
    while (s->channel.Next(&frame)) {
      s->heard = Time();
      // While muted, frames are read and dropped, yet they still count as signs of life.
      if (muted[service]) continue;
      if (service == GS_SVC_PRESENCE) {
        accounts.TakePresence(s.get(), frame);
      } else if (!accounts.TakeStatistics(s.get(), frame)) {
        s->channel.Close();
      }
    }
    const bool is_deaf = s->channel.Unsent() > GSU_FRAME_MOST;  // asks on and on, and reads no answer
    if (is_deaf || (!s->greeted && s->heard + SILENT_TIME < Time())) s->channel.Close();
  }
  // Comes before the closed sessions go, so Confirm is given those that ended in this turn too.
  if (service == GS_SVC_PRESENCE) accounts.Confirm(*sessions);
  std::erase_if(*sessions, [](const auto& s) { return !s->channel.IsOpen(); });
}

void c_GSL_Service::s_State::AcceptLists() {
  sockaddr_in from{};
  for (int s = TakeNext(list_socket, &from); s >= 0; s = TakeNext(list_socket, &from)) {
    if (!HasRoom(lists, Peer(from).ip, [](const s_ListConnection& known) { return known.peer.ip; })) {
      close(s);
      continue;
    }
    lists.push_back({s, Peer(from), "", "", Time() + LIST_TIME});
  }
}

void c_GSL_Service::s_State::ServeLists() {
  // The predicate also does the serving, once for each connection. `end` cuts off even an answer
  // that is still on its way.
  std::erase_if(lists, [&](s_ListConnection& c) {
    if (ServeList(&c) && c.end > Time()) return false;
    close(c.socket);
    return true;
  });
}

// False: the connection is over.
bool c_GSL_Service::s_State::ServeList(s_ListConnection* c) {
  char buf[4096];
  const ssize_t got = recv(c->socket, buf, sizeof(buf), 0);
  if (got == 0 || (got < 0 && errno != EWOULDBLOCK)) return false;
  if (got > 0) c->request.append(buf, got);
  size_t used = 0;
  // The next request waits until the last answer has gone out entirely. `used` says how many bytes
  // the master took; the rest stays for a later turn. Bytes taken without an answer end the
  // connection.
  if (!muted[GS_SVC_LIST] && c->answer.empty()) {
    c->answer = master.TakeListRequest(c->peer, c->request, &used, Time());
    if (used && c->answer.empty()) return false;
    c->request.erase(0, used);
  }
  if (c->request.size() > 65536) return false;
  if (c->answer.empty()) return true;
  // Without MSG_NOSIGNAL, writing to a connection that the other side has closed would raise
  // SIGPIPE, which ends the program by default. What did not fit stays in `answer`, and Sockets
  // then asks for POLLOUT.
  const ssize_t sent = send(c->socket, c->answer.data(), c->answer.size(), MSG_NOSIGNAL);
  if (sent > 0) c->answer.erase(0, sent);
  return sent > 0 || errno == EWOULDBLOCK;
}

// Runs only without the thread: Start calls it before the thread begins, Stop after the join.
// Clearing the sessions closes their sockets through the channel's destructor; list connections
// need a close of their own.
void c_GSL_Service::s_State::CloseAll() {
  for (int* s : {&master_socket, &list_socket, &stats_socket, &presence_socket, &wake}) {
    if (*s >= 0) close(*s);
    *s = -1;
  }
  for (const int s : fakes) close(s);
  for (const s_ListConnection& c : lists) close(c.socket);
  fakes.clear();
  lists.clear();
  stats.clear();
  presence.clear();
}

c_GSL_Service::c_GSL_Service() : state(std::make_unique<s_State>()) {}
c_GSL_Service::~c_GSL_Service() { Stop(); }

bool c_GSL_Service::Start(const char* address) {
  in_addr ip{};
  // Only a dotted IPv4 address will do, as inet_pton looks up no names. A second Start while the
  // thread runs is refused.
  if (state->thread.joinable() || !address || inet_pton(AF_INET, address, &ip) != 1) return false;
  MakeRoomForFiles();
  s_State& s = *state;
  s.ip = ip.s_addr;
  s.master_socket = Open(SOCK_DGRAM, s.ip, GS_MASTER_PORT);
  s.list_socket = Open(SOCK_STREAM, s.ip, GS_LIST_PORT);
  s.stats_socket = Open(SOCK_STREAM, s.ip, GS_STATS_PORT);
  s.presence_socket = Open(SOCK_STREAM, s.ip, GS_PRESENCE_PORT);
  s.wake = eventfd(0, EFD_CLOEXEC);
  if (std::min({s.master_socket, s.list_socket, s.stats_socket, s.presence_socket, s.wake}) < 0) {
    s.CloseAll();
    return false;
  }
  s.stop = false;
  s.thread = std::thread([&s] { s.Work(); });
  return true;
}

bool c_GSL_Service::Stop() {
  if (!state->thread.joinable()) return true;
  {
    // The lock has to be free again before the join: the thread needs it to see `stop`, and both
    // would otherwise wait forever.
    const std::lock_guard hold(state->lock);
    state->stop = true;
    state->Wake();
  }
  state->thread.join();
  state->CloseAll();
  // Saves after the join, so that what the last turn took is included, and without regard to
  // BETWEEN_SAVES.
  return state->accounts.Save();
}

bool c_GSL_Service::KeepAccounts(const std::string& host_path, std::string* error,
                                 std::function<void(const std::string&)> tell) {
  const std::lock_guard hold(state->lock);
  state->accounts.tell = std::move(tell);
  return state->accounts.Keep(host_path, error);
}

void c_GSL_Service::TakeAccountsOfAll() {
  const std::lock_guard hold(state->lock);
  state->accounts.is_open = true;
}

i32 c_GSL_Service::AddProfile(const char* email, const char* password, const char* nick, i32 rank_points) {
  const std::lock_guard hold(state->lock);
  return state->accounts.AddProfile(email, password, nick, rank_points);
}

void c_GSL_Service::SetAvailability(u32 flags) {
  const std::lock_guard hold(state->lock);
  state->master.availability = flags;
}

void c_GSL_Service::Mute(e_GS_Service service, bool on) {
  const std::lock_guard hold(state->lock);
  state->muted[service] = on;
}

u32 c_GSL_Service::CountServers() {
  const std::lock_guard hold(state->lock);
  return (u32)state->master.Listed(Time()).size();
}

std::string c_GSL_Service::ServerKey(u32 server, const char* key) {
  const std::lock_guard hold(state->lock);
  const auto all = state->master.Listed(Time());
  if (server >= all.size()) return "";
  const auto found = all[server]->find(key);
  return found == all[server]->end() ? "" : found->second;
}

u16 c_GSL_Service::AddFakeServer(const std::map<std::string, std::string>& keys) {
  const std::lock_guard hold(state->lock);
  // Port 0 lets the system choose a free one, which getsockname then tells. Before Start and after
  // Stop there is no thread to serve it, and the result is 0.
  const int s = state->thread.joinable() ? Open(SOCK_DGRAM, state->ip, 0) : -1;
  if (s < 0) return 0;
  sockaddr_in own{};
  socklen_t size = sizeof(own);
  getsockname(s, reinterpret_cast<sockaddr*>(&own), &size);
  state->fakes.push_back(s);
  state->master.AddFake(Peer(own), keys);
  // The thread may be asleep over a list without the new socket, for up to 500 ms.
  state->Wake();
  return ntohs(own.sin_port);
}

i64 c_GSL_Service::StatInt(const char* nick_or_game, const char* key) {
  const std::lock_guard hold(state->lock);
  return state->accounts.StatInt(nick_or_game, key);
}

u32 c_GSL_Service::CountFinalGames() {
  const std::lock_guard hold(state->lock);
  return state->accounts.final_games;
}
