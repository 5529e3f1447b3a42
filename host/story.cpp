/*
 * Keeps an account of the running game as timed lines of text, by comparing its present state with
 * what the call before saw. Follow sets the time, then looks at characters, log and mission;
 * whatever has changed goes through Tell onto one shared list. The remembered state is replaced in
 * the same step, so a change is told once, but a state that comes and goes between two calls is
 * missed.
 */
#include "host/story.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "base/format.h"
#include "engine/core/log.h"
#include "engine/core/utf8.h"
#include "engine/files/archive.h"
#include "engine/scene/node.h"
#include "game/characters/hud/lines.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/characters/speech/speech.h"
#include "game/core/running_game.h"
#include "game/frame/manager.h"
#include "game/net/core/network_game.h"
#include "game/players/objects.h"
#include "game/players/who_plays.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

namespace {

// The name of his place in the scene: many show the same name of their own.
std::string NameOf(const c_GM_player& character) {
  const s_GNT_PlayerInfo& info = character.gnt_player->info;
  return info.script && info.script->nod ? info.script->nod->dev_name : info.name;
}

std::string ByWhom(const c_GM_player& victim) {
  const c_GM_player* const attacker = victim.last_attacker;
  return attacker && attacker->gnt_player ? " by " + NameOf(*attacker) : "";
}

// The new link decides first: whoever goes straight from a mounted gun to a vehicle is only said
// to get in.
const char* LinkChange(u32 from, const s_GM_pl_link& to) {
  if (to.type == PL_LINK_GUN) return "takes the mounted gun";
  if (to.type == PL_LINK_VEHICLE) return to.seat ? "gets in as a passenger" : "takes the wheel";
  return from == PL_LINK_GUN ? "leaves the mounted gun" : "gets out";
}

}  // namespace

std::vector<std::string> c_Story::Follow(double seconds) {
  // An index, since an iterator would not outlast the growth of the list.
  const size_t before = told.size();
  now = seconds;
  if (GNT_main.client) {
    for (auto player = GNT_players->players.rbegin(); player != GNT_players->players.rend(); player++)
      if (c_GM_player* const character = GM_CharacterInPlay(*player)) {
        // Players in a network game may share a name, so the id keeps their records apart.
        const u32 namesake = GNT_game.IsMultiplayer() ? (*player)->id : 0;
        FollowCharacter(character, &seen[NameOf(*character) + std::to_string(namesake)]);
      }
    // Set after the first round, so that those who are there from the start don't "appear".
    begun = true;
  }
  FollowLog();
  FollowMission();
  return {told.begin() + static_cast<iptr>(before), told.end()};
}

bool c_Story::HasTold(const std::string& part) const {
  return std::ranges::any_of(told, [&](const std::string& line) { return line.find(part) != std::string::npos; });
}

void c_Story::Tell(const std::string& who, const std::string& what) {
  // Cut off, not rounded: 75.38 seconds give 753 tenths, told as 1:15.3.
  const u32 tenths = static_cast<u32>(now * 10);
  told.push_back(FMT_Text("%u:%02u.%u  %-8s %s", tenths / 600, tenths / 10 % 60, tenths % 10, who, what));
}

void c_Story::FollowCharacter(c_GM_player* character, s_Seen* before) {
  const s_GM_SpeechItem* const line = GM_Speech.FindPlaying(s_GM_speech_author::Of(character));
  const c_weap* const weapon = character->GetCurWeapon();
  // Two fields outlast their cause: a wound stays noted after healing, and empty hands keep the
  // last weapon, so drawing the same one again is no change.
  const s_Seen is = {.in_play = true,
                     .alive = character->GetPhase() == e_GM_pl_phase::alive,
                     .hurt = before->hurt || character->health.Now() < character->health.Full(),
                     .climbs = character->ladder.ladder != nullptr,
                     .link = character->link.type,
                     .speech = line ? line->id : 0,
                     .weapon = weapon && character->inventory.held_type != PL_EMPTY_HANDS
                                   ? character->inventory.held_type
                                   : before->weapon};
  const s_Seen was = std::exchange(*before, is);
  const std::string name = NameOf(*character);
  if (!was.in_play && begun) Tell(name, "appears");
  if (was.alive && !is.alive) Tell(name, "is killed" + ByWhom(*character));
  // The record is already renewed here, so what else changed with the death is never told.
  if (!is.alive) return;
  if (is.hurt && !was.hurt) Tell(name, "is wounded" + ByWhom(*character));
  if (is.link != was.link) Tell(name, LinkChange(was.link, character->link));
  if (is.climbs && !was.climbs) Tell(name, "is on the ladder");
  // A difference arises only where the weapon isn't null, so it can be dereferenced.
  if (was.weapon && is.weapon != was.weapon) Tell(name, "changes weapons: " + TXT_ToUtf8(weapon->type->GetUserName()));
  const std::u16string words = line && is.speech != was.speech ? line->GetWords() : u"";
  if (!words.empty()) Tell(name, "\"" + TXT_ToUtf8(GAM_HUD_NameKeys(words)) + "\"");
}

void c_Story::FollowLog() {
  constexpr std::string_view MARK = " : phase ";
  size_t gone = 0;
  const char* const text = LOG_F_GetLogText(true, &gone);
  if (!text) return;
  const std::string_view log = text;
  // Positions count from the log's very beginning: with 500 read and 200 gone the search starts at
  // 300, with 700 gone at 0.
  for (size_t at = log.find(MARK, std::max(log_read, gone) - gone); at != log.npos; at = log.find(MARK, at + 1)) {
    const std::string_view rest = log.substr(at + 3);
    Tell("mission", std::string(rest.substr(0, rest.find_first_of("\r\n"))));
  }
  log_read = gone + log.size();
}

void c_Story::FollowMission() {
  // A number that falls back to zero marks the end of saving; the file's existence shows whether
  // it succeeded.
  const u32 saved = std::exchange(saving, GM_manager.mission_save.number);
  if (saved && !saving) {
    const std::string file = GM_manager.GetMissionSavePath(saved);
    if (BF_FileExist(file.c_str())) Tell("mission", "is saved as " + file);
  }
  if (std::exchange(end_type, GM_manager.end_type) == GM_END_NONE && end_type != GM_END_NONE)
    Tell("mission", end_type == GM_END_FAILED ? "is lost" : "is won");
}
