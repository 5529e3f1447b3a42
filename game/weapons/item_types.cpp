// The kinds of items, from "ini\items.txt".
#include <string>
#include <utility>

#include "base/format.h"
#include "engine/core/utf8.h"
#include "engine/files/ini.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"
#include "engine/script/script.h"
#include "game/core/script/load.h"
#include "game/weapons/items.h"

namespace {

// Fills the table of item types from numbered groups of an ini file and finds types by weapon or
// ammo. LoadTypes only reads settings, and models and scripts wait until Preload. A missing key
// reads as 0 or an empty text, and type 0 is never filled, so the searches can return 0 for
// nothing found.
struct s_Group {
  const s_COM_IFB& ini;
  std::string name;

  std::string Text(const char* key, int n = 0) const {
    char text[128] = {};
    return COM_IFB_GetGroupKeyNthParam(&ini, name.c_str(), key, n, text, sizeof text) ? text : "";
  }
  u32 Number(const char* key, int n = 0) const {
    u32 value = 0;
    COM_IFB_GetNumber(&ini, name.c_str(), key, n, &value);
    return value;
  }
  float Real(const char* key, int n) const {
    float value = 0;
    COM_IFB_GetNumber(&ini, name.c_str(), key, n, &value);
    return value;
  }
};

s_GM_itemtype ReadType(const s_Group& group) {
  s_GM_itemtype type;
  type.weapon = group.Number("weap");
  i32 text = 0;
  FMT_ReadInt(group.Text("name").c_str(), &text);  // or the name itself
  type.name_text = static_cast<u32>(text);
  // A number in "name" picks a numbered text. Anything that leaves text at 0 is taken as the name
  // itself.
  if (!type.name_text) type.name = TXT_FromUtf8(group.Text("name"));
  if (const std::string model = group.Text("bes"); !model.empty()) {
    type.model_file = model + ".bes";
    COM_IFB_WantFile(&group.ini, group.name.c_str(), "bes", type.model_file);
  }
  type.ammo = group.Number("ammo");
  if (type.ammo) {
    type.ammo_count = group.Number("ammo", 1);
    type.ammo_weapon = group.Number("ammo", 2);
  }
  // Counts the parameters, since a missing key and one set to 0 would read alike below.
  type.weapon_ammo = COM_IFB_GetGroupKeyNumParams(&group.ini, group.name.c_str(), "weapammo") > 0;
  for (int i = 0; i < 2; i++) {
    // The first time is for single player and the second for multiplayer, as s_GM_item::Init picks
    // them.
    type.time[i] = group.Real("time", i);
    type.weapon_rounds[i] = static_cast<u16>(group.Number("weapammo", i));
  }
  type.killed_drop = group.Number("killeddrop") != 0;
  type.no_auto_pickup = group.Number("noautopick");
  type.weapon_callback = group.Number("weapcallback");
  type.model_physics = group.Number("usebestesmordef") != 0;
  type.script_file = group.Text("script");
  return type;
}

}  // namespace

void s_GM_itemtype::Preload() {
  if (loaded) return;
  // Set before loading, so a file that fails is not tried again until Release clears it.
  loaded = true;
  if (!model_file.empty()) model = BES_Load(model_file.c_str(), 0);
  if (!script_file.empty()) script = GAM_SCR_Load(script_file.c_str(), "itemtype");
}

void s_GM_itemtype::Release() {
  // Clears each handle as it is given up, so a second Release doesn't free the same thing twice.
  BES_ReleaseNOD(std::exchange(model, nullptr));
  SCR_DeleteScript(std::exchange(script, 0));
  loaded = false;
}

void c_GM_items::ReloadChangedScripts() {
  for (s_GM_itemtype& type : types) {
    if (!SCR_HasChanged(type.script)) continue;
    SCR_DeleteScript(type.script);
    type.script = GAM_SCR_Load(type.script_file.c_str(), "itemtype");
  }
}

void c_GM_items::ReleaseTypes() {
  for (s_GM_itemtype& type : types) type.Release();
}

void c_GM_items::LoadTypes(const char* path) {
  // Must come before the table is cleared, which would lose the handles. If the file can't be
  // read, the table stays empty.
  ReleaseTypes();
  types = {};
  s_COM_IFB ini;
  if (!COM_IFB_Init(&ini, path)) return COM_IFB_ShowError(&ini, path);
  for (u32 i = 1; i < ITEM_TYPES; i++) {
    const s_Group group{ini, std::to_string(i)};
    if (COM_IFB_GroupExists(&ini, group.name.c_str())) types[i] = ReadType(group);
  }
}

u32 c_GM_items::FindTypeByWeap(u32 weapon) const {
  // Weapon 0 ends the search at once, or it would match the first type without a weapon. The
  // lowest number wins among equals.
  for (u32 i = 1; weapon && i < ITEM_TYPES; i++)
    if (types[i].weapon == weapon) return i;
  return 0;
}

u32 c_GM_items::FindTypeByAmmo(u32 ammo, u32 weapon) const {
  for (u32 i = 1; ammo && i < ITEM_TYPES; i++)
    if (types[i].ammo == ammo && (!types[i].ammo_weapon || types[i].ammo_weapon == weapon)) return i;
  return 0;
}
