// The spheres that a character is for everything that collides with it.
#pragma once

#include "base/box.h"
#include "base/types.h"
#include "engine/physics/character_move.h"

class c_GM_player;

struct s_GM_pl_collision {
  explicit s_GM_pl_collision(c_GM_player* player) : owner(player) {}

  c_GM_player* const owner;
  i32 stance = -1;  // of the spheres that move; -1 = none
  s_COL_obj mover;
  s_sphere mover_spheres[3];
  s_COM_COL_sphdo* shape = nullptr;  // what others meet; null while collisions are off
  s_sphere spheres[3];               // of `shape`
  i32 on = 0;
  s_sphere hit_spheres[3];  // as they were before this tick
  bool hit_spheres_valid = false;

  void RestorePhysBody(const c_Vector3* at);  // others meet it from now on; null: where it is
  void EndCollisions();                       // for a body that an animation moves
  void UpdateColObject();                     // where it is, in its stance
  void MoveColBody(const c_Vector3& to, u32 in_stance);
  void CreateColData();
  void LoadColSpheres(u32 in_stance);  // into `mover`; a lying body keeps the last ones
  bool GetBodySphere(u32 index, s_sphere* out) const;
  bool LineHitsBody(const c_Vector3& a, const c_Vector3& b) const;
  void CacheBodySpheres();  // as they are before this tick
  int BodySpheresChanged(s_sphere before[3], s_sphere now[3]) const;

 private:
  void ReleaseColObject();
};
