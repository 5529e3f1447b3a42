// What the editor's operations act on: chosen entities and chosen nodes inside entities.
#pragma once

#include <vector>

#include "base/types.h"

struct s_NOD;

struct s_ED_SelItem {
  u32 entity = 0;
  s_NOD* nod = nullptr;  // null = the whole entity
  bool operator==(const s_ED_SelItem&) const = default;
};

// The entity list's half that belongs to the editor.
class c_ED_Selection {
 public:
  std::vector<s_ED_SelItem> selection;
  u32 last_picked = 0;  // entity index of the last pick, 0 = nothing was hit
  s_ED_SelItem marked;
  float marked_weight = 0;

  void Select(const s_ED_SelItem&);
  void Deselect(const s_ED_SelItem&);
  void DeselectAll();
  int IsSelected(const s_ED_SelItem&) const;
};
