/*
 * Runs the server end of the connections. Tick reads the sockets and hands every datagram to
 * TakeDatagram, which passes it to the door (hellos and join requests) or to the link of its
 * sender. Messages and events gather in one inbox, from which Receive gives the game one item a
 * call, and join requests are put to the game's check when that inbox is empty. A client in the
 * same process has no link: SendTo and TakeLocal pass its messages straight across. The
 * s_NET_ServerState methods take no lock themselves; the c_NET_Server operations hold
 * NET_layer.lock around them.
 */
#include <algorithm>

#include "engine/net/layer.h"

namespace {

// Limits on links plus askers still waiting at the door. Clients of the same process have no link
// and do not count.
constexpr u32 LINKS_MOST = 64, LINKS_OF_ADDRESS = 16;

}  // namespace

// The server may set a client's times by message: no value can make a link die at once or live for ever.
s_NET_Params NET_SoundParams(const s_NET_Params& p) {
  // Each time is clamped on its own: {0, 0, 0} becomes {100, 1000, 20}, and anything above ten
  // minutes becomes 600000.
  return {std::clamp(p.connect_ms, 100u, 600000u), std::clamp(p.alive_ms, 1000u, 600000u),
          std::clamp(p.keep_ms, 20u, 600000u)};
}

// Null data passes only with length 0. What is left of the flags without NET_COPY must equal one
// of the three kinds of delivery. A length of exactly NET_MAX_MESSAGE still passes.
int NET_CheckMessage(const s_NET_Msg* msg) {
  if (!msg || (!msg->data && msg->length)) return NET_BAD_ARG;
  const u32 delivery = msg->flags & ~(u32)NET_COPY;
  if (delivery != NET_UNRELIABLE && delivery != NET_GUARANTEED && delivery != NET_ORDERED) return NET_BAD_ARG;
  return msg->length > NET_MAX_MESSAGE ? NET_TOO_LARGE : NET_OK;
}

// --- state

// Clients stand in the order of their coming, and ids only grow.
s_NET_RemoteClient* s_NET_ServerState::Find(u32 id) {
  // Finds the first id not below the wanted one, so it must be compared again: with clients 3, 5
  // and 9, a search for 6 stops at 9 and gives null. Whoever adds or moves clients must keep them
  // sorted by id.
  const auto found = std::ranges::lower_bound(clients, id, {}, &s_NET_RemoteClient::id);
  return found != clients.end() && (*found)->id == id ? found->get() : nullptr;
}

// An ip of 0 counts the links of all addresses. Clients that have ended lost their link in End and
// no longer count.
u32 s_NET_ServerState::CountLinks(u32 ip) const {
  return (u32)std::count_if(clients.begin(), clients.end(),
                            [&](const auto& c) { return c->link && (!ip || c->address.ip == ip); });
}

// The pointer stays good while the list grows, because each client is an allocation of its own. It
// dies when Receive hands out the client's last event, or with Close.
s_NET_RemoteClient* s_NET_ServerState::Add(const s_NET_Address& address, std::vector<u8> join) {
  auto& c = clients.emplace_back(std::make_unique<s_NET_RemoteClient>());
  c->id = next_client++;
  c->address = address;
  inbox.push_back({.code = NET_SRV_NEW_CLIENT, .client = c->id, .data = std::move(join)});
  return c.get();
}

// The entry stays in the list until the game has fetched this event, so its address can still be
// asked for. Without a link FindSender passes it over, and late packets are dropped. The other
// side is told nothing here; that is Kick's work, and it must come first, since link and local are
// gone afterwards.
void s_NET_ServerState::End(s_NET_RemoteClient* c, u32 code) {
  c->ended = true;
  c->link.reset();
  c->local = nullptr;
  inbox.push_back({.code = code, .client = c->id});
}

