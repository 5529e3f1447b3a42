// The level that has one of every vehicle and item, and scripts that are run in it.
#pragma once

#include <algorithm>
#include <string>

#include "engine/files/safe_file.h"
#include "engine/scene/search.h"
#include "engine/script/script.h"
#include "engine/sound/sounds.h"
#include "game/scene/entity_list.h"
#include "game/script/api.h"
#include "game/weapons/items.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/vehicles/vehicle.h"

// Gives tests short ways into a running level: vehicles by name, items by type, the carrier's
// turret, a count of the sounds being played, and scripts compiled from text. The lookups read the
// game's global lists anew at each call, so the level has to be loaded first.
enum : u32 { SOUND_IDLE = 6001, SOUND_START = 6003, SOUND_STOP = 6004, SOUND_HORN = 6006, SOUND_TURRET = 6007 };

inline c_GM_vehicle& Vehicle(const char* name) {
  return *GM_vehicles.FindById(BES_GetNodEntity(ED_ent_list.root_nod, name));
}
inline c_Vector3 PlaceOf(const char* vehicle) { return GM_PartPos(Vehicle(vehicle).root); }
inline c_GM_mwp& Turret() { return *Vehicle("carrier").seats[1].gun; }

// Gives the first item of the type, in list order, that isn't hidden, or null when there is none.
// A null from the list marks its end.
inline s_GM_item* ItemOfType(u32 type) {
  for (u32 i = 0; s_GM_item* const item = GM_items.Get(i); i++)
    if (item->type == type && !item->hidden) return item;
  return nullptr;
}

inline long Playing(u32 sound) { return std::ranges::count(PLT_SND_Playing(), sound, &s_PLT_Sound::sound); }

// Makes NAME.scr of the text. Empty: it worked.
inline std::string Compile(const std::string& name, const std::string& text) {
  GAM_SCR_DeclareApi();
  std::vector<u8> code;
  if (const char* const wrong = SCR_CompileText("test.c", text.c_str(), &code)) return wrong;
  return fwriteall_safe((name + ".scr").c_str(), code.data(), code.size()) ? "" : "not written";
}
