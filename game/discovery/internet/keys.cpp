#include "game/discovery/internet/keys.h"

#include <algorithm>
#include <array>

namespace ServerEnumeration {

static const std::array<std::string, 256>& Names() {
  static const std::array<std::string, 256> names = [] {
    std::array<std::string, 256> all;
    size_t id = 1;
    for (const char* name : {"hostname",    "gamename",      "gamever",     "hostport",   "mapname",   "gametype",
                             "gamevariant", "numplayers",    "numteams",    "maxplayers", "gamemode",  "teamplay",
                             "fraglimit",   "teamfraglimit", "timeelapsed", "timelimit",  "roundtime", "roundelapsed",
                             "password",    "groupid",       "player_",     "score_",     "skill_",    "ping_",
                             "team_",       "deaths_",       "pid_",        "team_t",     "score_t"})
      all[id++] = name;
    id = 51;  // the game's own
    for (const char* name :
         {"dedic", "uver", "vietnam", "extinfo", "linux", "usermapid", "usermapdesc", "usermapauthor"})
      all[id++] = name;
    for (int profile = 0; profile < 64; profile++) all[id++] = std::string("pid").append(std::to_string(profile));
    return all;
  }();
  return names;
}

u8 GridseekKeyRegistry::IdByName(const std::string& name) {
  const auto found = std::find(Names().begin(), Names().end(), name);
  return found == Names().end() ? 0 : static_cast<u8>(found - Names().begin());
}

const std::string& GridseekKeyRegistry::NameById(u8 id) { return Names()[id]; }

e_GSQR_KeyKind GridseekKeyRegistry::KindOf(const std::string& name) {
  if (name.size() <= 2) return GSQR_SERVER_KEY;
  return name.ends_with("_t") ? GSQR_TEAM_KEY : name.ends_with("_") ? GSQR_PLAYER_KEY : GSQR_SERVER_KEY;
}

}  // namespace ServerEnumeration