// The sockets are read before the links are judged, so a packet that already lies there reaches
// its link before IsLost is asked. End only marks the client, which is why it may be called inside
// the loop over clients.
void s_NET_ServerState::Tick(u64 now) {
  const c_NET_SendTogether together;
  for (const int socket : sockets) {
    NET_UdpReceive(socket, [&](const s_NET_Peer& from, const u8* data, u32 size) {
      if (!TakeDatagram(socket, from, data, size, now)) dropped++;
    });
  }
  door.Tick(now);
  for (const auto& c : clients) {
    if (!c->link) continue;
    c->link->Tick(params, now);
    if (c->link->IsLost(params, now)) End(c.get(), NET_SRV_CLIENT_LOST);
  }
}

bool s_NET_ServerState::TakeDatagram(int socket, const s_NET_Peer& from, const u8* data, u32 size, u64 now) {
  // An empty datagram has no first byte to choose by, so the size is checked before data[0] is
  // read.
  if (!size || size > NET_DATAGRAM) return false;
  switch (data[0]) {
    case NET_PKT_HELLO:
      return door.TakeHello(socket, from, data, size, now);
    case NET_PKT_REQUEST:
      return TakeRequest(socket, from, data, size, now);
    case NET_PKT_DATA:
      return TakeData(from, data, size, now);
    case NET_PKT_CLOSE:
      return TakeClose(from, data, size);
    default:
      return false;
  }
}

// Askers at the door count like links, so that many requests at once can't pass the limit
// together: 60 links and 4 waiting make 64, and the next one may not enter. This machine is spared
// the limit for one address, but not the total.
bool s_NET_ServerState::TakeRequest(int socket, const s_NET_Peer& from, const u8* data, u32 size, u64 now) {
  s_NET_Request request;
  if (!NET_ReadPacket(data, size, &request) || request.join.size() > NET_MAX_JOIN_DATA) return false;
  const bool may_enter =
      CountLinks(0) + door.CountWaiting(0) < LINKS_MOST &&
      (NET_IsThisMachine(from.ip) || CountLinks(from.ip) + door.CountWaiting(from.ip) < LINKS_OF_ADDRESS);
  return door.TakeRequest(socket, from, std::move(request), may_enter, now);
}

// Address and token must both match, so a packet from an earlier connection of the same address
// finds nobody.
s_NET_RemoteClient* s_NET_ServerState::FindSender(const s_NET_Peer& from, u64 token) {
  for (const auto& c : clients) {
    if (c->link && c->link->IsFrom(from, token)) return c.get();
  }
  return nullptr;
}

bool s_NET_ServerState::TakeData(const s_NET_Peer& from, const u8* data, u32 size, u64 now) {
  s_NET_Data packet;
  if (!NET_ReadPacket(data, size, &packet)) return false;
  s_NET_RemoteClient* c = FindSender(from, packet.token);
  if (!c || !c->link->Receive(packet, size, now)) return false;
  for (std::vector<u8>& message : c->link->arrived) {
    // Receive takes the same cost off again when the game fetches the message. The size has to be
    // read before the move empties the vector.
    c->link->unread_bytes += NET_Cost(message.size());
    inbox.push_back({.sender = c->id, .data = std::move(message)});
  }
  // Otherwise the next packet would queue these vectors a second time.
  c->link->arrived.clear();
  return true;
}

// Messages that came before the close stay in the inbox, and the game gets them ahead of the
// event.
bool s_NET_ServerState::TakeClose(const s_NET_Peer& from, const u8* data, u32 size) {
  s_NET_Close packet;
  if (!NET_ReadPacket(data, size, &packet)) return false;
  s_NET_RemoteClient* c = FindSender(from, packet.token);
  if (!c) return false;
  End(c, NET_SRV_CLIENT_LEFT);
  return true;
}

// Tells the other side, but leaves the client in its place: the caller must follow with End or
// clear the list.
void s_NET_ServerState::Kick(s_NET_RemoteClient* c) {
  if (c->link) c->link->Close(NET_CLOSE_SHUT_DOWN, NET_Time());
  if (c->local) c->local->End(NET_CLN_SERVER_CLOSED);
}

