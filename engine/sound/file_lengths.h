// How long a recording lasts, read from its header alone.
#pragma once

#include "base/types.h"

struct s_AD_SampleHeader {
  u32 channels, sample_rate, bits, length_ms;
};

class c_AD_File {  // audio file reader
 public:
  bool Open(const char* path);  // false = missing or unreadable header
  bool GetHeader(s_AD_SampleHeader*);
  void Close();

 private:
  s_AD_SampleHeader header = {};
  bool open = false;
};

u32 PLT_SND_FileLength(const char* path);  // ms, 0 = unknown; a file of the same name with the extension .len wins
