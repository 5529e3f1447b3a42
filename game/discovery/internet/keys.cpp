/*
 * Keeps one unlocked table of key names, indexed by their one-byte ids, and looks it up in both
 * directions. The low ids are fixed in the table, while the game's own keys are added when the
 * first registry is constructed, so that has to happen before another thread reads.
 */
#include "game/discovery/internet/keys.h"

#include <algorithm>
#include <array>
#include <mutex>

#include "base/format.h"

constexpr u32 FIRST_FREE_ID = 50;

// Id 0 has the empty name, like every id that was not registered.
static std::array<std::string, GSQR_KEY_IDS> GSQR_KeyNames = {
    "",           "hostname",  "gamename",     "gamever",  "hostport", "mapname",   "gametype",      "gamevariant",
    "numplayers", "numteams",  "maxplayers",   "gamemode", "teamplay", "fraglimit", "teamfraglimit", "timeelapsed",
    "timelimit",  "roundtime", "roundelapsed", "password", "groupid",  "player_",   "score_",        "skill_",
    "ping_",      "team_",     "deaths_",      "pid_",     "team_t",   "score_t"};

void GSQR_RegisterKey(u32 id, const std::string& name) {
  if (id >= FIRST_FREE_ID && id < GSQR_KEY_IDS) GSQR_KeyNames[id] = name;
}

const std::string& GSQR_KeyName(u8 id) { return GSQR_KeyNames[id < GSQR_KEY_IDS ? id : 0]; }

namespace ServerEnumeration {

static void RegisterOwnKeys() {
  constexpr int PROFILES = 64;
  // The eight names take ids 51 to 58 and the 64 pid keys take 59 to 122, so the order of the
  // names decides their ids.
  u32 id = FIRST_FREE_ID + 1;
  for (const char* name : {"dedic", "uver", "vietnam", "extinfo", "linux", "usermapid", "usermapdesc", "usermapauthor"})
    GSQR_RegisterKey(id++, name);
  for (int profile = 0; profile < PROFILES; profile++) GSQR_RegisterKey(id++, FMT_Text("pid%d", profile));
}

// Only the first registry writes: later a listener's thread may be reading.
GridseekKeyRegistry::GridseekKeyRegistry() {
  static std::once_flag once;
  std::call_once(once, RegisterOwnKeys);
}

u8 GridseekKeyRegistry::IdByName(const std::string& name) const {
  const auto found = std::find(GSQR_KeyNames.begin(), GSQR_KeyNames.end(), name);
  // The table has 254 entries, so a found index fits into a u8.
  return found == GSQR_KeyNames.end() ? 0 : static_cast<u8>(found - GSQR_KeyNames.begin());
}

e_GSQR_KeyKind GridseekKeyRegistry::KindOf(const std::string& name) {
  // A bare "_" or "_t" is a server key; "team_" belongs to players and "team_t" to teams.
  if (name.size() <= 2) return GSQR_SERVER_KEY;
  return name.ends_with("_t") ? GSQR_TEAM_KEY : name.ends_with("_") ? GSQR_PLAYER_KEY : GSQR_SERVER_KEY;
}

}  // namespace ServerEnumeration
