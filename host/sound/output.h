// Where the mixed sound goes: the user's device, or a file that gets exactly as much as the time that has passed.
#pragma once

#include <AL/alc.h>
#include <sndfile.h>

#include <string>

#include "base/types.h"

class c_Output {
 public:
  ~c_Output();
  bool Open(const std::string& file, std::string* why);  // no file: the device
  void Advance(double seconds);                          // writes that much of the file
  void Hold(bool on);                                    // what is changed meanwhile is heard all at once
  bool HasHead() const { return has_head; }              // it reckons with a listener's head itself, for headphones
  bool IsFile() const { return file; }
  bool IsLost() const;  // the device was unplugged or its server has ended

 private:
  bool OpenFile(const std::string& path, std::string* why);

  ALCdevice* device = nullptr;
  ALCcontext* context = nullptr;
  SNDFILE* file = nullptr;
  bool has_head = false;
  double passed = 0;  // seconds
  u64 written = 0;    // frames of the file
};
