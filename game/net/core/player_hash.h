// The identity of a player that lasts: keys the ban list and the ranks.
#pragma once

#include "base/types.h"

struct s_GNT_BitStream;

struct s_GNT_PlayerHash {
  u32 valid = 0;
  u8 bytes[20] = {};
  char text[40] = {};

  void Set(const char* digits);     // 40 hexadecimal digits; any other text counts as its first 20 bytes
  void SetIdentity(const u8* raw);  // as the connection layer gives it
  bool IsEqual(const s_GNT_PlayerHash& other) const;  // of the bytes alone
  void CopyBytes(const s_GNT_PlayerHash& other);
  void Write(s_GNT_BitStream* stream) const;
  void Read(s_GNT_BitStream* stream);
};
static_assert(sizeof(s_GNT_PlayerHash) == 64);  // as files keep it
