// Game connections: one server object, its clients, and the messages between them, in one process or over UDP.
#pragma once

#include <memory>

#include "base/types.h"

constexpr u16 NET_USUAL_PORT = 19900;  // of a game

struct s_NET_InitData {
  u32 objects = 8;       // how many servers and clients may exist at a time
  bool threaded = true;  // a worker keeps links alive while the game thread is busy; else Receive and DoTick do all
};

enum e_NET_AddressKind : u32 { NET_ADR_PROCESS = 1, NET_ADR_IPV4 = 2 };

// In-process addresses hold the server's number in `ip`. Both numbers are in host byte order.
struct s_NET_Address {
  u32 kind = 0, ip = 0, port = 0;
  bool operator==(const s_NET_Address&) const = default;
};

struct s_NET_Params {
  u32 connect_ms = 0;  // a connect without an answer ends after this time
  u32 alive_ms = 0;    // a link without a valid packet for this time is lost
  u32 keep_ms = 0;     // longest silence before a keep-alive packet
};

// Delivery of a message. The copy flag is accepted and has no effect: data is always copied.
enum e_NET_Delivery : u32 { NET_UNRELIABLE = 0, NET_GUARANTEED = 1, NET_ORDERED = 3, NET_COPY = 8 };

constexpr u32 NET_MAX_MESSAGE = 262144;
constexpr u32 NET_MAX_JOIN_DATA = 1000;
constexpr u32 NET_IDENTITY_SIZE = 20;

struct s_NET_Msg {
  const void* data = nullptr;
  u32 length = 0;
  u32 flags = 0;
  u32 a = 0, b = 0;  // notes of the caller, without effect
};

// What a join check sees and answers. The answer must stay valid until the check returns.
struct s_NET_JoinData {
  const void* data = nullptr;  // in: the request; out: the answer
  u32 length = 0;
  const u8* identity = nullptr;  // the asker's 20 bytes, null for a client in this process
};

// Event 1 is a join: true accepts, false refuses. `party` is the asker's IPv4 address, 1 for a client in this process.
typedef bool (*t_NET_JoinCheck)(u32 event, u32 party, s_NET_JoinData* io, void* user);

struct s_NET_SrvInit {
  t_NET_JoinCheck check = nullptr;
  void* user = nullptr;
  const s_NET_Address* adr = nullptr;
  u32 count = 0;
};

struct s_NET_ClnInit {
  t_NET_JoinCheck check = nullptr;
  void* user = nullptr;
};

enum e_NET_SrvEvent : u32 { NET_SRV_NEW_CLIENT = 10, NET_SRV_CLIENT_LOST = 11, NET_SRV_CLIENT_LEFT = 12 };
enum e_NET_ClnEvent : u32 { NET_CLN_JOIN_ANSWER = 1, NET_CLN_SERVER_LOST = 2, NET_CLN_SERVER_CLOSED = 3 };
enum e_NET_Refused : u32 { NET_ACCEPTED = 0, NET_REFUSED = 1, NET_NO_ANSWER = 2 };

// Event records as `Receive` writes them; the data they point to lies behind them in the caller's buffer, which
// therefore must be aligned to 8 bytes.
struct s_NET_SrvEvent {
  u32 code = 0, client = 0, length = 0;
  const void* join = nullptr;
};

struct s_NET_ClnEvent {
  u32 code = 0, handle = 0, refused = 0, length = 0, client = 0;
  const void* answer = nullptr;
};

struct s_NET_Stats {
  u32 recv_msgs = 0, sent_msgs = 0, drop_msgs = 0;
  u32 recv_bytes = 0, sent_bytes = 0, drop_bytes = 0, resent_bytes = 0;
  u32 ping_ms = 0, ping_dev_ms = 0, unacked_msgs = 0;
  u32 recv_packets = 0, sent_packets = 0, queued_bytes = 0, seconds = 0;
};

