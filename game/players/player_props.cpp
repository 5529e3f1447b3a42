/*
 * Loads the lists of heads, headgear and voices for two sides from an ini file, and keeps the
 * profile's choice among them as small texts, one for each side and kind. Both halves walk the
 * table GM_PLPROP_KINDS, whose member pointers say which list and which choice belong to a kind.
 */
#include "game/players/player_props.h"

#include "base/format.h"
#include "engine/files/ini.h"
#include "game/core/settings/profile_store.h"
#include "game/core/settings/profiles.h"
#include "game/gui/text.h"

constexpr const char* FILE_NAME = "ini\\mp\\general\\playerprops.ini";
static s_GM_PlayerPropsSide sides[2];

static std::string Param(const s_COM_IFB* ini, const char* group, const char* key, int n) {
  char text[256] = {};
  COM_IFB_GetGroupKeyNthParam(ini, group, key, n, text, sizeof text);
  return text;
}

// Reads numbered keys until one has no parameters or the limit is reached, so a gap hides what
// follows: with head0, head1 and head3 the list ends after two.
static void ReadList(const s_COM_IFB* ini, const char* group, const s_GM_PlPropKind& kind, s_GM_PlPropList* out) {
  while (out->size() < kind.most) {
    const std::string key = FMT_Text("%s%d", kind.key, out->size());
    if (!COM_IFB_GetGroupKeyNumParams(ini, group, key.c_str())) return;
    s_GM_PlProp prop{Param(ini, group, key.c_str(), 0), Param(ini, group, key.c_str(), 1), 0, {}};
    // The stem is passed twice because the pattern for heads uses it as folder and as file name;
    // the other patterns take it once.
    if (const std::string& stem = prop.*kind.stem; stem != "none")
      COM_IFB_WantFile(ini, group, key.c_str(), FMT_Text(kind.file, stem, stem));
    const std::string text = Param(ini, group, key.c_str(), 2);
    // The third parameter is a text number or the text itself: 120 becomes text_id 120, while a
    // word, 0 or a negative number is kept as text.
    i32 number = 0;
    if (FMT_ReadInt(text.c_str(), &number) && number > 0)
      prop.text_id = static_cast<u32>(number);
    else
      prop.text = GUI_Wide(text);
    out->push_back(prop);
  }
}

bool GM_PLPROPS_Create() {
  GM_PLPROPS_Release();
  s_COM_IFB ini;
  if (!COM_IFB_Init(&ini, FILE_NAME)) {
    COM_IFB_ShowError(&ini, FILE_NAME);
    return false;
  }
  for (u32 i = 0; i < 2; i++) {
    const std::string group = FMT_Text("Side_%d", i);
    for (const s_GM_PlPropKind& kind : GM_PLPROP_KINDS) ReadList(&ini, group.c_str(), kind, &(sides[i].*kind.list));
  }
  COM_IFB_Release(&ini);
  return true;
}

void GM_PLPROPS_Release() {
  for (s_GM_PlayerPropsSide& side : sides) side = {};
}

// The lists' entries live only until the next Create or Release, so pointers to them must not be
// kept beyond that.
const s_GM_PlayerPropsSide* GM_PLPROPS_GetSide(u32 side) {
  static const s_GM_PlayerPropsSide none;
  return side < 2 ? &sides[side] : &none;
}

std::string GAM_PROFILE_ReadPlayer() {
  const std::string chosen = GMENU_SaveDir_ReadText("player", "name");
  const c_OPT_CurrentProfile* const profile = GAM_PROFILES_CurrentProfile();
  return chosen.empty() && profile && profile->name != PROFILE_HIDDEN ? profile->name : chosen;
}

void GAM_PROFILE_WritePlayer(const std::string& name) { GMENU_SaveDir_WriteText("player", "name", name); }

static std::string SideFolder(u32 side) { return FMT_Text("player\\side_%d", side); }
static std::string ChoiceFile(const s_GM_PlPropKind& kind) { return FMT_Text("%s.internal-name", kind.key); }

s_GM_PlayerSide GAM_PROFILE_ReadSide(u32 side) {
  s_GM_PlayerSide chosen;
  for (const s_GM_PlPropKind& kind : GM_PLPROP_KINDS)
    chosen.*kind.choice = GMENU_SaveDir_ReadText(SideFolder(side).c_str(), ChoiceFile(kind).c_str());
  return chosen;
}

// The caller owns this copy and hands it back to GAM_PROFILE_ReleaseSide; changes reach the
// profile only through GAM_PROFILE_WriteSide.
s_GM_PlayerSide* GAM_PROFILE_OpenSide(u32 side) { return new s_GM_PlayerSide(GAM_PROFILE_ReadSide(side)); }
void GAM_PROFILE_ReleaseSide(s_GM_PlayerSide* chosen) { delete chosen; }

void GAM_PROFILE_WriteSide(u32 side, const s_GM_PlayerSide& chosen) {
  for (const s_GM_PlPropKind& kind : GM_PLPROP_KINDS)
    GMENU_SaveDir_WriteText(SideFolder(side).c_str(), ChoiceFile(kind).c_str(), chosen.*kind.choice);
}
