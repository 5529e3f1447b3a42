// The part of the local service that knows game servers: heartbeats, availability, lists, and servers that only
// pretend.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/net/datagrams.h"

using t_GSL_Keys = std::map<std::string, std::string>;

class c_GSL_Master {
 public:
  u32 availability = 0;

  // Answer to a datagram at the master port, empty for none.
  std::string TakeDatagram(const s_NET_Peer& from, const std::string& data, u64 now);
  static bool IsAvailabilityQuery(const std::string& data) { return !data.empty() && data[0] == 9; }

  // Answer to a list request; `used` is its length, 0 while it is incomplete. An empty answer: not a request.
  std::string TakeListRequest(const s_NET_Peer& from, const std::string& data, size_t* used, u64 now);

  void AddFake(const s_NET_Peer& address, const t_GSL_Keys& keys);
  std::string TakeFakeQuery(u16 port, const std::string& data) const;

  std::vector<const t_GSL_Keys*> Listed(u64 now);

 private:
  struct s_Server {
    s_NET_Peer address;
    u32 instance = 0;
    t_GSL_Keys keys{};
    std::string challenge{};
    u32 question = 0;  // whoever sits there is asked whether he knows the instance, 0 = not yet
    bool listed = false, fake = false;
    u64 heard = 0;
  };

  s_Server* Find(const s_NET_Peer& address, u32 instance);
  void Forget(u64 now);
  bool MakeRoom(u32 ip);
  static std::string AskForKey(const s_Server& server);
  static std::string AskForInstance(s_Server* server);
  std::string TakeHeartbeat(const s_NET_Peer& from, const std::string& data, u64 now);
  std::string TakeAcknowledgement(const s_NET_Peer& from, const std::string& data);
  std::string TakeResponse(const s_NET_Peer& from, const std::string& data, u64 now);
  std::string List(const s_NET_Peer& asker, const std::string& game, const std::string& keys);

  std::vector<s_Server> servers;
};
