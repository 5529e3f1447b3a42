#include "game/level/script_numbers.h"

#include <vector>

#include "engine/files/block_fields.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "engine/script/saved_numbers.h"
#include "game/core/spans.h"
#include "game/level/object_scripts.h"
#include "game/level/save_format.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/weapons/items.h"

namespace {

struct s_Number {
  u32 number = 0;
  u32 name = 0;  // a person's on all machines, an item's place in the list
};
struct s_Waiting {
  std::vector<s_Number> people, items;
};
GM_OfLevel<s_Waiting, GM_NotSaved<"given while a saved game is read">> waiting;

void SaveNodes(const s_SAV_Writer& out) {
  for (const auto& [object, number] : SCR_GetNumbers(SCR_KindOf<s_NOD>())) {
    s_NOD* const nod = static_cast<s_NOD*>(const_cast<void*>(object));
    if (!BES_GetParentEntity(nod)) continue;
    out(number);
    GAM_SAV_ExtendNod(out, nod);
  }
  out(u32{0});
}

void SavePeople(const s_SAV_Writer& out) {
  for (const c_GNT_player* const player : GNT_players->players) out(SCR_H(player), player->id);
  out(u32{0});
}

// Those that wait for their removal are not saved.
void SaveItems(const s_SAV_Writer& out) {
  u32 place = 0;
  for (u32 i = 0; const s_GM_item* const item = GM_items.Get(i); i++)
    if (!item->queued) out(SCR_H(item), place++);
  out(u32{0});
}

std::vector<s_Number> Read(const s_SAV_Reader& in) {
  std::vector<s_Number> numbers;
  while (const u32 number = in.Word()) numbers.push_back({number, in.Word()});
  return numbers;
}

template <class T>
void Give(const T* object, u32 number) {
  if (object) SCR_GiveNumber(object, SCR_KindOf<T>(), number);
}

}  // namespace

void GAM_SAV_SaveScriptNumbers(const s_SAV_Writer& out) {
  SaveNodes(out);
  SavePeople(out);
  SaveItems(out);
}

void GAM_SAV_LoadScriptNumbers(const s_SAV_Reader& in) {
  while (const u32 number = in.Word()) Give(GAM_SAV_GetNod(in), number);
  waiting.people = Read(in);
  waiting.items = Read(in);
}

void GAM_SAV_GiveScriptNumbers() {
  for (const s_Number& person : waiting.people) Give(GNT_players->FindPlayer(person.name), person.number);
  for (const s_Number& saved : waiting.items) {
    const s_GM_item* const item = GM_items.Get(saved.name);
    Give(item, saved.number);
    if (item && item->nod->obj_script) item->nod->obj_script->owner = SCR_H(item);
  }
  waiting = {};
}
