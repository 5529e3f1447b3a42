// The server's console for an administrator on another machine.
#pragma once

#include <string>
#include <vector>

#include "engine/net/connections.h"

constexpr u32 GNT_REMCON_LOGINS = 1024;
constexpr u32 GNT_REMCON_FAILURES = 3;  // in a row, then the party is refused

enum e_GNT_RemconAnswer : u8 {
  REMCON_OK = 0,
  REMCON_VERSION = 1,
  REMCON_PASSWORD = 2,
  REMCON_TAKEN = 3,
  REMCON_LOCKED = 4,
};

struct s_GNT_RemconLogin {
  u32 party = 0;  // IPv4 address
  u32 good = 0, failed = 0, failed_in_row = 0;
  u64 last_failed = 0;  // of those that were listened to
};

class c_GNT_RemoteConsole {
 public:
  ~c_GNT_RemoteConsole();
  bool Start();                                            // true: listens
  bool DoTick() { return ForwardConsole() && Receive(); }  // false: it cannot go on
  bool GetAdminAddress(std::string* out);                  // false: nobody is connected
  static bool OnJoinRequest(u32 event, u32 party, s_NET_JoinData* io, void* user);

  std::vector<s_GNT_RemconLogin> logins;
  c_NET_Server* connection = nullptr;

 private:
  bool ForwardConsole();
  bool Receive();
  void OnEvent(const s_NET_SrvEvent& event);
  void OnMessage(u32 sender, const u8* message, u32 length);
  u32 CheckLogin(u32 party, const std::string& password);
  u32 FindLoginRecord(u32 party);

  u32 admin = 0;     // connection, 0 = none
  bool accepted = false;  // a login passed whose connection is still on its way
  u32 line = 0;      // next one of the console's history to forward
  u32 oldest = 0;    // login record that goes next when all are in use
  u8 answer = 0;
};
