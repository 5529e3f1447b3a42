// Short games that are played to be counted. Each row says, as a player would, what goes wrong, and a program prints
// one line for each time it has looked. ./measure sets two commits beside each other.
#pragma once

#include <fcntl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/physics/bodies.h"
#include "engine/scene/search.h"
#include "game/ai/agent.h"
#include "game/characters/player.h"
#include "game/level/level.h"
#include "game/players/objects.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/scene/entity_list.h"
#include "game/script/functions/mission.h"
#include "game/script/functions/players.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"
#include "host/session.h"

// The sample game together with bench/play/levels. The programs run from the root of the checkout.
constexpr const char* MEASURE_DATA = "build/play/measures/run";

constexpr int CANNOT_PLAY = 100;  // what a process ends with that lacks a library, say

// One game in play: 25 exact frames a second, nothing is drawn. A process plays one.
class c_Game {
 public:
  c_Game(const std::string& level, u32 seed, std::vector<std::string> more = {}) {
    folder = (std::filesystem::temp_directory_path() / "measure_XXXXXX").string();
    std::vector<std::string> args = {"--write",  mkdtemp(folder.data()),
                                     "--data",   MEASURE_DATA,
                                     "--rate",   "25",
                                     "--seed",   std::to_string(seed),
                                     "--level",  "levels/" + level + "/" + level + ".sco",
                                     "--frames", "1000000"};
    args.insert(args.end(), more.begin(), more.end());
    s_OPTIONS options;
    std::string error;
    if (!ReadOptions(args, &options, &error)) fprintf(stderr, "%s\n", error.c_str());
    session = std::make_unique<c_Session>(options);
    if (!error.empty() || !session->Start()) _exit(CANNOT_PLAY);  // it has told why
    session->Driver()->SetRaster(0);
    if (!Until([this] { return session->Shows(); }, 20)) _exit(EXIT_LEVEL);
  }
  ~c_Game() {
    session->Stop();
    std::error_code error;
    std::filesystem::remove_all(folder, error);
  }

  void Seconds(float seconds) {
    for (int left = static_cast<int>(seconds * 25 + 0.5f); left > 0; left--) session->Frame();
  }
  bool Until(const std::function<bool()>& done, float seconds) {
    for (int left = static_cast<int>(seconds * 25 + 0.5f); left > 0 && !done(); left--) session->Frame();
    return done();
  }
  void Do(const std::string& step) {  // as for --do
    if (!session->AddStep(step)) _exit(CANNOT_PLAY);
  }

  std::unique_ptr<c_Session> session;
  std::string folder;  // where it writes
};

inline c_GM_player* Person(const char* name) {  // null: nobody of that name is in play
  c_GNT_player* const found = GNT_players->FindPlayerByName(name);
  return found && found->IsInPlay() ? found->character : nullptr;
}

inline bool IsAlive(const c_GM_player* who) { return who && who->GetPhase() == e_GM_pl_phase::alive; }

// Wounds are still counted, but don't end the game.
constexpr float TOUGH = 1e5f;
inline void Toughen(c_GM_player& who) {
  who.health.SetFull(TOUGH);
  who.health.Restore();
}

inline s_NOD* Thing(const char* name) { return BES_GetNodEntity(ED_ent_list.root_nod, name); }
inline c_GM_vehicle& Vehicle(const char* name) { return *GM_vehicles.FindById(Thing(name)); }
inline void PutVehicle(c_GM_vehicle& vehicle, c_Vector3 at, float heading) {
  s_Tesmor_obj_state state;
  COM_Tesmor_GetState(vehicle.root, &state);
  state.pos = at;
  state.lin_vel = state.ang_vel = {};
  COM_Tesmor_EulerXYZAnglesToQuaternion(0, 0, heading, state.rot);
  COM_Tesmor_SetState(vehicle.root, &state, true);
}

inline void BurnOut(const c_GM_vehicle& vehicle) {
  constexpr u32 DAMAGE = 334;  // to its script
  SC_ObjectScriptMessage(BES_NOD_FindParentScript(vehicle.root), DAMAGE, 10000);
}

// From now on those of side 1 leave the player alone and fight those of side 2.
inline void BefriendPlayer() {
  GM_level.SetSideAlly(0, 1, 0);
  GM_level.SetSideAlly(1, 2, 1);
}

constexpr u32 PISTOL = 2, RIFLE = 22, GRENADE = 59, MEDKIT = 60;  // as data/ini/weapons.txt numbers them

