/*
 * Turns mistakes in scripts into messages, each text once in a game. Every report goes through
 * TellOnce, which remembers the texts it has told. Faults meant for the player are also kept,
 * until GAM_SCR_TakeFaults hands them over and forgets them. Reports that have to find the running
 * script's place charge that script for the search.
 */
#include "game/core/script/failures.h"

#include <set>
#include <string>

#include "base/format.h"
#include "engine/core/messages.h"
#include "engine/script/place.h"
#include "engine/script/script.h"
#include "game/core/spans.h"

constexpr u32 LOOKING_UP = 8 << 10;  // bytes that it costs the script to be told

static GM_OfGame<std::set<std::string>, GM_NotSaved<"who loads a game may read them again">> told;
static GM_OfGame<std::vector<std::string>, GM_NotSaved<"the next start finds them again">> faults;

// In each game: who tests his script looks whether the mistake is still there.
static bool TellOnce(const std::string& text) {
  // This bounds the memory: the set is emptied when it holds 1001 texts, after which an old
  // mistake can be told once more.
  if (told.size() > 1000) told.clear();
  const bool is_new = told.insert(text).second;
  if (is_new) COM_message("%s", text);
  return is_new;
}

void GAM_SCR_TellFault(const std::string& fault) {
  constexpr size_t MOST = 4;
  // TellOnce stands first, so a fifth fault is still told although it is not kept. Only its first
  // line is kept; without a line break find gives npos, and substr then takes the whole text.
  if (TellOnce(fault) && faults.size() < MOST) faults.push_back(fault.substr(0, fault.find('\n')));
}

// Each fault is handed out once: a second call gives an empty list until a new one comes. A fault
// taken here does not return in the same game, since TellOnce still knows its text.
std::vector<std::string> GAM_SCR_TakeFaults() {
  const std::vector<std::string> taken = faults;
  faults.clear();
  return taken;
}

void GAM_SCR_TellFailure(u32 script) {
  // For script 0 the empty text stands in, and an empty text is not told.
  if (const char* const error = script ? SCR_GetExecError(script) : ""; *error) TellOnce(error);
}

void GAM_SCR_TellFull(const char* things, size_t most) {
  // The script pays on each call, also for a mistake told before: the place is part of the text
  // that TellOnce compares, so it has to be found first.
  SCR_Spend(LOOKING_UP);
  if (const std::string place = SCR_Place(); !place.empty())
    TellOnce(FMT_Text("%s: no more %s, a level may have %d", place, things, most));
}

void GAM_SCR_TellLost(const char* kind, const char* name) {
  SCR_Spend(LOOKING_UP);
  // Without a place nothing is told. Place, kind and name all belong to the text, so two missing
  // names at the same place give two messages.
  if (const std::string place = SCR_Place(); !place.empty())
    TellOnce(FMT_Text("%s: there is no %s '%s'", place, kind, name));
}
