// A box with round corners: with a radius alone it is a ball, without one a box. Bodies, collision spheres and
// characters are obstacles of this form to whatever moves among them.
#pragma once

#include "engine/physics/face_tree.h"
#include "engine/physics/rotation.h"

struct s_Solid {
  c_Vector3 center;
  s_Axes axes;
  c_Vector3 half;
  float radius = 0;

  static s_Solid Ball(c_Vector3 center, float radius) { return {center, {}, {}, radius}; }
  // Distance from the surface to the point, below 0 inside; `normal` points outwards there.
  float Distance(c_Vector3 point, c_Vector3* normal) const;
  s_TreeBox Bound() const;
  // Where a line enters, 0 when it starts inside.
  bool Line(c_Vector3 start, c_Vector3 seg, float* t, c_Vector3* normal) const;
  // Moves a ball against it; the same rules as PacketSweep. True = `hit` was improved (its face stays as it is).
  bool Sweep(c_Vector3 point, float ball, float slack, c_Vector3 move, s_SweepHit* hit) const;
};
