// The numbers by which the keys of a server travel on the internet.
#pragma once

#include <string>

#include "base/types.h"

enum e_GSQR_KeyKind : u8 { GSQR_SERVER_KEY, GSQR_PLAYER_KEY, GSQR_TEAM_KEY, GSQR_KEY_KINDS };

namespace ServerEnumeration {

struct GridseekKeyRegistry {                    // constant, so every thread may ask
  static u8 IdByName(const std::string& name);  // 0: unknown
  static const std::string& NameById(u8 id);    // "": unknown
  static e_GSQR_KeyKind KindOf(const std::string& name);
};

}  // namespace ServerEnumeration
