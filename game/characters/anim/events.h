// Sounds and footfalls that belong to moments of an animation, from the ".sto" file beside it.
#pragma once

#include <vector>

#include "base/types.h"

class c_GM_player;

struct s_ED_AnmEvent {
  float time = 0;
  u32 bone = 0;
  u32 sound = 0;    // 0 = none
  u32 surface = 0;  // event of the ground below the bone; 0 = none
};

class c_ED_ANM_stg {
 public:
  std::vector<s_ED_AnmEvent> events;

  // Answer the number behind the events, which belongs to their editor. A file that is missing, of another version or
  // broken answers 0 and changes nothing.
  u32 LoadEvents(const char* file);
  bool SaveEvents(const char* file, u32 trailing) const;
  static void Release(c_ED_ANM_stg* table, bool free_table);
  // Fires the events after `previous` up to `current`; a loop's begin as well, when the time has passed `length`.
  void FireEvents(c_GM_player* player, float previous, float current, float length, bool no_wrap) const;
};
