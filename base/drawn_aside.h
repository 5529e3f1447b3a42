// Random numbers that the game does not miss.
#pragma once

#include "base/random.h"

u32 crt_GetState();  // from which crt_srand goes on

// What is drawn while one lives stays out of the game's sequence. For what a level computes once and then reads from a
// file: the game goes on in the same way after both.
class c_DrawnAside {
 public:
  c_DrawnAside() : state(crt_GetState()) {}
  ~c_DrawnAside() { crt_srand(state); }
  c_DrawnAside(const c_DrawnAside&) = delete;
  c_DrawnAside& operator=(const c_DrawnAside&) = delete;

 private:
  u32 state;
};
