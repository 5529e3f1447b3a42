// Plays the game's sounds to a person, or into a file. The library that does it is loaded only here.
#pragma once

#include <memory>
#include <string>

#include "host/sound/mixer.h"

class c_Loudspeaker {
 public:
  c_Loudspeaker() = default;
  ~c_Loudspeaker();
  c_Loudspeaker(const c_Loudspeaker&) = delete;
  // No file: the user's device. False: `why` says what is missing.
  bool Open(const std::string& library, const std::string& file, std::string* why);
  void Follow();  // once a frame

 private:
  void* library_handle = nullptr;
  std::unique_ptr<c_Mixer> mixer;
  u64 followed = 0;  // game clock
};
