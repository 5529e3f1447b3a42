// Smooth ways through the keys of an animation: splines with tension, continuity and bias, and curves with handles.
// `a` and `b` are neighbouring keys, `u` is the share of the time between them.
#pragma once

#include <vector>

#include "base/types.h"
#include "game/characters/anim/quaternions.h"

struct s_MANM_Tcb {
  float tension = 0, continuity = 0, bias = 0;
  float ease_in = 0, ease_out = 0;
};
struct s_MANM_VecKey {  // position or scale; which fields count depends on the kind of the keys
  i32 tick = 0;
  c_Vector3 value;
  s_MANM_Tcb tcb;
  u32 flags = 0;  // e_MANM_HybridFlag
  c_Vector3 in_tangent, out_tangent, in_length, out_length;
};
struct s_MANM_RotKey {
  i32 tick = 0;
  s_MANM_Quat value;
  float angle = 0;  // against the key before
  c_Vector3 axis;
  s_MANM_Tcb tcb;
  c_Vector3 dir, up;
};
enum e_MANM_HybridFlag : u32 {
  HYBRID_IN_TYPE = 7,  // shift of the three bits of e_MANM_Tangent
  HYBRID_OUT_TYPE = 10,
  HYBRID_FRAMES = 0x100000,  // the lengths count frames, not shares of the segment
};
enum e_MANM_Tangent : u32 { TANGENT_LINEAR = 1, TANGENT_STEP = 2, TANGENT_LENGTH = 5, TANGENT_DEFAULT_LENGTH = 6 };

class TCBInterpolator {
 public:
  c_Vector3 Evaluate(const std::vector<s_MANM_VecKey>& keys, u32 a, u32 b, float u);

 private:
  void Prepare(const std::vector<s_MANM_VecKey>& keys);
  void ComputeTangents(const std::vector<s_MANM_VecKey>& keys, u32 i);
  struct s_Tangents {
    c_Vector3 in, out;
  };
  std::vector<s_Tangents> tangents;  // made with the first evaluation
};

class QuatTCBInterpolator {
 public:
  s_MANM_Quat Evaluate(const std::vector<s_MANM_RotKey>& keys, u32 a, u32 b, float u);

 private:
  void Prepare(const std::vector<s_MANM_RotKey>& keys);
  void ComputeInnerQuats(const std::vector<s_MANM_RotKey>& keys, u32 i);
  struct s_Turn {
    float angle = 0;  // never negative
    c_Vector3 axis;
    s_MANM_Quat rotation, in, out;  // absolute; control rotations towards the neighbours
  };
  std::vector<s_Turn> turns;
};

class HybridInterpolator {
 public:
  static c_Vector3 Evaluate(const std::vector<s_MANM_VecKey>& keys, i32 ticks_per_frame, u32 a, u32 b, float u);
};

class QuatHybridInterpolator {
 public:
  s_MANM_Quat Evaluate(const std::vector<s_MANM_RotKey>& keys, u32 a, u32 b, float u);

 private:
  void Prepare(const std::vector<s_MANM_RotKey>& keys);
  std::vector<s_MANM_Quat> rotations, inner;
};

// Slow start and slow end: shares of the segment.
float GAM_MANM_Ease(float u, float out, float in);
// Real roots of c[0] + c[1] s + c[2] s2 + c[3] s3.
u32 GAM_MANM_SolveCubic(const double c[4], double roots[3]);
