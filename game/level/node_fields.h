// The same for records that point into the level's scene.
#pragma once

#include "engine/files/block_fields.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/level/save_format.h"

// Names and nodes pair up by position: each node takes the next name, from left to right, so the
// reader must be given them in the same order.
struct s_SAV_NodWriter : s_SAV_Writer {
  template <class... T>
  void Nod(c_SAV_Names names, T*... nods) const {
    (Named(names.Next(), [&] { GAM_SAV_ExtendNod(*this, nods); }), ...);
  }
  // A null node is written as id 0. The first parameter goes unused; the reader needs that root to
  // search below.
  template <class... T>
  void SubNod(s_NOD*, c_SAV_Names names, const T*... nods) const {  // by its id below a known node
    (Named(names.Next(), [&] { Value(nods ? nods->id : u64{0}); }), ...);
  }
};

struct s_SAV_NodReader : s_SAV_Reader {
  template <class... T>
  void Nod(c_SAV_Names names, T*&... nods) const {
    (Named(names.Next(), [&] { nods = GAM_SAV_GetNod(*this); }), ...);
  }
  template <class... T>
  void SubNod(s_NOD* root, c_SAV_Names names, T*&... nods) const {
    (Named(names.Next(), [&] { nods = FindSubNod(root, Get<u64>()); }), ...);
  }

 private:
  // Id 0 stands for null and is not searched for.
  static s_NOD* FindSubNod(s_NOD* root, u64 id) { return id ? BES_GetSubEntity(root, id) : nullptr; }
};
