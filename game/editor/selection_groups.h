// Named selections, kept with the scene.
#pragma once

#include <string>
#include <vector>

#include "game/editor/selection.h"

struct s_ED_SelGroup {
  std::string name;  // at most 31 characters
  std::vector<s_ED_SelItem> members;
  u32 detail = 10;  // 0 low, 1 medium, 2 high
};

class c_ED_SelGroupList {
 public:
  std::vector<s_ED_SelGroup> groups;
  void Clear() { groups.clear(); }
  void ClearMemberFlag();  // hidden members are shown again
};
extern c_ED_SelGroupList ED_sel_groups;