// The links hold bare socket numbers, so they are closed while the sockets are still open. Events
// not yet fetched are lost. Init also comes here to give back the sockets of a failed start.
void s_NET_ServerState::Close() {
  for (const auto& c : clients) Kick(c.get());
  clients.clear();
  inbox.clear();
  for (const int socket : sockets) NET_UdpClose(socket);
  sockets.clear();
  open = false;
}

// --- join checks

namespace {

// Runs the game's check without the lock: it prints, reads settings and may ask this server things.
s_NET_Answer Check(s_NET_ServerState& s, std::unique_lock<std::mutex>& hold, u32 party, s_NET_JoinData io) {
  // Taken while the lock is held; between unlock and lock nothing of `s` is touched.
  const t_NET_JoinCheck check = s.init.check;
  void* const user = s.init.user;
  const void* const question = io.data;
  hold.unlock();
  s_NET_Answer answer;
  answer.accepted = !check || check(1, party, &io, user) != 0;
  // The check answers with data by pointing io.data elsewhere. An unchanged pointer means no data,
  // and data that is too long is left out while the verdict stands. The bytes are copied at once
  // into the answer.
  if (io.data && io.data != question && io.length <= NET_MAX_JOIN_DATA) {
    const u8* bytes = static_cast<const u8*>(io.data);
    answer.data.assign(bytes, bytes + io.length);
  }
  hold.lock();
  return answer;
}

void CheckAskers(s_NET_ServerState& s, std::unique_lock<std::mutex>& hold) {
  while (const s_NET_Asker* next = s.open ? s.door.Next() : nullptr) {
    // A copy, for the door may change while the check runs without the lock.
    s_NET_Asker asker = *next;
    const s_NET_Request& r = asker.request;
    s_NET_Answer answer = Check(s, hold, asker.peer.ip, {r.join.data(), (u32)r.join.size(), r.identity.data()});
    // The check, or another thread, may have closed the server meanwhile.
    if (!s.open) return;
    const u64 now = NET_Time();
    answer.nonce = r.nonce;
    // The token goes both into the answer and into the link, where FindSender compares it with
    // later packets. A refused asker gets an answer too, without client or token.
    if (answer.accepted) {
      s_NET_RemoteClient* c = s.Add({NET_ADR_IPV4, asker.peer.ip, asker.peer.port}, r.join);
      answer.client = c->id;
      answer.token = NET_RandomToken();
      c->identity = r.identity;
      c->link = std::make_unique<c_NET_Link>(asker.socket, asker.peer, answer.token, now);
    }
    s.door.Answer(asker.peer, answer, now);
  }
}

}  // namespace

// Lets a client of the same process join without packets. The lock is off during the check, so
// afterwards the server is looked up again by number, and the client must still be in the local
// phase with the same handle; otherwise this attempt is over and nothing is reported.
void NET_JoinLocal(s_NET_ClientState* client, std::unique_lock<std::mutex>& hold) {
  const u32 number = client->server_number, handle = client->handle;
  s_NET_ServerState* s = NET_layer.FindServer(number);
  if (!s) {
    client->EndConnect(NET_NO_ANSWER, 0, {});
    return;
  }
  std::vector<u8> join = client->request.join;
  const s_NET_Answer answer = Check(*s, hold, 1, {join.data(), (u32)join.size(), nullptr});
  s = NET_layer.FindServer(number);
  if (client->phase != e_NET_ClientPhase::local || client->handle != handle) return;
  if (!s || !answer.accepted) {
    client->EndConnect(s ? NET_REFUSED : NET_NO_ANSWER, 0, answer.data);
    return;
  }
  s_NET_RemoteClient* c = s->Add({NET_ADR_PROCESS, number, 0}, std::move(join));
  c->local = client;
  client->local_server = s;
  client->EndConnect(NET_ACCEPTED, c->id, answer.data);
}

// --- operations

c_NET_Server::c_NET_Server() : state(std::make_unique<s_NET_ServerState>()) { state->owner = this; }
// Stands here, where s_NET_ServerState is a complete type, as its unique_ptr needs.
c_NET_Server::~c_NET_Server() = default;

