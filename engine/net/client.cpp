/*
 * Runs the client's end of a game connection, over UDP or straight to a server in the same
 * process. Connect starts an attempt, Tick reads datagrams and repeats HELLO and then the request
 * until an answer, and an accepted answer creates the link that carries messages from then on.
 * Answers, messages and losses all queue in the inbox, from which Receive hands out one at a time.
 * The public operations take NET_layer.lock before they touch the state, while the state's own
 * methods take no lock themselves.
 */
#include <algorithm>

#include "base/hash.h"
#include "engine/net/layer.h"

namespace {

constexpr u64 HELLO_EVERY = 250 * NET_MS, REQUEST_EVERY = 500 * NET_MS;
constexpr u32 REQUESTS_OF_COOKIE = 8;           // then the cookie may be too old
constexpr u64 CONNECT_MOST = 120'000 * NET_MS;  // with a server that keeps asking for patience

// The identity by which the server at that address knows this player, for good; it is of no use at any other, also not
// beside it on the same machine. The usual port does not count: bans and ranks kept there are older than the others.
t_NET_Identity IdentityFor(const s_NET_Peer& server) {
  // Highest byte first, so the hash does not depend on the machine's byte order. The port comes
  // last so that a shorter length leaves it out: 4 bytes are hashed for port 19900, 6 for another.
  // Any change to this input gives players new identities.
  const u8 address[] = {(u8)(server.ip >> 24), (u8)(server.ip >> 16),  (u8)(server.ip >> 8),
                        (u8)server.ip,         (u8)(server.port >> 8), (u8)server.port};
  c_Sha256 sum;
  sum.Add(NET_layer.secret.data(), NET_layer.secret.size());
  sum.Add(address, server.port == NET_USUAL_PORT ? sizeof(server.ip) : sizeof(address));
  const auto all = sum.Finish();
  t_NET_Identity identity;
  std::copy_n(all.begin(), identity.size(), identity.begin());
  return identity;
}

template <class T>
void SendTo(const s_NET_ClientState& c, const T& packet) {
  // The result of sending is not looked at, because Knock repeats its packets until something
  // comes back.
  const std::vector<u8> bytes = NET_WritePacket(packet);
  NET_UdpSend(c.socket, c.server, bytes.data(), (u32)bytes.size());
}

}  // namespace

// --- state

void s_NET_ClientState::Tick(u64 now) {
  if (socket < 0) return;
  // Datagrams come before the time limits, so an answer that already waits in the socket still
  // counts.
  NET_UdpReceive(socket, [&](const s_NET_Peer& from, const u8* data, u32 size) {
    if (!TakeDatagram(from, data, size, now)) dropped++;
  });
  if (link) {
    link->Tick(params, now);
    if (link->IsLost(params, now)) End(NET_CLN_SERVER_LOST);
  } else if (phase == e_NET_ClientPhase::hello || phase == e_NET_ClientPhase::request) {
    Knock(now);
  }
}

void s_NET_ClientState::Knock(u64 now) {
  // A WAIT packet moves connect_heard but not connect_started. With connect_ms at 5000, a silent
  // server is given up after 5 seconds, one that keeps sending WAIT after 120.
  if (connect_heard + params.connect_ms * NET_MS < now || connect_started + CONNECT_MOST < now) {
    EndConnect(NET_NO_ANSWER, 0, {});
    return;
  }
  if (next_try > now) return;
  // Requests go out at 0, 0.5 and so on to 3.5 seconds; at 4 seconds tries reaches 9 and a HELLO
  // asks for a new cookie.
  if (phase == e_NET_ClientPhase::request && ++tries > REQUESTS_OF_COOKIE) phase = e_NET_ClientPhase::hello;
  if (phase == e_NET_ClientPhase::hello) {
    SendTo(*this, s_NET_Hello{.nonce = request.nonce});
    next_try = now + HELLO_EVERY;
  } else {
    SendTo(*this, request);
    next_try = now + REQUEST_EVERY;
  }
}

