// What disturbs a character's view: shakes, pain, recoil, unsteady hands, flashes.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_GM_player;

struct s_GM_pl_viewshake {
  float kick_time = 0, kick_length = 0;
  c_Vector3 kick;
  float time = 0, length = 0;  // of the whole shake
  float next_kick = 0, period = 0;
  c_Vector3 amplitude;

  void Start(const c_Vector3& size, float seconds, float kick_period);
  void StartKick(const c_Vector3& offset, float seconds);
  void Tick(float dt);
  bool GetOffset(c_Vector3* out) const;  // false and a zero vector when nothing shakes
};

struct s_GM_pl_viewpunch {
  float length = 0, time = 0;
  float offset[2] = {};  // at the start
  float now[2] = {};

  void Start(float size);  // one number is size and seconds
  void Tick(float dt);
};

struct s_GM_pl_idlesway {  // of the binoculars
  float pos[2] = {}, speed[2] = {}, target[2] = {};
  float next_target = 0;

  void Tick(float dt, const c_GM_player* player);
};

struct s_GM_pl_upforce {                     // climb of the view after a shot
  float yaw = 0, pitch = 0;                  // in full
  float applied_yaw = 0, applied_pitch = 0;  // so far
  float progress = 1;
  float rate = 0;  // per second; 0 = no climb
};

struct s_GM_pl_screenflash {
  float time = 0, length = 0;
  float alpha = 0;  // at the start
  float x = 0, y = 0, scale_x = 0, scale_y = 0;

  void DrawScreenFlash() const;
};

struct s_GM_pl_binoculars {
  bool toggle = false;
  bool up = false;
  float time = 0;  // until they may change again
};
