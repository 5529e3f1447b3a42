// Named groups of nodes, kept with the scene.
#pragma once

#include <string>
#include <vector>

#include "engine/scene/node.h"

constexpr u32 ED_GROUP_NO_DETAIL = 10;

struct s_ED_SelGroup {
  std::string name;                   // at most 31 characters
  std::vector<s_NodRef> members;      // id 0 = the whole entity
  u32 detail = ED_GROUP_NO_DETAIL;    // 0 low, 1 medium, 2 high
  std::vector<s_NOD*> Nodes() const;  // of the members that still exist
};

// An index that names no group does nothing.
class c_ED_SelGroupList {
 public:
  std::vector<s_ED_SelGroup> groups;

  u32 Add(const char* name, std::vector<s_NodRef> members);
  void SetMembers(u32 index, std::vector<s_NodRef> members);
  void Remove(u32 index);
  void Clear() { groups.clear(); }
  void ClearMemberFlag();        // hidden members are shown again
  void ForgetEntity(u32 index);  // the number is about to mean another entity
};
extern c_ED_SelGroupList ED_sel_groups;