enum e_NET_Result : int {
  NET_OK = 0,
  NET_NOT_CONNECTED = 1,
  NET_BAD_ARG = 2,
  NET_TOO_LARGE = 3,
  NET_QUEUE_FULL = 4,
  NET_TOO_SMALL = 6,
  NET_EMPTY = 7
};

// `kind` of Receive: 2 is an event record, any other value the sender of a game message.
constexpr u32 NET_KIND_EVENT = 2;
constexpr u32 NET_TARGET_ALL = 1;

struct s_NET_ServerState;
struct s_NET_ClientState;

class c_NET_Server {
 public:
  int Init(const s_NET_SrvInit* init);  // 0 good; otherwise an address could not be bound and nothing stays open
  void SetParams(const s_NET_Params* params);

  // NET_EMPTY: nothing left. NET_TOO_SMALL: `size` tells the need, the message stays first. NET_OK: arrived.
  // Join checks run inside this call.
  int Receive(u32* kind, void* buf, u32* size);
  void DoTick();  // sends what is waiting

  // Answers NET_OK and does nothing for clients that are unknown or whose loss waits to be read.
  int Send(const s_NET_Msg* msg, u32 target, const u32* skip = nullptr, u32 skips = 0);

  int GetClientAddress(u32 client, s_NET_Address* out, u8 identity[NET_IDENTITY_SIZE] = nullptr);  // 0: known
  int GetClientStats(u32 client, s_NET_Stats* out);                                                // 0: known
  u32 GetLostPackets(u32 client);                                                                  // on the way there
  void GetLocalAddress(s_NET_Address* out);  // for clients in this process
  void Disconnect(u32 client);               // the client is told, this side gets NET_SRV_CLIENT_LEFT
  void Close();
  void Release();           // closes and deletes
  u16 GetPort();            // the first bound port, also when the system chose it
  u32 GetDroppedPackets();  // forged, repeated and damaged ones

 private:
  friend c_NET_Server* NET_NewServer();
  c_NET_Server();
  ~c_NET_Server();
  std::unique_ptr<s_NET_ServerState> state;
};

class c_NET_Client {
 public:
  int Init(const s_NET_ClnInit* init);
  void GetParams(s_NET_Params* out);
  void SetParams(const s_NET_Params* params);

  // 0: taken. The answer comes as NET_CLN_JOIN_ANSWER with this handle, which is never 0.
  int Connect(const s_NET_Address* server, const s_NET_Msg* request, u32* handle);
  int Receive(u32* kind, void* buf, u32* size);
  void DoTick();
  int Send(const s_NET_Msg* msg);
  int GetStats(s_NET_Stats* out);  // 0: connected
  u32 GetDroppedPackets();
  void Disconnect();
  void Release();

 private:
  friend c_NET_Client* NET_NewClient();
  c_NET_Client();
  ~c_NET_Client();
  std::unique_ptr<s_NET_ClientState> state;
};

int NET_Init(const s_NET_InitData* init);  // 0: good
void NET_Exit();                           // closes what is still open

// The installation's secret, from which each server gets its own lasting identity of this player. Never shown, logged
// or sent. Without it a random one serves for this run.
void NET_SetSecret(const u8 secret[32]);

// Addresses of the interfaces that are up, 127.0.0.1 last. `count`: room in, number out. Non-zero: good.
bool NET_GetComputerAddresses(s_NET_Address* out, u32* count);

c_NET_Server* NET_NewServer();  // null when all objects are in use
c_NET_Client* NET_NewClient();

// A simulated network in place of sockets and clock, from now until NET_Exit: everything above the sockets stays the
// real code, and the same seed gives the same run. Call it after NET_Init({n, false}).
void NET_SimStart(u32 seed, u32 loss_percent, u32 delay_ms, u32 jitter_ms, u32 double_percent);
// Simulates only the clock, from now until NET_Exit: the sockets stay real, but time moves and datagrams come and go in
// NET_SimStep alone. Programs that take turns then see the same run on a machine of any speed.
void NET_SimClock();
void NET_SimStep(u32 ms);
