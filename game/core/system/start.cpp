#include "game/core/system/start.h"

#include "base/random.h"
#include "game/core/system/errors.h"

namespace {

u32 starts = 0;
bool memory_runs = false, random_runs = false, files_run = false;

u32 Start(bool* runs) {
  if (*runs) return W_ALREADY_STARTED;
  *runs = true;
  return W_SUCCESS;
}

void StopAll() { files_run = random_runs = memory_runs = false; }

}  // namespace

u32 W_Init(void*) {
  if (starts) {
    starts++;
    return W_SUCCESS;
  }
  bool* const parts[] = {&memory_runs, &random_runs, &files_run};
  for (bool* part : parts) {
    const u32 error = Start(part);
    if (error) {
      StopAll();
      return error;
    }
  }
  crt_srand(0);  // every run draws the same sequence
  starts = 1;
  return W_SUCCESS;
}

void W_Exit() {
  if (!starts || --starts) return;
  StopAll();
}
