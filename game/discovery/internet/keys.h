// The numbers by which the keys of a server travel on the internet.
#pragma once

#include <string>

#include "base/types.h"

enum e_GSQR_KeyKind : u8 { GSQR_SERVER_KEY, GSQR_PLAYER_KEY, GSQR_TEAM_KEY, GSQR_KEY_KINDS };

constexpr u32 GSQR_KEY_IDS = 254;

void GSQR_RegisterKey(u32 id, const std::string& name);  // ids from 50 on, before any listener runs
const std::string& GSQR_KeyName(u8 id);                  // "": unknown

namespace ServerEnumeration {

// Makes the game's own keys known.
struct GridseekKeyRegistry {
  GridseekKeyRegistry();
  u8 IdByName(const std::string& name) const;  // 0: unknown
  const std::string& NameById(u8 id) const { return GSQR_KeyName(id); }
  static e_GSQR_KeyKind KindOf(const std::string& name);
};

}  // namespace ServerEnumeration
