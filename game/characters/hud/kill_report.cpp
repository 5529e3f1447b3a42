// Who killed whom, for the message list and the console.
#include "base/format.h"
#include "engine/console/console.h"
#include "engine/core/texts.h"
#include "engine/core/utf8.h"
#include "game/characters/hud/notices.h"
#include "game/characters/player.h"
#include "game/core/settings/known_settings.h"
#include "game/players/classes.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/weapons/weapon_system.h"

namespace {
enum : u32 {
  TEXT_POINTS = 3198,
  TEXT_SUICIDE = 3200,
  TEXT_KILL = 3201,
  TEXT_TEAMKILL = 3202,
  TEXT_DEATH = 3203,
  TEXT_HEADSHOT = 3204,
};
constexpr float SECONDS = 6;
constexpr u32 WHITE = 0xFFFFFF, RED = 0xFF0000;

bool IsAi(const c_GM_player& player) { return !player.IsHuman(); }

struct s_Report {
  char16_t text[512] = {};
  std::string console;
  u32 colour = HUD_TEXT_GREEN;
};

// Builds the message text, the console line and the colour together. `score` is set to 0 where an
// AI player would get the points, and the caller then leaves the points out.
s_Report Describe(const c_GM_player& victim, u32 killer_id, bool no_teamkill, bool headshot, i32* score) {
  s_Report r;
  const char16_t* const wide = victim.GetNameW();
  const std::string name = TXT_ToUtf8(wide);
  // Suicide is tested before the killer is looked up, so the victim is not taken for his own team
  // mate further down.
  if (killer_id == victim.GetNetID()) {
    r.colour = GM_MP_classes.GetSideColour(victim.GetSide());
    WTXT_Format(r.text, std::size(r.text), TEXT_SUICIDE, wide);
    r.console = FMT_Text("%s commits suicide", name);
    if (IsAi(victim)) *score = 0;
    return r;
  }
  const c_GM_player* const killer = GNT_players->FindGMPlayer(killer_id);
  // An id that belongs to no player still gives a report, one that names just the victim.
  if (!killer) {
    WTXT_Format(r.text, std::size(r.text), TEXT_DEATH, wide);
    r.console = FMT_Text("%s killed", name);
    return r;
  }
  if (IsAi(*killer)) *score = 0;
  // With `no_teamkill` set, a kill among friends is worded and coloured like any other.
  if (!killer->IsEnemy(&victim) && !no_teamkill) {
    r.colour = RED;
    WTXT_Format(r.text, std::size(r.text), TEXT_TEAMKILL, killer->GetNameW(), wide);
    r.console = FMT_Text("%s teamkilled %s", TXT_ToUtf8(killer->GetNameW()), name);
  } else {
    r.colour = GM_MP_classes.GetSideColour(killer->GetSide());
    // Without a headshot an empty string takes the place of the word, so the text gets the same
    // number of arguments either way.
    WTXT_Format(r.text, std::size(r.text), TEXT_KILL, killer->GetNameW(), headshot ? WTXT_Get(TEXT_HEADSHOT) : u"",
                wide);
    r.console = FMT_Text(headshot ? "%s killed(HS) %s" : "%s killed %s", TXT_ToUtf8(killer->GetNameW()), name);
  }
  // The player's own kills are white, which also replaces the red of a teamkill. ReportKill does
  // the same for his own death, including the suicide that returned early.
  if (killer->IsLocalHuman()) r.colour = WHITE;
  return r;
}
}  // namespace

void c_GM_player::ReportKill(u32 killer, u32 weapon, bool no_teamkill, bool headshot, i32 score) {
  s_Report r = Describe(*this, killer, no_teamkill, headshot, &score);
  if (IsLocalHuman()) r.colour = WHITE;
  std::u16string text = r.text;
  // Weapon id 0 is not looked up, and an id without a type adds nothing to the text.
  if (const c_tweap* const type = weapon ? GM_weapons.GetTweap(weapon) : nullptr)
    text += u" (" + std::u16string(type->GetUserName()) + u")";
  if (score) {
    char16_t points[128];
    // A gain needs its plus sign written out, a loss brings its own minus: 5 ends in "+5", -5 in
    // "-5".
    FMT_16(points, std::size(points), score > 0 ? u" %s +%d" : u" %s %d", WTXT_Get(TEXT_POINTS), score);
    text += points;
  }

  enum : i32 { ALL = 0, OWN = 1, NONE = 2 };
  const c_GNT_player* const own = GNT_players->GetLocalNetPlayer();
  const bool concerns_own = own && (own->id == killer || own->id == GetNetID());
  const i32 shown = OPT_GetInt("opt.gen.mphudkills");
  // For the list, a setting other than OWN and NONE counts as ALL. The console below is stricter
  // and writes for ALL and OWN alone, so a value of 3 would show a kill but not write it.
  if (shown == OWN ? concerns_own : shown != NONE)
    GM_notices.AddMessage(HUD_LIST_KILLS, text.c_str(), SECONDS, r.colour | 0xFF000000);
  const i32 written = OPT_GetInt("opt.gen.mpcnskills");
  if (written == ALL || (written == OWN && concerns_own)) CNS_AddTxtSysTime("%s", r.console);
}
