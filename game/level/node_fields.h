// The same for records that point into the level's scene.
#pragma once

#include "engine/files/block_fields.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/level/save_format.h"

struct s_SAV_NodWriter : s_SAV_Writer {
  void Nod(s_NOD* nod) const { GAM_SAV_ExtendNod(*this, nod); }
  void SubNod(s_NOD*, const s_NOD* nod) const { Value(nod ? nod->id : u64{0}); }  // by its id below a known node
};

struct s_SAV_NodReader : s_SAV_Reader {
  void Nod(s_NOD*& nod) const { nod = GAM_SAV_GetNod(*this); }
  void SubNod(s_NOD* root, s_NOD*& nod) const {
    const u64 id = Get<u64>();
    nod = id ? BES_GetSubEntity(root, id) : nullptr;
  }
};
