// Start and stop of the system layer; the calls nest.
#pragma once

#include "base/types.h"

struct s_W_Init {
  u32 size = 12;
  const char* log_file = nullptr;
  void* instance = nullptr;
};
u32 W_Init(void* init);  // 0 = runs
void W_Exit();
