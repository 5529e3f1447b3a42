// Contacts and constraints as rows: each row is one direction in which two bodies must not (or only so far) move
// against each other. Solved one after the other, several times, with the impulses of the last step as a start.
#pragma once

#include <vector>

#include "engine/physics/world.h"

struct s_Row {
  s_Motion *a, *b;          // b: a motion of zeros for the level
  c_Vector3 n, ja, jb;      // relative speed = n . (a.lin - b.lin) + ja . a.ang - jb . b.ang
  s_Motion from_a, from_b;  // what a unit impulse changes
  float mass;               // impulse that changes the speed by one
  float impulse;
  float lo, hi;
  float gap;       // above 0: may still close in this step; below 0: is pushed apart
  float bounce;    // speed wanted after a hit
  i32 normal_row;  // friction: its limit is this row's impulse times `hi`; -1 for all others
  bool soft;       // gives way a little, so that deep overlaps open slowly
  bool equal;      // a joint: `gap` is to be 0 from both sides
};

class c_Solver {
 public:
  void Clear() { rows.clear(); }
  // `ra`, `rb`: from the centres of mass to the place; b null = the level. Returns the row's number.
  u32 AddPoint(TesmorBody& a, TesmorBody* b, c_Vector3 ra, c_Vector3 rb, c_Vector3 n, float impulse);
  u32 AddTurn(TesmorBody& a, TesmorBody* b, c_Vector3 axis, float impulse);
  s_Row& operator[](u32 i) { return rows[i]; }
  u32 Size() const { return u32(rows.size()); }

  void StartWarm();
  void Solve(float dt, bool push_apart);
  void Bounce();

 private:
  u32 Add(TesmorBody& a, TesmorBody* b, c_Vector3 n, c_Vector3 ja, c_Vector3 jb, float impulse);
  std::vector<s_Row> rows;
};
