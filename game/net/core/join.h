// Joining a server: the request that travels with the connect, and why it may be refused.
#pragma once

#include "base/types.h"
#include "engine/net/connections.h"

struct s_GNT_BitStream;

constexpr u32 GNT_GAME_VERSION = 1000;
extern const u32 GNT_shared_number;     // the same where messages and settings are; others can't play together
constexpr u32 GNT_PASSWORD_SIZE = 32;   // with the terminating zero
constexpr u32 GNT_JOIN_TIMEOUT = 3000;  // ms, of a client in the server's process

enum e_GNT_Refusal : u8 {
  GNT_REFUSED_VERSION = 1,
  GNT_REFUSED_FULL = 3,
  GNT_REFUSED_PASSWORD = 4,
  GNT_REFUSED_NO_VIP = 5,
  GNT_REFUSED_BANNED = 6,
  GNT_REFUSED_GUESSES = 8,
};

struct s_GNT_JoinRequest {
  u32 local = 0;  // from the server's own process
  u32 version = GNT_GAME_VERSION;
  char name[64] = {};
  char password[GNT_PASSWORD_SIZE] = {};  // scrambled
  u32 head[2] = {};                       // chosen for side 0 and side 1
  bool same_build = true;                 // lays out messages and settings as this machine does

  void Fill(u32 is_local, const char* scrambled_password);  // from the local profile
  void Write(s_GNT_BitStream* stream) const;
  bool Read(const void* data, u32 length, u32 expected_version);  // false: unreadable, or another version
};

// Scrambling a text again brings it back. At most 31 characters travel; `out` holds GNT_PASSWORD_SIZE.
void GNT_ScrambleText(const char* text, char* out);

// The connection layer's question about everybody who wants in.
bool GNT_SRV_AcceptJoin(u32 event, u32 party, s_NET_JoinData* io, void* user);
