// The body of a character that lies: it crawls by itself, or follows received places.
#pragma once

#include "base/math.h"
#include "base/types.h"

struct c_SNEAK2;

constexpr float PL_LYING_RADIUS = 0.33f;  // of each of its three balls

struct s_GM_pl_lying {
  c_SNEAK2* body = nullptr;  // of one that this machine moves
  bool remote = false;       // crawls by received places, without a body of its own
  c_Vector3 remote_pos[3];
  c_Vector3 normal{0, 0, 1};
  float yaw = 0;              // of the view against the body
  c_Vector3 eye, eye_angles;  // last ones of the body
};
