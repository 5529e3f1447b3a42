// How the master and list services and a game prove that they share the game's key.
#pragma once

#include <array>
#include <string>

#include "base/types.h"

// A game server's answer to the master's challenge. "" without a key.
std::string GSU_ChallengeResponse(const std::string& challenge, const std::string& secret);

// The stream that covers a server list and what follows it. Each direction and connection has one of its own.
class c_GSU_ListCipher {
 public:
  // `challenge`: the 8 characters of the request; `salt`: what the list's head brings. False without a key.
  bool Init(std::array<u8, 8> challenge, const u8* salt, u32 salt_size, const std::string& secret);
  void Decipher(u8* data, u32 size);
  void Encipher(u8* data, u32 size);

 private:
  u8 Next();
  std::array<u8, 256> s{};
  u8 a = 0, b = 0, c = 0, d = 0, e = 0;
};
