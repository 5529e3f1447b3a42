// Moving a set of spheres that keep their places to each other; characters and lying bodies share it.
#pragma once

#include "engine/physics/character_move.h"

struct s_Slide {
  static constexpr u32 NORMALS = 8;
  c_Vector3 pos, velocity;  // where it ended, what sliding left of the velocity
  c_Vector3 normal[NORMALS], place[NORMALS];
  u32 normals = 0;
  bool touched = false;
};

// `without`: serial of a body that is not in the way.
s_Slide SlideSpheres(const s_sphere* spheres, u32 count, c_Vector3 at, c_Vector3 velocity, float dt, u32 mask,
                     const s_COM_COL_sphdo* self, s_COL_past_info* info, u32 without = 0);
bool SpheresFit(const s_sphere* spheres, u32 count, c_Vector3 at, u32 mask, const s_COM_COL_sphdo* self);
