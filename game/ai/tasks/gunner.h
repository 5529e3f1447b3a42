// A computer-controlled character at a mounted gun or in a seat: when it takes or leaves a gun, and how it aims.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_GM_mwp;
class c_GM_pl_ai;
class c_GM_player;
struct s_GM_pl_ai_knownenemy;
struct s_GM_veh_seat;

struct s_GM_pl_ai_vehicle {
  c_GM_pl_ai* owner = nullptr;
  float gun_timer = 0;    // to the next look for a gun, or whether its own is still of use
  float leave_timer = 0;  // above 0 the local human has asked for its gun
  u32 move_away = 0;
  float repick_timer = 0, aim_timer = 0;
  c_Vector3 aim_pos;
  c_GM_player* target = nullptr;       // while there is one the trigger is held
  float wish_pitch = 0, wish_yaw = 0;  // of the view from a seat
  float look_yaw = 0;                  // where it turns to without a target
  u32 fire = 0;                        // a scripted order has the gun on its target

  void DoTick(float dt);
  void _DoTick_MwpSearch(float dt);
  bool _DoTick_OnMwp(float dt);  // false: it has left the gun
  void CeaseFire() {
    target = nullptr;
    fire = 0;
  }
  void GiveUpGun() {
    leave_timer = 10;
    move_away = 1;
  }
  bool CanMwpCoverEnemies(c_GM_mwp* gun, float max_way, bool need_target) const;

 private:
  void FollowOrder(float dt);
  void LookAround();
  c_GM_player* PickTarget();
  bool Aim(float dt);  // false: the target is lost

  // The nearest known enemy who can be hit, and where; null: there is none.
  c_GM_player* PickGunTarget(c_GM_mwp* gun, c_Vector3* point) const;
  c_GM_player* PickSeatTarget(c_Vector3* point) const;
  // True when the enemy is within the limits of gun or seat, with neither a wall nor a friend in the way. `frame` may
  // be null.
  bool CanGunHit(c_GM_mwp* gun, const s_GM_pl_ai_knownenemy& enemy, c_Vector3* point) const;
  bool CanGunHitPoint(c_GM_mwp* gun, const c_Vector3& point, const c_GM_player* excluded = nullptr) const;
  bool CanSeatHit(const s_GM_veh_seat* seat, const c_Matrix* frame, const s_GM_pl_ai_knownenemy& enemy,
                  c_Vector3* point) const;
};
