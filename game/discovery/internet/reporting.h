// The server's side on the internet: heartbeats to the master server, and answers to its challenge and to queries.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "game/discovery/internet/keys.h"

struct s_GSQR_Buffer;                                            // a packet under construction
bool GSQR_BufferAdd(s_GSQR_Buffer* out, std::string_view text);  // cut to what fits; false: it is full

struct s_GSQR_KeyBuffer {
  std::vector<u8> keys;
};
bool GSQR_KeyBufferAdd(s_GSQR_KeyBuffer* out, u32 key);  // false: no key's id, or too many

// Where the values come from. The first three add one text, or nothing for a key that they lack.
class c_GSQR_Source {
 public:
  virtual void ServerKeyCallback(u8 key, s_GSQR_Buffer* out) = 0;
  virtual void PlayerKeyCallback(u8 key, u32 player, s_GSQR_Buffer* out) = 0;
  virtual void TeamKeyCallback(u8 key, u32 team, s_GSQR_Buffer* out) = 0;
  virtual void KeylistCallback(e_GSQR_KeyKind kind, s_GSQR_KeyBuffer* out) = 0;
  virtual u16 CountCallback(e_GSQR_KeyKind kind) = 0;                    // players or teams
  virtual void AddErrorCallback(i32 code, const std::string& text) = 0;  // the master does not list it

 protected:
  ~c_GSQR_Source() = default;
};

struct s_GSQR_Setup {
  const char* address = nullptr;  // null: all of this machine
  u16 port = 0;                   // the first one to try; 0: any
  std::string game, secret;
  bool is_public = true;    // it reports to the master
  bool negotiates = false;  // it helps players to get through its router
  // Each may be empty.
  std::function<void(u32 cookie)> on_negotiation = {};
  std::function<void(std::span<const u8> message)> on_message = {};
  std::function<void(u32 network_address, u16 port)> on_public_address = {};
};

enum e_GSQR_Result : int { GSQR_OK, GSQR_NO_SOCKET, GSQR_NO_PORT, GSQR_NO_MASTER };

struct s_GSQR_Record;  // used by one thread at a time

// Takes the first free one of 100 ports. Without a master there is a record all the same, which answers queries.
e_GSQR_Result GSQR_Init(s_GSQR_Record** out, const s_GSQR_Setup& setup, c_GSQR_Source* source);
void GSQR_Think(s_GSQR_Record* record);
void GSQR_Shutdown(s_GSQR_Record* record);  // tells the master, and frees it
