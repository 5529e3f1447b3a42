// The 15-bit random generator of game and scripts. Keys and tokens never come from here.
#pragma once
#include "base/types.h"

struct s_CRT_Rand {
  u32 state = 1;
  int Next() {
    state = state * 214013 + 2531011;
    return (state >> 16) & 0x7FFF;
  }
  float Share() { return static_cast<float>(Next()) * (1.0f / 32767); }                       // 0 to 1, both included
  float Symmetric(float x) { return (static_cast<float>(Next()) * (2.0f / 32767) - 1) * x; }  // -x to x
};

int crt_rand();  // 0 to 32767; one sequence for each thread
void crt_srand(u32 seed);
float GAM_FRand();                             // 0 to 1, both included
float GAM_FRandSym(float x);                   // -x to x
void GetSystemRandom(void* out, size_t size);  // unpredictable: for keys, cookies and tokens
