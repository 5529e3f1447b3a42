// Operations on four numbers at once, under the names of SSE2: the compiler's own on x86, elsewhere those of
// libsimde-dev, which give the same results.
#pragma once

#ifdef __x86_64__
#include <emmintrin.h>
#else
#define SIMDE_ENABLE_NATIVE_ALIASES
#include <simde/x86/sse2.h>
#endif
