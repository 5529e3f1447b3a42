// Contacts and constraints as rows: each row is one direction in which two bodies must not (or only so far) move
// against each other. Solved one after the other, several times, with the impulses of the last step as a start.
#pragma once

#include <cfloat>
#include <vector>

#include "engine/physics/world.h"

struct s_Row {
  // What a unit impulse changes on both sides, and the directions in which their speeds count. Four floats each, so
  // that every step of the solver works on whole vectors.
  f4 n, turn_a, turn_b;
  f4 lin_a, ang_a, lin_b, ang_b;
  u32 a, b;    // slots of the bodies' speeds
  float mass;  // impulse that changes the speed by one
  float impulse;
  float lo = 0, hi = FLT_MAX;
  float gap = 0;     // above 0: may still close in this step; below 0: is pushed apart
  float bounce = 0;  // speed wanted after a hit
  // What follows from all this for the passes of a step.
  float bias = 0, pull = 0, keep = 0;
  i32 normal_row : 30 = -1;  // friction: its limit is this row's impulse times `hi`
  bool soft : 1 = false;     // gives way a little, so that deep overlaps open slowly
  bool equal : 1 = false;    // a joint: `gap` is to be 0 from both sides
};

class c_Solver {
 public:
  void Clear();
  // `ra`, `rb`: from the centres of mass to the place; b null = the level. Returns the row's number.
  u32 AddPoint(TesmorBody& a, TesmorBody* b, c_Vector3 ra, c_Vector3 rb, c_Vector3 n, float impulse);
  u32 AddTurn(TesmorBody& a, TesmorBody* b, c_Vector3 axis, float impulse);
  s_Row& operator[](u32 i) { return rows[i]; }
  u32 Size() const { return u32(rows.size()); }

  void Schedule();  // once all rows are there
  void StartWarm();
  void Prepare(float dt, bool push_apart);  // for the passes that follow
  void Pass();
  void Bounce();
  void Store();  // gives the speeds back to the bodies

 private:
  struct s_Speed {
    f4 lin, ang;
  };
  u32 Slot(TesmorBody* body);
  u32 Add(TesmorBody& a, TesmorBody* b, c_Vector3 n, c_Vector3 turn_a, c_Vector3 turn_b, float impulse);
  float SpeedOf(const s_Row& r) const;
  void Give(const s_Row& r, float impulse);

  std::vector<s_Row> rows;
  std::vector<s_Speed> speeds;      // the first one is the level's and stays 0
  std::vector<TesmorBody*> bodies;  // whose they are
  // Rows that share no body don't wait for each other's result, so the processor works on several at once. Those of one
  // body keep their order: nothing else decides the result.
  std::vector<u32> order;
  std::vector<u32> turn_of_row, next_turn, rows_before;  // while the order is made
};
