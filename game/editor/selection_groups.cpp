/*
 * Keeps named groups of nodes and turns them into selections again. Members are stored as
 * references and looked up at each use, so a group may name nodes that are gone at the moment.
 * Groups are addressed by their index, which Remove shifts for those behind the removed one.
 * Adding, replacing and removing mark the scene as changed.
 */
#include "game/editor/selection_groups.h"

#include "game/editor/journal.h"
#include "game/editor/selection.h"
#include "game/scene/entity_list.h"

c_ED_SelGroupList ED_sel_groups;

std::vector<s_NOD*> s_ED_SelGroup::Nodes() const {
  std::vector<s_NOD*> nodes;
  for (const s_NodRef& member : members)
    if (s_NOD* nod = ED_SEL_Find(member).Node()) nodes.push_back(nod);
  return nodes;
}

u32 c_ED_SelGroupList::Add(const char* name) {
  constexpr size_t LONGEST = 31;
  // A longer name is cut to 31 characters without notice. The current selection becomes the
  // group's members, even if it is empty.
  groups.push_back({std::string(name).substr(0, LONGEST), ED_SEL_Names()});
  ED_scene.MarkChanged();
  return static_cast<u32>(groups.size() - 1);
}

void c_ED_SelGroupList::SetMembers(u32 index) {
  if (index >= groups.size()) return;
  groups[index].members = ED_SEL_Names();
  groups[index].detail = ED_GROUP_NO_DETAIL;
  ED_scene.MarkChanged();
}

void c_ED_SelGroupList::Remove(u32 index) {
  if (index >= groups.size()) return;
  groups.erase(groups.begin() + index);
  ED_scene.MarkChanged();
}

void c_ED_SelGroupList::AddToSelection(u32 index) {
  if (index >= groups.size()) return;
  for (const s_NodRef& member : groups[index].members) ED_ent_list.Select(ED_SEL_Find(member));
}

void c_ED_SelGroupList::SelectOnly(u32 index) {
  if (index >= groups.size()) return;
  // The index is checked before this, so a wrong one leaves the selection as it was.
  ED_ent_list.DeselectAll();
  AddToSelection(index);
}

void c_ED_SelGroupList::ClearMemberFlag() {
  for (const s_ED_SelGroup& group : groups)
    for (s_NOD* nod : group.Nodes()) nod->flags &= ~NF_HIERARCHY_OFF;
}

// The group itself stays, even without members, so the indices of the others don't move.
void c_ED_SelGroupList::ForgetEntity(u32 index) {
  for (s_ED_SelGroup& group : groups)
    std::erase_if(group.members, [index](const s_NodRef& member) { return member.entity == index; });
}
