// The editor's journal: what was changed since the scene was saved, and how to take it back.
#pragma once

#include "base/types.h"

class c_ED_scene {
 public:
  void Clear();
  void Reset();  // a scene was opened or begun
  void ClearUiChanged();
  void MarkSaved();
  void MarkChanged();  // after whatever a scene file stores
  void NextGroup();    // a new undo step begins
  void ReplayAll();
};
extern c_ED_scene ED_scene;
extern u32 ED_ReplayDepth;  // above 0 nothing is recorded
