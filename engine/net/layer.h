// What servers, clients and the worker thread share inside the connection layer.
#pragma once

#include <algorithm>
#include <cstring>
#include <deque>
#include <memory>
#include <mutex>
#include <vector>

#include "engine/net/connections.h"
#include "engine/net/door.h"
#include "engine/net/link.h"

constexpr s_NET_Params NET_SERVER_PARAMS{10000, 10000, 500};
constexpr s_NET_Params NET_CLIENT_PARAMS{5000, 10000, 1000};

// One thing that waits for the game: a message or an event.
struct s_NET_Item {
  u32 sender = 0;  // of a message
  u32 code = 0;    // of an event, else 0
  u32 client = 0, handle = 0, refused = 0;
  std::vector<u8> data{};
};

// A queue of items counts this much for each, so that empty messages are not free.
constexpr u32 NET_ITEM_COST = 64;
inline u32 NET_Cost(size_t length) { return (u32)length + NET_ITEM_COST; }

struct s_NET_RemoteClient {
  u32 id = 0;
  s_NET_Address address;
  t_NET_Identity identity{};
  std::unique_ptr<c_NET_Link> link;    // to another machine
  s_NET_ClientState* local = nullptr;  // in this process
  s_NET_Stats local_stats;
  bool ended = false;  // its last event waits to be read
};

struct s_NET_ServerState {
  c_NET_Server* owner = nullptr;
  u32 number = 0;
  bool open = false;
  s_NET_SrvInit init;
  s_NET_Params params = NET_SERVER_PARAMS;
  std::vector<int> sockets;
  c_NET_Door door;
  std::vector<std::unique_ptr<s_NET_RemoteClient>> clients;
  std::deque<s_NET_Item> inbox;
  u32 next_client = 3;
  u32 dropped = 0;
  u64 polled = 0;

  s_NET_RemoteClient* Find(u32 id);
  u32 CountLinks(u32 ip) const;  // 0: from everywhere
  s_NET_RemoteClient* Add(const s_NET_Address& address, std::vector<u8> join);
  void End(s_NET_RemoteClient* client, u32 code);
  void Tick(u64 now);
  int SendTo(s_NET_RemoteClient* client, const s_NET_Msg& msg);
  void TakeLocal(u32 id, const s_NET_Msg& msg);
  void Kick(s_NET_RemoteClient* client);  // tells the other side
  void Close();

 private:
  s_NET_RemoteClient* FindSender(const s_NET_Peer& from, u64 token);
  bool TakeDatagram(int socket, const s_NET_Peer& from, const u8* data, u32 size, u64 now);
  bool TakeData(const s_NET_Peer& from, const u8* data, u32 size, u64 now);
  bool TakeClose(const s_NET_Peer& from, const u8* data, u32 size);
  bool TakeRequest(int socket, const s_NET_Peer& from, const u8* data, u32 size, u64 now);
};

enum class e_NET_ClientPhase { idle, hello, request, local, joined };

struct s_NET_ClientState {
  c_NET_Client* owner = nullptr;
  s_NET_Params params = NET_CLIENT_PARAMS;
  e_NET_ClientPhase phase = e_NET_ClientPhase::idle;
  std::deque<s_NET_Item> inbox;
  u32 handle = 0, id = 0;
  u32 dropped = 0;
  u64 polled = 0;
  bool ended = false;  // the loss of the server waits to be read

  int socket = -1;
  s_NET_Peer server;
  s_NET_Request request;  // with the join data, complete once the cookie is here
  u64 connect_started = 0, connect_heard = 0, next_try = 0;
  u32 tries = 0;
  std::unique_ptr<c_NET_Link> link;

  s_NET_ServerState* local_server = nullptr;
  u32 server_number = 0;
  s_NET_Stats local_stats;

  void Tick(u64 now);
  void EndConnect(u32 refused, u32 client, std::vector<u8> answer);
  void End(u32 code);
  void TakeLocal(const s_NET_Msg& msg);
  void Close();

 private:
  void Knock(u64 now);
  bool TakeDatagram(const s_NET_Peer& from, const u8* data, u32 size, u64 now);
  bool TakeCookie(const u8* data, u32 size, u64 now);
  bool TakeWait(const u8* data, u32 size, u64 now);
  bool TakeAnswer(const u8* data, u32 size, u64 now);
  bool TakeData(const u8* data, u32 size, u64 now);
  bool TakeClose(const u8* data, u32 size);
};

struct s_NET_Layer {
  std::mutex lock;  // for everything below, and for all servers and clients
  bool up = false;
  u32 objects = 0;
  std::vector<s_NET_ServerState*> servers;
  std::vector<s_NET_ClientState*> clients;
  u32 next_server = 1;
  std::array<u8, 32> secret{};
  bool has_secret = false;

  s_NET_ServerState* FindServer(u32 number);
  u32 CountObjects() const { return (u32)(servers.size() + clients.size()); }
};
extern s_NET_Layer NET_layer;

// Lets the worker send now, and look again which sockets there are. False when there is none: then the caller does the
// work.
bool NET_WakeWorker();
bool NET_HasWorker();

// A connection counts as alive only while the game looks at it now and then.
bool NET_IsAbandoned(u64 polled, u64 now);

u64 NET_RandomToken();
int NET_CheckMessage(const s_NET_Msg* msg);
s_NET_Params NET_SoundParams(const s_NET_Params& params);
void NET_JoinLocal(s_NET_ClientState* client, std::unique_lock<std::mutex>& hold);

inline void NET_CountSent(s_NET_Stats* s, u32 length) {
  s->sent_msgs++;
  s->sent_bytes += length;
}
inline void NET_CountReceived(s_NET_Stats* s, u32 length) {
  s->recv_msgs++;
  s->recv_bytes += length;
}

// Writes the item as the game expects it: event record, if it is one, and data behind it.
template <class Event>
int NET_CopyOut(const s_NET_Item& item, Event event, const void* Event::*pointer, u32* kind, void* buf, u32* size) {
  const u32 head = item.code ? (u32)sizeof(Event) : 0;
  const u32 need = head + (u32)item.data.size();
  if (need > *size) {
    *size = need;
    return NET_TOO_SMALL;
  }
  u8* out = static_cast<u8*>(buf);
  if (!item.data.empty()) memcpy(out + head, item.data.data(), item.data.size());
  if (head) {
    event.*pointer = out + head;
    memcpy(out, &event, sizeof(event));
  }
  // Readers of bit streams look a little beyond the end, and must not see an older message there.
  memset(out + need, 0, std::min<u32>(64, *size - need));
  *kind = item.code ? NET_KIND_EVENT : item.sender;
  *size = need;
  return NET_OK;
}
