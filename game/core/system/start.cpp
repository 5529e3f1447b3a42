#include "game/core/system/start.h"

#include "base/random.h"
#include "game/core/system/errors.h"

static u32 starts = 0;

u32 W_Init(void*) {
  if (!starts++) crt_srand(0);  // every run draws the same sequence
  return W_SUCCESS;
}

void W_Exit() {
  if (starts) starts--;
}
