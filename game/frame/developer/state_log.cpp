// One file that tells how the game is doing right now: frame rate, network, profiler, physics.
#include "engine/core/profiler.h"
#include "engine/files/folders.h"
#include "engine/physics/bodies.h"
#include "engine/scene/node.h"
#include "game/ai/agent.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/core/frame_time.h"
#include "game/core/system/time.h"
#include "game/frame/developer/report.h"
#include "game/frame/developer/tools.h"
#include "game/net/core/network_game.h"
#include "game/net/core/server.h"
#include "game/players/objects.h"
#include "game/players/who_plays.h"
#include "game/weapons/items.h"

namespace {

// Writes a snapshot of the running game to a text file named after the local time.
// GAM_DBG_WriteStateLog sets the order: frame rate, network, profiler, simulated objects,
// soldiers. It closes the report in the middle, because the profiler appends to the file by name,
// and opens it again for the rest. The Put functions write to the report, while the Describe
// functions return the text for one node or group.
void PutConnection(c_GAM_Report* log, const std::string& name, const s_NET_Stats& s) {
  log->Put("%s: %d s, packets sent / received: %d / %d, queued: %d bytes, ping: %dms\n", name, s.seconds,
           s.sent_packets, s.recv_packets, s.queued_bytes, s.ping_ms);
}

void PutNetwork(c_GAM_Report* log) {
  c_GNT_srvmain* const server = GNT_main.server.get();
  c_GNT_clnmain* const client = GNT_main.client.get();
  if (server) {
    // Writes through the report's own FILE, so its text falls in order with that of Put.
    server->WriteStateLog(log->file);
    log->Put("\n\n\n");
  }
  if (client) {
    client->WriteStateLog(log->file);
    log->Put("\n\n\n");
  }
  s_NET_Stats stats;
  for (size_t i = 0; server && i < server->clients.size(); i++) {
    const u32 id = server->clients[i]->id;
    if (server->GetClientQos(id, &stats)) PutConnection(log, FMT_Text("Connection to client %d", id), stats);
  }
  if (client && client->GetServerQos(&stats)) PutConnection(log, "Connection to the server", stats);
}

std::string DescribeItem(const s_NOD* nod) {
  if (!(nod->gflags & NG_ITEM_BODY)) return "";
  const s_GM_item* const item = GM_items.FindByPhysNod(nod);
  if (!item) return " - Item, unable to find, error";
  return FMT_Text(" - Item type:%d bes:%s", item->type, item->model.empty() ? "null" : item->model.c_str());
}

std::string Describe(s_NOD* nod) {
  const auto name = [](const s_NOD* n) { return n ? n->dev_name : ""; };
  const auto triple = [](const c_Vector3& v) { return FMT_Text("[%2.2f %2.2f %2.2f]", v.x, v.y, v.z); };
  s_Tesmor_obj_state state;
  COM_Tesmor_GetState(nod, &state);
  return FMT_Text("%s [%s][%s]%s %spos%s lin%s ang%s", name(nod), name(nod->parent),
                  name(nod->parent ? nod->parent->parent : nullptr), DescribeItem(nod),
                  COM_Tesmor_IsGnawed(nod) ? "!GNAWED! " : "", triple(state.pos), triple(state.lin_vel),
                  triple(state.ang_vel));
}

std::vector<s_NOD*> HingeGroup(s_NOD* nod) {
  u32 count = 256;
  std::vector<s_NOD*> group(count);
  // `count` goes in as the room in the array and comes back as the number of members. A failed
  // call gives an empty group, which PutSimulatedObjects takes as a single object; a count above
  // 256 is cut to 256.
  if (!COM_Tesmor_EnumAllHingeGroupObjectsByOneOfThem(nod, group.data(), &count)) count = 0;
  group.resize(std::min<size_t>(count, group.size()));
  return group;
}

std::string DescribeGroup(const std::vector<s_NOD*>& group) {
  constexpr u32 UNKNOWN = 666;
  u32 postponed = 0, forced = 0;
  // The group must have at least one member. A 666 in the log means that the pausing could not be
  // read.
  if (!COM_Tesmor_GetObjectHingeGroupPausing(group[0], &postponed, &forced)) postponed = forced = UNKNOWN;
  std::string text = FMT_Text("H: %d objects, postponed: %d (force: %d)\n", group.size(), postponed, forced);
  for (s_NOD* const member : group) text += "     " + Describe(member) + "\n";
  return text;
}

// A hinge group comes once for each of its members.
void PutSimulatedObjects(c_GAM_Report* log) {
  std::vector<s_NOD*> bodies(COM_Tesmor_GetNumSimulated());
  const u32 count = COM_Tesmor_GetSimulatedList(bodies.data(), static_cast<u32>(bodies.size()));
  if (count > bodies.size()) return;
  bodies.resize(count);
  size_t total = 0, singles = 0;
  // Collected apart, because the totals stand before the lines in the file.
  std::string lines;
  for (s_NOD* const body : bodies) {
    const std::vector<s_NOD*> group = HingeGroup(body);
    // Two single objects and a hinge group of three, all simulated, give a total of 2 + 3 * 3 =
    // 11, with 2 singles and 3 under hinge groups.
    total += std::max<size_t>(group.size(), 1);
    singles += group.empty();
    lines += group.empty() ? "S: " + Describe(body) + "\n" : DescribeGroup(group);
  }
  log->Put("============== Simulated Tesmor objects ==============\n");
  log->Put("Total: %d\nSingle: %d\nHinge groups: %d\n\n%s", total, singles, count - singles, lines);
}

const char* NameOfState(const c_GM_player& character) {
  // Indexed by the AI mode, so the order must follow that enum; modes past the last name read as
  // led by a script. The caller must make sure that a living character has an AI.
  constexpr const char* NAMES[] = {"in peace", "watches a place", "alert", "in a fight"};  // e_GM_pl_ai_mode
  if (character.GetPhase() == e_GM_pl_phase::dead) return "dead";
  if (character.GetPhase() == e_GM_pl_phase::coma) return "in coma";
  return character.ai->mode < std::size(NAMES) ? NAMES[character.ai->mode] : "led by a script";
}

// Why does he stand there?
void PutSoldiers(c_GAM_Report* log) {
  log->Put("============== Soldiers ==============\n\n");
  GNT_players->ForEachGMPlayer([log](const c_GM_player* character) {
    if (!character->ai || !GM_CharacterInPlay(character->gnt_player)) return;
    const c_GM_pl_ai& ai = *character->ai;
    const c_GM_PL_script* const script = character->gnt_player->info.script;
    log->Put("%s [%s] at [%2.2f %2.2f %2.2f], %s, %s, move %s\n", character->GetName(),
             script && script->nod ? script->nod->dev_name : "", character->pos.x, character->pos.y, character->pos.z,
             NameOfState(*character), ai.main_task.id ? "has an order" : "no order",
             ai.move.IsIdle() ? "none" : ai.move.name);
    for (u32 i = 0; i < s_GM_pl_ai_log::LINES; i++) {
      // The lines form a ring, read from `next` onwards and round to the line before it: with 8
      // lines and `next` at 3 the order is 3 to 7, then 0 to 2. Empty lines are left out.
      const u32 line = (ai.debug_log.next + i) % s_GM_pl_ai_log::LINES;
      if (*ai.debug_log.lines[line])
        log->Put("     %s (%d times)\n", ai.debug_log.lines[line], ai.debug_log.repeats[line]);
    }
  });
}

}  // namespace

bool GAM_DBG_WriteStateLog(std::string* file) {
  s_W_Time t;
  W_GetLocalTime(&t);
  // The hour is not padded, unlike minutes and seconds: 9:05:02 ends the name as _9_05_02.
  const std::string name =
      FMT_Text("dev\\logs\\statelog-%d-%02d-%02d_%d_%02d_%02d.txt", t.year, t.month, t.day, t.hour, t.minute, t.second);
  // Set before the file is opened, so the caller has the name even when the result is false.
  if (file) *file = name;
  COM_CreateDirForFile(name.c_str());
  {
    c_GAM_Report log(name.c_str());
    if (!log.file) return false;
    log.Put("Current fps: %2.2f\n\n", GAM_fps.current);
    PutNetwork(&log);
    log.Put("\n\n\n\n");
  }
  PROF3_AppendToFile(name.c_str());
  // Must append: the default mode would wipe what has been written so far.
  c_GAM_Report log(name.c_str(), "ab");
  log.Put("\n\n\n\n\n");
  PutSimulatedObjects(&log);
  log.Put("\n\n");
  PutSoldiers(&log);
  return true;
}
