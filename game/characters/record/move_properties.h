// How fast a character moves and how high its eyes are, by stance.
#pragma once

#include "base/box.h"
#include "base/types.h"

class c_tweap;
struct s_MSG_StartStatus;

enum e_GM_pl_speed : u32 {  // m/s, and m/s2 for the last two
  PL_SPEED_RUN,
  PL_SPEED_WALK,
  PL_SPEED_BACK,
  PL_SPEED_SIDE,
  PL_SPEED_AIM,
  PL_SPEED_AIM_BACK,
  PL_SPEED_AIM_SIDE,
  PL_ACCEL_RUN,
  PL_ACCEL_WALK,
  PL_SPEEDS
};
enum e_GM_pl_eye : u32 {  // heights of the eye above the feet, then its way when leaning: side, up, forward
  PL_EYE_STILL,
  PL_EYE_AIM,
  PL_EYE_MOVE,
  PL_EYE_AIM_MOVE,
  PL_EYE_SPRINT,
  PL_EYE_LEAN,
  PL_EYE_AIM_LEAN = PL_EYE_LEAN + 3,
  PL_EYES = PL_EYE_AIM_LEAN + 3
};

class c_GM_pl_moveprops {
 public:
  float speed[3][PL_SPEEDS] = {};
  float default_speed[3][PL_SPEEDS] = {};
  float eye[3][PL_EYES] = {};

  // Speed limit in m/s; `keys`: e_GM_pl_key, `type`: the weapon in hand or null.
  float GetSpeed(u32 stance, bool running, float aim, u32 keys, const c_tweap* type) const;
  void SetStanceRecord(u32 stance, const float values[PL_SPEEDS]);
  void SetSpeed(u32 stance, u32 field, float value);  // not above 0: back to the default
  void Write(s_MSG_StartStatus* out, bool full) const;
  void Read(const s_MSG_StartStatus& m);  // all speeds or none
  // The three spheres of a standing or crouching body, relative to its feet.
  static void GetColSphs(u32 stance, s_sphere out[3]);
};
