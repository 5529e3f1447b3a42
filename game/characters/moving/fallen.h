// A character that is down: in coma, thrown by a blast, dead.
#pragma once

#include <algorithm>
#include <memory>

#include "base/math.h"
#include "base/types.h"

struct c_SNEAK2;
struct s_COL_obj;
struct s_COM_COL_sphdo;
struct s_NOD;

constexpr float PL_LIMP_HIPS = 0.15f;  // metres above the ground that a limp body lies on

struct s_GM_pl_fallen {
  c_SNEAK2* body = nullptr;  // what others meet of it
  c_Vector3 normal{0, 0, 1};
  float above = 0, sinking = 0;  // m, m/s: it shows there until it has come down to its place
  s_COL_obj* flying = nullptr;   // while a blast throws it
  float fly_time = 0;
  std::unique_ptr<c_Matrix> seat_place;    // where a dead passenger sat
  float twitch_time = 0, twitch_next = 0;  // in coma
  u32 twitch_kind = 0;
  float wake_time = 0;      // in coma, until it helps itself
  float stand_up_time = 0;  // after waking from coma; nothing else happens meanwhile

  bool CreateCorpseBody(const c_Vector3& at, float heading, s_COM_COL_sphdo* own);  // `own`: it doesn't meet that
  void ReleaseExtraColObject();
  void StartFallingBody(const c_Vector3& at, const c_Vector3& dir, float strength);
  void StoreVehicleCamera(s_NOD* node);
  void Sink(float dt) {
    constexpr float GRAVITY = 25;
    sinking = above > 0 ? sinking + GRAVITY * dt : 0;
    above = std::max(above - sinking * dt, 0.0f);
  }
};
