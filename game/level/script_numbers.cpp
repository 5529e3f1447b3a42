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

void SaveNumber(const s_SAV_Writer& out, u32 number, u32 name) {
  out.Entry([&] { out(NAMED(number, name)); });
}

void SaveNodes(const s_SAV_Writer& out) {
  for (const auto& [object, number] : SCR_GetNumbers(SCR_KindOf<s_NOD>())) {
    s_NOD* const nod = static_cast<s_NOD*>(const_cast<void*>(object));
    if (!BES_GetParentEntity(nod)) continue;
    out.Entry([&, given = number] {
      out("number", given);
      out.Field("nod", [&] { GAM_SAV_ExtendNod(out, nod); });
    });
  }
}

void SavePeople(const s_SAV_Writer& out) {
  for (const c_GNT_player* const player : GNT_players->players) SaveNumber(out, SCR_H(player), player->id);
}

// Those that wait for their removal are not saved.
void SaveItems(const s_SAV_Writer& out) {
  u32 place = 0;
  for (u32 i = 0; const s_GM_item* const item = GM_items.Get(i); i++)
    if (!item->queued) SaveNumber(out, SCR_H(item), place++);
}

template <class T>
void Give(const T* object, u32 number) {
  if (object) SCR_GiveNumber(object, SCR_KindOf<T>(), number);
}

}  // namespace

void GAM_SAV_SaveScriptNumbers(const s_SAV_Writer& out) {
  out.Field("nodes", [&] { SaveNodes(out); });
  out.Field("people", [&] { SavePeople(out); });
  out.Field("items", [&] { SaveItems(out); });
}

void GAM_SAV_LoadScriptNumbers(const s_SAV_Reader& in) {
  in.EachUntil(0, "nodes", [&] {
    u32 number = 0;
    in(NAMED(number));
    in.Field("nod", [&] { Give(GAM_SAV_GetNod(in), number); });
  });
  const auto read = [&](std::vector<s_Number>* numbers) {
    s_Number& n = numbers->emplace_back();
    in(NAMED(n.number, n.name));
  };
  waiting = {};
  in.EachUntil(0, "people", [&] { read(&waiting.people); });
  in.EachUntil(0, "items", [&] { read(&waiting.items); });
}

void GAM_SAV_GiveItemNumber(const s_GM_item* item, u32 place) {
  for (const s_Number& saved : waiting.items)
    if (saved.name == place) Give(item, saved.number);
  if (item->nod->obj_script) item->nod->obj_script->owner = SCR_H(item);
}

void GAM_SAV_GivePeopleNumbers() {
  for (const s_Number& person : waiting.people) Give(GNT_players->FindPlayer(person.name), person.number);
  waiting = {};
}
