/*
 * Saves the numbers by which scripts refer to objects and gives them back to the same objects
 * after loading. Nodes and hideouts are looked up at once, and key frames are loaded from their
 * files. People, items, their scripts and weapons are made again later, so their numbers wait in a
 * table until the code that makes them calls the Give functions below. GAM_SAV_LoadScriptNumbers
 * therefore has to run before those calls.
 */
#include "game/level/script_numbers.h"

#include <type_traits>
#include <utility>
#include <vector>

#include "engine/files/block_fields.h"
#include "engine/files/paths.h"
#include "engine/scene/node.h"
#include "engine/script/saved_numbers.h"
#include "game/ai/hideout.h"
#include "game/characters/anim/manm.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/core/spans.h"
#include "game/level/object_scripts.h"
#include "game/level/save_format.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/weapons/items.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/weapon.h"

namespace {

// Null is let through without effect, so a saved place whose object is not found simply leaves its
// number unused.
template <class T>
void Give(const T* object, u32 number) {
  if (object) SCR_GiveNumber(object, SCR_KindOf<T>(), number);
}

// ---- what is there before the game is read ----

template <class T>
void SaveFound(const s_SAV_Writer& out, c_SAV_Names list, c_SAV_Names place, void (*save)(const s_SAV_Writer&, T*)) {
  out.Field(list, [&] {
    for (const auto& [object, number] : SCR_GetNumbers(SCR_KindOf<std::remove_const_t<T>>()))
      out.Entry([&, given = number, found = static_cast<T*>(const_cast<void*>(object))] {
        out("number", given);
        out.Field(place, [&] { save(out, found); });
      });
  });
}

// The counterpart of SaveFound: `find` has to read just what `save` wrote inside the place field.
template <class T>
void LoadFound(const s_SAV_Reader& in, c_SAV_Names list, c_SAV_Names place, T* (*find)(const s_SAV_Reader&)) {
  in.EachUntil(0, list, [&] {
    u32 number = 0;
    in(NAMED(number));
    in.Field(place, [&] { Give(find(in), number); });
  });
}

// ---- key frames: they last until a script releases them, so saved are those that this level's have loaded ----

struct s_KeyFrames {
  std::vector<std::pair<u32, std::string>> files;  // by their numbers
};
GM_OfLevel<s_KeyFrames, GM_SavedIn<SAV_SCRIPT_NUMBERS>> key_frames;

// A number that leads to no animation any more belongs to one that was released, so its file need
// not be loaded again.
void ForgetReleased() {
  std::erase_if(key_frames.files, [](const auto& known) { return !SCR_P<c_MANM_Animation>(known.first); });
}

void SaveKeyFrames(const s_SAV_Writer& out) {
  ForgetReleased();
  out.Each("key_frames", key_frames.files, [&](const auto& known) { out("number, file", known.first, known.second); });
}

void LoadKeyFrames(const s_SAV_Reader& in) {
  in.Each("key_frames", [&] {
    u32 number = 0;
    std::string file;
    in(NAMED(number, file));
    const bool is_there = SCR_P<c_MANM_Animation>(number);  // this run has played the level before
    // Loading only when the number leads nowhere keeps a second read of a saved game from making
    // another copy.
    if (!is_there && FS_FileExists(file.c_str())) Give(new c_MANM_Animation(file.c_str()), number);
    GAM_SAV_NoteKeyFrames(SCR_P<c_MANM_Animation>(number), file);
  });
}

// ---- what is made again: it gets its number then ----

enum e_Made { PEOPLE, ITEMS, ITEM_NODES, ITEM_BODIES, PEOPLE_SCRIPTS, WEAPONS, MADE };
// Indexed by e_Made, so both must keep the same order.
constexpr c_SAV_Names LISTS[] = {"people", "items", "item_nodes", "item_bodies", "scripts", "weapons"};

struct s_Number {
  u32 number = 0;
  u32 name = 0;  // a person's on all machines, an item's or a script's place in the list
};
struct s_Made {
  std::vector<s_Number> numbers[MADE];
};
// Filled by GAM_SAV_LoadScriptNumbers and searched by GiveAgain, which leaves the entries in
// place.
GM_OfLevel<s_Made, GM_NotSaved<"given while a saved game is read">> waiting;

// By who has it, a person or a gun, and by its type.
u32 NameOf(const c_weap& weapon) {
  // The holder stands in the upper 16 bits and the weapon's type in the lower ones. The added
  // 0x8000 keeps a mounted gun apart from a person of the same number: with type 0x12, person 3
  // gives 0x00030012 and gun 3 gives 0x80030012. Without a holder the upper half is 0.
  const u32 holder = weapon.owner ? weapon.owner->GetNetID() : weapon.mwp ? weapon.mwp->id | 0x8000 : 0;
  return holder << 16 | (weapon.type->id & 0xFFFF);
}

s_Made Collect() {
  s_Made made;
  const auto add = [&](e_Made list, const auto* object, u32 name) {
    made.numbers[list].push_back({SCR_H(object), name});
  };
  for (const c_GNT_player* const player : GNT_players->players) add(PEOPLE, player, player->id);
  u32 place = 0;
  for (u32 i = 0; const s_GM_item* const item = GM_items.Get(i); i++) {
    // Such an item takes no place, so the places count saved items alone: if the second of three
    // is queued, the third gets place 1. Callers of GAM_SAV_GiveNumbers have to count the same
    // way.
    if (item->queued) continue;  // for its removal: it is not saved
    add(ITEMS, item, place);
    add(ITEM_NODES, item->nod, place);
    // Item, node and body share one place, so it moves on only after the third.
    add(ITEM_BODIES, item->body, place++);
  }
  place = 0;
  for (const auto& script : GM_PL_scripts.scripts) add(PEOPLE_SCRIPTS, script.get(), place++);
  for (const auto& [object, number] : SCR_GetNumbers(SCR_KindOf<c_weap>())) {
    const c_weap* const weapon = static_cast<const c_weap*>(object);
    add(WEAPONS, weapon, NameOf(*weapon));
  }
  return made;
}

template <class T>
void GiveAgain(e_Made list, const T* object, u32 name) {
  for (const s_Number& saved : waiting.numbers[list])
    if (saved.name == name) Give(object, saved.number);
}

}  // namespace

