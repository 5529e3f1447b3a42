/*
 * Loads four lists of player properties for each of two sides from an ini file into a static
 * table, and reads the player's name and own choices from the save directory. Until
 * GM_PLPROPS_Create has succeeded, and after a release, the sides are empty.
 */
#include "game/menus/player_props.h"

#include "base/format.h"
#include "engine/files/ini.h"
#include "game/menus/file_system.h"

constexpr const char* FILE_NAME = "ini\\mp\\general\\playerprops.ini";
static s_GM_PlayerPropsSide sides[2];

static std::string Param(const s_COM_IFB* ini, const char* group, const char* key, int n) {
  char text[256] = {};
  COM_IFB_GetGroupKeyNthParam(ini, group, key, n, text, sizeof text);
  return text;
}

static void ReadList(const s_COM_IFB* ini, const char* group, const char* name, std::vector<s_GM_PlProp>* out) {
  // Keys count up from 0 without gaps: head0, head1 and so on. The list's size is the next number,
  // and the first key without parameters ends the list, so entries behind a gap are not read.
  for (;;) {
    const std::string key = FMT_Text("%s%d", name, out->size());
    if (!COM_IFB_GetGroupKeyNumParams(ini, group, key.c_str())) return;
    s_GM_PlProp prop{Param(ini, group, key.c_str(), 0), Param(ini, group, key.c_str(), 1), 0, {}};
    const std::string text = Param(ini, group, key.c_str(), 2);
    i32 number = 0;
    // A positive number is taken as a text id. Anything else, 0 included, is kept as literal text
    // and leaves the id at 0.
    if (FMT_ReadInt(text.c_str(), &number) && number > 0)
      prop.text_id = static_cast<u32>(number);
    else
      prop.text.assign(text.begin(), text.end());
    out->push_back(prop);
  }
}

int GM_PLPROPS_Create() {
  // ReadList numbers its keys from the size of the list, so old entries must go first: with five
  // heads left over it would start at head5.
  GM_PLPROPS_Release();
  s_COM_IFB ini;
  if (!COM_IFB_Init(&ini, FILE_NAME)) return COM_IFB_ShowError(&ini, FILE_NAME), 0;
  for (u32 i = 0; i < 2; i++) {
    const std::string group = FMT_Text("Side_%d", i);
    ReadList(&ini, group.c_str(), "head", &sides[i].head);
    ReadList(&ini, group.c_str(), "headhat", &sides[i].headhat);
    ReadList(&ini, group.c_str(), "headequip", &sides[i].headequip);
    ReadList(&ini, group.c_str(), "voice", &sides[i].voice);
  }
  COM_IFB_Release(&ini);
  return 1;
}

void GM_PLPROPS_Release() {
  for (s_GM_PlayerPropsSide& side : sides) side = {};
}

const s_GM_PlayerPropsSide* GM_PLPROPS_GetSide(u32 side) {
  static const s_GM_PlayerPropsSide none;
  // An unknown side gets a shared empty one, so callers never have to check for null.
  return side < 2 ? &sides[side] : &none;
}

std::string GAM_PROFILE_ReadPlayer() { return GMENU_SaveDir_ReadText("player", "name"); }

s_GM_PlayerSide GAM_PROFILE_ReadSide(u32 side) {
  const std::string folder = FMT_Text("player\\side_%d", side);
  const auto read = [&](const char* what) { return GMENU_SaveDir_ReadText(folder.c_str(), what); };
  return {read("head.internal-name"), read("headhat.internal-name"), read("headequip.internal-name"),
          read("voice.internal-name")};
}
