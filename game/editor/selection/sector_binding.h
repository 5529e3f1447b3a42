// Links objects with the graphics sectors that they reach into.
#pragma once

#include <vector>

#include "base/box.h"

struct c_SPO_Sector;
struct s_NOD;

struct s_ED_SectorBox {
  c_SPO_Sector* sector = nullptr;
  s_bound box;           // in the world
  bool has_box = false;  // a sector without geometry holds what the engine finds in it
};

class c_ED_SectorList {
 public:
  std::vector<s_ED_SectorBox> items;

  void Add(c_SPO_Sector*);     // each once
  void Collect(const s_NOD*);  // those of one entity
};

void ED_BindSubtreeToSectors(s_NOD*, bool clear_first, const c_ED_SectorList&);
void ED_BindAllToSectors(bool clear_first, const c_ED_SectorList&);