void GAM_SAV_NoteKeyFrames(const c_MANM_Animation* anim, const std::string& file) {
  // Clearing out here as well keeps the list from growing while scripts load and release
  // animations again and again.
  ForgetReleased();
  key_frames.files.emplace_back(SCR_H(anim), file);
}

void GAM_SAV_SaveScriptNumbers(const s_SAV_Writer& out) {
  SaveFound<s_NOD>(out, "nodes", "nod", GAM_SAV_ExtendNod);
  SaveFound<const c_GM_Hideout>(out, "hideouts", "hideout", c_GM_Hideout::SaveRef);
  SaveKeyFrames(out);
  const s_Made made = Collect();
  for (u32 list = 0; list < MADE; list++)
    out.Each(LISTS[list], made.numbers[list], [&](const s_Number& n) { out(NAMED(n.number, n.name)); });
}

void GAM_SAV_LoadScriptNumbers(const s_SAV_Reader& in) {
  LoadFound<s_NOD>(in, "nodes", "nod", GAM_SAV_GetNod);
  LoadFound<c_GM_Hideout>(in, "hideouts", "hideout", c_GM_Hideout::LoadRef);
  LoadKeyFrames(in);
  // Numbers left from an earlier load would otherwise go to new objects that have the same places.
  waiting = {};
  for (u32 list = 0; list < MADE; list++)
    in.EachUntil(0, LISTS[list], [&] {
      s_Number& n = waiting.numbers[list].emplace_back();
      in(NAMED(n.number, n.name));
    });
}

void GAM_SAV_GiveNumbers(const s_GM_item* item, u32 place) {
  GiveAgain(ITEMS, item, place);
  GiveAgain(ITEM_NODES, item->nod, place);
  GiveAgain(ITEM_BODIES, item->body, place);
  s_GAM_ObjScript* const script = item->nod->obj_script;
  // The script knows its owner by number, so this has to follow the calls above, which give the
  // item its saved one. A script without an owner stays without.
  if (script && script->owner) script->owner = SCR_H(item);
}

void GAM_SAV_GiveNumber(const c_GM_PL_script* script, u32 place) { GiveAgain(PEOPLE_SCRIPTS, script, place); }
// The name is made from the holder and the type, so both must be set before this is called.
void GAM_SAV_GiveNumber(const c_weap* weapon) { GiveAgain(WEAPONS, weapon, NameOf(*weapon)); }

void GAM_SAV_GivePeopleNumbers() {
  // Reaches just the players that are in the list at this moment, so they have to be made before
  // the call.
  for (const c_GNT_player* const player : GNT_players->players) GiveAgain(PEOPLE, player, player->id);
}
