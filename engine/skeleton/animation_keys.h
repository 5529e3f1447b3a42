// The keys of one animation file and how a moment of it is read.
#pragma once

#include <string>

#include "engine/physics/rotation.h"
#include "engine/skeleton/skeleton.h"

struct s_SKE_Track {
  u32 bone = 0;
  u32 first = 0;   // into `turns`
  u32 frames = 1;  // 1 = the bone holds still
};
struct s_SKE_Keys {
  u32 frames = 1;
  float rate = 30.0f;
  std::vector<c_Vector3> root;  // one for each frame, file axes
  std::vector<s_SKE_Track> tracks;
  std::vector<s_Quat> turns;  // against the parent bone
  u64 bones = ~0ull;          // what the animation moves; all others keep what lies beneath
};

struct s_SKE_Pose {  // what blends: turns against the parents, and the pelvis in model space
  s_Quat turn[SKE_MAX_BONES];
  c_Vector3 root;
};

inline c_Vector3 SKE_FromFileAxes(const c_Vector3& v) { return {v.x, -v.z, v.y}; }

// The pose at `time` seconds. Between the last frame and the end of the cycle it runs into the first one.
void SKE_Sample(const c_ske_stream*, float time, const c_Vector3& rest_root, float scale, s_SKE_Pose* out);
bool SKE_IsPartial(const c_ske_stream*);
