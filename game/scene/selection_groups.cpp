/*
 * Keeps groups as entity numbers with node ids and looks the nodes up on each request, so that
 * vanished nodes drop out of the answer by themselves. Adding, removing and refilling a group tell
 * the scene watcher of a change, while ForgetEntity and clearing the flag do not.
 */
#include "game/scene/selection_groups.h"

#include <utility>

#include "engine/core/utf8.h"
#include "engine/scene/search.h"
#include "game/scene/entity_list.h"
#include "game/scene/scene_watcher.h"

c_ED_SelGroupList ED_sel_groups;

std::vector<s_NOD*> s_ED_SelGroup::Nodes() const {
  std::vector<s_NOD*> nodes;
  for (const s_NodRef& member : members)
    if (s_NOD* root = ED_ent_list.GetNod(member.entity))
      if (s_NOD* nod = member.id ? BES_GetSubEntity(root, member.id) : root) nodes.push_back(nod);
  return nodes;
}

u32 c_ED_SelGroupList::Add(const char* name, std::vector<s_NodRef> members) {
  constexpr size_t LONGEST = 31;
  groups.push_back({std::string(name, TXT_FitUtf8(name, LONGEST)), std::move(members)});
  ED_scene_watcher->OnChanged();
  return static_cast<u32>(groups.size() - 1);
}

void c_ED_SelGroupList::SetMembers(u32 index, std::vector<s_NodRef> members) {
  if (index >= groups.size()) return;
  groups[index].members = std::move(members);
  // New members take the group's detail level away, even if they equal the old ones.
  groups[index].detail = ED_GROUP_NO_DETAIL;
  ED_scene_watcher->OnChanged();
}

// Later groups move down: with 0, 1 and 2, removing 1 turns 2 into 1, so indices kept elsewhere go
// stale.
void c_ED_SelGroupList::Remove(u32 index) {
  if (index >= groups.size()) return;
  groups.erase(groups.begin() + index);
  ED_scene_watcher->OnChanged();
}

void c_ED_SelGroupList::ClearMemberFlag() {
  for (const s_ED_SelGroup& group : groups)
    for (s_NOD* nod : group.Nodes()) nod->flags &= ~NF_HIERARCHY_OFF;
}

void c_ED_SelGroupList::ForgetEntity(u32 index) {
  for (s_ED_SelGroup& group : groups)
    std::erase_if(group.members, [index](const s_NodRef& member) { return member.entity == index; });
}