bool s_NET_ClientState::TakeDatagram(const s_NET_Peer& from, const u8* data, u32 size, u64 now) {
  // The size test must come first, since data[0] is read next. A false answer makes Tick count the
  // datagram as dropped.
  if (!size || size > NET_DATAGRAM || from != server) return false;
  switch (data[0]) {
    case NET_PKT_COOKIE:
      return TakeCookie(data, size, now);
    case NET_PKT_WAIT:
      return TakeWait(data, size, now);
    case NET_PKT_ANSWER:
      return TakeAnswer(data, size, now);
    case NET_PKT_DATA:
      return TakeData(data, size, now);
    case NET_PKT_CLOSE:
      return TakeClose(data, size);
    default:
      return false;
  }
}

bool s_NET_ClientState::TakeCookie(const u8* data, u32 size, u64 now) {
  s_NET_Cookie packet;
  if (!NET_ReadPacket(data, size, &packet) || packet.nonce != request.nonce) return false;
  // Taking it would set tries back; true keeps it out of the dropped count.
  if (phase != e_NET_ClientPhase::hello) return true;  // the answer to a second HELLO
  request.slot = packet.slot;
  request.cookie = packet.cookie;
  phase = e_NET_ClientPhase::request;
  tries = 0;
  // Lets Knock send the request in this same Tick instead of waiting out the HELLO interval.
  next_try = now;
  return true;
}

bool s_NET_ClientState::TakeWait(const u8* data, u32 size, u64 now) {
  s_NET_Wait packet;
  if (!NET_ReadPacket(data, size, &packet) || packet.nonce != request.nonce) return false;
  connect_heard = now;
  // Keeps Knock from going back to HELLO while the server is still deciding.
  tries = 0;
  return true;
}

bool s_NET_ClientState::TakeAnswer(const u8* data, u32 size, u64 now) {
  s_NET_Answer packet;
  if (!NET_ReadPacket(data, size, &packet) || packet.nonce != request.nonce) return false;
  // The hello phase counts too: Knock may have gone back to it while the answer to an earlier
  // request was under way.
  if (phase != e_NET_ClientPhase::request && phase != e_NET_ClientPhase::hello) return true;  // a repeat
  // The link must exist before the phase becomes joined, because Send then uses it without a test.
  if (packet.accepted) link = std::make_unique<c_NET_Link>(socket, server, packet.token, now);
  EndConnect(packet.accepted ? NET_ACCEPTED : NET_REFUSED, packet.client, std::move(packet.data));
  return true;
}

bool s_NET_ClientState::TakeData(const u8* data, u32 size, u64 now) {
  s_NET_Data packet;
  if (!link || !NET_ReadPacket(data, size, &packet) || !link->IsFrom(server, packet.token)) return false;
  if (!link->Receive(packet, size, now)) return false;
  for (std::vector<u8>& message : link->arrived) {
    // Receive takes the same cost off again once the game has read the message.
    link->unread_bytes += NET_Cost(message.size());
    inbox.push_back({.sender = 1, .data = std::move(message)});
  }
  link->arrived.clear();
  return true;
}

bool s_NET_ClientState::TakeClose(const u8* data, u32 size) {
  s_NET_Close packet;
  if (!link || !NET_ReadPacket(data, size, &packet) || !link->IsFrom(server, packet.token)) return false;
  End(NET_CLN_SERVER_CLOSED);
  return true;
}

void s_NET_ClientState::TakeLocal(const s_NET_Msg& msg) {
  const u8* bytes = static_cast<const u8*>(msg.data);
  inbox.push_back({.sender = 1, .data = {bytes, bytes + msg.length}});
  NET_CountReceived(&local_stats, msg.length);
}

