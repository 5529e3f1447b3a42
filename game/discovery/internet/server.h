// One server on the internet as the list names it, with what has been learnt of it.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "engine/net/winsock.h"

enum e_GSBR_Entry : u8 {  // what an entry of the list says and holds
  GSBR_TAKES_QUERIES = 1,
  GSBR_PRIVATE_ADDRESS = 2,
  GSBR_ICMP_ADDRESS = 8,
  GSBR_PORT = 0x10,
  GSBR_PRIVATE_PORT = 0x20,
  GSBR_VALUES = 0x40,
  GSBR_RULES = 0x80,
};
enum e_GSBR_State : u8 {
  GSBR_BASIC_KEYS = 1,
  GSBR_FULL_KEYS = 2,
  GSBR_BASIC_PENDING = 4,
  GSBR_FULL_PENDING = 8,
  GSBR_FAILED = 0x10,
  GSBR_VALID_PING = 0x40,
  GSBR_PENDING = GSBR_BASIC_PENDING | GSBR_FULL_PENDING,
};

// Most values are the same on many servers: each is kept once, until its last user goes. For one thread only.
using t_GSBR_Text = std::shared_ptr<const std::string>;
t_GSBR_Text GSBR_StrIntern(const std::string& text);

struct s_GSBR_Server {
  ws::s_Address address, private_address;   // where it takes queries
  u8 entry = 0;                             // e_GSBR_Entry
  u8 state = 0;                             // e_GSBR_State
  u8 packets = 0;                           // of a split answer: a bit for each that came or will not come
  u32 time = 0;                             // milliseconds: when it was asked, afterwards its ping
  std::map<std::string, t_GSBR_Text> keys;  // names in lower case
  size_t key_bytes = 0;
};
using t_GSBR_Server = std::shared_ptr<s_GSBR_Server>;  // whoever is told of it may end the search meanwhile

void GSBR_ServerSetKey(s_GSBR_Server* server, std::string key, const std::string& value);
i32 GSBR_ServerGetIntValue(const s_GSBR_Server& server, const char* key, i32 otherwise);
inline u32 GSBR_ServerGetPing(const s_GSBR_Server& server) { return server.time; }  // once its query has ended

using t_GSBR_KeyVisitor = std::function<void(const std::string& key, const std::string& value)>;
void GSBR_ServerEnumKeys(const s_GSBR_Server& server, const t_GSBR_KeyVisitor& visit);
