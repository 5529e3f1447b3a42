#pragma once

#include "base/random.h"

// What is drawn while one lives stays out of the game's sequence. For what a level computes once and then reads from a
// file: the game goes on in the same way after both.
class c_DrawnAside {
 public:
  c_DrawnAside() : next(static_cast<u32>(crt_rand())) {}
  ~c_DrawnAside() { crt_srand(next); }
  c_DrawnAside(const c_DrawnAside&) = delete;
  c_DrawnAside& operator=(const c_DrawnAside&) = delete;

 private:
  u32 next;
};