// Gives null when the layer already holds as many objects as it allows. The number is what local
// clients find the server by. Release undoes this.
c_NET_Server* NET_NewServer() {
  const std::lock_guard hold(NET_layer.lock);
  if (NET_layer.CountObjects() >= NET_layer.objects) return nullptr;
  auto* s = new c_NET_Server;
  s->state->number = NET_layer.next_server++;
  NET_layer.servers.push_back(s->state.get());
  return s;
}

int c_NET_Server::Init(const s_NET_SrvInit* init) {
  if (!init || (init->count && !init->adr)) return NET_BAD_ARG;
  const std::lock_guard hold(NET_layer.lock);
  if (state->open) return NET_BAD_ARG;
  u16 port = 0;
  // The first socket's port serves for later addresses that name none: with ports 0 and 0, if the
  // system gives the first 50000, the second opens on 50000 too. Other kinds of address are passed
  // over, so a server may open without a socket and take local clients only.
  for (u32 i = 0; i < init->count; i++) {
    const s_NET_Address& a = init->adr[i];
    if (a.kind != NET_ADR_IPV4) continue;
    const int socket = a.port > 0xFFFF ? -1 : NET_UdpOpen(a.ip, a.port ? (u16)a.port : port);
    if (socket < 0) {
      state->Close();
      return NET_BAD_ARG;
    }
    state->sockets.push_back(socket);
    if (!port) port = NET_UdpPort(socket);
  }
  // The caller's address list is not kept.
  state->init = {init->check, init->user, nullptr, 0};
  state->door.Open();
  state->polled = NET_Time();
  state->open = true;
  NET_WakeWorker();
  return NET_OK;
}

void c_NET_Server::SetParams(const s_NET_Params* params) {
  const std::lock_guard hold(NET_layer.lock);
  if (params) state->params = NET_SoundParams(*params);
}

// Without a worker the game's own polling drives the sockets. Join checks wait until the inbox is
// empty, and what they add is handed out in the same call.
int c_NET_Server::Receive(u32* kind, void* buf, u32* size) {
  if (!kind || !buf || !size) return NET_BAD_ARG;
  std::unique_lock hold(NET_layer.lock);
  if (!state->open) return NET_EMPTY;
  state->polled = NET_Time();
  auto& inbox = state->inbox;
  if (inbox.empty() && !NET_HasWorker()) state->Tick(state->polled);
  if (inbox.empty()) CheckAskers(*state, hold);
  if (inbox.empty()) return NET_EMPTY;

  const s_NET_Item& item = inbox.front();
  const s_NET_SrvEvent event{item.code, item.client, (u32)item.data.size(), nullptr};
  const int result = NET_CopyOut(item, event, &s_NET_SrvEvent::join, kind, buf, size);
  // The item stays in front, so the call can be repeated, say with a larger buffer.
  if (result != NET_OK) return result;
  // Only now does an ended client leave the list. `item` refers into the inbox, so the pop comes
  // last.
  if (item.code == NET_SRV_CLIENT_LOST || item.code == NET_SRV_CLIENT_LEFT) {
    std::erase_if(state->clients, [&](const auto& c) { return c->id == item.client; });
  } else if (s_NET_RemoteClient* c = item.code ? nullptr : state->Find(item.sender); c && c->link) {
    c->link->unread_bytes -= NET_Cost(item.data.size());
  }
  inbox.pop_front();
  return NET_OK;
}

// Flush only makes the waiting messages due; the worker's tick sends them, or the one here if
// there is no worker.
void c_NET_Server::DoTick() {
  const std::lock_guard hold(NET_layer.lock);
  if (!state->open) return;
  const u64 now = NET_Time();
  for (const auto& c : state->clients) {
    if (c->link) c->link->Flush(now);
  }
  if (!NET_WakeWorker()) state->Tick(now);
}

