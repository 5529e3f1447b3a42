// A polygon that closes the ground under it while it is inserted into navigation arrays.
#pragma once

#include <span>
#include <vector>

#include "base/math.h"

class c_GM_AiArray;
struct s_GM_AiArrayPoly;

// The arrays point to the record: it stays where it is, and unchanged, while it is inserted. It leaves them when it
// goes.
struct s_GM_AiObstaclePoly {
  std::vector<c_Vector3> points;  // in either orientation

  // The arrays keep these up to date.
  std::vector<c_GM_AiArray*> arrays;
  std::vector<s_GM_AiArrayPoly*> touched;
  std::vector<std::vector<c_Vector3>> pieces;  // convex, counter-clockwise, a little larger than the points

  s_GM_AiObstaclePoly() = default;
  explicit s_GM_AiObstaclePoly(std::span<const c_Vector3> outline) : points(outline.begin(), outline.end()) {}
  s_GM_AiObstaclePoly(const s_GM_AiObstaclePoly&) = delete;
  s_GM_AiObstaclePoly& operator=(const s_GM_AiObstaclePoly&) = delete;
  ~s_GM_AiObstaclePoly() { Remove(); }

  // These add it to the arrays of the running level; without one they do nothing.
  void AddToBoth();     // what closes a way for good: doors, blockers
  void AddToDynamic();  // what may give way: characters, movable objects
  void Remove();        // from every array that has it
};
