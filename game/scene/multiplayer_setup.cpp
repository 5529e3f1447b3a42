/*
 * Holds the level's game types and its groups of respawn points, and answers questions about them
 * by linear search. Respawn point nodes refer to a group by the id in their value, not by its
 * name, so a group can be renamed through Set without touching the nodes.
 */
#include "game/scene/multiplayer_setup.h"

#include <algorithm>

#include "engine/core/text_helpers.h"
#include "engine/core/utf8.h"
#include "engine/scene/node.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"

std::unique_ptr<s_ED_MpGameTypes> ED_mp_game_types;
c_ED_NamedIdList ED_respawn_groups;

void ED_MP_FreeGameTypes() { ED_mp_game_types = nullptr; }

bool ED_RESPAWN_FindGroup(const char* name, i32* id) {
  // The group names are compared as UTF-8, so the caller's text is converted first.
  const std::string wanted = TXT_AsUtf8(name);
  for (const s_ED_RespawnGroup& group : ED_respawn_groups) {
    if (!COM_TXT_strings_same(group.name.c_str(), wanted.c_str())) continue;
    if (id) *id = group.id;
    return true;
  }
  return false;
}

// Null accepts points of any group and those without one; an unknown name gives false before the
// entities are searched.
bool ED_RESPAWN_HasPoints(const char* group) {
  i32 id = 0;
  if (group && !ED_RESPAWN_FindGroup(group, &id)) return false;
  return std::ranges::any_of(ED_ent_list.ent, [&](const auto& entity) {
    const s_NOD* const nod = entity ? entity->nod : nullptr;
    return nod && nod->kind == UDK_RESPAWN_POINT && (!group || static_cast<i32>(nod->value) == id);
  });
}

// ---- groups of respawn points ----

const s_ED_RespawnGroup* c_ED_NamedIdList::Find(const char* name) const {
  for (const s_ED_RespawnGroup& group : *this)
    if (COM_TXT_strings_same(group.name.c_str(), name)) return &group;
  return nullptr;
}

bool c_ED_NamedIdList::Add(const char* name, u32 colour, i32 limit) {
  if (Find(name)) return false;
  // Counts up until no group has the id: with 0, 1 and 3 in use, the new group gets 2.
  i32 id = 0;
  while (std::ranges::count(*this, id, &s_ED_RespawnGroup::id)) id++;
  push_back({id, colour, limit, name});
  return true;
}

bool c_ED_NamedIdList::Remove(const char* name) {
  const s_ED_RespawnGroup* group = Find(name);
  if (group) erase(begin() + (group - data()));
  return group != nullptr;
}

bool c_ED_NamedIdList::Set(i32 id, const char* name, u32 colour, i32 limit) {
  const auto group = std::ranges::find(*this, id, &s_ED_RespawnGroup::id);
  // A namesake with the same id is the group itself, so its colour, limit or letter case can
  // change while the name stays.
  const s_ED_RespawnGroup* namesake = Find(name);
  if (group == end() || !*name || (namesake && namesake->id != id)) return false;
  *group = {id, colour, limit, name};
  return true;
}
