// What an ear would hear now, for whatever plays it to a person.
#pragma once

#include <string>
#include <vector>

#include "base/math.h"
#include "base/types.h"

struct s_SND_Heard {
  u64 number = 0;                     // of this sound alone, never given twice
  const std::string* file = nullptr;  // its recording; valid until the game goes on
  c_Vector3 pos, seems;               // where it is, and where it seems to be: at the door that it comes through
  bool is_placed = false;             // else it is heard at the ear itself
  bool has_room = false;              // what stands around throws it back
  bool is_loop = false, is_running = false;
  u32 repeat = 1, priority = 0;  // a larger one wins a channel
  double elapsed = 0;            // seconds, of all repeats
  float gain = 0, freq = 1;
  float passed = 1;  // what walls and doors let through: it is quieter by that, and duller
};
struct s_SND_Ear {
  c_Vector3 pos, dir, up;
};

// Why nobody hears anything, for whoever looks for it; empty: somebody may.
extern std::string PLT_SND_why_silent;

void PLT_SND_Hear(std::vector<s_SND_Heard>* out);
s_SND_Ear PLT_SND_GetEar();
