// The spheres that a character is for everything that collides with it.
#pragma once

#include "base/box.h"
#include "base/types.h"
#include "engine/physics/character_move.h"

struct s_GM_pl_collision {
  i32 stance = -1;  // of the spheres that move; -1 = none
  s_COL_obj mover;
  s_sphere mover_spheres[3];
  s_COM_COL_sphdo* shape = nullptr;  // what others meet; null while collisions are off
  s_sphere spheres[3];               // of `shape`
  i32 on = 0;
  s_sphere hit_spheres[3];  // as they were before this tick
  bool hit_spheres_valid = false;
};