// A soldier whom no script leads, in play. The player is of side 0.
inline c_GM_player* Soldier(c_Game& game, u32 side, c_Vector3 at, float heading = 0, u32 tool = GRENADE) {
  const u32 weapons[] = {PISTOL, RIFLE, tool};
  const s_SC_P_AmmoRedefine ammo[] = {{1, 24}, {2, 300}, {4, 2}, {22, 5}, {23, 5}};
  const s_SC_P_RespawnPos start{at, heading};
  s_SC_P_Create who{};
  who.kind = static_cast<u32>(e_GM_pl_control::local_ai);
  who.flags = GNT_INFO_OBSTACLE | GNT_INFO_COMA | GNT_INFO_NO_BLEEDING;
  who.side = side;
  who.member = GNT_MEMBER_ANY;
  who.definition = "default_AIUS";
  who.start = &start;
  who.weapon_count = std::size(weapons);
  who.weapons = weapons;
  who.selected_weapon = RIFLE;
  who.ammo_count = std::size(ammo);
  who.ammo = ammo;
  SC_P_Create(&who);
  const c_GNT_player* const made = GNT_players->players.front();
  game.Until([&] { return made->IsInPlay(); }, 5);
  return made->character;
}

inline void Send(c_GM_player* who, c_Vector3 to, float radius = 1) {
  const s_SC_P_Ai_MainTask task{.id = 7, .pos = to, .radius = radius, .percent = 100};
  who->ai->main_task.SetMainTask(&task);
}

inline bool HasFired(const c_GM_player& who) {  // and not reloaded since
  const c_weap* const weapon = who.GetCurWeapon();
  return weapon && weapon->rounds[0] < weapon->type->magazines[0].capacity;
}

// ---- counting ----

inline int rows = STDOUT_FILENO;
inline std::string played;  // the words that play this very game again

// What was looked at, and whether it went wrong.
inline void Count(const std::string& what, bool is_wrong) {
  dprintf(rows, "%s\t%d\t%s\n", what.c_str(), is_wrong, played.c_str());  // short enough to arrive whole
}

struct s_MEASURE {
  const char* name;
  u32 games;
  void (*play)(u32 number);
};

// Each game has a process of its own, and as many play at once as there are processors but one.
//   PROGRAM                all
//   PROGRAM NAME           the games of one measure
//   PROGRAM NAME NUMBER    a single one, which also tells what happens
inline int Measure(int count, char** words, const std::vector<s_MEASURE>& all) {
  const std::string only = count > 1 ? words[1] : "", number = count > 2 ? words[2] : "";
  const size_t most = static_cast<size_t>(std::max(1l, sysconf(_SC_NPROCESSORS_ONLN) - 1));
  std::map<pid_t, std::string> running;
  bool can_play = true;
  const auto wait_for_one = [&] {
    int status = 0;
    const auto ended = running.find(wait(&status));
    played = ended->second;
    running.erase(ended);
    can_play &= !WIFEXITED(status) || WEXITSTATUS(status) != CANNOT_PLAY;
    if (!can_play) return;
    Count("games that crash or hang", status != 0);
    if (status) fprintf(stderr, "%s: ends with %#x\n", played.c_str(), status);
  };
  rows = dup(STDOUT_FILENO);
  for (const s_MEASURE& one : all) {
    for (u32 i = 0; i < one.games && can_play; i++) {
      if ((!only.empty() && only != one.name) || (!number.empty() && number != std::to_string(i))) continue;
      while (running.size() >= most) wait_for_one();
      played = std::string(words[0]) + " " + one.name + " " + std::to_string(i);
      fflush(nullptr);
      if (const pid_t child = fork()) {
        running[child] = played;
        continue;
      }
      const rlimit seconds{300, 300};  // of its own processor time: others may keep the machine busy
      setrlimit(RLIMIT_CPU, &seconds);
      alarm(3600);  // when it waits for something that never comes
      dup2(number.empty() ? open("/dev/null", O_WRONLY) : STDERR_FILENO, STDOUT_FILENO);
      one.play(i);
      _exit(0);
    }
  }
  while (!running.empty()) wait_for_one();
  if (played.empty()) {
    fprintf(stderr, "%s has no such game. There are:\n", words[0]);
    for (const s_MEASURE& one : all) fprintf(stderr, "%s 0 to %u\n", one.name, one.games - 1);
    return 2;
  }
  return can_play ? 0 : CANNOT_PLAY;
}
