#include "game/core/script/failures.h"

#include <set>
#include <string>

#include "base/format.h"
#include "engine/core/messages.h"
#include "engine/script/place.h"
#include "engine/script/script.h"
#include "game/core/spans.h"

static GM_OfGame<std::set<std::string>, GM_NotSaved<"who loads a game may read them again">> told;

constexpr u32 LOOKING_UP = 8 << 10;

// In each game: who tests his script looks whether the mistake is still there.
static void TellOnce(const std::string& text) {
  if (told.size() > 1000) told.clear();
  if (told.insert(text).second) COM_message("%s", text);
}

void GAM_SCR_TellFailure(u32 script) {
  if (const char* const error = script ? SCR_GetExecError(script) : ""; *error) TellOnce(error);
}

void GAM_SCR_TellFull(const char* things, size_t most) {
  SCR_Spend(LOOKING_UP);
  if (const std::string place = SCR_Place(); !place.empty())
    TellOnce(FMT_Text("%s: no more %s, a level may have %d", place, things, most));
}

void GAM_SCR_TellLost(const char* kind, const char* name) {
  SCR_Spend(LOOKING_UP);
  if (const std::string place = SCR_Place(); !place.empty())
    TellOnce(FMT_Text("%s: there is no %s '%s'", place, kind, name));
}
