/*
 * Gives each thread its own repeatable sequence, which crt_srand restarts for the calling thread
 * alone, and takes unpredictable bytes from the kernel instead.
 */
#include "base/random.h"

#include <sys/random.h>

#include <cerrno>
#include <cstdlib>

#include "base/drawn_aside.h"

static thread_local s_CRT_Rand thread_random;

int crt_rand() { return thread_random.Next(); }
void crt_srand(u32 seed) { thread_random.state = seed; }
u32 crt_GetState() { return thread_random.state; }
float GAM_FRand() { return thread_random.Share(); }
float GAM_FRandSym(float x) { return thread_random.Symmetric(x); }

void GetSystemRandom(void* out, size_t size) {
  auto* at = static_cast<u8*>(out);
  while (size) {
    // May deliver fewer bytes than asked for, or be interrupted by a signal, hence the loop.
    const ssize_t got = getrandom(at, size, 0);
    if (got < 0 && errno != EINTR) abort();  // a predictable key would be worse
    if (got > 0) {
      at += got;
      size -= static_cast<size_t>(got);
    }
  }
}
