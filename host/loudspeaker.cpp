/*
 * Loads the mixer's library at run time, lets it make the mixer and tells that mixer how much time
 * has passed; Open must have succeeded before Follow is called.
 */
#include "host/loudspeaker.h"

#include <dlfcn.h>

#include <utility>

#include "base/clock.h"
#include "base/format.h"

// The mixer comes from the library, so it must go before dlclose. Left to the member's own
// destructor, it would go after this body.
c_Loudspeaker::~c_Loudspeaker() {
  mixer.reset();
  if (library_handle) dlclose(library_handle);
}

bool c_Loudspeaker::Open(const std::string& library, const std::string& file, std::string* why) {
  library_handle = dlopen(library.c_str(), RTLD_NOW | RTLD_LOCAL);
  const auto open = library_handle ? reinterpret_cast<t_OpenMixer>(dlsym(library_handle, "OpenMixer")) : nullptr;
  if (!open) {
    *why = FMT_Text("its library does not load: %s", dlerror());
    return false;
  }
  char reason[512] = "";
  mixer.reset(open(file.c_str(), reason, sizeof reason));
  // The first Follow counts from here.
  followed = clk::Now();
  if (!mixer) *why = reason;
  return mixer != nullptr;
}

void c_Loudspeaker::Follow() {
  const u64 before = std::exchange(followed, clk::Now());
  // Nanoseconds become seconds: 16000000 gives 0.016.
  mixer->Follow(static_cast<double>(followed - before) * 1e-9);
}