// Ends an attempt either way with one NET_CLN_JOIN_ANSWER; after a refusal or silence the phase is
// idle and Connect may be called again.
void s_NET_ClientState::EndConnect(u32 refused, u32 client, std::vector<u8> answer) {
  phase = refused == NET_ACCEPTED ? e_NET_ClientPhase::joined : e_NET_ClientPhase::idle;
  id = client;
  inbox.push_back(
      {.code = NET_CLN_JOIN_ANSWER, .client = client, .handle = handle, .refused = refused, .data = std::move(answer)});
}

void s_NET_ClientState::End(u32 code) {
  link.reset();
  local_server = nullptr;
  phase = e_NET_ClientPhase::idle;
  // Until the game has read this event, Send answers NET_OK and discards the message. The socket
  // stays open for the next Connect.
  ended = true;
  inbox.push_back({.code = code, .client = id, .handle = handle});
}

void s_NET_ClientState::Close() {
  // The link was built on this socket, so it is closed while the socket is still open. The game
  // gets no event, and unread messages go too.
  if (link) link->Close(NET_CLOSE_LEFT, NET_Time());
  if (local_server) local_server->End(local_server->Find(id), NET_SRV_CLIENT_LEFT);
  link.reset();
  local_server = nullptr;
  phase = e_NET_ClientPhase::idle;
  ended = false;
  inbox.clear();
  NET_UdpClose(socket);
  socket = -1;
}

// --- operations

c_NET_Client::c_NET_Client() : state(std::make_unique<s_NET_ClientState>()) { state->owner = this; }
// Defined here because the header only declares s_NET_ClientState, and unique_ptr needs the whole
// type to delete it.
c_NET_Client::~c_NET_Client() = default;

c_NET_Client* NET_NewClient() {
  const std::lock_guard hold(NET_layer.lock);
  // Counting and adding happen under one lock, so two threads cannot both take the last place.
  if (NET_layer.CountObjects() >= NET_layer.objects) return nullptr;
  auto* c = new c_NET_Client;
  NET_layer.clients.push_back(c->state.get());
  return c;
}

// The server decides about joins alone, so the client's own check has nothing to answer.
int c_NET_Client::Init(const s_NET_ClnInit* init) { return init ? NET_OK : NET_BAD_ARG; }

void c_NET_Client::GetParams(s_NET_Params* out) {
  const std::lock_guard hold(NET_layer.lock);
  if (out) *out = state->params;
}

void c_NET_Client::SetParams(const s_NET_Params* params) {
  const std::lock_guard hold(NET_layer.lock);
  // Tick hands the params to the link each time, so a change also reaches a link already in use.
  if (params) state->params = NET_SoundParams(*params);
}

int c_NET_Client::Connect(const s_NET_Address* server, const s_NET_Msg* request, u32* handle) {
  if (!server || !handle || NET_CheckMessage(request) != NET_OK) return NET_BAD_ARG;
  if (request->length > NET_MAX_JOIN_DATA) return NET_TOO_LARGE;
  const std::lock_guard hold(NET_layer.lock);
  s_NET_ClientState& s = *state;
  if (s.phase != e_NET_ClientPhase::idle) return NET_BAD_ARG;
  const u8* bytes = static_cast<const u8*>(request->data);
  s.request = {};
  s.request.join.assign(bytes, bytes + request->length);
  s.local_stats = {};
  s.polled = NET_Time();
  if (server->kind == NET_ADR_PROCESS) {
    s.server_number = server->ip;
    s.phase = e_NET_ClientPhase::local;
  } else {
    // The port is cut to 16 bits below; 65536 would turn into 0.
    if (server->kind != NET_ADR_IPV4 || !server->ip || !server->port || server->port > 0xFFFF) return NET_BAD_ARG;
    if (s.socket < 0) s.socket = NET_UdpOpen(0, 0);
    if (s.socket < 0) return NET_NOT_CONNECTED;
    s.server = {server->ip, (u16)server->port};
    s.request.nonce = NET_RandomToken();
    s.request.identity = IdentityFor(s.server);
    s.connect_started = s.polled;
    s.connect_heard = s.polled;
    // Due at once, so the first Tick sends a HELLO.
    s.next_try = s.polled;
    s.phase = e_NET_ClientPhase::hello;
    NET_WakeWorker();
  }
  // Skips 0 when the counter wraps, since a handle is never 0.
  if (!++s.handle) s.handle++;
  *handle = s.handle;
  return NET_OK;
}

