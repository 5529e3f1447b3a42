// What lets a person hear the game, as the program sees it. It stands in a library of its own, which is loaded only
// when sound is wanted: see sounding_mixer.h.
#pragma once

#include "base/types.h"

class c_Mixer {
 public:
  virtual ~c_Mixer() = default;
  // Once a frame: from now on one hears what the engine's sounds do now. `seconds` have passed since the last call.
  virtual void Follow(double seconds) = 0;
};

// The library's only export: plays to the user's device, or writes a WAV when `file` is given. Null: `why` says what is
// missing.
extern "C" c_Mixer* OpenMixer(const char* file, char* why, u32 size);
using t_OpenMixer = decltype(&OpenMixer);