// An unknown or ended target is no fault and gives NET_OK. When sending to all, a failure does not
// stop the others, and the last fault is returned.
int c_NET_Server::Send(const s_NET_Msg* msg, u32 target, const u32* skip, u32 skips) {
  if (const int fault = NET_CheckMessage(msg)) return fault;
  const std::lock_guard hold(NET_layer.lock);
  int result = NET_OK;
  const auto send = [&](s_NET_RemoteClient* c) {
    if (!c || c->ended || (skip && std::find(skip, skip + skips, c->id) != skip + skips)) return;
    if (const int fault = state->SendTo(c, *msg)) result = fault;
  };
  if (target != NET_TARGET_ALL) {
    send(state->Find(target));
    return result;
  }
  for (const auto& c : state->clients) send(c.get());
  return result;
}

// Needs a client that has not ended, since End takes both local and link away. A link that refuses
// a message costs the client its connection.
int s_NET_ServerState::SendTo(s_NET_RemoteClient* c, const s_NET_Msg& msg) {
  if (c->local) {
    c->local->TakeLocal(msg);
    NET_CountSent(&c->local_stats, msg.length);
    return NET_OK;
  }
  const int result = c->link->Send(msg.data, msg.length, msg.flags & ~(u32)NET_COPY, NET_Time());
  if (result != NET_OK) End(c, NET_SRV_CLIENT_LOST);
  return result;
}

// Copies the bytes. No unread bytes are counted, for there is no link to hold the count.
void s_NET_ServerState::TakeLocal(u32 id, const s_NET_Msg& msg) {
  const u8* bytes = static_cast<const u8*>(msg.data);
  inbox.push_back({.sender = id, .data = {bytes, bytes + msg.length}});
  if (s_NET_RemoteClient* c = Find(id)) NET_CountReceived(&c->local_stats, msg.length);
}

int c_NET_Server::GetClientAddress(u32 client, s_NET_Address* out, u8 identity[NET_IDENTITY_SIZE]) {
  const std::lock_guard hold(NET_layer.lock);
  const s_NET_RemoteClient* c = state->Find(client);
  if (!c) return NET_NOT_CONNECTED;
  if (out) *out = c->address;
  if (identity) std::copy(c->identity.begin(), c->identity.end(), identity);
  return NET_OK;
}

// A link keeps its own figures; those of a local client are counted in SendTo and TakeLocal.
int c_NET_Server::GetClientStats(u32 client, s_NET_Stats* out) {
  const std::lock_guard hold(NET_layer.lock);
  const s_NET_RemoteClient* c = state->Find(client);
  if (!c || !out) return NET_NOT_CONNECTED;
  *out = c->link ? c->link->GetStats(NET_Time()) : c->local_stats;
  return NET_OK;
}

u32 c_NET_Server::GetLostPackets(u32 client) {
  const std::lock_guard hold(NET_layer.lock);
  const s_NET_RemoteClient* const c = state->Find(client);
  return c && c->link ? c->link->CountLost() : 0;
}

void c_NET_Server::GetLocalAddress(s_NET_Address* out) {
  if (out) *out = {NET_ADR_PROCESS, state->number, 0};
}

// The game gets the same event as when the client leaves by itself.
void c_NET_Server::Disconnect(u32 client) {
  const std::lock_guard hold(NET_layer.lock);
  s_NET_RemoteClient* c = state->Find(client);
  if (!c || c->ended) return;
  state->Kick(c);
  state->End(c, NET_SRV_CLIENT_LEFT);
}

void c_NET_Server::Close() {
  const std::lock_guard hold(NET_layer.lock);
  state->Close();
  NET_WakeWorker();
}

// Close takes the lock itself, and a std::mutex can't be taken twice by one thread, so it runs
// before the block. The object is gone afterwards.
void c_NET_Server::Release() {
  Close();
  {
    const std::lock_guard hold(NET_layer.lock);
    std::erase(NET_layer.servers, state.get());
  }
  delete this;
}

// The port of the first socket; 0 when closed or open without sockets.
u16 c_NET_Server::GetPort() {
  const std::lock_guard hold(NET_layer.lock);
  return state->sockets.empty() ? 0 : NET_UdpPort(state->sockets[0]);
}

u32 c_NET_Server::GetDroppedPackets() {
  const std::lock_guard hold(NET_layer.lock);
  return state->dropped;
}