int c_NET_Client::Receive(u32* kind, void* buf, u32* size) {
  if (!kind || !buf || !size) return NET_BAD_ARG;
  std::unique_lock hold(NET_layer.lock);
  s_NET_ClientState& s = *state;
  s.polled = NET_Time();
  // Without a worker, this call has to move the network itself.
  if (s.inbox.empty() && !NET_HasWorker()) s.Tick(s.polled);
  if (s.inbox.empty() && s.phase == e_NET_ClientPhase::local) NET_JoinLocal(&s, hold);
  if (s.inbox.empty()) return NET_EMPTY;

  // A reference into the queue, valid only until pop_front. When the copy fails, the item stays
  // first and can be read again with a larger buffer.
  const s_NET_Item& item = s.inbox.front();
  const s_NET_ClnEvent event{item.code, item.handle, item.refused, (u32)item.data.size(), item.client, nullptr};
  const int result = NET_CopyOut(item, event, &s_NET_ClnEvent::answer, kind, buf, size);
  if (result != NET_OK) return result;
  if (item.code == NET_CLN_SERVER_LOST || item.code == NET_CLN_SERVER_CLOSED) s.ended = false;
  // The message may be left over from the link before this one.
  if (!item.code && s.link) s.link->unread_bytes -= std::min(s.link->unread_bytes, NET_Cost(item.data.size()));
  s.inbox.pop_front();
  return NET_OK;
}

void c_NET_Client::DoTick() {
  const std::lock_guard hold(NET_layer.lock);
  const u64 now = NET_Time();
  if (state->link) state->link->Flush(now);
  if (state->socket >= 0 && !NET_WakeWorker()) state->Tick(now);
}

int c_NET_Client::Send(const s_NET_Msg* msg) {
  if (const int fault = NET_CheckMessage(msg)) return fault;
  const std::lock_guard hold(NET_layer.lock);
  s_NET_ClientState& s = *state;
  if (s.phase != e_NET_ClientPhase::joined) return s.ended ? NET_OK : NET_NOT_CONNECTED;
  if (s.local_server) {
    s.local_server->TakeLocal(s.id, *msg);
    NET_CountSent(&s.local_stats, msg->length);
    return NET_OK;
  }
  // NET_COPY is taken out before the link sees the flags: 11 becomes 3, NET_ORDERED.
  const int result = s.link->Send(msg->data, msg->length, msg->flags & ~(u32)NET_COPY, NET_Time());
  // A failed send ends the connection, so the caller gets the error now and the loss as an event
  // later.
  if (result != NET_OK) s.End(NET_CLN_SERVER_LOST);
  return result;
}

int c_NET_Client::GetStats(s_NET_Stats* out) {
  const std::lock_guard hold(NET_layer.lock);
  if (!out || state->phase != e_NET_ClientPhase::joined) return NET_NOT_CONNECTED;
  *out = state->link ? state->link->GetStats(NET_Time()) : state->local_stats;
  return NET_OK;
}

void c_NET_Client::Disconnect() {
  const std::lock_guard hold(NET_layer.lock);
  state->Close();
  NET_WakeWorker();
}

void c_NET_Client::Release() {
  Disconnect();
  {
    const std::lock_guard hold(NET_layer.lock);
    // The list holds a bare pointer to the state, so it must go before the delete. Disconnect
    // takes the lock itself and is therefore called outside this block.
    std::erase(NET_layer.clients, state.get());
  }
  delete this;
}

u32 c_NET_Client::GetDroppedPackets() {
  const std::lock_guard hold(NET_layer.lock);
  // Neither Connect nor Close sets this back.
  return state->dropped;
}
